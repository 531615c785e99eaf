import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { ZONES } from './zones'

const here = dirname(fileURLToPath(import.meta.url))
const DATA = join(here, '../shop')

/** Some modules of this folder with all that they run; the shop's records are data, not drawing. */
function codeOf(...names: string[]): string {
  const files = new Set(names.map((name) => join(here, `${name}.ts`)))
  const hash = createHash('sha1').update(JSON.stringify(ZONES))
  for (const file of files) {
    const text = readFileSync(file, 'utf8')
    for (const [, from] of text.matchAll(/^(?:import|export)\b(?! type)[^'"]*? from '(\.[^']*)'/gm)) {
      const found = join(dirname(file), `${from}.ts`)
      if (!found.startsWith(DATA)) files.add(found)
    }
    hash.update(text)
  }
  return hash.digest('hex').slice(0, 12)
}

/** A traced view changes with the geometry, the light and the way a view is scanned. */
export const TRACES = `traces-${codeOf('scene', 'scan')}`
/** A picture changes with these too; which car, view and look it shows stands in its name. */
export const PICTURES = `pictures-${codeOf('scene', 'scan', 'paint', 'develop', 'panorama')}`
