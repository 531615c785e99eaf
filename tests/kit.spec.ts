/*
 * Tests the shell around the web pages: how it opens, covers and closes iframes, what it shows
 * when they or the network fail, and how the cached app starts. Many tests put a start page into
 * the session storage before the app loads, others come from the home page so that there is a page
 * to return to. Slow or lost responses are made with routes that wait or never answer. Time limits
 * are reached with a fake clock, which has to be installed before the app sets its timers.
 */
import { readFileSync, renameSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { expect, isOpen, test } from './app'
import { serveReleases } from './releases'

/** Starts the app on this page in place of the launch page. */
const startOn = (page: Page, path: string, query: object) =>
  page.addInitScript((start) => sessionStorage.setItem('kit.start', start), JSON.stringify({ path, query }))

/**
 * Returns the real frame and not a locator, because the tests need its address and run code inside
 * it. The route selects the iframe when several pages are stacked.
 */
const frameOf = async (page: Page, route: string) => {
  const frame = await (await page.locator(`[data-route="${route}"] iframe`).elementHandle())!.contentFrame()
  await frame!.waitForLoadState()
  return frame!
}

test('a web page keeps its state while another page covers it', async ({ page }) => {
  // The query has to arrive as written: `%2525` is neither decoded nor escaped again, and only the
  // Chinese characters are encoded.
  await startOn(page, '/pages/v2/webView', { url: '/static/upxToVwTools?title=100%2525&x=奔驰' })
  await page.goto('/')
  const lower = await frameOf(page, 'pages/v2/webView')
  expect(new URL(lower.url()).search).toBe('?title=100%2525&x=%E5%A5%94%E9%A9%B0')
  // The text exists only in this document, so finding it at the end proves that the frame was not
  // reloaded.
  await lower.locator('textarea').fill('75upx')
  expect(await lower.evaluate(() => JSON.parse(window.kitBridge!.getStorage('deviceInfo')!).osName)).toBe(
    'android',
  )

  await lower.evaluate(() =>
    window.kitBridge!.navigateTo('/pages/v2/webViewSwc', { url: '/static/takePhoto?a=b&c=%' }),
  )
  const upper = await frameOf(page, 'pages/v2/webViewSwc')
  // `.html` is inserted before the query, and a lone `%`, which can't be decoded, has to get
  // through unchanged.
  expect(upper.url()).toMatch(/takePhoto\.html\?a=b&c=%$/)
  await expect(page.locator('[data-route="pages/v2/webView"]')).toBeHidden()

  // A covered web page can't open a page over the other one. Pages open in the order of the requests, so it would be there
  // before the next one.
  await lower.evaluate(() => window.kitBridge!.navigateTo('/pages/v2/share'))
  await upper.evaluate(() => window.kitBridge!.navigateTo('/pages/v2/planShare'))
  await isOpen(page, 'pages/v2/planShare')
  await expect(page.locator('[data-route="pages/v2/share"]')).toHaveCount(0)
  await page.goBack()

  // A web page can consume the back key, for example to close a dialog.
  await upper.evaluate(() => {
    // Returning true consumes the key. The handler removes itself on its first call, so the first
    // press keeps the page and the second one closes it.
    const undo = window.kitBridge!.onBackPress(() => (undo(), true))
  })
  await page.goBack()
  await expect(page.locator('[data-route="pages/v2/webViewSwc"]')).toBeVisible()
  await page.goBack()
  await expect(page.locator('[data-route="pages/v2/webViewSwc"]')).toHaveCount(0)
  await expect(lower.locator('textarea')).toHaveValue('75upx')
})

test('a page of another origin is shown without the bridge', async ({ page, app }) => {
  await startOn(page, '/pages/v2/webView', { url: `${app.shop}/phone` })
  await page.goto('/')
  const frame = await frameOf(page, 'pages/v2/webView')
  expect(frame.url()).toBe(`${app.shop}/phone`)
  expect(await frame.evaluate(() => typeof window.kitBridge)).toBe('undefined')
})

test('a page of another origin can be closed, also if it never loads', async ({
  page,
  app,
  context,
  openFromHome,
}) => {
  await page.clock.install()
  let hasCome = false
  // A handler that does nothing leaves the request pending, like a server that doesn't answer.
  // `hasCome` lets a later retry through.
  await page.route(`${app.shop}/phone`, (route) => (hasCome ? route.continue() : undefined))
  await openFromHome(page, '/pages/v2/webView', { url: `${app.shop}/phone` })
  await expect(page.getByRole('button', { name: '返回' })).toBeVisible()
  // Without an answer the message appears after 15 s, here without waiting for real.
  await page.clock.fastForward(15_000)
  await expect(page.getByRole('alert')).toContainText('页面打开失败，请检查网络')
  // The first retry fails for another reason, no network at all, and must lead to a message again.
  await context.setOffline(true)
  await page.getByRole('button', { name: '确定' }).tap()
  await page.getByRole('button', { name: '重试' }).tap()
  await expect(page.getByRole('alert')).toBeVisible()
  await context.setOffline(false)
  hasCome = true
  await page.getByRole('button', { name: '重试' }).tap()
  await expect(page.frameLocator('iframe').getByRole('combobox').first()).toBeVisible()
  await page.getByRole('button', { name: '返回' }).tap()
  await isOpen(page, 'pages/v2/index')
})

// In the late case the message is already open when the page arrives, and it has to give way to
// the page.
for (const [when, isLate] of [
  ['within 15 s', false],
  ['later', true],
] as const)
  test(`a page of another origin that arrives ${when} is shown while its pictures are loading, and if they fail`, async ({
    page,
    app,
    context,
    openFromHome,
  }) => {
    await page.clock.install()
    let respond = () => {}
    let failPicture = () => {}
    // Neither answers nor fails the picture yet, but keeps the function that does. Until then the
    // iframe's load event can't fire.
    await page.route('**/slow.jpg', (route) => void (failPicture = () => void route.abort()))
    await page.route(`${app.shop}/phone`, async (route) => {
      await new Promise<void>((resolve) => (respond = resolve))
      await route.fulfill({ contentType: 'text/html', body: '<p>album</p><img src="/slow.jpg" />' })
    })
    await openFromHome(page, '/pages/v2/webView', { url: `${app.shop}/phone` })
    const loading = page.locator('.kit-loading')
    await expect(loading).toBeVisible()
    if (isLate) {
      await page.clock.fastForward(15_000)
      await expect(page.getByRole('alert')).toBeVisible()
    }
    respond()
    const text = page.frameLocator('iframe').getByText('album')
    await expect(text).toBeVisible()
    // The time limit passes once more while the picture is pending. A page whose text is visible
    // must not be reported as failed.
    await page.clock.runFor(15_000)
    await expect(loading).toHaveCount(0)
    await page.unroute(`${app.shop}/phone`)
    // With the route removed and the network off, a check of the address would fail now. Going
    // offline opens a message of its own, which is closed next so that it isn't mistaken for one
    // about the page.
    await context.setOffline(true)
    await page.getByRole('button', { name: '确定' }).tap()
    const iframe = page.locator('iframe')
    // Has to be added before the picture fails, because that failure completes the page and fires
    // the load event. The attribute then marks the moment from which a missing alert means
    // something.
    await iframe.evaluate((frame: HTMLIFrameElement) =>
      frame.addEventListener('load', async () => {
        // Wait as long as the app would need to notice that the server can't be reached.
        for (const url of [frame.src, location.origin])
          await fetch(url, { method: 'HEAD', mode: 'no-cors' }).catch(() => {})
        frame.dataset.loaded = ''
      }),
    )
    failPicture()
    await expect(iframe).toHaveAttribute('data-loaded')
    // The load event must not lead to a message just because the server is out of reach by now:
    // the page itself did arrive.
    await expect(page.getByRole('alert')).toHaveCount(0)
    await expect(text).toBeVisible()
  })

test('an address that would run a script is refused with a message', async ({ page }) => {
  await startOn(page, '/pages/v2/webView', { url: 'javascript:alert(1)' })
  await page.goto('/')
  await expect(page.getByText('页面无法打开')).toBeVisible()
  // The address must not even get an iframe, since creating one with it would run the script.
  await expect(page.locator('iframe')).toHaveCount(0)
})

test.describe('on a first visit', () => {
  // A service worker could answer from its cache, and the routes below would have no effect.
  test.use({ serviceWorkers: 'block' })

  // In the second case the HTML arrives and the iframe reports that it has loaded, although its
  // script never ran. The load event alone therefore can't count as success.
  for (const [what, missing] of [
    ['address', '**/static/admin.html'],
    ['script', '**/assets/admin-*.js'],
  ] as const)
    test(`a web page whose ${what} is missing shows a message with a retry`, async ({ page }) => {
      await startOn(page, '/pages/v2/webView', { url: '/static/admin' })
      await page.route(missing, (route) => route.abort())
      await page.goto('/')
      await expect(page.getByRole('alert')).toContainText('页面打开失败，请检查网络')
      await page.unroute(missing)
      await page.getByRole('button', { name: '重试' }).tap()
      await expect(page.frameLocator('iframe').getByText('前排')).toBeVisible()
    })

  test('a started web page has no loading overlay, even if one of its pictures is slow', async ({
    page,
    openFromHome,
  }) => {
    // This picture never arrives, so the page's load event never fires. The overlay has to end
    // when the page has started.
    await page.route('**/slow.jpg', () => {})
    // Takes the real page from the server and only adds the slow picture at the top of its body.
    await page.route('**/static/admin.html', async (route) => {
      const response = await route.fetch()
      const body = (await response.text()).replace('<body>', '<body><img src="/slow.jpg" />')
      await route.fulfill({ response, body })
    })
    await openFromHome(page, '/pages/v2/webView', { url: '/static/admin' })
    await expect(page.frameLocator('iframe').getByText('前排')).toBeVisible()
    await expect(page.getByRole('status')).toHaveCount(0)
    await expect(page.getByRole('button', { name: '返回' })).toHaveCount(0)
  })

  test('a web page can be closed while it is loading', async ({ page, openFromHome }) => {
    let load = () => {}
    await page.route('**/static/admin.html', async (route) => {
      await new Promise<void>((resolve) => (load = resolve))
      // The page is closed before `load` is called, so the request may be gone by then, and
      // continuing it would throw.
      await route.continue().catch(() => {})
    })
    await openFromHome(page, '/pages/v2/webView', { url: '/static/admin' })
    await page.getByRole('button', { name: '返回' }).tap()
    await isOpen(page, 'pages/v2/index')
    await expect(page.getByRole('status')).toHaveCount(0)
    // Lets the waiting handler finish.
    load()
  })
})

test('the app and pictures that were shown before are available without a network', async ({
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
  // The first visit loads before the service worker, which caches the files.
  await page.reload()
  await expect(page.locator('[data-route="pages/v2/index"]')).toBeVisible()
  await context.setOffline(true)
  await page.reload()
  await expect(page.locator('[data-route="pages/index/init"]')).toBeVisible()
  // `decode` rejects if the picture can't be loaded, so without a cached copy the test fails here.
  // The width confirms a real image.
  const size = await page.evaluate(async (src) => {
    const image = Object.assign(new Image(), { src })
    await image.decode()
    return image.naturalWidth
  }, path!)
  expect(size).toBeGreaterThan(0)
})

test('the message about a lost network closes when the network is back', async ({
  page,
  context,
  openApp,
}) => {
  await openApp(page)
  // Runs twice, because closing the message once must not keep it from appearing at the next loss.
  for (const _ of ['first', 'again']) {
    await context.setOffline(true)
    await expect(page.getByText('网络异常,请确保您的网络顺畅！')).toBeVisible()
    await context.setOffline(false)
    await expect(page.getByText('网络异常,请确保您的网络顺畅！')).toHaveCount(0)
  }
})

test('the cached app starts if the server never responds', async ({ page, context }) => {
  await page.goto('/')
  const isKept = () =>
    page.evaluate(async () => {
      // `match` gives undefined for a file that isn't cached, so the result is true only when both
      // files are there.
      const files = await Promise.all(['/index.html', '/settings.js'].map((path) => caches.match(path)))
      return files.every(Boolean)
    })
  await expect.poll(isKept).toBe(true)
  // Requests stay pending here, whereas without a network they fail at once. The app has to give
  // up waiting by itself and use the cache.
  await context.route('**/*', () => {})
  // With every request pending, the load event might never come, so the navigation only waits for
  // the first response.
  await page.goto('/', { waitUntil: 'commit' })
  await isOpen(page, 'pages/index/init')
})

test('without a network the previous release starts until the new one is cached completely', async ({
  page,
  app,
  context,
}, info) => {
  const folder = info.outputPath('release')
  const settings = async () => (await fetch(`${app.app}/settings.js`)).text()
  const { origin, deploy } = await serveReleases(folder, settings)
  // The release is cached some seconds after the start. The fake clock decides when.
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 1000)
  // Tells which release the cache holds, or undefined before the first one is complete.
  const kept = () => page.evaluate(async () => (await caches.match('/release-id'))?.text())
  // Advances the fake clock by 15 s per attempt until the cached id matches. A missing id fails
  // the check too and leads to another attempt.
  const keep = (id: string | RegExp) =>
    expect(async () => {
      await page.clock.runFor(15_000)
      expect(await kept()).toMatch(id)
    }).toPass()
  // The version in the page's meta tag shows which release has really started, independent of the
  // one on the server.
  const start = async (version: string, { isOnline = true } = {}) => {
    // Clear the HTTP cache, which the browser may do at any time.
    await (await context.newCDPSession(page)).send('Network.clearBrowserCache')
    await context.setOffline(!isOnline)
    await page.goto(origin)
    await isOpen(page, 'pages/index/init')
    await expect(page.locator('meta[name=version]')).toHaveAttribute('content', version)
  }

  await page.goto(origin)
  const earlier = (await page.locator('meta[name=version]').getAttribute('content'))!
  // Any id will do here. It is only needed that the first release is cached before the next one is
  // deployed.
  await keep(/./)
  deploy((await kept())!, 'new')
  // The first element is the whole match and is skipped. The path begins with a slash and can be
  // appended to the folder.
  const [, script] = /src="(\/assets\/[^"]+)/.exec(readFileSync(`${folder}/index.html`, 'utf8'))!
  // Moves the script away, so the server has a new start page whose release is incomplete. The
  // earlier one has to start although there is a network.
  renameSync(folder + script, `${folder}/late.js`)
  await start(earlier)
  // Some servers return their start page instead of a missing script.
  await context.route(`**${script}`, (route) =>
    route.fulfill({ contentType: 'text/html', path: `${folder}/index.html` }),
  )
  // The response is successful but contains HTML, so its status alone must not make the release
  // count as complete.
  await start(earlier)
  await context.unroute(`**${script}`)
  renameSync(`${folder}/late.js`, folder + script)
  await start('new')
  // The new release has just run from the network, but the clock hasn't advanced far enough to
  // cache it. Without a network the earlier one therefore still starts.
  await start(earlier, { isOnline: false })

  // An open app continues with the pages of its own release.
  await context.setOffline(false)
  // Caches the new release while the app from the earlier one is open. That app then has to open
  // its login page although the cache has moved on.
  await keep('new')
  // Correct the fake clock, because the app doesn't start if it differs too much from the server's.
  await page.clock.setSystemTime(Date.now())
  await page.clock.resume()
  await page.getByRole('button', { name: '重试' }).tap()
  await isOpen(page, 'pages/session/login')
  // The new release is cached completely by now, so it starts without a network too.
  await start('new', { isOnline: false })
})

// These pages can't show anything without their query. They have to say so and lead back to the
// home page, not stay empty.
for (const path of [
  'v2/planShare',
  'chyu/planShare',
  'v2/appearance_list',
  'shlg/appearance_list',
  'v2/booksIframe',
  'v2/videoCourse',
  'session/mapFrame',
])
  test(`${path} opened without its query shows a message and goes back`, async ({ page, openPage }) => {
    await openPage(page, `/pages/${path}`)
    await expect(page.getByText('页面无法打开')).toBeVisible()
    await page.getByRole('button', { name: '返回' }).tap()
    await expect(page.locator('[data-route="pages/v2/index"]')).toBeVisible()
  })
