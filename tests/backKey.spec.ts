/*
 * Checks that one press of the back key undoes one step, so that an open layer or a running load
 * ends before the page is left. `pressFor` holds the step shared by the tests of the home, the
 * store center and the combined editor. The table `editors` drives the last test, which runs once
 * per entry in the same order: show a color, hold the pictures of another one, go back, open the
 * list.
 */
import type { Page } from '@playwright/test'
import { launchAddress } from '../src/net/launches'
import { carOf } from '../server/shop/cars'
import { expect, isOpen, LOADING_MS, test } from './app'

/** Presses the back key and expects it to close the element on top, and nothing else. */
async function pressFor(
  page: Page,
  gone: ReturnType<Page['getByRole']>,
  stays: ReturnType<Page['getByRole']>,
) {
  // Without this check, an element that never opened would pass the count of zero below.
  await expect(gone).toBeVisible()
  await page.goBack()
  await expect(gone).toHaveCount(0)
  // If the press had also left the page or closed the layer below, this element would be gone.
  await expect(stays).toBeVisible()
}

test('the back key closes an open menu of the home and a document in the store center', async ({
  page,
  signIn,
  openApp,
}) => {
  await signIn(page)
  await openApp(page)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('座舱精品').tap()
  await pressFor(page, button('座套定制'), button('座舱精品'))
  // This message belongs to a press with nothing open, as the next test shows, so here the menu
  // must have used up the press.
  await expect(page.getByText('再按一次退出应用')).toHaveCount(0)

  await button('门店中心').tap()
  await button('账号设置').tap()
  await button('用户协议').tap()
  await pressFor(page, page.getByRole('tab', { name: '《用户服务协议》' }), button('注销账号'))
  await isOpen(page, 'pages/user/index')
})

test('after going back, a second tap does not hit the page below', async ({ page, signIn, openApp }) => {
  await signIn(page)
  await openApp(page)
  const tile = page.getByRole('button', { name: '内饰 VR 定制', exact: true })
  await tile.tap()
  await isOpen(page, 'pages/v2/vrInterior')

  // Runs in the browser, so the point is passed in instead of being read from this scope. The
  // result is true if the topmost element at the point belongs to a page.
  const findsPage = (at: { x: number; y: number }) =>
    !!document.elementFromPoint(at.x, at.y)?.closest('[data-route]')
  const middle = { x: 640, y: 400 }
  const browser = await page.context().newCDPSession(page)
  await browser.send('Animation.enable')
  // At a hundredth of the speed, a transition of 300 ms would take 30 s, so the checks below run
  // while it is still in progress.
  await browser.send('Animation.setPlaybackRate', { playbackRate: 0.01 })
  await page.goBack()
  await expect(tile).toBeVisible()
  expect(await page.evaluate(findsPage, middle)).toBe(false)
  // The back key still works while taps are kept from the page.
  await page.goBack()
  await expect(page.getByText('再按一次退出应用')).toBeVisible()
  await browser.send('Animation.setPlaybackRate', { playbackRate: 1 })
  await tile.tap()
  await isOpen(page, 'pages/v2/vrInterior')
})

test('in the combined editor the back key closes photos, full screen and dialogs, then asks before discarding the look', async ({
  page,
  openFromHome,
}) => {
  const { id, ...car } = carOf(101)!.record
  const pictures = { model_path: '', json_path: '', bar_img: '' }
  const device = { isIos: 0, safe_left: '0upx', safe_bottom: '0upx' }
  const launch = { ...car, product_id: id, brand_car_title: '北屿 S7', ...pictures, ...device }
  await openFromHome(page, '/pages/v2/webView', { url: launchAddress('combined', launch) })
  const editor = page.frameLocator('iframe.web-view')
  // `exact` matters because names overlap: '退出' is also part of '退出实拍', and '对比' is part of
  // '关闭对比'.
  const button = (name: string) => editor.getByRole('button', { name, exact: true })
  const question = editor.getByText('退出后当前定制效果将消失')

  await button('赤陶红').click({ timeout: LOADING_MS })
  await expect(editor.getByText('颜色：赤陶红')).toBeVisible()
  await button('实拍').click()
  await pressFor(page, button('退出实拍'), button('实拍'))
  await button('全屏').click()
  await pressFor(page, button('退出'), button('实拍'))
  // The first press opens the question, the one inside `pressFor` dismisses it, and the editor
  // stays open.
  await page.goBack()
  await pressFor(page, question, button('实拍'))

  await button('内饰').click()
  await expect(button('二排')).toBeVisible({ timeout: LOADING_MS })
  await button('展开').click()
  await button('对比').click()
  await pressFor(page, button('关闭对比'), button('对比'))
  await button('收起').click()
  await page.goBack()
  await pressFor(page, question, button('二排'))
  await page.goBack()
  await button('退出').click()
  await isOpen(page, 'pages/v2/index')
})

interface Editor {
  route: string
  query?: Record<string, string>
  menu?: string
  /** Names of the color on screen and of the one that is tapped. */
  shown: string
  tapped: string
}
const editors: Record<string, Editor> = {
  'seat covers': {
    route: 'seatDetail',
    menu: '选择方案',
    shown: '焦糖棕 · 象牙白',
    tapped: '酒红 · 曜石黑',
  },
  'trunk mats': { route: 'foot', query: { footName: 'wxd' }, shown: '焦糖棕', tapped: '曜石黑' },
  'whole interiors': {
    route: 'optimization',
    menu: '选择方案',
    shown: '焦糖棕 · 曜石黑',
    tapped: '酒红 · 曜石黑',
  },
}
for (const [name, { route, query, menu, shown, tapped }] of Object.entries(editors))
  test(`${name}: the back key ends the loading of a color, and the look on screen can be listed at once`, async ({
    page,
    shop,
    openPage,
  }) => {
    const button = (name: string) => page.getByRole('button', { name, exact: true })
    await openPage(page, `/pages/v2/${route}`, query)
    if (menu) await button(menu).click()
    const caption = page.getByText(shown, { exact: true })
    await expect(caption).toBeVisible({ timeout: LOADING_MS })
    // Held after the first color is on screen, or that color's own pictures could be stuck too.
    const pictures = await shop.hold('uploads/images/product/*', 99)
    await button(tapped).click()
    await pictures.arrived()
    await expect(page.getByText('加载中')).toBeVisible()
    await page.goBack()
    await expect(page.getByText('加载中')).toBeHidden()
    await expect(caption).toBeVisible()
    await button('更多功能').click()
    await button('定制清单').click()
    await expect(button('分享清单')).toBeVisible()
    // Released last, which proves that the list opens while these pictures are still outstanding.
    await pictures.release()
  })
