import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

/** Imports all modules of a folder and returns their default exports. A module that fails to load is logged and left out. */
export async function moduleDefaults<T>(folder: string): Promise<{ file: string; table: T }[]> {
  const files = existsSync(folder) ? readdirSync(folder).filter((file) => /(?<!\.test)\.ts$/.test(file)) : []
  const found = await Promise.all(
    files.sort().map(async (file) => {
      try {
        const { default: table } = await import(pathToFileURL(join(folder, file)).href)
        return table === undefined ? [] : [{ file, table: table as T }]
      } catch (error) {
        console.error(`${file} can't be loaded:`, error)
        return []
      }
    }),
  )
  return found.flat()
}

/** Merges the default exports of a folder's modules into one table. Throws if two files have an entry of the same name. */
export async function joinModules<T extends object>(folder: string): Promise<T> {
  const joined: Record<string, unknown> = {}
  const fileByName = new Map<string, string>()
  for (const { file, table } of await moduleDefaults<T>(folder))
    for (const [name, entry] of Object.entries(table)) {
      if (fileByName.has(name)) throw new Error(`Both ${fileByName.get(name)} and ${file} define ${name}`)
      fileByName.set(name, file)
      joined[name] = entry
    }
  return joined as T
}
