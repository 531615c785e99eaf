import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

/** Default exports of the modules in a folder, joined into one table. A broken module costs only its own entries. */
export async function joinModules<T extends object>(folder: string): Promise<Partial<T>> {
  const files = existsSync(folder) ? readdirSync(folder).filter((file) => /(?<!\.test)\.ts$/.test(file)) : []
  const tables = await Promise.all(
    files.map(async (file) => {
      try {
        return (await import(pathToFileURL(join(folder, file)).href)).default as Partial<T> | undefined
      } catch (error) {
        console.error(`${file} can't be loaded:`, error)
      }
    }),
  )
  return Object.assign({}, ...tables)
}
