import { relative, resolve, sep } from 'node:path'
import type { Plugin } from 'vite'

const root = resolve(import.meta.dirname, '../..')
const inSource = (id: string) => relative(root, id.split('?')[0]!).split(sep).join('/')

/** What belongs to the app's frame, but for the names that both sides agree on. */
const isAppSide = (path: string) => /^src\/(kit|app)\//.test(path) && path !== 'src/kit/worker/names.ts'

/**
 * Web pages run in a frame of their own, where the app's kit and services would exist a second time, and empty. The
 * build fails when one reaches them, and says on which way.
 */
export function webPageImportCheck(): Plugin {
  return {
    name: 'web-page-wall',
    apply: 'build',
    buildEnd(error) {
      if (error) return
      const pages = [...this.getModuleIds()].filter((id) => /^static\/[\w-]+\.html$/.test(inSource(id)))
      const cameFrom = new Map<string, string | undefined>(pages.map((id) => [id, undefined]))
      for (const id of cameFrom.keys()) {
        if (isAppSide(inSource(id))) {
          const way: string[] = []
          for (let at: string | undefined = id; at; at = cameFrom.get(at)) way.unshift(inSource(at))
          this.error(`A web page reaches the app's side: ${[...new Set(way)].join(' > ')}`)
        }
        const module = this.getModuleInfo(id)
        for (const next of [...(module?.importedIds ?? []), ...(module?.dynamicallyImportedIds ?? [])])
          if (!cameFrom.has(next)) cameFrom.set(next, id)
      }
    },
  }
}
