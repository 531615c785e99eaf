import { createServer } from 'vite'
import { explain, greet, openShop, prepare } from './openShop'

const port = Number(process.env.PORT ?? 8080)
try {
  const shop = await openShop({ port: port + 1, log: console.log })
  prepare()
  const vite = await createServer({
    server: { host: '127.0.0.1', port, strictPort: true, watch: { ignored: ['**/.data/**'] } },
    plugins: [
      {
        name: 'development-settings',
        configureServer(server) {
          server.middlewares.use('/settings.js', async (_, response) => {
            response.setHeader('Content-Type', 'text/javascript; charset=utf-8')
            response.end(await shop.settings())
          })
        },
      },
    ],
  })
  await vite.listen()
  greet(`http://127.0.0.1:${port}`, shop.origin)
} catch (error) {
  explain(error)
}
