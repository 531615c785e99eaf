/*
 * Serves signed update packages to the app in a browser and checks which ones are installed,
 * refused or discarded. The packages are built from a folder with the local package key, stored in
 * the shop and announced through its update answer, so an offer has to come before the page is
 * opened. Bad packages are listed in a table that yields one test per entry, with the reason
 * expected in the console. Starts without a network show that the app comes from what the browser
 * has kept.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { unzipSync, zipSync } from 'fflate'
import { makePackage } from '../scripts/makePackage'
import { loadKeys } from '../server/keys'
import { expect, isOpen, test } from './app'
import { serveReleases } from './releases'
import type { Shop } from './shop'

const { version } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string }
/** Version of the build under test, as the app shows it. */
const current = version.replace(/(\.0)+$/, '')
/**
 * parseInt stops at the first dot, so 3.4.0 gives 3 and the newer version is 4.
 */
const newer = String(parseInt(version) + 1)

const make = (version: string, folder = 'dist') =>
  makePackage({ folder, version, key: loadKeys('.data').package })

async function offer(shop: Shop, file: Uint8Array, times = 9) {
  await shop.store('packages/update.zip', Buffer.from(file))
  await shop.answer('checkUpdate2', { update_code: 1, wgt_path: 'packages/update.zip' }, times)
}

test('an installed update package starts after the restart, also without a network', async ({
  page,
  shop,
  context,
}) => {
  await offer(shop, make(`${newer}.1`))
  await page.goto('/')
  await expect(page.getByText('数据解析完毕，点击确定重启应用')).toBeVisible()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText(`资源数据：${newer}.1`)).toBeVisible()
  await context.setOffline(true)
  // A package is discarded at the third start if it has never started the app.
  for (let start = 2; start <= 4; start++) {
    // The context is offline, so a reload can't fetch the app again. Going on to the fourth start
    // passes the third one, at which an unproven package would be dropped.
    await page.reload()
    await isOpen(page, 'pages/index/init')
    await expect(page.locator('meta[name=version]')).toHaveAttribute('content', `${newer}.1`)
  }
})

test('an installed package starts the app until a newer build of the server is cached completely', async ({
  page,
  app,
  shop,
  context,
}, info) => {
  const settings = async () => (await fetch(`${app.app}/settings.js`)).text()
  const { origin, deploy } = await serveReleases(info.outputPath('release'), settings)
  await offer(shop, make(newer), 1)
  await page.goto(origin)
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText(`资源数据：${newer}`)).toBeVisible()

  // The first run of 16 hex digits in the worker script is taken as the id of the running build,
  // which deploy needs.
  const [id] = /[\da-f]{16}/.exec(await (await fetch(`${origin}/sw.js`)).text())!
  deploy(id, 'new')
  await page.evaluate(async () => {
    const { serviceWorker } = navigator
    // The listener is added before update() is called. Otherwise the new worker could take control
    // before anyone listens, and the promise would never resolve.
    const changed = new Promise((resolve) => serviceWorker.addEventListener('controllerchange', resolve))
    await (await serviceWorker.ready).update()
    await changed
  })
  // Starting offline shows which build the browser itself holds. The network returns afterwards
  // because the steps between two starts may need it.
  const start = async (version: string) => {
    await context.setOffline(true)
    await page.goto(origin)
    await expect(page.locator('meta[name=version]')).toHaveAttribute('content', version)
    await isOpen(page, 'pages/index/init')
    await context.setOffline(false)
  }
  await start(newer)
  await page.evaluate(async () =>
    (await navigator.serviceWorker.ready).active!.postMessage({ ask: 'keep offline' }),
  )
  // The worker handles the message on its own time, so the cache is polled until the installed
  // package is gone.
  await expect.poll(() => page.evaluate(async () => !!(await caches.match('/installed')))).toBe(false)
  await start('new')
})

/**
 * Flips the lowest bit of the byte at index 9, so the length stays the same. Zipping again gives a
 * valid archive, which leaves the change to the package's own checks.
 */
const spoiled = (file: Uint8Array, name: string) => {
  const files = unzipSync(file)
  files[name] = Uint8Array.from(files[name]!, (byte, i) => (i === 9 ? byte ^ 1 : byte))
  return zipSync(files)
}

/**
 * The files are wrapped in functions so that each one is built inside its test, not while the
 * tests are collected.
 */
const refused = {
  'the same version': [() => make(current), 'not newer'],
  'a wrong signature': [() => spoiled(make(newer), 'package.sig'), 'wrong signature'],
  'a changed list': [() => spoiled(make(newer), 'package.json'), 'wrong signature'],
  'a changed file': [() => spoiled(make(newer), 'index.html'), 'damaged file index.html'],
  'a list that unpacks to more than any build has': [
    () => zipSync({ 'package.json': new Uint8Array(3e6), 'package.sig': new Uint8Array(64) }),
    'oversized file package.json',
  ],
  'a broken zip': [() => make(newer).slice(0, 5000), 'could not be read'],
} as const

for (const [what, [file, reason]] of Object.entries(refused))
  test(`an update package with ${what} is refused`, async ({ page, shop }) => {
    await offer(shop, file())
    // Waiting starts before the page is opened, as the message may be logged while it loads.
    const refusal = page.waitForEvent('console', (message) => message.text().includes('refused'))
    await page.goto('/')
    expect((await refusal).text()).toContain(reason)
    await expect(page.getByText('数据解析失败')).toBeVisible()
  })

test('a package that never starts the app is discarded and not installed again', async ({
  page,
  shop,
}, info) => {
  const folder = info.outputPath('broken')
  mkdirSync(folder)
  writeFileSync(`${folder}/index.html`, '<meta name="version" content=""><p>broken</p>')
  await offer(shop, make(newer, folder))
  await page.goto('/')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('broken')).toBeVisible()
  // The start after the confirmation was the first, so this is the second, and the next reload is
  // the third, which discards the package.
  await page.reload()
  await expect(page.getByText('broken')).toBeVisible()
  await page.reload()
  await expect(page.getByText('数据解析失败')).toBeVisible()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.locator('[data-route="pages/session/login"]')).toBeVisible()
})
