/*
 * Drives the seat pages through the browser from the choice of a scheme to its share code, list
 * and order, then compares the screen with the records and files of the sample shop. `openSeats`
 * brings each test to the same open menu. From there the tests tap on, while `shop` refuses or
 * holds single responses to fix the moment of a failure or a cancellation. Stored looks are read
 * back with `storedLooks`, and their pictures with `picture`.
 */
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { coverCategories, coverPictures, coverSchemes, SHAPES } from '../server/shop/covers'
import type { EditorShareContent } from '../src/features/share/content'
import { expect, test } from './app'
import { readQrCode } from './qrCode'
import type { Shop } from './shop'

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const says = (page: Page, text: string) =>
  expect(page.getByRole('status').filter({ hasText: text })).toBeVisible()
/**
 * The look is stored as JSON text in the `content` column. The id is kept beside it because orders
 * refer to a share by its id.
 */
const storedLooks = async (shop: Shop) =>
  (await shop.records<{ id: number; content: string }>('shares')).map(({ id, content }) => ({
    id,
    look: JSON.parse(content) as EditorShareContent,
  }))
/**
 * Drops the leading slash of the path, since `Shop.file` adds one. The `!` only satisfies the type
 * checker: a missing file still arrives as undefined.
 */
const picture = async (shop: Shop, address = '') => (await shop.file(new URL(address).pathname.slice(1)))!

/** Creates a transparent picture with areas of one color, which replaces a photo. */
async function bands(
  width: number,
  ...rows: [color: string, x: number, y: number, width: number, height: number][]
) {
  const ground = { r: 0, g: 0, b: 0, alpha: 0 }
  // `Promise.all` keeps the order of the rows, so a later row covers an earlier one where they
  // overlap.
  const input = await Promise.all(
    rows.map(async ([background, left, top, w, height]) => ({
      input: await sharp({ create: { width: w, height, channels: 3, background } })
        .png()
        .toBuffer(),
      left,
      top,
    })),
  )
  return sharp({ create: { width, height: 1080, channels: 4, background: ground } })
    .composite(input)
    .png()
    .toBuffer()
}

/**
 * Leaves the menu behind 更多功能 open, which the callers' next tap relies on. `open` may ignore the
 * path, but it has to end on a page that shows the same interior and scheme.
 */
async function openSeats(
  page: Page,
  open: (page: Page, path: string) => Promise<void>,
  route = 'seatDetail',
) {
  await open(page, `/pages/v2/${route}`)
  await expect(page.getByText('石墨黑内饰')).toBeVisible()
  await tap(page, '选择方案')
  await expect(page.getByText('焦糖棕 · 象牙白').first()).toBeVisible()
  await tap(page, '更多功能')
}

test.describe('the picture of a look', () => {
  const shape = SHAPES[0]!
  const scheme = coverSchemes(coverCategories(shape)[0]!.plans[0]!.id)[0]!

  for (const { system, width } of [
    { system: 'Android 14', width: 984 },
    { system: 'iOS 16.2', width: 560 },
  ])
    test(`consists of all layers and is ${width} px wide on ${system}`, async ({ page, shop, openPage }) => {
      // The parts of the photos that have to be cut off on both sides are green.
      const car = await bands(2382, ['#00ff00', 0, 0, 2382, 1080], ['#0000ff', 231, 0, 1920, 1080])
      // Blue covers green from 231 to 2151, which leaves 231 green pixels on each side of the 1920
      // in the middle.
      await shop.store(coverPictures.car(shape, 0), car)
      await shop.store(coverPictures.scheme(scheme, 'hp'), await bands(1920, ['#ff0000', 0, 0, 1440, 540]))
      await shop.store(
        coverPictures.frontSeats(shape, 0),
        await bands(2382, ['#ffffff', 231, 270, 1440, 540]),
      )
      await shop.store(coverPictures.scheme(scheme, 'qp'), await bands(1920, ['#ffff00', 0, 540, 1440, 540]))
      // Has to precede `openSeats`, because an init script only runs in documents that are loaded
      // after it was added.
      await page.addInitScript(
        (text) => sessionStorage.setItem('kit.device', text),
        JSON.stringify({ system }),
      )
      await openSeats(page, openPage)
      await tap(page, '分享定制效果')
      await expect(page.getByRole('dialog').getByRole('img', { name: '二维码' })).toBeVisible()

      const { look } = (await storedLooks(shop))[0]!
      const { data, info } = await sharp(await picture(shop, look.merge_img))
        .raw()
        .toBuffer({ resolveWithObject: true })
      const colorAt = (x: number, y: number) => {
        // Offset of the pixel's first byte, with three bytes per pixel. At a width of 984, x = 0.3
        // gives column 294 and, in row 0, byte 882.
        const at = (Math.floor(y * (info.height - 1)) * info.width + Math.floor(x * (info.width - 1))) * 3
        // The threshold ignores small color shifts from scaling or compression, so yellow always
        // reads as 110.
        return [...data.subarray(at, at + 3)].map((value) => (value > 128 ? 1 : 0)).join('')
      }
      expect(info.width).toBe(width)
      // Going down at x = 0.3: red alone, white over red, yellow over white, yellow alone. Of 1080
      // rows, white covers 270 to 810 and yellow starts at 540, so a wrong layer order changes the
      // second or third value.
      expect([0.1, 0.4, 0.6, 0.9].map((y) => colorAt(0.3, y))).toEqual(['100', '111', '110', '110'])
      // Near the left edge yellow has to show and near the right edge blue. Green (010) would mean
      // that the sides of the photo were not cut off.
      expect([0, 1].map((x) => colorAt(x === 0 ? 0.003 : 0.997, x === 0 ? 0.98 : 0.5))).toEqual([
        '110',
        '001',
      ])
    })
})

test('a list that could not be stored is generated again for the order, which contains its share', async ({
  page,
  shop,
  openPage,
}) => {
  await openSeats(page, openPage)
  await tap(page, '定制清单')
  // Only the next response is refused, so the attempt that belongs to the order succeeds.
  await shop.refuse('editShare', 0, '保存失败')
  await tap(page, '分享清单')
  await says(page, '生成失败，请重新生成')
  await tap(page, '生成订单')
  await expect(page.getByText('请选择支付方式')).toBeVisible()
  const [order] = await shop.records<{ share_id: number }>('orders')
  const ordered = (await storedLooks(shop)).find(({ id }) => id === order!.share_id)!
  expect(await picture(shop, ordered.look.list_path)).toBeTruthy()

  // Going back without paying returns to the list. The order still exists.
  await page.getByRole('button', { name: '返回' }).last().click()
  await expect(page.getByText('请选择支付方式')).toBeHidden()
  await expect(page.getByRole('button', { name: '生成订单' })).toBeVisible()
})

test('each look is ordered with its own picture', async ({ page, shop, openPage }) => {
  await openSeats(page, openPage)
  async function order() {
    await tap(page, '定制清单')
    await tap(page, '生成订单')
    await expect(page.getByText('请选择支付方式')).toBeVisible()
    await page.goBack()
    await page.goBack()
    // Both steps back must have closed their dialogs, or the next tap could hit one of them.
    await expect(page.getByRole('dialog')).toHaveCount(0)
  }
  await order()
  await tap(page, '选择方案')
  await tap(page, '酒红 · 曜石黑')
  await expect(page.getByText('酒红 · 曜石黑')).toBeVisible()
  await tap(page, '更多功能')
  await order()

  const looks = (await storedLooks(shop)).map(({ look }) => look)
  // Two entries in this order show that the second order didn't reuse the first share.
  expect(looks.map(({ color_title }) => color_title)).toEqual(['焦糖棕 · 象牙白', '酒红 · 曜石黑'])
  const [first, second] = await Promise.all(looks.map(({ merge_img }) => picture(shop, merge_img)))
  expect(second!.equals(first!)).toBe(false)
})

test('closing a list cancels generating it, and the look can still be ordered', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  // Start with the launch page.
  await openSeats(page, async () => {
    // Ignores the path and reaches the seats through the buttons of the home.
    await signIn(page)
    await openApp(page)
    await page.getByRole('button', { name: '座舱精品' }).click()
    await page.getByRole('button', { name: '座套定制' }).click()
  })
  await tap(page, '定制清单')
  // Set before the tap, so that the list is surely closed while its upload is still unanswered.
  const upload = await shop.hold('editShare')
  await tap(page, '分享清单')
  await upload.arrived()
  await page.getByRole('button', { name: '返回' }).last().click()
  await upload.release()
  await expect(page.getByRole('status')).toHaveCount(0)
  await tap(page, '生成订单')
  await expect(page.getByText('请选择支付方式')).toBeVisible()
  // Checked last, so that a late result of the cancelled generation has had time to open the
  // viewer.
  await expect(page.locator('[data-route="pages/v2/orderList"]')).toHaveCount(0)
})

test('in the second generation, list, phone page and order of a look use the same share', async ({
  page,
  shop,
  openPage,
}) => {
  await openSeats(page, openPage, 'seatDetail_2')
  await tap(page, '定制清单')
  await tap(page, '分享清单')
  const viewer = page.locator('[data-route="pages/v2/orderList"]')
  await viewer.getByRole('button', { name: '保存图片' }).click()
  await expect(page.getByRole('dialog').getByRole('img', { name: '二维码' })).toBeVisible()
  await page.getByRole('button', { name: '关闭' }).click()
  await viewer.getByRole('button', { name: '返回' }).click()
  const pending = await shop.hold('makeOrder')
  await tap(page, '生成订单')
  await pending.arrived()
  // The list can't be closed while its order is sent.
  await page.goBack()
  await pending.release()
  await expect(page.getByText('请用沐岚车改手机端扫码')).toBeVisible()
  await page.getByRole('button', { name: '关闭' }).last().click()
  await page.getByRole('button', { name: '返回' }).last().click()
  await tap(page, '分享定制效果')
  await expect(page.getByRole('dialog').getByText('请用手机微信扫码')).toBeVisible()

  const looks = await storedLooks(shop)
  // List, order and phone page were all requested by now, yet there is one share.
  expect(looks).toHaveLength(1)
  const list = await picture(shop, looks[0]!.look.list_path)
  // Matching against an array also checks its length, so there is exactly one order.
  expect(await shop.records('orders')).toMatchObject([{ share_id: looks[0]!.id }])

  // Another scheme gets a new share.
  await tap(page, '关闭')
  await tap(page, '选择方案')
  await tap(page, '酒红 · 曜石黑')
  await expect(page.getByText('酒红 · 曜石黑')).toBeVisible()
  await tap(page, '更多功能')
  await tap(page, '分享定制效果')
  await expect(page.getByRole('dialog').getByText('请用手机微信扫码')).toBeVisible()
  expect((await storedLooks(shop)).map(({ look }) => look.color_title)).toEqual([
    '焦糖棕 · 象牙白',
    '酒红 · 曜石黑',
  ])

  // The code is read from the stored list picture, which proves that a customer's scan leads to
  // this look.
  await page.goto((await readQrCode(list))!)
  await expect(page.getByText('沐岚NAPPA · 焦糖棕').first()).toBeVisible()
})

test('a tap that lands beside the code of a new order as soon as it appears does not close it', async ({
  page,
  shop,
  openPage,
}) => {
  await page.clock.install()
  await openSeats(page, openPage, 'seatDetail_2')
  await tap(page, '定制清单')
  const pending = await shop.hold('unipay')
  await tap(page, '生成订单')
  await pending.arrived()
  // From here on, page time only moves with `runFor`, so the tap comes at a known moment after the
  // code appears.
  await page.clock.pauseAt(Date.now() + 1000)
  await pending.release()
  const code = page.getByRole('dialog', { name: '请用沐岚车改手机端扫码' })
  await expect(code).toBeVisible()
  // The loading overlay catches taps until it has faded out.
  await page.clock.runFor(300)
  await expect(page.getByRole('status')).toHaveCount(0)
  await page.mouse.click(40, 700)
  await page.clock.resume()
  // Succeeds only if the tap beside the dialog left it open.
  await code.getByRole('button', { name: '关闭' }).click()
  await expect(code).toHaveCount(0)
})
