/*
 * Plays through the mat pages as a user would, from choosing car, plan and parts to sharing and
 * ordering, for floor and trunk mats. What the page shows is compared with what the shop received:
 * its records hold the shares and orders, and its request log shows how often and with which ids
 * an endpoint was called. Faults and special answers are set just before the tap that should meet
 * them. Many steps wait for a visible text first, because the next tap relies on the state that
 * this text stands for.
 */
import type { Page } from '@playwright/test'
import type { EditorShareContent } from '../src/features/share/content'
import { expect, test } from './app'
import { expectColor } from './colors'

/**
 * The name must be exact and unique. If two buttons match, the click throws instead of choosing
 * one.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const says = (page: Page, text: string) =>
  expect(page.getByRole('status').filter({ hasText: text })).toBeVisible()

test('floor mats are chosen by plan and by part, shown as a panorama, listed and ordered', async ({
  page,
  shop,
  openPage,
}) => {
  await shop.sendTexts()
  await openPage(page, '/pages/v2/foot')
  await expect(page.getByText('石墨黑内饰')).toBeVisible()
  await tap(page, '选择方案')
  await expect(page.getByText('焦糖棕 · 深空黑')).toBeVisible()
  await tap(page, '隐藏座椅')

  await tap(page, 'DIY定制')
  await expect(page.getByText('焦糖棕', { exact: true })).toBeVisible()
  await tap(page, '午夜蓝')
  await expect(page.getByText('午夜蓝', { exact: true })).toBeVisible()
  // A hidden top layer is still part of panorama, list and order.
  await tap(page, '隐藏面层')
  await expectColor(page, 'midnightBlue')

  await tap(page, '360视角')
  const panorama = page.frameLocator('iframe')
  await expect(panorama.getByText('3D效果预览')).toBeVisible()
  // The back key closes the panorama. The frame has to be gone before the menu below it is used.
  await page.goBack()
  await expect(page.locator('iframe')).toHaveCount(0)

  // If the server has no price for these parts, the list opens without one, and without a wholesale price.
  await tap(page, '更多功能')
  // The price can be missing altogether or be the text 0.00. That text is truthy in JavaScript, so
  // it has to be read as a number to count as no price.
  for (const noPrice of [null, { price: { price: '0.00', wholesale_price: '0.00' } }]) {
    await shop.answer('priceType', noPrice)
    await tap(page, '定制清单')
    await expect(page.getByRole('button', { name: '生成订单' })).toBeVisible()
    await expect(page.getByText('参考价')).toHaveCount(0)
    // This button reveals the wholesale price, so it must be absent as well.
    await expect(page.getByRole('button', { name: '#' })).toHaveCount(0)
    await page.goBack()
  }

  // If the price request is refused, the list can't be opened, but sharing works.
  await shop.refuse('priceType', 0, '价格维护中', 2)
  await tap(page, '定制清单')
  await says(page, '价格维护中')
  // Sharing asks for the price again and uses up the second refusal. The share is then stored with
  // false instead of a price, and the list opened next gets a real one.
  await tap(page, '分享定制效果')
  await expect(page.getByText('请用手机微信扫码')).toBeVisible()
  await page.goBack()
  const [unpriced] = await shop.records<{ content: string }>('shares')
  expect(JSON.parse(unpriced!.content)).toMatchObject({ type: 'diy', price: false, price_arr: false })

  await tap(page, '定制清单')
  await expect(page.getByText('参考价：￥2240')).toBeVisible()
  // The customer sees this list, so the wholesale price is hidden.
  await expect(page.getByText('MULAN')).toHaveCount(0)
  // The first tap reveals the wholesale price behind the letters MULAN, and a tap on the revealed
  // text hides it again.
  await tap(page, '#')
  await tap(page, 'MULAN1344')
  await expect(page.getByText('MULAN')).toHaveCount(0)
  await tap(page, '生成订单')
  await expect(page.getByText('微信支付')).toBeVisible()
  // The unpriced share from before is still in the records, so the last one is taken.
  const share = (await shop.records<{ content: string }>('shares')).at(-1)
  const look = JSON.parse(share!.content) as EditorShareContent
  expect(share).toMatchObject({ is_diy: 1, product_id: 701, plan_id: 70101 })
  expect(look).toMatchObject({ type: 'diy', columnAuth: 'jd', plan_title: '双层丝圈 尊享双层', price: 2240 })
  expect(look.list_arr[0]).toMatchObject({ attr_name3: 'dc', attr_title5: '午夜蓝' })
  // The top layer was hidden in the editor, but its picture must still be in the share.
  expect(look.front_img).toContainEqual(expect.stringContaining('-mc-'))
  expect(await shop.records('orders')).toHaveLength(1)
})

test('a scheme without a panorama has one as soon as its parts are shown, and keeps its price', async ({
  page,
  shop,
  openPage,
}) => {
  await openPage(page, '/pages/v2/foot')
  await tap(page, '选择方案')
  await tap(page, '石墨灰 · 炭灰（无全景）')
  await tap(page, '360视角')
  await says(page, '该方案暂无vr数据')

  // Loading the parts is enough to get a panorama, even though none of them is changed.
  await tap(page, 'DIY定制')
  await expect(page.getByText('石墨灰', { exact: true })).toBeVisible()
  await tap(page, '360视角')
  await expect(page.frameLocator('iframe').getByText('3D效果预览')).toBeVisible()
  // The address names a part and its color, so this panorama is put together from the parts and
  // not taken from the scheme.
  await expect(page.locator('iframe')).toHaveAttribute('src', /-dc-.*-shimohui-vr/)
  await page.goBack()
  await expect(page.getByRole('button', { name: '￥1680' })).toBeVisible()
  await tap(page, '更多功能')
  await tap(page, '分享定制效果')
  await expect(page.getByText('请用手机微信扫码')).toBeVisible()
  const [share] = await shop.records<{ content: string }>('shares')
  // No part was changed, so the share is still one of a plan, with the scheme's price of 1680.
  expect(JSON.parse(share!.content)).toMatchObject({ type: 'plan', price: 1680 })
})

test('a scanned plan is opened for the car that has it, and cars and interior colors can still be chosen', async ({
  page,
  openPage,
}) => {
  // The plan is matched by a pattern because the name of its button can contain more than the
  // title.
  const expectPlan = (name: RegExp) =>
    expect(page.getByRole('button', { name })).toHaveAttribute('aria-pressed', 'true')
  const missing = page.getByText('没有对应方案')
  // This plan is for the second car.
  await openPage(page, '/pages/v2/foot', { type: '360jd', id: 70203 })
  // The car opened first doesn't have plan 70203, so the page says so instead of choosing another
  // plan.
  await expect(missing).toBeVisible()
  await tap(page, '选择车型')
  await tap(page, '岸澜 TE')
  await expectPlan(/简约单层/)

  // Another interior color keeps the chosen scheme and stays in its menu.
  await tap(page, '摩卡棕')
  await expect(page.getByText('摩卡棕', { exact: true })).toBeVisible()
  await tap(page, '选择车型')
  await tap(page, '晨雾灰内饰')
  await expect(page.getByRole('button', { name: '晨雾灰内饰' })).toHaveAttribute('aria-pressed', 'true')
  // The heading shows that the menu stays open after an interior color is chosen.
  await expect(page.getByRole('heading', { name: '选择车型' })).toBeVisible()
  await tap(page, '选择方案')
  await expect(page.getByText('摩卡棕', { exact: true })).toBeVisible()

  // Once a car had the plan, others open their first one.
  await tap(page, '选择车型')
  await tap(page, '北屿 S7')
  // The scanned plan has been used once, so this car starts with its own first plan and no message
  // appears.
  await expectPlan(/尊享双层/)
  await expect(missing).toHaveCount(0)
})

test('flat mats open their first plan if they do not have the scanned one', async ({ page, openPage }) => {
  await openPage(page, '/pages/v2/foot', { type: 'pmjd', id: 70203 })
  // Unlike the 360 mats above, this kind ignores an unknown plan id without a message.
  await expect(page.getByRole('button', { name: /平面丝圈/ })).toHaveAttribute('aria-pressed', 'true')
  await expect(page.getByText('没有对应方案')).toHaveCount(0)
  await expect(page.getByRole('button', { name: '选择车型' })).toBeVisible()
})

test('a mat of the second generation is ordered at the firm’s own price', async ({
  page,
  shop,
  openPage,
}) => {
  // The script runs before the page's own scripts at every navigation, so the app finds the entry
  // when it first reads the storage.
  await page.addInitScript(() => localStorage.setItem('kit:is_factory_login', 'true'))
  await openPage(page, '/pages/v2/foot_2', { footName: '360jd' }, '13800000131')
  await tap(page, '选择方案')
  // Counting starts at 0, so this is the second plan in the stack.
  const second = page.locator('.stack > div').nth(1)
  // The first line of the entry is the plan's title. It is kept to check later that the share
  // names the same plan.
  const [plan] = (await second.innerText()).split('\n')
  await second.getByRole('button').first().click()
  await second.getByRole('button', { name: '￥' }).click()
  const price = page.getByRole('spinbutton', { name: '修改价格' })
  await price.fill('1888')
  await tap(page, '确定')
  await second.getByRole('button', { name: '￥1888' }).click()

  // A range isn't a valid price. It is refused, and the price doesn't change.
  await expect(price).toHaveValue('1888')
  // The cursor goes behind the existing digits, so the keys typed next continue 1888 to 1888-2280.
  await price.press('End')
  await price.pressSequentially('-2280')
  await price.press('Enter')
  await says(page, '请输入正确的价格')
  // The first message has to disappear. Otherwise the check after the next tap could be met by the
  // old one.
  await expect(page.getByRole('status')).toHaveCount(0)
  await tap(page, '确定')
  await says(page, '请输入正确的价格')
  await tap(page, '取消')
  // Only the valid price reached the server. The two refused attempts sent nothing.
  expect(await shop.requests('setPlanPrice')).toHaveLength(1)
  await expect(second.getByRole('button', { name: '￥1888' })).toBeVisible()
  await tap(page, '更多功能')
  await tap(page, '定制清单')
  await tap(page, '生成订单')
  await expect(page.getByText('请用沐岚车改手机端扫码')).toBeVisible()
  const [share] = await shop.records<{ content: string }>('shares')
  // The price is text here, as the firm entered it, whereas the share of a DIY mat in the first
  // test has a number.
  expect(JSON.parse(share!.content)).toMatchObject({
    price: '1888',
    plan_title: expect.stringContaining(plan!),
  })
})

test('a DIY mat has the same price on the tablet, on the phone and in the store center', async ({
  page,
  shop,
  openPage,
}) => {
  await page.addInitScript(() => localStorage.setItem('kit:is_factory_login', 'true'))
  await openPage(page, '/pages/v2/foot_2', { footName: '360jd' }, '13800000131')
  const tileOf = (title: string) => page.locator('.place').filter({ hasText: title })
  async function setPrice(title: string, price: string) {
    await tileOf(title).getByRole('button', { name: '￥' }).click()
    await page.getByRole('spinbutton', { name: '修改价格' }).fill(price)
    await tap(page, '确定')
    // Waits until the tile shows the new price, so that the next step doesn't start from the old
    // one.
    await expect(tileOf(title).getByRole('button', { name: `￥${price}` })).toBeVisible()
  }
  // The price is set before the tile is chosen, so the choice already counts with the new price.
  async function priceAndChoose(title: string, price: string) {
    await setPrice(title, price)
    await tileOf(title).getByRole('button', { name: title }).click()
  }
  await tap(page, '选择方案')
  await page.getByText('单层皮革').click()
  await priceAndChoose('简约单层', '1500')
  await tap(page, 'DIY定制')
  await priceAndChoose('菱格纹', '880')
  await tap(page, '高边')
  await priceAndChoose('超纤皮', '450')
  // These prices apply to this car and plan only.
  const scope = { product_id: 701, plan_id: 70103 }
  // The last request of each endpoint is checked. For setMtlPrice that is the one for 超纤皮, as 菱格纹
  // was priced before it.
  for (const endpoint of ['setPlanPrice', 'setMtlPrice'])
    expect((await shop.requests(endpoint)).at(-1)!.body).toMatchObject(scope)
  await tap(page, '更多功能')
  await tap(page, '分享定制效果')
  await expect(page.getByText('请用手机微信扫码')).toBeVisible()
  await page.goBack()

  // This share has the old price, so the order needs a new one.
  await tap(page, 'DIY定制')
  await setPrice('超纤皮', '500')
  await tap(page, '更多功能')
  await tap(page, '定制清单')
  // The total is 880 for 菱格纹 plus 500 for 超纤皮. The 1500 set for the plan isn't part of it, and the
  // earlier share was made when 超纤皮 still cost 450.
  await expect(page.getByText('清单总价：￥1380')).toBeVisible()
  await tap(page, '生成订单')
  await expect(page.getByText('请用沐岚车改手机端扫码')).toBeVisible()

  // Two shares exist by now. The last one belongs to the order and must show the new total on the
  // phone.
  const share = (await shop.records<{ key: string }>('shares')).at(-1)
  await page.goto(`${shop.origin}/share_web/index.html?s=${share!.key}`)
  await expect(page.getByText('参考价￥1380')).toBeVisible()
  await openPage(page, '/pages/user/index', {}, '13800000131')
  await page.getByRole('button', { name: '订单列表' }).click()
  // The order is found by plan and price together, so an order with the old total of 1330 wouldn't
  // match.
  await expect(page.getByRole('button', { name: /单层皮革 简约单层.*￥1380/ })).toBeVisible()
})

test('the list of a DIY mat contains the prices of parts that were never opened', async ({
  page,
  shop,
  openPage,
}) => {
  const prices = {
    'plan/1/2/701/70101': '2000',
    // Bottom, top, inlay, binding and high side, each with the id of the scheme's option.
    'material/1/2/701/70101/234/241': '880',
    'material/1/2/701/70101/233/251': '380',
    'material/1/2/701/70101/209/261': '120',
    'material/1/2/701/70101/235/15': '90',
    'material/1/2/701/70101/232/15': '450',
  }
  // The prices are written to the shop before the page is opened, so the app has to request them
  // and can't know them from editing.
  for (const [thing, price] of Object.entries(prices))
    await shop.insert('prices', { factory: 131, thing, price })
  await openPage(page, '/pages/v2/foot_2', { footName: '360jd' }, '13800000131')
  await tap(page, '选择方案')
  await tap(page, 'DIY定制')
  await tap(page, '午夜蓝')
  await expect(page.getByText('午夜蓝', { exact: true })).toBeVisible()

  // Without one of the prices the list stays closed. The next tap only requests the missing one.
  await shop.break('getMtlsPrice', 503)
  await tap(page, '更多功能')
  await tap(page, '定制清单')
  await says(page, '网络异常，状态码:503')
  await tap(page, '定制清单')
  // The total is 880 + 380 + 120 + 90 + 450 = 1920. The plan's own price of 2000 isn't added.
  await expect(page.getByText('清单总价：￥1920')).toBeVisible()
  const requests = await shop.requests('getMtlsPrice')
  const parts = requests.map(({ body }) => body.part_id)
  // The parts may be requested in any order, so they are sorted before they are compared. The
  // slice is a copy, which leaves the log as it was.
  expect(parts.slice(0, 5).sort()).toEqual([209, 232, 233, 234, 235])
  // Five parts were requested once, and the failed one a second time. A list that started over
  // would have sent ten requests.
  expect(parts).toHaveLength(6)
})

test('the hint at the colors of a trunk mat stays until the second color is applied', async ({
  page,
  openPage,
}) => {
  // The clock must be replaced before the page is opened, so that the page's timers run on it and
  // 20 seconds pass without waiting.
  await page.clock.install()
  await openPage(page, '/pages/v2/foot_2', { footName: 'wxd' }, '13800000131')
  const hint = page.getByText('请右侧选择款式配色')
  await expect(hint).toBeVisible()
  await page.clock.runFor(20_000)
  await expect(hint).toBeVisible()
  await tap(page, '曜石黑')
  await expect(hint).toHaveCount(0)
})

test('of three trunk layouts tapped in a row the last one is applied and shared', async ({
  page,
  shop,
  openPage,
}) => {
  // Set before the page is opened, so the very first request of the page is refused and the retry
  // button appears.
  await shop.refuse('getTrunk', 0, '维护中')
  await openPage(page, '/pages/v2/foot', { footName: 'wxd' })
  await says(page, '维护中')
  await tap(page, '重试')
  await expect(page.getByText('焦糖棕', { exact: true })).toBeVisible()
  const isWorn = (name: string) =>
    expect(page.getByRole('button', { name, exact: true })).toHaveAttribute('aria-pressed', 'true')
  // A layout without colors isn't applied, but its styles are listed.
  await shop.refuse('getTrunkColors', 0, '无权查看')
  await tap(page, '全包围款')
  await says(page, '无权查看')
  // The tapped layout failed to load its colors, so the previous one stays pressed. Choosing one
  // of the listed styles then applies the layout and the style together.
  await isWorn('平铺款')
  await tap(page, '丝圈地毯')
  await isWorn('全包围款')
  await isWorn('丝圈地毯')
  // This style belongs to the previous layout.
  await tap(page, '平铺款')
  await tap(page, '丝圈地毯')
  await isWorn('平铺款')
  await expect(page.getByRole('button', { name: '丝圈地毯' })).toHaveAttribute('aria-pressed', 'false')

  // Earlier steps have requested plans too, so the requests are counted from here.
  const before = (await shop.requests('getTrunkPlans')).length
  // The taps don't wait for an answer. The last layout differs from the one worn now, so the
  // result shows whether the last tap won.
  for (const layout of ['全包围款', '平铺款', '全包围款']) await tap(page, layout)
  await shop.requests('getTrunkPlans', before + 1)
  await tap(page, '丝圈地毯')
  await expect(page.getByText('炭灰', { exact: true })).toBeVisible()
  // Three taps led to a single further request, so the layouts passed over were never loaded.
  expect(await shop.requests('getTrunkPlans')).toHaveLength(before + 1)
  // 802 is the product of the layout tapped last, and the share below must have the same id.
  expect((await shop.requests('getTrunkColors')).at(-1)!.body.product_id).toBe(802)

  await tap(page, '更多功能')
  await tap(page, '分享定制效果')
  await expect(page.getByText('请用手机微信扫码')).toBeVisible()
  const [share] = await shop.records<{ content: string }>('shares')
  // A trunk mat has no list of parts and no front picture, so these fields are empty or false. The
  // pictures are checked by their file type only.
  expect(JSON.parse(share!.content)).toMatchObject({
    columnAuth: 'wxd',
    product_id: 802,
    detail_img: { back: expect.stringMatching(/\.(jpg|png)$/) },
    back_img: expect.stringMatching(/\.png$/),
    bx_title: '全包围款',
    plan_title: '丝圈地毯',
    color_title: '炭灰',
    front_img: false,
    list_arr: [],
    price: 460,
  })
})

test('lists that failed to load are requested again', async ({ page, shop, openPage }) => {
  await openPage(page, '/pages/v2/foot_xu', { footName: '360jd' })
  await expect(page.getByText('石墨黑内饰')).toBeVisible()
  await tap(page, '更多功能')
  // Set after the page has loaded, so the refusal meets the list of parts and not the car.
  await shop.refuse('getCustomAttrs', 0, '维护中')
  await tap(page, '自选脚垫')
  await says(page, '维护中')
  await tap(page, '重试')
  await expect(page.getByText('菱格纹')).toBeVisible()
  // The list of another part loads as well, so the failure has no effect beyond the retry.
  await tap(page, '面层')
  await expect(page.getByText('长绒面')).toBeVisible()
  // The back key leads to the editor again, where the car is still loaded.
  await page.goBack()
  await expect(page.getByText('石墨黑内饰')).toBeVisible()
})
