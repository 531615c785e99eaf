import { existsSync, readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Plugin } from 'vite'

const root = resolve(import.meta.dirname, '../..')

export const webPageNames = () =>
  readdirSync(resolve(root, 'src/static')).flatMap((file) => /^(.+)\.vue$/.exec(file)?.[1] ?? [])

const page = (name: string) => `<!doctype html>
<html lang="zh-Hans">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=1, viewport-fit=cover, user-scalable=no" />
    <meta name="color-scheme" content="dark" />
    <title>沐岚本地html模板</title>
    <link rel="icon" href="/icon.svg" type="image/svg+xml" />
    <script>
      // The app that shows this page in a frame hands over its bridge; a foreign parent throws.
      try {
        if (parent !== window) window.kitBridge = parent.kitBridgeOf?.(window)
      } catch {}
    </script>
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
export function webPages(): Plugin {
  // An id with a query is a script inside the page and not the page itself.
  const nameOf = (id: string) => {
    const name = /(?:^|\/)static\/([\w-]+)\.html$/.exec(id)?.[1]
    return name && existsSync(resolve(root, `src/static/${name}.vue`)) ? name : undefined
  }
  return {
    name: 'web-pages',
    enforce: 'pre',
    resolveId(id) {
      const name = nameOf(id)
      if (name) return resolve(root, `static/${name}.html`)
    },
    load(id) {
      const name = nameOf(id)
      if (name) return page(name)
    },
    transformIndexHtml: {
      order: 'post',
      /**
       * What a page imports as it starts, such as an engine, is asked for together with the page's own scripts. Its
       * styles are small and stand in the page itself: as files they would hold the scripts up.
       */
      handler(html, { filename, bundle, chunk }) {
        if (!bundle || !chunk || !nameOf(filename)) return
        const withImports = (file: string, found: Set<string>): Set<string> => {
          const output = bundle[file]
          if (output?.type !== 'chunk' || found.has(file)) return found
          found.add(file)
          for (const next of output.imports) withImports(next, found)
          return found
        }
        const own = withImports(chunk.fileName, new Set())
        const later = new Set<string>()
        for (const file of own) {
          const output = bundle[file]
          if (output?.type === 'chunk') for (const next of output.dynamicImports) withImports(next, later)
        }
        const tags = [...later]
          .filter((file) => !own.has(file))
          .map((file) => ({
            tag: 'link',
            attrs: { rel: 'modulepreload', crossorigin: true, href: `/${file}` },
            injectTo: 'head' as const,
          }))
        return { html: html.replace(/<link rel="stylesheet"[^>]* href="\/([^"]+)">/g, inPage), tags }

        function inPage(link: string, file: string) {
          const style = bundle![file]
          if (style?.type !== 'asset') return link
          // A script that is imported later looks for the link, and would load the file again without it.
          return `<link rel="stylesheet" href="/${file}" disabled><style>${String(style.source)}</style>`
        }
      },
    },
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const url = request.url ?? ''
        // The page's own inline script has an address that holds the page's.
        const name = url.startsWith('/static/') && nameOf(url.split('?')[0]!)
        if (!name) return next()
        response.setHeader('content-type', 'text/html; charset=utf-8')
        response.end(await server.transformIndexHtml(url, page(name)))
      })
    },
  }
}
