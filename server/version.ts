import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** The shop's records are data. They don't change how pictures are drawn. */
const RECORDS_FOLDER = fileURLToPath(new URL('./shop', import.meta.url))

/** A hash of the source code of some modules and of everything that they import, except types. */
export function versionOf(folder: URL, ...names: string[]): string {
  const files = new Set(names.map((name) => join(fileURLToPath(folder), `${name}.ts`)))
  const hash = createHash('sha1')
  for (const file of files) {
    const text = readFileSync(file, 'utf8')
    for (const [, path] of text.matchAll(/^(?:import|export)\b(?! type)[^'"]*? from '(\.[^']*)'/gm)) {
      const found = join(dirname(file), `${path}.ts`)
      if (!found.startsWith(RECORDS_FOLDER)) files.add(found)
    }
    hash.update(text)
  }
  return hash.digest('hex').slice(0, 12)
}
