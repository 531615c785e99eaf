/*
 * Follows one customer through the exterior editor in a real browser, from choosing a car to the
 * stored order, then checks how the 3D pages behave without WebGL. The editor runs in an iframe,
 * so most steps go through a frame locator, while the list, share and order pages belong to the
 * outer page. The steps of the first test build on each other: the chosen film and wheels make up
 * the price of 16400, which must reappear in the list, the stored share and the order.
 */
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import type { ExteriorShareContent } from '../src/features/share/content'
import { expect, isOpen, LOADING_MS, test } from './app'
import { readQrCode } from './qrCode'
import { withoutWebGl } from './graphics'

/** Moves two fingers to twice their distance, to the left and right of a point. */
async function spreadFingers(page: Page, { x, y }: { x: number; y: number }) {
  const browser = await page.context().newCDPSession(page)
  // The index of a finger is its touch id, so each finger keeps its identity between events.
  // Without distances the list is empty, which means that no finger is left on the screen.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...distances: number[]) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: distances.map((distance, id) => ({ x: x + distance, y, id })),
    })
  await touch('touchStart', -100, 100)
  // The fingers start 200 px apart and end 400 px apart after five moves, which is why the photo
  // is later expected at twice its width.
  for (let distance = 120; distance <= 200; distance += 20) await touch('touchMove', -distance, distance)
  await touch('touchEnd')
}

test('a car from the catalogue gets film and wheels, and is priced, ordered and shared', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await shop.sendTexts()
  await signIn(page)
  await openApp(page)
  await page.getByRole('button', { name: '外观改色' }).tap()
  await page.getByRole('button', { name: /S7 2026款/ }).tap()
  const editor = page.frameLocator('iframe.web-view')
  // Names must match exactly, because "搜索" is also part of "搜索涂装". Playwright refuses to click if
  // several elements match, hence `first()`.
  const tap = (name: string) => editor.getByRole('button', { name, exact: true }).first().click()
  const covers = editor.locator('.loading')
  const isMarked = (name: string) =>
    expect(editor.getByRole('button', { name, exact: true, pressed: true })).toBeVisible()

  // The first film is selected below the open list of brands.
  await editor.getByRole('option', { name: '霓岚膜业' }).click({ timeout: LOADING_MS })
  await isMarked('金属漆感')
  // The car isn't covered by the panel, so the area next to the panel is dark.
  const { x, width } = (await editor.locator('.side').boundingBox())!
  // The strip starts 4 px to the right of the panel, so that the edge of the panel isn't in it.
  const clip = { x: x + width + 4, y: 320, width: 20, height: 150 }
  // `channels[0]` is red and `max` its brightest pixel, so a single pixel of 120 or more keeps the
  // poll waiting.
  await expect
    .poll(async () => (await sharp(await page.screenshot({ clip })).stats()).channels[0]!.max)
    .toBeLessThan(120)
  const picker = editor.locator('hex-color-picker')
  await tap('自选颜色')
  await expect(picker).toBeVisible()
  await tap('搜索配色')
  await expect(picker).toBeHidden()
  await tap('取消')

  // A photo grows with the distance of two fingers and stays in the middle of the screen, wherever they are.
  await tap('松烟墨')
  await tap('实拍')
  const photo = editor.locator('.photos .large')
  // The width has to be measured before the gesture, as it is the base of the comparison.
  const { width: photoWidth } = (await photo.boundingBox())!
  await spreadFingers(page, { x: 750, y: 300 })
  await expect.poll(async () => (await photo.boundingBox())!.width).toBeCloseTo(2 * photoWidth)
  const box = (await photo.boundingBox())!
  // The fingers are centered on (750, 300). A zoom around that point would move the center of the
  // photo away from (640, 400).
  expect([box.x + box.width / 2, box.y + box.height / 2]).toEqual([640, 400])
  await page.goBack()

  // A livery is shown until a color is chosen.
  await tap('涂装')
  await isMarked('双条赛道')
  await expect(editor.getByRole('button', { name: '搜索涂装' })).toBeInViewport({ ratio: 1 })
  // The search starts empty, also after another menu has closed it.
  const search = editor.getByPlaceholder('输入要搜索的款式')
  await editor.getByRole('option', { name: '赛道' }).click()
  await tap('搜索涂装')
  await search.fill('双')
  await tap('搜索')
  await expect(editor.getByRole('heading', { name: '双色' })).toBeVisible()
  await tap('改色')
  await tap('涂装')
  await tap('搜索涂装')
  await expect(search).toHaveValue('')
  // The old results must be gone too, not just the text in the field.
  await expect(editor.getByRole('heading', { name: '双色' })).toHaveCount(0)
  await tap('改色')
  await tap('搜索配色')
  await editor.getByPlaceholder('输入要搜索的配色').fill('陶')
  await tap('搜索')
  await tap('赤陶红')
  await expect(editor.getByText('颜色：赤陶红')).toBeVisible()

  // The row of types fades out, which shows that it can be scrolled.
  await tap('套件')
  await expect(editor.getByRole('tab', { name: '前唇' })).toBeInViewport({ ratio: 0.5 })

  await tap('轮毂')
  // If a wheel can't be loaded, the original wheels stay.
  await shop.break('uploads/models/wheels/fine.glb', 500)
  await tap('密骨十五辐')
  await expect(editor.getByRole('alert').filter({ hasText: '网络异常' })).toBeVisible()
  // This comes after the alert because a count of zero would also hold while the wheel is still
  // loading.
  await expect(editor.getByRole('button', { name: '密骨十五辐', pressed: true })).toHaveCount(0)
  await tap('星刃五辐')
  await isMarked('星刃五辐')
  await tap('古铜')
  // Waits until nothing is loading any more, so that the list is opened with the final wheels.
  await expect(covers).toHaveCount(0)

  await tap('清单')
  await expect(editor.getByText('参考总价：￥16400')).toBeVisible()
  await tap('合成清单图/生成订单')
  await isOpen(page, 'pages/v2/appearance_list')
  await expect(page.getByText('星刃五辐').first()).toBeVisible()
  await expect(page.getByText('参考总价：￥16400')).toBeVisible()
  await page.getByRole('button', { name: '提交订单' }).click()
  await page.getByRole('radio', { name: '线下支付' }).click()
  await page.getByRole('button', { name: '确认支付' }).click()
  await page.getByRole('button', { name: '关闭' }).click()
  await page.getByRole('button', { name: '返回' }).last().click()

  // The position counts from the top left corner of the mask. By default, the click would land in
  // its middle.
  await editor.locator('.mask').click({ position: { x: 900, y: 40 } })
  await tap('分享')
  await isOpen(page, 'pages/v2/appearance_share')
  // The poster is shared after the order, so its record is expected at index 1.
  const shares = await shop.records<{ content: string }>('shares')
  // One belongs to the order, the other one to the poster.
  const ids = { product_id: '101', plan_id: '911' }
  // `toMatchObject` compares the length of arrays, so a third share would fail here.
  expect(shares).toMatchObject([ids, ids])
  const look = JSON.parse(shares[1]!.content) as ExteriorShareContent
  expect(look).toMatchObject({
    brand_car_title: '北屿 S7 2026款',
    hub: { title: '星刃五辐' },
    hub_color_index: 3,
    share_planColor_index: 5,
    list_title: [{ color_id: 91106 }, { color_id: 111104 }],
  })

  await openApp(page)
  await page.getByRole('button', { name: '门店中心' }).tap()
  await page.getByRole('button', { name: '订单列表' }).tap()
  await page.getByRole('button', { name: /￥16400/ }).tap()
  // The order number is made by the shop, so the expected code can only be built from the stored
  // record.
  const [order] = await shop.records<{ order_no: string }>('orders')
  const code = page.getByRole('dialog').getByRole('img', { name: '二维码' })
  // The code is read from pixels and may not be drawn yet, hence the poll. For the order number
  // 123 it reads "odd123&os2".
  await expect.poll(async () => readQrCode(await code.screenshot())).toBe(`odd${order!.order_no}&os2`)
})

test('pages with a 3D car show a message and go back if the tablet has no WebGL', async ({
  page,
  openFromHome,
}) => {
  await withoutWebGl(page)
  for (const name of ['appearance', 'appearance_InToOut', 'business_h5_v2']) {
    await openFromHome(page, '/pages/v2/webView', { url: `/static/${name}?product_id=101` })
    const editor = page.frameLocator('iframe.web-view')
    await expect(editor.getByText('车型无法显示，请重启平板后再试')).toBeVisible()
    await editor.getByRole('button', { name: '返回' }).last().click()
    // The old iframe must be gone before the next round, or its message could be found instead of
    // that of the next page.
    await expect(page.locator('iframe.web-view')).toHaveCount(0)
  }
})
