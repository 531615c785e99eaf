/*
 * Tests the way from a finished look to its poster, list, QR codes and order. A look is put into
 * the shop's records first, then `open` enters a share page through a tile on the home page. The
 * tests read codes from screenshots or saved pictures, follow them, and compare the result with
 * the shop's files and records. Pages start generating as soon as they open, so a failure or a
 * held request has to be arranged before `open` if it concerns that first attempt.
 */
import type { Locator, Page } from '@playwright/test'
import sharp from 'sharp'
import type { PartGroup, PlanListContent, VrShareContent } from '../src/features/share/content'
import { expect, test as base } from './app'
import { readQrCode } from './qrCode'
import type { Shop } from './shop'

type Open = (route: string, query: Record<string, unknown>) => Promise<Locator>

/** `open` opens a share page with the query that an editor passes. */
const test = base.extend<{ open: Open }>({
  // The home page gets a menu whose tile links to the route, so the share page opens above the
  // home page and can be left with the back key.
  open: ({ page, shop, signIn, openApp }, use) =>
    use(async (route, query) => {
      // Values are encoded one by one. Otherwise the `&` and `#` in the company name of
      // `storedLook` would end the value early.
      const pairs = Object.entries(query).map(([key, value]) => `${key}=${encodeURIComponent(textOf(value))}`)
      const tile = { title: '打开', image_path: '', link: `/${route}?${pairs.join('&')}` }
      const menu = [tile, { ...tile, title: '其他' }]
      await shop.answer('getAppTpl2', { column: [], template: { menu }, banner: [] })
      await signIn(page)
      await openApp(page)
      await page.getByRole('button', { name: '打开' }).click()
      return page.locator(`[data-route="${route}"]`)
    }),
})
/**
 * Strings are passed without added quotes, so a test can also send broken JSON unchanged. Objects
 * and numbers are written as JSON, for example `shareType=0`.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))

/**
 * The phone page joins the last two titles to `沐岚NAPPA · 焦糖棕`, the text by which the tests
 * recognize this look.
 */
const choice = (part: string) => ({
  attr_name3: 'qz',
  attr_title3: part,
  attr_title4: '沐岚NAPPA',
  attr_title5: '焦糖棕',
})
const seats: PartGroup = { named: 'zd', title: '座椅', show: true, child: [choice('前排主体')] }

/** Stores a look as the interior editor does before it opens the share page. */
async function storedLook(shop: Shop, more: Partial<VrShareContent> = {}) {
  // `more` comes last and replaces defaults, such as the single group of seats. The result is both
  // stored as text in the record and returned for the query, so the page and the shop start with
  // equal content.
  const content = {
    merge_img: `${shop.origin}/appimg/muban_1.jpg`,
    list_arr: [seats],
    type: 'bestColor',
    columnAuth: 'vr',
    plan_title: '行政系列 典藏版',
    price: 12800,
    brand_car_title: '云栈 V9',
    ...more,
  }
  const record = { user_id: 101, product_id: 111, plan_id: 1, content: JSON.stringify(content), key: 'look' }
  const { id } = await shop.insert('shares', record)
  // The characters `&`, `#`, `%` and `+` have a meaning in addresses, so this name shows whether
  // it survives the query.
  const company = '车 & 享 #1 100%+改装有限公司上海分店'
  return { share_id: id, content, company, phone: '13800000001', plan_title: content.plan_title }
}
/**
 * Reads what the shop has stored, independent of what the page shows. An unknown id makes it
 * throw.
 */
const stored = async (shop: Shop, id: number) =>
  JSON.parse(
    (await shop.records<{ id: number; content: string }>('shares')).find((s) => s.id === id)!.content,
  )

/**
 * The dialog can be visible before its code is, so the screenshot is repeated until a code can be
 * read. Reading it from the screen also proves that a phone could scan it.
 */
const scanOnScreen = async (page: Page) => {
  const code = page.getByRole('dialog').getByRole('img', { name: '二维码' })
  await expect.poll(async () => readQrCode(await code.screenshot())).toBeTruthy()
  return (await readQrCode(await code.screenshot()))!
}
/** Returns the path of the picture that a download code leads to. */
const downloadedPicture = (shop: Shop, address: string) => {
  // The rest after this prefix is the path in the shop's files: `…?img_path=<origin>/a/b.jpg`
  // gives `a/b.jpg`.
  const start = `${shop.origin}/share_web/downloadImg.html?img_path=${shop.origin}/`
  expect(address.startsWith(start)).toBe(true)
  return shop.file(address.slice(start.length))
}
const says = (page: Page, text: string) =>
  expect(page.getByRole('status').filter({ hasText: text })).toBeVisible()

test('a poster can be saved with a phone, and its code opens the look', async ({ page, shop, open }) => {
  const sheet = await open('pages/v2/share', { ...(await storedLook(shop)), shareType: 0 })
  // Closes the dialog at the end, so that it can be called again for the next template.
  async function save() {
    await sheet.getByRole('button', { name: '保存图片' }).click()
    const picture = (await downloadedPicture(shop, await scanOnScreen(page)))!
    await page.getByRole('button', { name: '关闭' }).click()
    return picture
  }
  const first = await save()
  await sheet.getByRole('radio', { name: '模板 2' }).click()
  const poster = await save()
  // Equal files would mean that choosing the second template had no effect.
  expect(poster.equals(first)).toBe(false)
  expect(await sharp(poster).metadata()).toMatchObject({ width: 1024, height: 624, format: 'jpeg' })
  // The shop's name and phone number are below the look, in dark letters on a light background.
  for (const top of [480, 530]) {
    const box = { left: 126, top, width: 120, height: 18 }
    const pixels = await sharp(poster).extract(box).raw().toBuffer()
    // The minimum covers every channel of the 120 x 18 points, so a single dark stroke is enough,
    // whereas an empty light strip fails.
    expect(Math.min(...pixels)).toBeLessThan(100)
  }

  // This code is taken from the saved file, not from the screen, so it must have stayed readable
  // in the JPEG.
  await page.goto((await readQrCode(poster))!)
  await expect(page.getByRole('heading', { name: '行政系列 典藏版' })).toBeVisible()
  await expect(page.getByText('沐岚NAPPA · 焦糖棕')).toBeVisible()
})

test('a poster is created without the shop’s name and phone number', async ({ shop, open }) => {
  const { share_id, content } = await storedLook(shop)
  const sheet = await open('pages/v2/share', { share_id, content, shareType: 0 })
  await expect(sheet.getByRole('button', { name: '保存图片' })).toBeVisible()
})

// Takes the real way through the interior editor instead of `open` and `storedLook`, so it also
// covers what the editor hands over to the share page.
test('the phone page shows the look from the interior editor', async ({ page, shop, openPage }) => {
  await openPage(page, '/pages/v2/vrInterior')
  await page.getByRole('button', { name: '岸澜', exact: true }).tap()
  await page.getByRole('button', { name: /TE 2026款/ }).tap()
  const editor = page.frameLocator('iframe.web-view')
  await editor.getByRole('button', { name: '展开' }).tap()
  await editor.getByRole('button', { name: '清单' }).tap()
  await page.getByRole('button', { name: '保存图片' }).tap()
  expect(await downloadedPicture(shop, await scanOnScreen(page))).toBeTruthy()
  await page.getByRole('button', { name: '关闭' }).tap()
  await page.getByRole('button', { name: '微信好友' }).tap()
  await page.goto(await scanOnScreen(page))
  await expect(page.getByRole('heading', { name: '全车定制 星幕 NAPPA全包' })).toBeVisible()
  await expect(page.getByText('沐岚NAPPA · 焦糖棕').first()).toBeVisible()
  await page.getByRole('link', { name: '联系门店' }).waitFor()
})

test('a list with forty rows is complete and stored with the share', async ({ page, shop, open }) => {
  const child = Array.from({ length: 40 }, (_, i) => choice(`部位${i + 1}`))
  const look = await storedLook(shop, { list_arr: [{ ...seats, child }] })
  const sheet = await open('pages/v2/share', { ...look, shareType: 1 })
  await sheet.getByRole('button', { name: '保存图片' }).click()
  const address = await scanOnScreen(page)
  const list = (await downloadedPicture(shop, address))!
  const { width, height } = await sharp(list).metadata()
  expect(width).toBe(984)
  // This is 599.6 + 3200 + 164 = 3963.6, with 80 for each of the 40 rows. A list that drops rows
  // stays below it.
  expect(height).toBeGreaterThan((984 * 312) / 512 + 40 * 80 + 164)
  // The QR code is at the end of the list, so it can only be read if nothing was cut off.
  const end = await sharp(list)
    .extract({ left: 600, top: height - 300, width: 384, height: 300 })
    .toBuffer()
  // `look` is the key of the record from `storedLook`, so the code leads to this very share. The
  // extracted box ends exactly at the right edge, as 600 + 384 = 984.
  expect(await readQrCode(end)).toContain('/share_web/index.html?s=look')
  expect(address).toContain((await stored(shop, look.share_id)).list_path)
})

for (const { step, broken, says: message } of [
  {
    step: 'a refused scan code',
    broken: (shop: Shop) => shop.refuse('shareQrcode', 0, '分享已过期'),
    says: '分享已过期',
  },
  {
    step: 'an upload without a path',
    broken: (shop: Shop) => shop.answer('upload', {}),
    says: '生成失败，请重新生成',
  },
  {
    step: 'a missing snapshot',
    broken: (shop: Shop) => shop.break('appimg/muban_1.jpg', 404),
    says: '生成失败，请重新生成',
  },
])
  test(`${step} shows a message, and the list can be generated again`, async ({ page, shop, open }) => {
    // Must come before `open`, because the page generates the list without being asked. The
    // failure is used up by that first attempt: the retry below has to succeed with no further
    // change to the shop.
    await broken(shop)
    const look = await storedLook(shop)
    const sheet = await open('pages/v2/share', { ...look, shareType: 1 })
    await says(page, message)
    // A failed attempt must not leave a path in the share, or it would point to a list that was
    // not generated.
    expect((await stored(shop, look.share_id)).list_path).toBeUndefined()
    await sheet.getByRole('button', { name: '重新生成' }).click()
    await expect(sheet.getByRole('button', { name: '生成订单' })).toBeVisible()
  })

test('a plan list is saved as a picture, ordered and paid, and its order code is shown', async ({
  page,
  shop,
  open,
}) => {
  await shop.sendTexts()
  const planList =
    '<table><tr><td>100% 头层皮 &amp; 丝圈</td></tr></table><img src="x" onerror="window.harmed = true">'
  // The list is stored encoded, and the page has to decode it exactly once. `100%25%20` becomes
  // `100% `, and decoding that again would throw, since `% ` is no valid escape.
  const look = await storedLook(shop, { type: 'planList', planList: encodeURIComponent(planList) })
  // With `shareType` 2 the page goes on to the payment dialog by itself. No button for the order
  // is tapped here.
  const sheet = await open('pages/v2/planShare', { ...look, shareType: 2 })
  await expect(sheet.getByText('100% 头层皮 & 丝圈')).toBeVisible()
  await expect(page.getByRole('dialog', { name: '请选择支付方式' })).toBeVisible()
  // A tap beside the payment methods does nothing, so that the order doesn't remain unpaid.
  await page.waitForTimeout(600)
  await page.mouse.click(40, 700)
  await page.getByRole('button', { name: '确认支付' }).click()
  // The broken picture in the plan list would set this mark if its `onerror` were run in the app's
  // page.
  expect(await page.evaluate(() => 'harmed' in window)).toBe(false)
  const { list_path, ...rest } = await stored(shop, look.share_id)
  expect(rest.planList).toBe(planList)
  expect(await shop.file(new URL(list_path).pathname.slice(1))).toBeTruthy()

  // A second page plays the customer's phone. The first page isn't touched meanwhile and has to
  // find out by itself that the order was paid.
  const phone = await page.context().newPage()
  await phone.goto(await scanOnScreen(page))
  await phone.getByRole('button', { name: '确认支付' }).click()
  await expect(phone.getByText('已支付')).toBeVisible()
  await says(page, '支付成功')
  const [order] = await shop.records<{ order_no: string }>('orders')
  // The dialog may still show the payment code for a moment, which can be read as well, so the
  // scan is repeated until the order's code appears.
  await expect.poll(() => scanOnScreen(page)).toBe(`odd${order!.order_no}`)
  await page.getByRole('button', { name: '关闭' }).click()
  await expect(sheet).toHaveCount(0)
})

test('a failed QR code closes its popup, unless an earlier code is visible', async ({ page, shop, open }) => {
  const { share_id, content } = await storedLook(shop)
  const sheet = await open('pages/v2/orderList', {
    share_id,
    image_path: content.merge_img,
    qrodeImg: 'false',
  })
  const friend = sheet.getByRole('button', { name: '分享好友' })
  await shop.refuse('shareQrcode', 0, '分享已过期')
  await friend.click()
  await says(page, '分享已过期')
  // No code had been received yet, so an open popup would be empty.
  await expect(page.getByRole('dialog')).toHaveCount(0)

  await friend.click()
  const address = await scanOnScreen(page)
  await page.getByRole('button', { name: '关闭' }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await shop.refuse('shareQrcode', 0, '分享已过期')
  await friend.click()
  await says(page, '分享已过期')
  // The second refusal leaves the popup open with the code from the successful request in between.
  expect(await scanOnScreen(page)).toBe(address)
})

test('a payment code can be closed while the server doesn’t respond', async ({ page, shop, open }) => {
  const sheet = await open('pages/v2/share', { ...(await storedLook(shop)), shareType: 1 })
  await sheet.getByRole('button', { name: '生成订单' }).click()
  // So many failures outlast the test, so each status request in it fails and the popup has to
  // close without an answer.
  await shop.break('orderCheck', 503, 99)
  await page.getByRole('button', { name: '确认支付' }).click()
  await says(page, '网络异常')
  await page.getByRole('button', { name: '关闭' }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('a list stays open while its order is sent, so that nobody orders twice', async ({
  page,
  shop,
  open,
}) => {
  const sheet = await open('pages/v2/share', { ...(await storedLook(shop)), shareType: 1 })
  // The order request stays unanswered until `release`. In between, the second click, the back key
  // and a tap near the corner all try to disturb it.
  const pending = await shop.hold('makeOrder')
  await sheet.getByRole('button', { name: '生成订单' }).dblclick()
  await pending.arrived()
  await says(page, '正在提交订单')
  await page.goBack()
  await page.mouse.click(40, 25)
  await pending.release()
  await expect(page.getByRole('dialog', { name: '请选择支付方式' })).toBeVisible()
  await expect(sheet).toBeVisible()
  // The double click must lead to one order, although its second click came before the server had
  // answered.
  expect(await shop.records('orders')).toHaveLength(1)

  // Afterwards the page can be left as usual.
  await sheet.getByRole('button', { name: '返回' }).click()
  await expect(sheet).toHaveCount(0)
})

test('the back key closes popups, and closing a payment code stops its status requests', async ({
  page,
  shop,
  open,
}) => {
  const sheet = await open('pages/v2/share', { ...(await storedLook(shop)), shareType: 1 })
  const chooser = page.getByRole('dialog', { name: '请选择支付方式' })
  await sheet.getByRole('button', { name: '生成订单' }).click()
  await expect(chooser).toBeVisible()
  await page.goBack()
  await expect(chooser).toHaveCount(0)

  await sheet.getByRole('button', { name: '生成订单' }).click()
  await page.getByRole('radio', { name: '支付宝支付' }).click()
  await page.getByRole('button', { name: '确认支付' }).click()
  await expect(page.getByText('请使用支付宝扫码支付')).toBeVisible()
  // The abandoned first attempt keeps `way` 0, and choosing Alipay in the second gives 1. A third
  // order would mean that the choice created one of its own.
  expect((await shop.records<{ way: number }>('orders')).map(({ way }) => way)).toEqual([0, 1])
  // Status requests must be seen running first. Otherwise a steady number after closing would
  // prove nothing.
  await shop.requests('orderCheck', 2)
  await page.goBack()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const checks = (await shop.requests('orderCheck')).length
  await page.waitForTimeout(2000)
  // One more request is allowed, because it may have been on its way when the popup closed.
  // Continued polling would exceed this within the two seconds.
  expect((await shop.requests('orderCheck')).length).toBeLessThanOrEqual(checks + 1)
  await expect(sheet).toBeVisible()
})

test('a page that was closed while its picture was uploaded leaves no overlay open', async ({
  page,
  shop,
  open,
}) => {
  // This upload is never released, so the page is closed in the middle of its work and can't clear
  // its overlay by finishing.
  const upload = await shop.hold('upload')
  const sheet = await open('pages/v2/share', { ...(await storedLook(shop)), shareType: 1 })
  await upload.arrived()
  await sheet.getByRole('button', { name: '返回' }).click()
  await expect(sheet).toHaveCount(0)
  await expect(page.getByRole('status')).toHaveCount(0)
})

test('codes are centered on the screen, and a double tap opens them without closing them again', async ({
  page,
  open,
  shop,
}) => {
  const sheet = await open('pages/v2/share', { ...(await storedLook(shop)), shareType: 1 })
  await sheet.getByRole('button', { name: '微信好友' }).dblclick()
  const box = (await page.getByRole('dialog').boundingBox())!
  // 640 is the middle of a screen 1280 wide. A dialog of width 400 would have to start at 440.
  expect(Math.abs(box.x + box.width / 2 - 640)).toBeLessThan(2)
  // The second tap of the double tap must not close the code, but after this pause a tap beside it
  // has to.
  await page.waitForTimeout(600)
  await page.mouse.click(60, 400)
  await expect(page.getByRole('dialog')).toHaveCount(0)

  await sheet.getByRole('button', { name: '生成订单' }).click()
  await expect(page.getByRole('button', { name: '确认支付' })).toBeVisible()
  // Playwright clicks only what isn't covered, so this also shows that the back button stays
  // within reach beside the payment dialog.
  await sheet.getByRole('button', { name: '返回' }).click()
  await expect(sheet).toHaveCount(0)
})

test('a plan list whose QR code failed to load can be generated again', async ({ page, shop, open }) => {
  // The page repeats the request once by itself.
  await shop.break('uploads/images/snapshot/*', 503, 2)
  const look = await storedLook(shop, { planList: '<p>真皮</p>' })
  const sheet = await open('pages/v2/planShare', { ...look, shareType: 1 })
  await says(page, '生成失败')
  // Both failures are used up by the first request and its repetition, so this attempt gets its
  // code.
  await sheet.getByRole('button', { name: '重新生成' }).click()
  await expect(sheet.getByRole('button', { name: '保存图片' })).toBeVisible()
})

test('the phone page shows a plan list only if a plan list was shared', async ({ page, shop, open }) => {
  // The look keeps the type `bestColor` and merely carries a leftover plan list. The phone page
  // has to go by the type, not by the presence of these fields.
  const more = { planList: '<p>别的套餐</p>', planColor: '别的颜色' }
  const sheet = await open('pages/v2/share', { ...(await storedLook(shop, more)), shareType: 1 })
  await sheet.getByRole('button', { name: '微信好友' }).click()
  await page.goto(await scanOnScreen(page))
  await expect(page.getByText('沐岚NAPPA · 焦糖棕')).toBeVisible()
  await expect(page.getByText('别的颜色')).toHaveCount(0)
  await expect(page.locator('iframe')).toHaveCount(0)
})

test('a plan list is saved as a picture only when all its pictures have loaded', async ({
  page,
  shop,
  open,
}) => {
  const red = { width: 40, height: 40, channels: 3, background: '#ff0000' } as const
  await shop.store('uploads/images/leather.png', await sharp({ create: red }).png().toBuffer())
  // A list that was drawn without waiting would lack the red square, because its picture arrives
  // 1.5 seconds late.
  await shop.delay('uploads/images/leather.png', 1500)
  const planList = encodeURIComponent(`<img src="${shop.origin}/uploads/images/leather.png">`)
  const sheet = await open('pages/v2/planShare', { ...(await storedLook(shop, { planList })), shareType: 1 })
  await sheet.getByRole('button', { name: '保存图片' }).click()
  const list = (await downloadedPicture(shop, await scanOnScreen(page)))!
  const { data } = await sharp(list).raw().toBuffer({ resolveWithObject: true })
  // The JPEG has three values per point, so each multiple of 3 is the red value of one point. The
  // limits leave room for compression.
  const isRed = (_: number, i: number) =>
    i % 3 === 0 && data[i]! > 220 && data[i + 1]! < 40 && data[i + 2]! < 40
  // 40 x 40 = 1600 is the size of the original, so the square has to appear enlarged in the list.
  expect([...data].filter(isRed).length).toBeGreaterThan(40 * 40)
})

test('an order page that was closed while its list was stored creates no order', async ({
  page,
  shop,
  open,
}) => {
  // Here `stored` is the held request, not the helper of that name. The order may follow only
  // after it has been answered.
  const stored = await shop.hold('editShare')
  await open('pages/v2/planShare', { ...(await storedLook(shop, { planList: '' })), shareType: 2 })
  await stored.arrived()
  await page.goBack()
  await stored.release()
  await page.getByRole('button', { name: '打开' }).click()
  await expect(page.getByRole('button', { name: '确认支付' })).toBeVisible()
  // The one order belongs to the page opened again. If the closed page had continued after the
  // release, there would be two.
  expect(await shop.records('orders')).toHaveLength(1)
})

test('the plan list of a firm edition is stored before it is ordered or saved as a picture', async ({
  page,
  shop,
  open,
}) => {
  const planContent: Partial<PlanListContent> = {
    merge_img: `${shop.origin}/appimg/muban_1.jpg`,
    type: 'planList',
    planList: '%3Cp%3E50%25%3C%2Fp%3E',
    planTitle: '典藏版',
    product_id: 111,
    plan_id: 1,
  }
  // The two refusals match the two rounds below: the page's own attempt on opening, then the first
  // tap on the order button. The next tap succeeds.
  await shop.refuse('createShare', 0, '方案已下架', 2)
  const sheet = await open('pages/chyu/planShare', { planContent })
  const order = sheet.getByRole('button', { name: '提交订单' })
  for (const again of [() => {}, () => order.click()]) {
    await again()
    await says(page, '方案已下架')
    // The message has to disappear first, or the second round would find the one from the first.
    await expect(page.getByRole('status')).toHaveCount(0)
  }
  await order.click()
  await says(page, '提交成功')
  await expect(sheet.getByRole('img', { name: '二维码' })).toHaveCount(0)
  await sheet.getByRole('button', { name: '保存清单' }).click()
  const list = (await downloadedPicture(shop, await scanOnScreen(page)))!
  const stored = await shop.records<{ key: string }>('shares')
  // The array must match in length too, so ordering and then saving the list share one record.
  expect(stored).toMatchObject([{ product_id: 111, plan_id: 1 }])
  expect(await readQrCode(list)).toContain(`s=${stored[0]!.key}`)
})

for (const [route, record] of [
  ['pages/v2/share', 'content'],
  ['pages/v2/planShare', 'content'],
  ['pages/chyu/planShare', 'planContent'],
] as const)
  test(`${route} does not change a stored share if its content can't be read`, async ({
    page,
    shop,
    open,
  }) => {
    const { share_id } = await storedLook(shop)
    // The text breaks off inside a string, so it can't be parsed. Storing anything now would
    // replace the good content of the record.
    await open(route, { share_id, shareType: 1, [record]: '{"merge_img":"' })
    await expect(page.getByText('页面无法打开')).toBeVisible()
    // The pattern covers `createShare` as well as `editShare`.
    expect(await shop.requests('*Share')).toEqual([])
  })
