import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve, sep } from 'node:path'
import { sendFile, mimeTypeOf } from '../server/send'

interface AppOptions {
  /** 0 chooses a free port. */
  port: number
  /** Returns the text of `/settings.js`. Called for every request. */
  settings: () => Promise<string>
  folder?: string
}

/** Serves the built app. Browsers cache files with a hash in their name for good, and revalidate all others. */
export async function serveApp({ port, settings, folder = 'dist' }: AppOptions) {
  const root = resolve(folder)
  const server = createServer(async (request, response) => {
    try {
      const path = decodeURIComponent(request.url!.split('?')[0]!).replace(/\/$/, '/index.html')
      const file = resolve(`${root}/${path}`)
      const body =
        path === '/settings.js'
          ? Buffer.from(await settings())
          : file.startsWith(root + sep) && (await readFile(file).catch(() => undefined))
      if (!body) return void response.writeHead(404, { 'Cache-Control': 'no-store' }).end()
      await sendFile(
        request,
        response,
        { body, type: mimeTypeOf(path) },
        { 'Cache-Control': path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache' },
      )
    } catch {
      response.writeHead(400).end()
    }
  })
  await new Promise<void>((resolve, reject) =>
    server.once('error', reject).listen(port, '127.0.0.1', resolve),
  )
  return { origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
}
