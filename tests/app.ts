import { fork } from 'node:child_process'
import { existsSync, rmSync } from 'node:fs'
import { test as base, type Page } from '@playwright/test'
import { Shop } from './shop'

export { expect } from '@playwright/test'

interface Addresses {
  app: string
  shop: string
}

interface Fixtures {
  /** Steers the sample shop, which starts every test as on its first day. */
  shop: Shop
  /** Stores a valid session, so that the app starts signed in; an ordinary shop unless told otherwise. */
  signIn: (page: Page, phone?: string) => Promise<void>
  /** Opens the app and waits until the launch page has made way for the first page. */
  openApp: (page: Page) => Promise<void>
}

/** The built app with a sample shop of its own; `page.goto('/')` opens it. */
export const test = base.extend<Fixtures, { app: Addresses }>({
  app: [
    // eslint-disable-next-line no-empty-pattern -- Playwright reads the names of wanted fixtures here.
    async ({}, use, { parallelIndex }) => {
      if (!existsSync('dist/index.html')) throw new Error('Build the app first: npm run build')
      const state = `.data/tests/${parallelIndex}`
      rmSync(state, { recursive: true, force: true })
      const child = fork('scripts/start.ts', ['--steer', '--as-built', '--quiet', '--state', state], {
        execArgv: ['--import', 'tsx'],
        env: { ...process.env, PORT: '0' },
      })
      const addresses = await new Promise<Addresses>((resolve, reject) => {
        child.once('message', (message) => resolve(message as Addresses))
        child.once('exit', (code) => reject(new Error(`The sample shop ended with code ${code}`)))
      })
      await use(addresses)
      child.kill()
    },
    { scope: 'worker' },
  ],

  baseURL: ({ app }, use) => use(app.app),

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
      await page.goto('/')
      await page
        .locator('[data-route]:not([data-route="pages/index/init"])')
        .first()
        .waitFor({ timeout: 20_000 })
    }),
})
