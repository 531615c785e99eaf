import { createHash } from 'node:crypto'
import { versionOf } from '../version'
import { SURFACE_NAMES } from './surfaceIds'

const here = new URL('.', import.meta.url)
const nameHash = createHash('sha1').update(JSON.stringify(SURFACE_NAMES)).digest('hex').slice(0, 6)

/** Cache folder of traced views. Its name changes with the code for geometry, light and tracing. */
export const TRACES_FOLDER = `traces-${nameHash}${versionOf(here, 'scene', 'traceArea')}`
/** Cache folder of pictures. Its name also changes with the code that renders them. */
export const PICTURES_FOLDER = `pictures-${nameHash}${versionOf(here, 'scene', 'traceArea', 'materials', 'render', 'panorama')}`
