import { readFile } from 'node:fs/promises'
import type { Release } from '../server/endpoints/launch'
import { seedOrders } from '../server/seedOrders'
import { pregenerateInChildProcess } from '../server/drawingProcess'
import { settingsScript } from '../server/settings'
import { type ShopOptions, startShop } from '../server/shop'
import { makePackage } from './makePackage'

const samplePhone = '13800000001'

/** Starts the sample shop. `settings` returns the script with the settings that the app needs for it. */
export async function openShop(options: ShopOptions) {
  const shop = await startShop(options)
  // Tests start without orders.
  if (!options.steering) seedOrders(shop)
  const settings = async () =>
    settingsScript(await readFile('public/settings.js', 'utf8'), shop.origin, shop.keys)
  return { ...shop, settings }
}

/** Offers the current build as an update with this version. Without a version, no update is offered. */
export async function offerUpdate(
  { collection, storeFile, keys }: Awaited<ReturnType<typeof startShop>>,
  version?: string,
) {
  const releases = collection<Release>('releases')
  for (const { id } of releases.all()) releases.remove(id)
  if (!version) return
  const archive = Buffer.from(makePackage({ folder: 'dist', version, key: keys.package }))
  const wgt_path = await storeFile(`packages/${version}.zip`, archive)
  releases.insert({ version, update_code: 1, wgt_path })
}

/** Draws the pictures that the first visitor will see, in the background. */
export function pregenerate() {
  pregenerateInChildProcess({ cacheDir: '.data/pictures' }).catch((error) =>
    console.error('Drawing the first pictures failed:', error),
  )
}

export function printAddresses(app: string, shop: string) {
  console.log(`
  沐岚车改HD   ${app}
  sign in      phone ${samplePhone}, code 123456
  phone app    ${shop}/phone  (confirms QR sign-ins)
`)
}

/** Prints a hint and exits if the port is taken. Rethrows any other error. */
export function exitWithPortError(error: unknown): never {
  const { code, port } = error as { code?: string; port?: number }
  if (code !== 'EADDRINUSE') throw error
  console.error(`Port ${port} is taken. Choose another one, such as PORT=9000.`)
  process.exit(1)
}
