import { parseArgs } from 'node:util'
import { Steering } from '../server/steering'
import { buildIfStale } from './buildIfStale'
import { exitWithPortError, printAddresses, offerUpdate, openShop, pregenerate } from './openShop'
import { serveApp } from './serveApp'

const { values: options } = parseArgs({
  options: {
    /** Lets tests hold, change and read the shop's responses. */
    steer: { type: 'boolean' },
    /** Folder for the shop's records and uploads. */
    state: { type: 'string' },
    /** Serves `dist` without building it first. */
    'as-built': { type: 'boolean' },
    quiet: { type: 'boolean' },
    /**
     * Factor on the size of drawn pictures, from 0 to 1. If set, requests draw no further pictures in advance. Without
     * `quiet`, some are still drawn at the start.
     */
    scale: { type: 'string' },
    /** Offers the app an update of this version. */
    update: { type: 'string' },
  },
})
const port = Number(process.env.PORT ?? 8080)

try {
  const shop = await openShop({
    port: port && port + 1,
    stateFolder: options.state,
    drawing: options.scale ? { scale: Number(options.scale), isOnDemandOnly: true } : undefined,
    steering: options.steer ? new Steering() : undefined,
    log: options.quiet ? undefined : console.log,
  })
  if (!options.quiet) pregenerate()
  if (!options['as-built']) await buildIfStale()
  await offerUpdate(shop, options.update)
  const app = await serveApp({ port, settings: shop.settings })
  if (!options.quiet) printAddresses(app.origin, shop.origin)
  // Tests start this script as a child process. It sends them the addresses, and exits when they end.
  process.send?.({ app: app.origin, shop: shop.origin })
  process.on('disconnect', () => process.exit())
} catch (error) {
  exitWithPortError(error)
}
