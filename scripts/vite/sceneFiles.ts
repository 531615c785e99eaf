import { resolve } from 'node:path'
import { type Plugin, runnerImport } from 'vite'

const program = resolve(import.meta.dirname, '../../server/model/createModelFile.ts')

/** The light and the floor for cars whose page brings its own scene. */
const FILES = { 'canary_wharf_512B.hdr': 'light', 'black.gltf': 'ground' } as const
type FileName = keyof typeof FILES

async function draw(name: FileName) {
  const { module } = await runnerImport<typeof import('../../server/model/createModelFile.ts')>(program)
  return module.createModelFile({ kind: FILES[name], scene: 'studio' }, true)
}

/** `/static/model/*`: files of the app that are made by the program that makes the sample shop's scenes. */
export function sceneFiles(): Plugin {
  return {
    name: 'scene-files',
    configureServer(server) {
      server.middlewares.use('/static/model/', (request, response, next) => {
        const name = request.url?.slice(1) as FileName
        if (!(name in FILES)) return next()
        draw(name).then((file) => response.end(file), next)
      })
    },
    async generateBundle() {
      for (const name of Object.keys(FILES) as FileName[])
        this.emitFile({ type: 'asset', fileName: `static/model/${name}`, source: await draw(name) })
    },
  }
}
