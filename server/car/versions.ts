import { createHash } from 'node:crypto'
import { versionOf } from '../version'
import { ZONES } from './zones'

const here = new URL('.', import.meta.url)
const zones = createHash('sha1').update(JSON.stringify(ZONES)).digest('hex').slice(0, 6)

/** A traced view changes with the geometry, the light and the way a view is scanned. */
export const TRACES = `traces-${zones}${versionOf(here, 'scene', 'scan')}`
/** A picture changes with these too; which car, view and look it shows stands in its name. */
export const PICTURES = `pictures-${zones}${versionOf(here, 'scene', 'scan', 'paint', 'develop', 'panorama')}`
