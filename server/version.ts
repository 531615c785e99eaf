import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** The shop's records are data, not drawing. */
const DATA = fileURLToPath(new URL('./shop', import.meta.url))

/** A name for what some modules do now, with all that they run: another one as soon as any of it is written otherwise. */
export function versionOf(folder: URL, ...names: string[]): string {
  const files = new Set(names.map((name) => join(fileURLToPath(folder), `${name}.ts`)))
  const hash = createHash('sha1')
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
