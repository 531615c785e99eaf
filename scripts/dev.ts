/*
 * Runs the sample shop and a Vite development server in one process; the app gets its settings
 * from the shop.
 */
import { createServer } from 'vite'
import { exitWithPortError, printAddresses, openShop, pregenerate } from './openShop'

const port = Number(process.env.PORT ?? 8080)
try {
  // Without PORT, the app uses 8080 and the shop 8081.
  const shop = await openShop({ port: port + 1, log: console.log })
  pregenerate()
  const vite = await createServer({
    server: { host: '127.0.0.1', port, strictPort: true, watch: { ignored: ['**/.data/**'] } },
    plugins: [
      {
        name: 'development-settings',
        configureServer(server) {
          // Vite runs this before its own middlewares, so it answers instead of
          // `public/settings.js`.
          server.middlewares.use('/settings.js', async (_, response) => {
            response.setHeader('Content-Type', 'text/javascript; charset=utf-8')
            response.end(await shop.settings())
          })
        },
      },
    ],
  })
  await vite.listen()
  printAddresses(`http://127.0.0.1:${port}`, shop.origin)
} catch (error) {
  exitWithPortError(error)
}
