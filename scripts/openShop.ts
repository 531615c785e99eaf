import { readFile } from 'node:fs/promises'
import { settingsScript } from '../server/settings'
import { type ShopOptions, startShop } from '../server/shop'

export const samplePhone = '13800000001'

/** The sample shop with the settings that an app needs for it. */
export async function openShop(options: ShopOptions) {
  const shop = await startShop(options)
  const settings = async () =>
    settingsScript(await readFile('public/settings.js', 'utf8'), shop.origin, shop.keys)
  return { ...shop, settings }
}

export function greet(app: string, shop: string) {
  console.log(`
  沐岚车改HD   ${app}
  sign in      phone ${samplePhone}, code 123456
  phone app    ${shop}/phone  (confirms QR sign-ins)
`)
}

export function explain(error: unknown): never {
  const { code, port } = error as { code?: string; port?: number }
  if (code !== 'EADDRINUSE') throw error
  console.error(`Port ${port} is taken. Choose another one, such as PORT=9000.`)
  process.exit(1)
}
