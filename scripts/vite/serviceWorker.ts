/*
 * Bundles the service worker separately from the app and puts a release record into it: an id and
 * the list of files. In development the record is fixed and the list empty, and the script is
 * bundled anew for each request. In a build, the id is a hash over the files in the output folder,
 * so it has to be computed after they are written.
 */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve, sep } from 'node:path'
import { build, type Plugin, type ResolvedConfig } from 'vite'

const source = resolve(import.meta.dirname, '../../src/kit/worker/serviceWorker.ts')

/** Bundles the service worker into one script that contains the list of the app's files. */
async function bundle(
  release: { id: string; files: string[] },
  { build: { target } }: ResolvedConfig,
): Promise<string> {
  // `write: false` keeps the result in memory, so the caller decides whether to send or store it.
  const result = await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    define: { RELEASE: JSON.stringify(release) },
    build: {
      write: false,
      target,
      rolldownOptions: { input: source, output: { format: 'iife', entryFileNames: 'sw.js' } },
    },
  })
  const output = [result].flat()[0]!
  if (!('output' in output)) throw new Error('The service worker was not built')
  return output.output[0].code
}

/**
 * Paths start with a slash, such as `/assets/a.js`. Sorting makes the hash independent of the
 * order in which the folder is read.
 */
function filesOf(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length).replaceAll(sep, '/'))
    .filter((path) => !/\.map$|^\/(sw|settings)\.js$/.test(path))
    .sort()
}

/** Serves `/sw.js` during development and writes it into the build folder. */
export function serviceWorker(): Plugin {
  let app: ResolvedConfig
  return {
    name: 'service-worker',
    configResolved: (config) => void (app = config),
    configureServer(server) {
      server.middlewares.use('/sw.js', async (_, response) => {
        response.setHeader('content-type', 'text/javascript')
        response.end(await bundle({ id: 'dev', files: [] }, app))
      })
    },
    async writeBundle({ dir }) {
      if (!dir) return
      const files = filesOf(dir)
      const digest = createHash('sha256')
      // Hashes the path along with the content, so that renaming a file changes the id too.
      for (const path of files) digest.update(path).update(readFileSync(join(dir, path)))
      writeFileSync(join(dir, 'sw.js'), await bundle({ id: digest.digest('hex').slice(0, 16), files }, app))
    },
  }
}
