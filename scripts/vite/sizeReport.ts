import { gzipSync } from 'node:zlib'
import type { Plugin } from 'vite'

/** Prints the compressed script size that each page loads before it can show anything. */
export function sizeReport(): Plugin {
  return {
    name: 'size-report',
    apply: 'build',
    generateBundle(_, bundle) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const byName = new Map(chunks.map((chunk) => [chunk.fileName, chunk]))
      const withImports = (fileName: string, seen = new Set<string>()): Set<string> => {
        if (seen.has(fileName)) return seen
        seen.add(fileName)
        for (const next of byName.get(fileName)?.imports ?? []) withImports(next, seen)
        return seen
      }
      const kB = (fileNames: Set<string>) =>
        [...fileNames].reduce((sum, name) => sum + gzipSync(byName.get(name)?.code ?? '').length, 0) / 1000
      const rows = chunks
        .filter((chunk) => chunk.isEntry || chunk.facadeModuleId?.includes('/src/pages/'))
        .map((chunk) => [kB(withImports(chunk.fileName)), chunk.name] as const)
        .sort((a, b) => b[0] - a[0])
      console.log('\nscripts of each page, compressed:')
      for (const [size, name] of rows) console.log(`${size.toFixed(1).padStart(8)} kB  ${name}`)
    },
  }
}
