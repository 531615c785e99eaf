/*
 * Follows the static imports of each page's chunk through the finished bundle and adds up the
 * compressed sizes. The report is put together while the chunks' code is at hand, and logged when
 * the bundle closes.
 */
import { gzipSync } from 'node:zlib'
import type { Logger, Plugin } from 'vite'

/** Prints, for each page, the compressed size of the scripts that it loads before it can show anything. */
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
      // `seen` is both the result and the guard against circular imports. Passing in a filled set
      // merges two import trees, so a shared chunk counts once.
      const withImports = (fileName: string, seen = new Set<string>()): Set<string> => {
        if (seen.has(fileName)) return seen
        seen.add(fileName)
        for (const next of byName.get(fileName)?.imports ?? []) withImports(next, seen)
        return seen
      }
      const start = chunks.find(({ isEntry, name }) => isEntry && name === 'index')!
      // The app's entry contains the launch page, and is loaded before every other page.
      const pages = new Map([['pages/index/init', withImports(start.fileName)]])
      for (const { fileName, facadeModuleId } of chunks) {
        // `src/pages/a/b.vue` gives the page `pages/a/b`, and `static/c.html` gives the web page
        // `static/c`. Other chunks match neither.
        const [, page, webPage] =
          /src\/(pages\/.+)\.vue$|(static\/.+)\.html$/.exec(facadeModuleId ?? '') ?? []
        if (page) pages.set(page, withImports(fileName, withImports(start.fileName)))
        // Web pages are counted without the app's entry.
        if (webPage) pages.set(webPage, withImports(fileName))
      }
      // Compresses each file on its own, and counts 1000 bytes as a kB.
      const kB = (files: Set<string>) =>
        [...files].reduce((sum, name) => sum + gzipSync(byName.get(name)?.code ?? '').length, 0) / 1000
      report = [...pages]
        .map(([page, files]) => [kB(files), page] as const)
        .sort(([a], [b]) => b - a)
        .map(([size, page]) => `${size.toFixed(1).padStart(8)} kB  ${page}`)
        .join('\n')
    },
    closeBundle() {
      logger.info(`\nscripts of each page, compressed:\n${report}`)
    },
  }
}
