import { resolve } from 'node:path'
import { type Plugin, runnerImport } from 'vite'

const generator = resolve(import.meta.dirname, '../../server/model/createModelFile.ts')

/** Light and floor for pages that load their scene from the app and not from the shop. */
const FILES = { 'canary_wharf_512B.hdr': 'light', 'black.gltf': 'ground' } as const
type FileName = keyof typeof FILES

async function generate(name: FileName) {
  const { module } = await runnerImport<typeof import('../../server/model/createModelFile.ts')>(generator)
  return module.createModelFile({ kind: FILES[name], scene: 'studio' }, true)
}

/** Generates the app's files in `/static/model/`, with the code that also makes the scenes of the sample shop. */
export function sceneFiles(): Plugin {
  return {
    name: 'scene-files',
    configureServer(server) {
      server.middlewares.use('/static/model/', (request, response, next) => {
        const name = request.url?.slice(1) as FileName
        if (!(name in FILES)) return next()
        generate(name).then((file) => response.end(file), next)
      })
    },
    async generateBundle() {
      for (const name of Object.keys(FILES) as FileName[])
        this.emitFile({ type: 'asset', fileName: `static/model/${name}`, source: await generate(name) })
    },
  }
}
