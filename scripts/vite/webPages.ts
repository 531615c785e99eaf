import { resolve } from 'node:path'
import type { Plugin } from 'vite'

const page = (name: string) => `<!doctype html>
<html lang="zh-Hans">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover, user-scalable=no" />
    <title>${name}</title>
    <script src="/settings.js"></script>
  </head>
  <body>
    <div id="page"></div>
    <script type="module">
      import { startPage } from '/src/web/pageStart.ts'
      import Page from '/src/static/${name}.vue'
      startPage(Page)
    </script>
  </body>
</html>`

/** Every `src/static/NAME.vue` becomes a page of its own at `/static/NAME.html`. */
export function webPages(names: string[]): Plugin {
  const nameOf = (id: string) => /(?:^|\/)static\/([\w-]+)\.html$/.exec(id.split('?')[0]!)?.[1]
  return {
    name: 'web-pages',
    enforce: 'pre',
    resolveId(id) {
      const name = nameOf(id)
      if (name && names.includes(name)) return resolve(import.meta.dirname, `../../static/${name}.html`)
    },
    load(id) {
      const name = nameOf(id)
      if (name && names.includes(name)) return page(name)
    },
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const url = request.url ?? ''
        const name = nameOf(url.split('?')[0]!)
        if (!name || !names.includes(name)) return next()
        response.setHeader('content-type', 'text/html; charset=utf-8')
        response.end(await server.transformIndexHtml(url, page(name)))
      })
    },
  }
}
