import { relative, resolve, sep } from 'node:path'
import type { Plugin } from 'vite'

const root = resolve(import.meta.dirname, '../..')
const relativePath = (id: string) => relative(root, id.split('?')[0]!).split(sep).join('/')

/** True for modules that only work in the app's frame. The list of shared names is an exception. */
const isAppModule = (path: string) => /^src\/(kit|app)\//.test(path) && path !== 'src/kit/worker/names.ts'

/**
 * Fails the build if a web page imports modules of the app, and prints the chain of imports. Web pages run in their own
 * frame, where these modules would be loaded a second time, without the app's state.
 */
export function webPageImportCheck(): Plugin {
  return {
    name: 'web-page-import-check',
    apply: 'build',
    buildEnd(error) {
      if (error) return
      const pages = [...this.getModuleIds()].filter((id) => /^static\/[\w-]+\.html$/.test(relativePath(id)))
      const importedBy = new Map<string, string | undefined>(pages.map((id) => [id, undefined]))
      for (const id of importedBy.keys()) {
        if (isAppModule(relativePath(id))) {
          const chain: string[] = []
          for (let at: string | undefined = id; at; at = importedBy.get(at)) chain.unshift(relativePath(at))
          this.error(`A web page imports a module of the app: ${[...new Set(chain)].join(' > ')}`)
        }
        const module = this.getModuleInfo(id)
        for (const next of [...(module?.importedIds ?? []), ...(module?.dynamicallyImportedIds ?? [])])
          if (!importedBy.has(next)) importedBy.set(next, id)
      }
    },
  }
}
