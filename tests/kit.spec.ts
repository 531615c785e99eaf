import { cpSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { serveApp } from '../scripts/serveApp'
import { expect, isOpen, test } from './app'

/** Starts the app on this page in place of the launch page. */
const startOn = (page: Page, path: string, query: object) =>
  page.addInitScript((start) => sessionStorage.setItem('kit.start', start), JSON.stringify({ path, query }))

const frameOf = async (page: Page, route: string) => {
  const frame = await (await page.locator(`[data-route="${route}"] iframe`).elementHandle())!.contentFrame()
  await frame!.waitForLoadState()
  return frame!
}

test('a web page keeps its state under another one, and back returns to it', async ({ page }) => {
  await startOn(page, '/pages/v2/webView', { url: '/static/upxToVwTools?title=100%2525&x=奔驰' })
  await page.goto('/')
  const lower = await frameOf(page, 'pages/v2/webView')
  expect(new URL(lower.url()).search).toBe('?title=100%2525&x=%E5%A5%94%E9%A9%B0')
  await lower.locator('textarea').fill('75upx')
  expect(await lower.evaluate(() => JSON.parse(window.kitBridge!.getStorage('deviceInfo')!).osName)).toBe(
    'android',
  )

  await lower.evaluate(() =>
    window.kitBridge!.navigateTo('/pages/v2/webViewSwc', { url: '/static/takePhoto?a=b&c=%' }),
  )
  const upper = await frameOf(page, 'pages/v2/webViewSwc')
  expect(upper.url()).toMatch(/takePhoto\.html\?a=b&c=%$/)
  await expect(page.locator('[data-route="pages/v2/webView"]')).toBeHidden()

  // A web page may take the back key, as for a dialog of its own.
  await upper.evaluate(() => {
    const undo = window.kitBridge!.onBackPress(() => (undo(), true))
  })
  await page.goBack()
  await expect(page.locator('[data-route="pages/v2/webViewSwc"]')).toBeVisible()
  await page.goBack()
  await expect(page.locator('[data-route="pages/v2/webViewSwc"]')).toHaveCount(0)
  await expect(lower.locator('textarea')).toHaveValue('75upx')
})

test('a page from elsewhere is shown without a way into the app', async ({ page, app }) => {
  await startOn(page, '/pages/v2/webView', { url: `${app.shop}/phone` })
  await page.goto('/')
  const frame = await frameOf(page, 'pages/v2/webView')
  expect(frame.url()).toBe(`${app.shop}/phone`)
  expect(await frame.evaluate(() => typeof window.kitBridge)).toBe('undefined')
})

test('a page from elsewhere can be left, also when it never comes', async ({ page, app, openFromHome }) => {
  await page.clock.install()
  let hasCome = false
  await page.route(`${app.shop}/phone`, (route) => (hasCome ? route.continue() : undefined))
  await openFromHome(page, '/pages/v2/webView', { url: `${app.shop}/phone` })
  await expect(page.getByRole('button', { name: '返回' })).toBeVisible()
  await page.clock.fastForward(15_000)
  await expect(page.getByRole('alert')).toContainText('页面打开失败，请检查网络')
  hasCome = true
  await page.getByRole('button', { name: '重试' }).tap()
  await expect(page.frameLocator('iframe').getByRole('combobox').first()).toBeVisible()
  await page.getByRole('button', { name: '返回' }).tap()
  await isOpen(page, 'pages/v2/index')
})

test('an address that would run a script is refused with a word', async ({ page }) => {
  await startOn(page, '/pages/v2/webView', { url: 'javascript:alert(1)' })
  await page.goto('/')
  await expect(page.getByText('页面无法打开')).toBeVisible()
  await expect(page.locator('iframe')).toHaveCount(0)
})

test.describe('on a first visit', () => {
  test.use({ serviceWorkers: 'block' })

  test('a web page that can’t be had says so and can be asked for again', async ({ page }) => {
    await startOn(page, '/pages/v2/webView', { url: '/static/admin' })
    const missing = '**/static/admin.html'
    await page.route(missing, (route) => route.abort())
    await page.goto('/')
    await expect(page.getByRole('alert')).toContainText('页面打开失败，请检查网络')
    await page.unroute(missing)
    await page.getByRole('button', { name: '重试' }).tap()
    await expect(page.frameLocator('iframe').getByText('前排')).toBeVisible()
  })

  test('a web page that loads slowly can be left', async ({ page, openFromHome }) => {
    let load = () => {}
    await page.route('**/static/admin.html', async (route) => {
      await new Promise<void>((resolve) => (load = resolve))
      await route.continue().catch(() => {})
    })
    await openFromHome(page, '/pages/v2/webView', { url: '/static/admin' })
    await page.getByRole('button', { name: '返回' }).tap()
    await isOpen(page, 'pages/v2/index')
    await expect(page.getByRole('status')).toHaveCount(0)
    load()
  })
})

test('pictures that were shown once, and the app itself, are there without a network', async ({
  page,
  signIn,
  openApp,
  context,
}) => {
  await signIn(page)
  await openApp(page)
  const picture = page.locator('img[src^="/saved/"]').first()
  await expect(picture).toBeVisible()
  const path = await picture.getAttribute('src')
  // The first visit loads ahead of the worker that keeps the files.
  await page.reload()
  await expect(page.locator('[data-route="pages/v2/index"]')).toBeVisible()
  await context.setOffline(true)
  await page.reload()
  await expect(page.locator('[data-route="pages/index/init"]')).toBeVisible()
  const size = await page.evaluate(async (src) => {
    const image = Object.assign(new Image(), { src })
    await image.decode()
    return image.naturalWidth
  }, path!)
  expect(size).toBeGreaterThan(0)
})

test('an app that is open when the server gets a new release still opens its other pages', async ({
  page,
  app,
  shop,
}, info) => {
  const folder = info.outputPath('release')
  cpSync('dist', folder, { recursive: true, filter: (path) => !path.endsWith('.map') })
  const settings = async () => (await fetch(`${app.app}/settings.js`)).text()
  const { origin } = await serveApp({ port: 0, folder, settings })
  const key = JSON.stringify(await shop.signIn('13800000001'))
  await page.addInitScript((text) => {
    localStorage.setItem('kit:sessionKey', text)
    // The app keeps itself offline after 15 s; here the test says when, or on a slow machine both would.
    const { setTimeout } = window
    const withoutKeeping = (task: TimerHandler, ms?: number, ...more: unknown[]) =>
      ms === 15_000 ? 0 : setTimeout(task, ms, ...more)
    window.setTimeout = withoutKeeping as typeof setTimeout
  }, key)
  await page.goto(origin)
  /** The id of the release that is kept now, once it isn't the one given. */
  const keepOffline = (earlier = '') =>
    page.evaluate(async (earlier) => {
      const { active } = await navigator.serviceWorker.ready
      active!.postMessage({ ask: 'keep offline' })
      for (;;) {
        const id = await (await caches.match('/release-id'))?.text()
        if (id && id !== earlier) return id
        await new Promise((resolve) => setTimeout(resolve, 50))
      }
    }, earlier)
  const id = await keepOffline()

  const worker = readFileSync(`${folder}/sw.js`, 'utf8')
  writeFileSync(`${folder}/sw.js`, worker.replaceAll(id, 'new').replace(/\/assets\/(?=\w)/g, '/assets/new-'))
  const assets = `${folder}/assets`
  for (const name of readdirSync(assets)) renameSync(`${assets}/${name}`, `${assets}/new-${name}`)
  // The browser may have forgotten what it keeps by itself.
  await (await page.context().newCDPSession(page)).send('Network.clearBrowserCache')
  await page.evaluate(async () => {
    const { serviceWorker } = navigator
    const changed = new Promise((resolve) => serviceWorker.addEventListener('controllerchange', resolve))
    await (await serviceWorker.ready).update()
    await changed
  })
  expect(await keepOffline(id)).toBe('new')
  await page.getByRole('button', { name: '内饰 VR 定制' }).tap()
  await expect(page.locator('[data-route="pages/v2/vrInterior"]')).toBeVisible()
})

for (const path of [
  'v2/planShare',
  'chyu/planShare',
  'v2/appearance_list',
  'shlg/appearance_list',
  'v2/booksIframe',
  'v2/videoCourse',
  'session/mapFrame',
])
  test(`${path} opened without its values says so and leads back`, async ({ page, openPage }) => {
    await openPage(page, `/pages/${path}`)
    await expect(page.getByText('页面无法打开')).toBeVisible()
    await page.getByRole('button', { name: '返回' }).tap()
    await expect(page.locator('[data-route="pages/v2/index"]')).toBeVisible()
  })
