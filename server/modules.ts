import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

/** Default exports of the modules in a folder, by file name. A broken module costs only its own entries. */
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

/** The same as one table. Two files that name the same entry are a mistake. */
export async function joinModules<T extends object>(folder: string): Promise<T> {
  const joined: Record<string, unknown> = {}
  const owners = new Map<string, string>()
  for (const { file, table } of await moduleDefaults<T>(folder))
    for (const [name, entry] of Object.entries(table)) {
      if (owners.has(name)) throw new Error(`Both ${owners.get(name)} and ${file} hold ${name}`)
      owners.set(name, file)
      joined[name] = entry
    }
  return joined as T
}
