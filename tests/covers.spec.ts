/*
 * Drives the seat cover and steering wheel editors in a browser against the sample shop, and
 * compares what the screen shows with what the shop recorded. The tests cover a full order, a
 * price set by a firm, leaving the editor during a request, and recovery after failed requests or
 * pictures. Faults are set up just before the tap that meets them. A later tap then has to succeed
 * without a reload.
 */
import type { Page } from '@playwright/test'
import type { EditorShareContent } from '../src/features/share/content'
import { expect, test } from './app'
import { expectColor } from './colors'

/**
 * The exact name matters, because the names of plans, colors and buttons can contain one another.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const says = (page: Page, text: string) =>
  expect(page.getByRole('status').filter({ hasText: text })).toBeVisible()

test('seat covers are chosen by plan and by part, listed and ordered', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await signIn(page)
  await openApp(page)
  await page.getByRole('button', { name: '座舱精品' }).click()
  await page.getByRole('button', { name: '座套定制' }).click()
  await expect(page.getByText('石墨黑内饰')).toBeVisible()

  await tap(page, '选择方案')
  await expect(page.getByText('焦糖棕 · 象牙白')).toBeVisible()
  await expectColor(page, 'brown')

  await tap(page, 'DIY定制')
  await tap(page, '午夜蓝')
  await expect(page.getByText('午夜蓝')).toBeVisible()
  await expectColor(page, 'midnightBlue')

  // Another original color of the car doesn't change the chosen covers.
  await tap(page, '选择版型')
  // The interior is switched after the covers were chosen, so the share checked below must hold
  // both: midnight blue in its list and a car picture from interior/1.
  await tap(page, '沙丘米内饰')
  await expect(page.getByText('沙丘米内饰')).toBeVisible()
  await tap(page, '更多功能')
  await tap(page, '定制清单')
  await tap(page, '生成订单')
  await expect(page.getByText('微信支付')).toBeVisible()

  const [share] = await shop.records<{ content: string; is_diy: number }>('shares')
  const look = JSON.parse(share!.content) as EditorShareContent
  // Picking a color under DIY定制 makes this a share of type diy, with is_diy 1, although the covers
  // began as a ready scheme of the plan.
  expect(share!.is_diy).toBe(1)
  expect(look).toMatchObject({ type: 'diy', columnAuth: 'zd', plan_title: '沐岚NAPPA 星幕菱格', price: 3680 })
  expect(look.list_arr).toHaveLength(6)
  expect(look.list_arr[0]).toMatchObject({ attr_name3: 'zt', attr_title5: '午夜蓝' })
  expect(look.detail_img!.back).toContain('/interior/1/car.jpg')
  expect(await shop.records('orders')).toHaveLength(1)
})

test('a firm sets its own price, and a refused price changes nothing', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await signIn(page, '13800000131')
  await openApp(page)
  async function openPlans() {
    await page.getByRole('button', { name: '方向盘套' }).click()
    await tap(page, '选择方案')
    await expect(page.getByRole('button', { name: '翻毛运动' })).toBeVisible()
  }
  const unpriced = page.getByRole('button', { name: '￥点击编辑价格' })
  // Prices can only be set after signing in as a factory.
  await openPlans()
  // A count of 0 would also hold before the list is drawn. It means something here because
  // openPlans has waited for a plan to be visible.
  await expect(unpriced).toHaveCount(0)
  await page.evaluate(() => localStorage.setItem('kit:is_factory_login', 'true'))
  await page.reload()
  await openPlans()
  await tap(page, '翻毛运动')
  await expect(page.getByText('曜石黑翻毛')).toBeVisible()
  // The share that was made before has no price yet.
  await tap(page, '更多功能')
  await tap(page, '分享定制效果')
  await expect(page.getByText('请用手机微信扫码')).toBeVisible()
  await page.goBack()
  await tap(page, '选择方案')
  // A locator is looked up anew at each use. Once this plan has a price, its button no longer
  // matches the unpriced name and nth(1) would point at another plan, so the saved price is
  // checked by its own name, ￥888.
  const line = unpriced.nth(1)
  await line.click()
  await page.getByRole('spinbutton', { name: '修改价格' }).fill('888')
  // The refusal meets the first tap on 确定. The dialog stays open with 888 still filled in, so the
  // second tap sends the price without typing it again.
  await shop.refuse('setPlanPrice', 0, '价格已锁定')
  await tap(page, '确定')
  await says(page, '价格已锁定')
  await expect(line).toHaveText('￥点击编辑价格')
  await tap(page, '确定')
  await expect(page.getByRole('button', { name: '￥888' })).toBeVisible()

  await tap(page, '更多功能')
  await tap(page, '定制清单')
  await tap(page, '生成订单')
  await expect(page.getByText('请用沐岚车改手机端扫码')).toBeVisible()
  // An earlier share was recorded before the price was set, so the newest one is taken. Its price
  // is the text '888' as typed, whereas the unedited price in the first test is the number 3680.
  const share = (await shop.records<{ content: string }>('shares')).at(-1)
  expect(JSON.parse(share!.content)).toMatchObject({
    columnAuth: 'bt',
    plan_title: expect.stringContaining('翻毛运动'),
    price: '888',
  })
})

test('an editor that was closed while loading shows no message on the home, and the back key cancels a share', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await signIn(page)
  await openApp(page)
  const openEditor = async () => {
    await page.getByRole('button', { name: '座舱精品' }).click()
    await page.getByRole('button', { name: '方向盘套' }).click()
  }
  // Holding the account request keeps the first editor in its loading state. The test waits until
  // the request has arrived before going back, otherwise the editor could be closed before it
  // asked for anything.
  const account = await shop.hold('userInfo')
  await openEditor()
  await account.arrived()
  await page.goBack()
  await account.release()
  await openEditor()
  await expect(page.getByText('石墨黑内饰')).toBeVisible()
  // The editor was opened twice, but the shapes were requested once: the closed editor must not go
  // on to load them when its account answer comes late.
  expect(await shop.requests('getSteeringWheel')).toHaveLength(1)

  await tap(page, '选择方案')
  await expect(page.getByText('曜石黑 · 焦糖棕')).toBeVisible()
  await tap(page, '更多功能')
  const share = await shop.hold('createShare')
  await tap(page, '分享定制效果')
  await share.arrived()
  await page.goBack()
  await share.release()
  await expect(page.getByRole('status')).toHaveCount(0)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // This tap also proves that the cancelled share left nothing behind that covers the page.
  await tap(page, '定制清单')
  await expect(page.getByRole('button', { name: '生成订单' })).toBeVisible()
})

test('every failed request can be repeated with the next tap', async ({ page, shop, openPage }) => {
  await shop.break('getSteeringWheel', 500)
  await openPage(page, '/pages/v2/steeringWheel')
  await page.getByRole('button', { name: '重试' }).click()
  await expect(page.getByText('石墨黑内饰')).toBeVisible()

  await shop.refuse('getSteeringWheelPlans2', 0, '维护中')
  await tap(page, '选择方案')
  await says(page, '维护中')
  await expect(page.getByRole('button', { name: '重试' })).toBeVisible()
  // No plan could be loaded, so there is nothing to share and the editor asks for a plan.
  // Returning to 选择方案 then requests the list again.
  await tap(page, '更多功能')
  await tap(page, '分享定制效果')
  await says(page, '请选择方案')
  await tap(page, '选择方案')
  await expect(page.getByText('曜石黑 · 焦糖棕')).toBeVisible()

  await shop.refuse('getSteeringWheelColors', 0, '无权查看')
  await tap(page, '翻毛运动')
  await says(page, '无权查看')
  // The colors of the tapped plan were refused, so the previous plan must stay marked. Otherwise
  // the marked plan and the covers on screen would differ.
  await expect(page.getByRole('button', { name: '匠心手缝' })).toHaveAttribute('aria-pressed', 'true')
  await tap(page, '翻毛运动')
  await expect(page.getByText('曜石黑翻毛')).toBeVisible()
})

test('a damaged picture leaves the old look on screen, and the next tap downloads it again', async ({
  page,
  shop,
  openPage,
}) => {
  await openPage(page, '/pages/v2/seatDetail')
  await tap(page, '选择方案')
  await expect(page.getByText('焦糖棕 · 象牙白', { exact: true })).toBeVisible()
  // An empty file with status 200.
  const damaged = await shop.break('uploads/images/product/*', 200, 99)
  await tap(page, '酒红 · 曜石黑')
  await says(page, '图片加载失败')
  await expect(page.getByText('焦糖棕 · 象牙白', { exact: true })).toBeVisible()
  await expectColor(page, 'brown')
  // The fault was set for 99 requests and would also hit the next tap. With it gone, the wine
  // covers appear only if the picture is really fetched again and the empty file isn't reused.
  await shop.release(damaged)
  await tap(page, '酒红 · 曜石黑')
  await expect(page.getByText('酒红 · 曜石黑', { exact: true })).toBeVisible()
  await expectColor(page, 'wine')
})
