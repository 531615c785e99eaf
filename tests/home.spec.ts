/*
 * Drives the home and the interior catalogue like a person with a tablet: it signs in, opens the
 * app, taps, goes back and checks what is visible. Server answers are set through `shop` before
 * the action that requests them, so answers needed during opening come before `openApp`. Races are
 * split into steps: a request is held or collected, the page moves on, and the late answer is let
 * through to show that it changes nothing. The catalogue tests start from the home through a
 * shared `beforeEach`.
 */
import type { Page } from '@playwright/test'
import { encode } from 'uqr'
import { expect, isOpen, getsPosition, test } from './app'

/**
 * `exact` matters for string names, which would otherwise also match as part of a longer name;
 * Playwright ignores it for a regular expression. The locator searches again at each use, so it
 * stays valid after the page is redrawn.
 */
const tile = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

test.describe('home', () => {
  test('shows the shop’s menu and leads to the interior catalogue and back', async ({
    page,
    signIn,
    openApp,
  }) => {
    await signIn(page)
    await openApp(page)
    await tile(page, '座舱精品').tap()
    await expect(tile(page, '座套定制')).toBeVisible()
    await tile(page, '返回').tap()
    await expect(tile(page, '座套定制')).toBeHidden()
    await tile(page, '内饰 VR 定制').tap()
    await isOpen(page, 'pages/v2/vrInterior')
    await page.goBack()
    await isOpen(page, 'pages/v2/index')
  })

  test('sends an account to the first edition that lists it', async ({ page, signIn, openApp }) => {
    // Appends a statement to the real settings script, so its other values stay as served. 102
    // stands in two lists and 7 in the third. The route must exist before the app opens, because
    // the script is read at the start.
    await page.route('**/settings.js', async (route) => {
      const answer = await route.fetch()
      const body = `${await answer.text()}
        Object.assign(window.settings.tables, { editionGeneric: [102], editionShlg: [102], editionLchn: [7] })`
      await route.fulfill({ response: answer, body })
    })
    await signIn(page)
    await openApp(page)
    await isOpen(page, 'pages/shlg/index')
  })

  test('offers a second try when its menu does not come', async ({ page, shop, signIn, openApp }) => {
    await shop.break('getAppTpl2', 500)
    await signIn(page)
    await openApp(page)
    // Meant for the first retry: an empty menu must show the error and keep the retry button. The
    // second retry then gets the regular menu.
    await shop.answer('getAppTpl2', [])
    await tile(page, '重试').tap()
    await expect(page.getByText('数据异常，请稍后再试')).toBeVisible()
    await tile(page, '重试').tap()
    await expect(tile(page, '内饰 VR 定制')).toBeVisible()
    await expect(tile(page, '重试')).toHaveCount(0)
  })

  test('scanning the code of a plan opens the floor mat editor', async ({ page, signIn, openApp }) => {
    // `size` includes the white border of 4 modules on both sides, which readers need to find the
    // code.
    const { data, size } = encode('type=360jd&id=70104', { border: 4 })
    // The function runs in the browser before the page's own scripts and can't see variables of
    // the test, so the code is passed as an argument.
    await page.addInitScript(
      ({ data, size }) => {
        navigator.mediaDevices.getUserMedia = async () => {
          const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 640 })
          const paper = canvas.getContext('2d')!
          const draw = () => {
            // Whole pixels keep the modules sharp. With a size of 33, for example, a module is
            // floor(640 / 33) = 19 pixels wide, so the code covers 627 pixels and the rest stays
            // white.
            const dot = Math.floor(640 / size)
            paper.fillStyle = '#ffffff'
            paper.fillRect(0, 0, 640, 640)
            paper.fillStyle = '#000000'
            data.forEach((row, y) => row.forEach((on, x) => on && paper.fillRect(x * dot, y * dot, dot, dot)))
          }
          // A canvas stream delivers new frames when the canvas is drawn on, so a single drawing
          // could be over before the scanner looks.
          setInterval(draw, 100)
          return canvas.captureStream()
        }
      },
      { data, size },
    )
    await signIn(page)
    await openApp(page)
    await tile(page, '扫一扫').tap()
    await isOpen(page, 'pages/v2/foot')
    await expect(page.getByRole('button', { name: /星空双拼/ })).toHaveAttribute('aria-pressed', 'true')
  })

  test('a double tap on a tile opens its menu, and a tap outside closes it', async ({
    page,
    signIn,
    openApp,
  }) => {
    await signIn(page)
    await openApp(page)
    await page.getByRole('button', { name: '座舱精品' }).dblclick()
    const close = page.getByRole('button', { name: '返回' })
    // `toBeVisible` passes at the first moment the button is there. The pause makes sure that the
    // second tap hasn't closed the menu again.
    await page.waitForTimeout(450)
    await expect(close).toBeVisible()
    await page.mouse.click(640, 60)
    await expect(close).toHaveCount(0)
  })

  test('a double tap on the scan button opens one camera and no photo album', async ({
    page,
    signIn,
    openApp,
  }) => {
    let albums = 0
    // Must listen before the double tap, since a file chooser that opened earlier would not be
    // counted.
    page.on('filechooser', () => albums++)
    await signIn(page)
    await openApp(page)
    await tile(page, '扫一扫').dblclick({ delay: 60 })
    await expect(page.getByRole('dialog', { name: '扫一扫' })).toHaveCount(1)
    // The first count passes as soon as one dialog is open. Counting again after 500 ms also finds
    // a second one that opens late.
    await page.waitForTimeout(500)
    await expect(page.getByRole('dialog', { name: '扫一扫' })).toHaveCount(1)
    expect(albums).toBe(0)
    await tile(page, '返回').tap()
    await expect(page.getByRole('dialog')).toHaveCount(0)
  })

  test('a picture that failed to load is loaded at the next visit', async ({
    page,
    shop,
    signIn,
    openApp,
  }) => {
    const menu = [1, 2].map((id) => ({ title: `${id}`, image_path: '', link: '/pages/v2/vrInterior' }))
    await shop.answer('getAppTpl2', {
      template: { menu },
      banner: [{ image_url: 'appimg/muban_1.jpg' }],
    })
    await shop.break('appimg/muban_1.jpg', 503)
    await signIn(page)
    await openApp(page)
    // Proves that the picture failed on the first visit; without this, its absence at the end
    // would say nothing about loading it again.
    await expect(page.getByText('banner图加载中')).toBeVisible()
    await tile(page, '1').tap()
    await isOpen(page, 'pages/v2/vrInterior')
    await page.goBack()
    await expect(page.getByText('banner图加载中')).toHaveCount(0)
  })

  test('the first back press shows a hint, a second one leaves the app', async ({
    page,
    signIn,
    openApp,
  }) => {
    await signIn(page)
    await openApp(page)
    const warning = page.getByText('再按一次退出应用')
    await page.goBack()
    await expect(warning).toBeVisible()
    await expect(warning).toHaveCount(0) // Stays longer than the second in which another press counts.
    // The hint has gone by now, so this press counts as a first one again: it shows the hint and
    // stays on the home. The press after it follows at once and leaves.
    await page.goBack()
    await expect(warning).toBeVisible()
    await isOpen(page, 'pages/v2/index')
    await page.goBack()
    await expect(page).toHaveURL(/settings\.js$/) // What the browser showed before.
  })

  test('a catalogue that was closed while loading leaves no overlay on the home', async ({
    page,
    shop,
    signIn,
    openApp,
  }) => {
    await signIn(page)
    await openApp(page)
    // The hold must be in place before the tap. Going back after `arrived()` then surely happens
    // while the request is open.
    const cars = await shop.hold('getVrBrand')
    await tile(page, '内饰 VR 定制').tap()
    await cars.arrived()
    await expect(page.getByRole('status')).toHaveText('加载中')
    await page.goBack()
    await expect(page.getByRole('status')).toHaveCount(0)
    await cars.release()
  })

  test('shows the server’s message if there is no menu', async ({ page, shop, signIn, openApp }) => {
    await shop.refuse('getAppTpl2', 0, '门店授权已到期')
    await signIn(page)
    await openApp(page)
    await expect(page.getByText('门店授权已到期')).toBeVisible()
    await expect(tile(page, '门店中心')).toBeVisible()
    await tile(page, '重试').tap()
    await expect(tile(page, '内饰 VR 定制')).toBeVisible()
  })

  test('shows the album button only if there are albums', async ({ page, shop, signIn, openApp }) => {
    await shop.refuse('getAlbumList', 0, '画册正在更新')
    await signIn(page)
    await openApp(page)
    await expect(page.getByText('画册正在更新')).toBeVisible()
    await page.getByRole('tab', { name: '画册' }).tap()
    await tile(page, '重试').tap()
    await tile(page, '2026 内饰材质与色彩').tap()
    // The retry on the album tab requests the albums alone; the menu, which had arrived, is not
    // requested a second time.
    expect(await shop.requests('getAppTpl2')).toHaveLength(1)
    await isOpen(page, 'pages/v2/booksIframe')
    const album = page.frameLocator('iframe')
    await expect(album.getByText('2026 内饰材质与色彩')).toBeVisible()
    expect(await getsPosition(album)).toBe(false)
    await tile(page, '返回').tap()
    await isOpen(page, 'pages/v2/index')

    await shop.answer('getAlbumList', [])
    await openApp(page)
    // Wait for the menu first: on a page that is still empty, the count of 0 below would pass at
    // once.
    await expect(tile(page, '内饰 VR 定制')).toBeVisible()
    await expect(page.getByRole('tab', { name: '画册' })).toHaveCount(0)
  })

  test('an update that is found while a catalogue is open is offered on the home', async ({
    page,
    shop,
    signIn,
    openApp,
  }) => {
    await signIn(page)
    await openApp(page)
    const openCatalogue = async () => {
      await tile(page, '内饰 VR 定制').tap()
      await isOpen(page, 'pages/v2/vrInterior')
    }
    const leaveCatalogue = async () => {
      await page.goBack()
      await expect(page.locator('[data-route="pages/v2/vrInterior"]')).toHaveCount(0)
    }
    await openCatalogue()
    const json = { code: 1, msg: '', data: { update_code: 1, wgt_path: 'next.wgt' } }
    // Each entry answers one intercepted check when it is called, so the test decides on which
    // page the answer arrives.
    const checks: (() => Promise<void>)[] = []
    // Registered while the catalogue is open, so the first collected check is the one sent on
    // returning to the home. The header lets the page read the answer if the address has another
    // origin.
    await page.route('**/checkUpdate2', (check) => {
      checks.push(() => check.fulfill({ json, headers: { 'Access-Control-Allow-Origin': '*' } }))
    })
    await leaveCatalogue()
    await expect.poll(() => checks.length).toBe(1)
    await openCatalogue()
    // This answer comes after the catalogue was opened again. Browsing on to a brand's cars must
    // still work, and no package may be requested. Returning then causes a second check, whose
    // answer arrives on the home and starts the download.
    await checks[0]!()
    await tile(page, '岸澜').tap()
    await expect(tile(page, /TE 2026款/)).toBeVisible()
    expect(await shop.requests('next.wgt')).toHaveLength(0)
    await page.goBack()
    await expect.poll(() => checks.length).toBe(2)
    await checks[1]!()
    await shop.requests('next.wgt', 1)
  })

  test('a package that is being installed is not downloaded again when the home is shown', async ({
    page,
    shop,
    signIn,
    openApp,
  }) => {
    await signIn(page)
    await openApp(page)
    await tile(page, '内饰 VR 定制').tap()
    await isOpen(page, 'pages/v2/vrInterior')
    const download = await shop.hold('slow.wgt')
    // Prepared for three checks, not one, so that an unwanted further check would also be offered
    // the package and could cause a second download.
    await shop.answer('checkUpdate2', { update_code: 1, is_force: 1, wgt_path: 'slow.wgt' }, 3)
    await page.goBack()
    await download.arrived()
    await expect(page.getByText('数据解析中：')).toBeVisible()
    const checks = (await shop.requests('checkUpdate2')).length
    // Imitates the event that the app gets when it is shown again. The number of checks was read
    // just before, so any increase comes from this event.
    await page.evaluate(() => dispatchEvent(new Event('visibilitychange')))
    expect(await shop.requests('slow.wgt')).toHaveLength(1)
    expect(await shop.requests('checkUpdate2')).toHaveLength(checks)
    await download.release()
    await expect(page.getByText('数据解析失败')).toBeVisible()
  })
})

test.describe('interior catalogue', () => {
  test.beforeEach(async ({ page, openFromHome }) => openFromHome(page, '/pages/v2/vrInterior'))

  test('finds a car by brand and opens it in the interior editor', async ({ page }) => {
    await tile(page, '岸澜').tap()
    await tile(page, /CE 2025款/).tap()
    await isOpen(page, 'pages/v2/webView')
    const address = await page.locator('iframe').getAttribute('src')
    // `decodeURI` makes the Chinese titles readable but leaves encoded separators such as %26
    // alone. The final `&` makes sure that the year ends after 2025.
    expect(decodeURI(address!)).toContain(
      '?product_id=122&brand_named=anlan&brand_title=岸澜&product_named=anlance2025&car_named=anlance' +
        '&car_title=CE 2025款&year_named=2025&',
    )
    await page.goBack()
    await expect(tile(page, /CE 2025款/)).toBeVisible()
  })

  test('a brand tapped after a hot series keeps its cars', async ({ page }) => {
    await tile(page, '热门 SUV').tap()
    await page.waitForTimeout(450) // The series would come 900 ms after its tap.
    await tile(page, '北屿').tap()
    await expect(tile(page, /S5/)).toBeVisible()
    // 450 + 700 = 1150 ms after the tap on the series, so its cars, due after 900 ms, would have
    // replaced the brand's by now.
    await page.waitForTimeout(700)
    await expect(tile(page, /S5/)).toBeVisible()
  })

  test('late plans of one van don’t appear under another one', async ({ page, shop }) => {
    const first = await shop.hold('getMpvPlans')
    await tile(page, '商务车方案').tap()
    await first.arrived()
    // The request of the first van is already held, so this answer goes to the second one. Its
    // single plan makes a mix-up visible: after the release, more than one tile would mean that
    // the late list was drawn.
    await shop.answer('getMpvPlans', {
      list: [{ id: 5, named: 'b', title: '后一辆的方案', cover_path: 'x.jpg' }],
    })
    await page.locator('.vans button').nth(1).tap()
    await expect(tile(page, '后一辆的方案')).toBeVisible()
    await first.release()
    await page.waitForTimeout(300)
    await expect(page.locator('.four .tile')).toHaveCount(1)
    await tile(page, '后一辆的方案').tap()
    await expect(page.locator('iframe')).toHaveAttribute('src', /is_mpvPlan=1&mpvPlan_id=5/)
  })

  test('a tap on a letter scrolls to its brands', async ({ page }) => {
    await tile(page, 'Q').tap()
    const brand = await tile(page, '青砚').boundingBox()
    const column = await page.locator('.entries').boundingBox()
    // Both boxes are measured from the viewport's edge, so equal tops mean that the brand is at
    // the top of the list. Less than 2 pixels of difference allows for rounding.
    expect(Math.abs(brand!.y - column!.y)).toBeLessThan(2)
    await expect(page.locator('.letter.current')).toHaveText('Q')
  })
})
