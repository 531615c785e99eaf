import { fork } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, type FrameLocator, test as base, type Page } from '@playwright/test'
import { TEST_DRAWING } from './drawing'
import { Shop } from './shop'

export { expect }

/**
 * Timeout for steps that load a car, load a panorama or cut one. It only ends tests that hang: on a busy machine without a
 * GPU such a step can take two minutes.
 */
export const LOADING_MS = 180_000

/** Expects a page to be open. Checks the last one of the route, because an earlier one may still be fading out. */
export const isOpen = (page: Page, route: string) =>
  expect(page.locator(`[data-route="${route}"]`).last()).toBeVisible()

/** Returns true if a page in an iframe gets the device's position. The app itself has the permission. */
export async function getsPosition(frame: FrameLocator): Promise<boolean> {
  const body = frame.locator('body')
  const context = body.page().context()
  await context.grantPermissions(['geolocation'])
  await context.setGeolocation({ latitude: 31.2304, longitude: 121.4737 })
  return body.evaluate(
    () =>
      new Promise<boolean>((resolve) =>
        navigator.geolocation.getCurrentPosition(
          () => resolve(true),
          () => resolve(false),
        ),
      ),
  )
}

interface Addresses {
  app: string
  shop: string
}

interface Fixtures {
  /** Controls the sample shop. Its data is reset before each test. */
  shop: Shop
  /** Stores a valid session, so that the app starts signed in. By default with the account of an ordinary shop. */
  signIn: (page: Page, phone?: string) => Promise<void>
  /** Opens the app and waits until the launch page was replaced by the first page. */
  openApp: (page: Page) => Promise<void>
  /** Signs in and starts the app with this page, without launch page and home. */
  openPage: (
    page: Page,
    path: string,
    query?: Record<string, string | number>,
    phone?: string,
  ) => Promise<void>
  /** Signs in and opens the page through a menu link of the home, which stays open below it. */
  openFromHome: Fixtures['openPage']
}

/** Skips the 3 s for which the launch page shows its picture at the end. */
function skipLaunchPause() {
  const { setTimeout } = window
  const withoutPause = (task: TimerHandler, ms?: number, ...more: unknown[]) => {
    if (ms !== 3000) return setTimeout(task, ms, ...more)
    window.setTimeout = setTimeout
    return setTimeout(task, 0, ...more)
  }
  window.setTimeout = withoutPause as typeof setTimeout
}

/**
 * Adds a second to the timestamps between two clicks, because tests click faster than people and the page would treat their
 * clicks as double taps. `dblclick()` is not changed.
 */
function separateClicks() {
  let laterMs = 0
  const date = (event: PointerEvent) => {
    if (event.pointerType !== 'mouse' || event.detail < 2) laterMs += 1000
    Object.defineProperty(event, 'timeStamp', { value: event.timeStamp + laterMs })
  }
  addEventListener('click', date, true)
}

/** Starts the built app with its own sample shop for each worker. `page.goto('/')` opens it. */
export const test = base.extend<Fixtures, { app: Addresses }>({
  app: [
    // eslint-disable-next-line no-empty-pattern -- Playwright reads the names of wanted fixtures here.
    async ({}, use) => {
      if (!existsSync('dist/index.html')) throw new Error('Build the app first: npm run build')
      const state = mkdtempSync(join(tmpdir(), 'sample-shop-'))
      const child = fork(
        'scripts/start.ts',
        ['--steer', '--as-built', '--quiet', '--scale', String(TEST_DRAWING.scale), '--state', state],
        {
          execArgv: ['--import', 'tsx'],
          env: { ...process.env, PORT: '0' },
        },
      )
      const addresses = await new Promise<Addresses>((resolve, reject) => {
        child.once('message', (message) => resolve(message as Addresses))
        child.once('exit', (code) => reject(new Error(`The sample shop ended with code ${code}`)))
      })
      await use(addresses)
      if (child.kill()) await once(child, 'exit')
      rmSync(state, { recursive: true, force: true })
    },
    { scope: 'worker' },
  ],

  baseURL: ({ app }, use) => use(app.app),

  context: async ({ context }, use) => {
    await context.addInitScript(separateClicks)
    await use(context)
  },

  shop: [
    async ({ app }, use) => {
      const shop = new Shop(app.shop)
      await shop.reset()
      await use(shop)
    },
    { auto: true },
  ],

  signIn: ({ shop }, use) =>
    use(async (page, phone = '13800000001') => {
      const key = await shop.signIn(phone)
      await page.goto('/settings.js') // Any address of the app's origin gives access to its storage.
      await page.evaluate((text) => localStorage.setItem('kit:sessionKey', text), JSON.stringify(key))
    }),

  // eslint-disable-next-line no-empty-pattern -- as above
  openApp: ({}, use) =>
    use(async (page) => {
      await page.addInitScript(skipLaunchPause)
      await page.goto('/')
      await page.locator('[data-route]:not([data-route="pages/index/init"])').first().waitFor()
    }),

  openPage: ({ signIn }, use) =>
    use(async (page, path, query = {}, phone) => {
      await signIn(page, phone)
      await page.evaluate(
        (start) => sessionStorage.setItem('kit.start', start),
        JSON.stringify({ path, query }),
      )
      await page.goto('/')
      await page.evaluate(() => sessionStorage.removeItem('kit.start'))
      await page.locator(`[data-route="${path.replace(/^\//, '')}"]`).waitFor()
    }),

  openFromHome: ({ shop, signIn, openApp }, use) =>
    use(async (page, path, query = {}) => {
      const pairs = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
      const link = `${path}?${pairs.join('&')}`
      const menu = ['page under test', 'another page'].map((title) => ({ title, image_path: '', link }))
      await shop.answer('getAppTpl2', { template: { menu }, banner: [] })
      await signIn(page)
      await openApp(page)
      await page.getByRole('button', { name: menu[0]!.title }).click()
      await page.locator(`[data-route="${path.replace(/^\//, '')}"]`).waitFor()
    }),
})
