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
      // The app shows this page in a frame and provides the bridge. Reading it throws if the parent has another origin.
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

/** Serves and builds every `src/static/NAME.vue` as a page at `/static/NAME.html`. */
export function webPages(): Plugin {
  // Returns undefined for ids with a query: these are inline scripts of the page.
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
       * Preloads the modules that a page imports dynamically at its start, such as an engine. Also inlines the page's
       * styles: they are small, and as files they would delay the scripts.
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
        const initial = withImports(chunk.fileName, new Set())
        const preloaded = new Set<string>()
        for (const file of initial) {
          const output = bundle[file]
          if (output?.type === 'chunk') for (const next of output.dynamicImports) withImports(next, preloaded)
        }
        const tags = [...preloaded]
          .filter((file) => !initial.has(file))
          .map((file) => ({
            tag: 'link',
            attrs: { rel: 'modulepreload', crossorigin: true, href: `/${file}` },
            injectTo: 'head' as const,
          }))
        return { html: html.replace(/<link rel="stylesheet"[^>]* href="\/([^"]+)">/g, inlineStyle), tags }

        function inlineStyle(link: string, file: string) {
          const style = bundle![file]
          if (style?.type !== 'asset') return link
          // Keeps the link, disabled: Vite's loader for dynamic imports searches for it, and would load the file otherwise.
          return `<link rel="stylesheet" href="/${file}" disabled><style>${String(style.source)}</style>`
        }
      },
    },
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const url = request.url ?? ''
        // Addresses of inline scripts contain the page's address too, but start with `/@id/`.
        const name = url.startsWith('/static/') && nameOf(url.split('?')[0]!)
        if (!name) return next()
        response.setHeader('content-type', 'text/html; charset=utf-8')
        response.end(await server.transformIndexHtml(url, page(name)))
      })
    },
  }
}
