/*
 * Checks the pages that turn a finished look into a poster, a price list or a picture. The look is
 * passed to a page in its query, mostly as JSON. The tests then read the QR codes from screenshots
 * and follow them to the stored picture, as a phone would. What the shop has stored is compared
 * with what the codes contain, so that the screen, the picture and the records have to agree.
 */
import type { Page } from '@playwright/test'
import type { ExteriorShareContent, PriceListEntry } from '../src/features/share/content'
import { expect, test } from './app'
import { readQrCode } from './qrCode'
import type { Shop } from './shop'

/**
 * The type also serves as product id. Type 19, the livery, has no color. The "#" in the other
 * color title would cut off an address if it weren't encoded.
 */
const entry = (type_id: number, type_title: string, plan_title: string, price: number): PriceListEntry => ({
  type_id,
  type_title,
  brand_title: '澜膜',
  plan_title,
  color_title: type_id === 19 ? '' : '钛灰 #7',
  price,
  product_id: type_id,
  color_id: 1,
})

/** Share content of a customized car, as the editor passes it to the share page. */
const lookOf = (shop: Shop, more: Partial<ExteriorShareContent> = {}): Partial<ExteriorShareContent> => ({
  columnAuth: '3d',
  merge_img: `${shop.origin}/appimg/muban_1.jpg`,
  brand_car_title: '云栈 V9',
  plan_title: '珠光 100% 系列',
  share_planColor_arr: [{ title: '冰川白' }, { title: '钛灰 #7' }],
  share_planColor_index: 1,
  list_title: [
    entry(9, '改色膜', '珠光系列', 12800),
    entry(11, '轮毂', '锻造十辐', 13800),
    entry(19, '拉花', '山海', 0),
  ],
  totalPrice: 26600,
  userInfo: false,
  ...more,
})
/**
 * Reads the records anew on each call, since the pages change them during a test.
 */
const storedShares = (shop: Shop) =>
  shop.records<{ id: number; content: string; plan_id: unknown; key: string }>('shares')
/**
 * The poll only waits until the code can be read and doesn't return it, so the code is read once
 * more afterwards.
 */
const codeOnScreen = async (page: Page) => {
  const code = page.getByRole('dialog').getByRole('img', { name: '二维码' })
  await expect.poll(async () => readQrCode(await code.screenshot())).toBeTruthy()
  return (await readQrCode(await code.screenshot()))!
}
/** Returns the path of the picture that a download code leads to. */
const downloadedPicture = (shop: Shop, address: string) => {
  // The picture's address is the last part of the code, so everything after this start is its
  // path: "…img_path=<origin>/uploads/a.png" gives "uploads/a.png".
  const start = `${shop.origin}/share_web/downloadImg.html?img_path=${shop.origin}/`
  // Without this check, a code with another address would be cut at the same length and give a
  // meaningless path.
  expect(address.startsWith(start)).toBe(true)
  return shop.file(address.slice(start.length))
}
const says = (page: Page, text: string) =>
  expect(page.getByRole('status').filter({ hasText: text })).toBeVisible()

// The first route gets the whole look, the second one only the address of its picture. Both must
// lead to the same look on the phone, which therefore has to come from the stored share.
for (const [route, own] of [
  ['appearance_share', (look: object) => ({ content: JSON.stringify(look) })],
  [
    'appearance_share_2',
    ({ merge_img }: Partial<ExteriorShareContent>) => ({ merge_img: String(merge_img) }),
  ],
] as const)
  test(`${route}: the code on the exterior poster opens the look on a phone`, async ({
    page,
    shop,
    openPage,
  }) => {
    const look = lookOf(shop)
    const record = { user_id: 101, product_id: 111, plan_id: 1, content: JSON.stringify(look), key: 'look' }
    // The share must exist before the page is opened, because its id is part of the query.
    const { id } = await shop.insert('shares', record)
    // If the company weren't encoded, the phone could read 9 as the share id, or lose everything
    // after "#".
    const shopData = { company: 'A&share_id=9#%有限公司', phone: '13800000001', shareType: 0, share_id: id }
    await openPage(page, `/pages/v2/${route}`, { ...shopData, ...own(look) })
    await page.getByRole('button', { name: '保存图片' }).click()
    // There are two codes: the one on the screen leads to the poster file, and the one on the
    // poster leads to the look.
    const poster = (await downloadedPicture(shop, await codeOnScreen(page)))!
    await page.goto((await readQrCode(poster))!)
    await expect(page.getByRole('heading', { name: '珠光 100% 系列' })).toBeVisible()
    await expect(page.getByText('澜膜 · 珠光系列 · 钛灰 #7')).toBeVisible()
    await expect(page.getByText('￥26600')).toBeVisible()
  })

test('a price list is saved as a picture and can be ordered again after "取消"', async ({
  page,
  shop,
  openPage,
}) => {
  // The plan id is the text "false", not a boolean, and must be stored unchanged.
  const query = { content: JSON.stringify(lookOf(shop, { is_tz: true })), product_id: 111, plan_id: 'false' }
  await openPage(page, '/pages/v2/appearance_list', query)
  // A livery is listed in place of the film below it.
  await expect(page.getByText('· 轮毂')).toBeVisible()
  // Only the row of the film is left out. Its price still counts: 12800 + 13800 + 0 = 26600.
  await expect(page.getByText('· 改色膜')).toHaveCount(0)
  await expect(page.getByText('￥0')).toHaveCount(0)
  await expect(page.getByText('参考总价：￥26600')).toBeVisible()

  await page.getByRole('button', { name: '保存清单' }).click()
  const address = await codeOnScreen(page)
  const [share] = await storedShares(shop)
  expect(share!.plan_id).toBe('false')
  expect(await readQrCode((await downloadedPicture(shop, address))!)).toContain(`s=${share!.key}`)
  // The path is read again in each round of the poll, as it may be added to the share after the
  // code has appeared.
  const listPath = async () =>
    (JSON.parse((await storedShares(shop))[0]!.content) as ExteriorShareContent).list_path
  await expect.poll(async () => address.endsWith(`=${await listPath()}`)).toBe(true)

  await page.getByRole('button', { name: '关闭' }).click()
  await page.getByRole('button', { name: '提交订单' }).click()
  await page.getByRole('radio', { name: '线下支付' }).click()
  // The first order is already stored at this point and stays after the cancellation, so two
  // orders are expected below.
  await page.getByRole('button', { name: '取消' }).click()
  await page.getByRole('button', { name: '提交订单' }).click()
  // No payment method is chosen this time. The earlier choice has to be enough.
  await page.getByRole('button', { name: '确认支付' }).click()
  const orders = await shop.records<{ order_no: string; share_id: number }>('orders')
  // Both orders refer to the share that was made when the list was saved, so ordering again must
  // not create another one.
  expect(orders.map(({ share_id }) => share_id)).toEqual([share!.id, share!.id])
  await expect.poll(() => codeOnScreen(page)).toBe(`odd${orders[1]!.order_no}`)
})

test('after a refused share, the next order of a price list has its code on the picture', async ({
  page,
  shop,
  openPage,
}) => {
  // Has to be set before the page is opened, because the page creates its share on opening. The
  // later steps need each refusal to cover a single request.
  await shop.refuse('createShare', 0, '分享已达上限')
  await openPage(page, '/pages/v2/appearance_list', { content: JSON.stringify(lookOf(shop)) })
  await says(page, '分享已达上限')
  await shop.refuse('shareQrcode', 0, '请稍后再试')
  await page.getByRole('button', { name: '提交订单' }).click()
  await says(page, '请稍后再试')
  // Without a code for the picture there must be no order either, or the next attempt would leave
  // two.
  expect(await shop.records('orders')).toEqual([])
  await page.getByRole('button', { name: '提交订单' }).click()
  await expect(page.getByText('请选择支付方式')).toBeVisible()
  const [share, ...more] = await storedShares(shop)
  // `more` must be empty: the share from the failed attempt is used again, and there is exactly
  // one order.
  expect([more, await shop.records('orders')]).toMatchObject([[], [{ share_id: share!.id }]])
  const { list_path } = JSON.parse(share!.content) as ExteriorShareContent
  // `list_path` is a full address, while the shop expects a path without the leading slash.
  const list = (await shop.file(new URL(String(list_path)).pathname.slice(1)))!
  expect(await readQrCode(list)).toContain(`s=${share!.key}`)
})

/**
 * The mat has one part with its own attributes, the seat has none. The first page below must leave
 * out the seat because it has no parts.
 */
const rowsInside = [
  {
    named: 'jd',
    title: '脚垫',
    child: [
      {
        attr_name3: 'dc',
        attr_title3: '底层',
        attr_title4: '丝圈',
        attr_title5: '墨黑',
        attr_title7: '菱格',
      },
    ],
  },
  { named: 'zd', title: '座椅', child: [] },
]
// Both routes get the same look but show different parts of it. The custom color "#12ab9f" is
// expected in place of the title of the film's color.
for (const { route, broken, status, shows, hides } of [
  {
    route: '/pages/v2/appearance_share_inToOut',
    broken: 'appimg/muban_2.jpg',
    status: 404,
    shows: ['车身 珠光 100% 系列  #12ab9f', '锻造十辐', '枪灰', '内饰(行政系列)', '底层纹理：', '菱格'],
    hides: ['座椅'],
  },
  {
    route: '/pages/shlg/appearance_list',
    broken: 'uploads/missing.jpg',
    status: 500,
    shows: ['行政系列', '车身  珠光 100% 系列  #12ab9f', '锻造十辐  枪灰'],
    hides: ['菱格'],
  },
])
  test(`${route} is saved as a picture, also if the CDN lacks the scheme’s picture and ${broken} failed at first`, async ({
    page,
    shop,
    openPage,
  }) => {
    // The file has to fail before the page is opened. The returned value is needed to end this
    // failure later.
    const failure = await shop.break(broken, status, 9)
    const cover = {
      appearance_path: `${shop.origin}/appimg/muban_1.jpg`,
      interior_path: `${shop.origin}/appimg/muban_2.jpg`,
    }
    const look = lookOf(shop, {
      list_cover: cover,
      diy_color: '#12ab9f',
      hub: { title: '锻造十辐', productColors: [{ title: '枪灰' }] },
      interior_plan_title: '行政系列',
      list_image_path: 'uploads/missing.jpg',
      content_interior: { list_arr: rowsInside },
    })
    await openPage(page, route, { content: JSON.stringify(look) })
    await says(page, '加载图片错误')
    for (const text of shows) await expect(page.getByText(text, { exact: true }).first()).toBeVisible()
    // These texts are matched as parts, so they mustn't appear within a longer text either.
    for (const text of hides) await expect(page.getByText(text)).toHaveCount(0)
    // The failure has to end before the reload, or the button would come back.
    await shop.release(failure)
    await page.getByRole('button', { name: '重新加载' }).click()
    await expect(page.getByRole('button', { name: '重新加载' })).toHaveCount(0)
    // Checked once the reload button is gone, since a count of zero would also hold before loading
    // has ended. A picture that can't be had is left out.
    await expect(page.getByRole('img', { name: '内饰' })).toHaveCount(0)
    await page.getByRole('button', { name: '保存清单图' }).click()
    expect(await downloadedPicture(shop, await codeOnScreen(page))).toBeTruthy()
    // Unlike the price list above, these pages save their picture without creating a share.
    expect(await storedShares(shop)).toHaveLength(0)
  })
