import { gzipSync } from 'node:zlib'
import type { Logger, Plugin } from 'vite'

const roadToSignIn = ['pages/index/init', 'pages/session/login']

/** Prints the compressed size of the scripts that each page loads before it can show anything. */
export function sizeReport(): Plugin {
  let logger: Logger
  let report = ''
  return {
    name: 'size-report',
    apply: 'build',
    configResolved(config) {
      logger = config.logger
    },
    generateBundle(_, bundle) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const byName = new Map(chunks.map((chunk) => [chunk.fileName, chunk]))
      const withImports = (fileName: string, seen = new Set<string>()): Set<string> => {
        if (seen.has(fileName)) return seen
        seen.add(fileName)
        for (const next of byName.get(fileName)?.imports ?? []) withImports(next, seen)
        return seen
      }
      const start = chunks.find(({ isEntry, name }) => isEntry && name === 'index')
      const pages = new Map(
        chunks.flatMap(({ fileName, facadeModuleId }) => {
          const page = /(?:src\/(pages\/.+)\.vue|(static\/.+)\.html)$/.exec(facadeModuleId ?? '')
          if (!page) return []
          // The app's own start comes before each of its pages.
          return [
            [page[1] ?? page[2]!, withImports(fileName, page[1] ? withImports(start!.fileName) : undefined)],
          ]
        }),
      )
      const kB = (files: Set<string>) =>
        [...files].reduce((sum, name) => sum + gzipSync(byName.get(name)?.code ?? '').length, 0) / 1000
      const together = new Set(roadToSignIn.flatMap((page) => [...(pages.get(page) ?? [])]))
      const rows = [...pages]
        .map(([page, files]) => [kB(files), page] as const)
        .sort(([a], [b]) => b - a)
        .concat([[kB(together), `${roadToSignIn.join(' and ')} together`]])
      report = rows.map(([size, page]) => `${size.toFixed(1).padStart(8)} kB  ${page}`).join('\n')
    },
    closeBundle() {
      logger.info(`\nscripts of each page, compressed:\n${report}`)
    },
  }
}
