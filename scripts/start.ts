import { parseArgs } from 'node:util'
import { Steering } from '../server/steering'
import { buildIfStale } from './buildIfStale'
import { exitWithPortError, printAddresses, offerUpdate, openShop, pregenerate } from './openShop'
import { serveApp } from './serveApp'

const { values: options } = parseArgs({
  options: {
    /** Lets tests hold, change and read the shop's answers. */
    steer: { type: 'boolean' },
    /** Folder for the shop's records and uploads. */
    state: { type: 'string' },
    /** Serves dist as it is. */
    'as-built': { type: 'boolean' },
    quiet: { type: 'boolean' },
    /** Share of the usual size at which cars are drawn; nothing is drawn ahead then. */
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
  // A test run starts this as its child, is told the addresses and takes it along when it ends.
  process.send?.({ app: app.origin, shop: shop.origin })
  process.on('disconnect', () => process.exit())
} catch (error) {
  exitWithPortError(error)
}
