import { readFile } from 'node:fs/promises'
import type { Release } from '../server/endpoints/launch'
import { seedOrders } from '../server/seedOrders'
import { pregenerateInChildProcess } from '../server/drawingProcess'
import { settingsScript } from '../server/settings'
import { type ShopOptions, startShop } from '../server/shop'
import { makePackage } from './makePackage'

const samplePhone = '13800000001'

/** The sample shop with the settings that an app needs for it. */
export async function openShop(options: ShopOptions) {
  const shop = await startShop(options)
  // Tests start with an empty book.
  if (!options.steering) seedOrders(shop)
  const settings = async () =>
    settingsScript(await readFile('public/settings.js', 'utf8'), shop.origin, shop.keys)
  return { ...shop, settings }
}

/** Offers the build once more as an update of this version; without one, no update is on offer. */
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

/** Begins with the pictures that everybody sees first; whoever asks for one meanwhile gets it as soon as it is done. */
export function pregenerate() {
  pregenerateInChildProcess({ cacheDir: '.data/pictures' }).catch((error) =>
    console.error('The first pictures could not be drawn:', error),
  )
}

export function printAddresses(app: string, shop: string) {
  console.log(`
  沐岚车改HD   ${app}
  sign in      phone ${samplePhone}, code 123456
  phone app    ${shop}/phone  (confirms QR sign-ins)
`)
}

export function exitWithPortError(error: unknown): never {
  const { code, port } = error as { code?: string; port?: number }
  if (code !== 'EADDRINUSE') throw error
  console.error(`Port ${port} is taken. Choose another one, such as PORT=9000.`)
  process.exit(1)
}
