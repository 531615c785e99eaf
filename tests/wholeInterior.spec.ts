/*
 * Follows a whole interior from the choice of a plan to an order or a shared code, recolored by
 * zones or changed part by part. The tests start with `openPlans`, work through the menus as a
 * customer would, and read the result from the stored shares with `looks`. They tell the two ways
 * of editing apart by what is stored: zones give a look of type `hue` with the shop's list, parts
 * give type `diy` with a list of their own.
 */
import type { Page } from '@playwright/test'
import type { EditorShareContent } from '../src/features/share/content'
import { expect, test } from './app'
import { expectColor } from './colors'

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Ends with the plans on screen, since the tests go on from one of the menus there.
 */
async function openPlans(page: Page, openPage: (page: Page, path: string) => Promise<void>) {
  await openPage(page, '/pages/v2/optimization')
  await tap(page, '选择方案')
  await expect(page.getByText('焦糖棕 · 曜石黑')).toBeVisible()
}
/**
 * The content is stored as JSON text. The cast checks nothing, so the tests compare the fields
 * that they need.
 */
const looks = async (shop: { records<T>(name: string): Promise<T[]> }) =>
  (await shop.records<{ content: string }>('shares')).map(
    ({ content }) => JSON.parse(content) as EditorShareContent,
  )

test('a whole interior is recolored by zones and ordered from the plan list, whose scripts don’t run', async ({
  page,
  shop,
  openPage,
}) => {
  // The image can't load, so its handler would run without a tap, and each of the three scripts
  // would set the title to 1.
  const content =
    '<p onclick="document.title=1">手工缝制</p><img src="x" onerror="document.title=1"><script>document.title=1</script>'
  await openPlans(page, openPage)
  await tap(page, '色区搭配')
  await expect(page.getByText('焦糖棕', { exact: true })).toBeVisible()
  await tap(page, '酒红')
  await expect(page.getByText('酒红', { exact: true })).toBeVisible()
  await expectColor(page, 'wine')

  await shop.answer('getPlanList', {
    list: [
      { title: '标准清单', content: '<p>标准</p>' },
      { title: '手写清单', content },
    ],
  })
  await tap(page, '更多功能')
  await tap(page, '定制清单')
  // The first zone has the new color, and the others keep theirs.
  await expect(page.getByText('配色：酒红 + 曜石黑 + 胡桃木 + 曜石黑')).toBeVisible()
  await tap(page, '手写清单')
  await expect(page.getByText('手工缝制')).toBeVisible()
  await tap(page, '生成订单')
  await expect(page.getByText('微信支付')).toBeVisible()
  // This comes after the list was shown, when a script would already have changed the title.
  expect(await page.title()).not.toBe('1')
  const [look] = await looks(shop)
  // The order keeps the list as the shop sent it, markup included.
  expect(look).toMatchObject({ type: 'hue', columnAuth: 'yx', planList: content, price: 26800 })
  expect(await shop.records('orders')).toHaveLength(1)
})

test('the back key ends the saving of an order, and the list stays open', async ({
  page,
  shop,
  openPage,
}) => {
  await openPlans(page, openPage)
  await tap(page, '更多功能')
  await tap(page, '定制清单')
  // The order waits for this request, so holding it leaves time to press the back key.
  const saving = await shop.hold('editShare')
  await tap(page, '生成订单')
  await saving.arrived()
  await expect(page.getByText('正在保存配置...')).toBeVisible()
  await page.goBack()
  await expect(page.getByText('正在保存配置...')).toBeHidden()
  await saving.release()
  // The first order would be there before the second one.
  await tap(page, '生成订单')
  await expect(page.getByText('请选择支付方式')).toBeVisible()
  // Two taps but one order: the interrupted saving left none behind.
  expect(await shop.records('orders')).toHaveLength(1)

  // A tap beside the payment methods doesn't close them, because the next order would be a second one.
  await page.waitForTimeout(600)
  // This point lies outside the dialog, and the payment button must still be there afterwards.
  await page.mouse.click(40, 700)
  await tap(page, '确认支付')
  await expect(page.getByText('请使用微信扫码支付')).toBeVisible()
})

test('a whole interior is changed part by part and shared with these parts', async ({
  page,
  shop,
  openPage,
}) => {
  await openPlans(page, openPage)
  await tap(page, 'DIY定制')
  // The path goes from the part to a family of colors and then to the color.
  await tap(page, '座椅部位定制')
  await tap(page, '蓝绿系')
  await tap(page, '午夜蓝')
  await expect(page.getByText('午夜蓝', { exact: true })).toBeVisible()
  await expectColor(page, 'midnightBlue')

  await tap(page, '更多功能')
  await tap(page, '定制清单')
  // The list fades out at its end, which shows that it can be scrolled.
  await expect(page.getByRole('dialog').locator('.rows')).toHaveCSS('mask-image', /gradient/)
  await page.goBack()
  await tap(page, '分享定制效果')
  await expect(page.getByText('请用手机微信扫码')).toBeVisible()
  const [look] = await looks(shop)
  expect(look).toMatchObject({ type: 'diy', plan_title: '星幕整车', car_title: '北屿 S7' })
  expect(look!.list_arr).toHaveLength(6)
  // `toMatchObject` compares the length of arrays, so there must be exactly two children, while
  // the empty object accepts whatever the second one holds.
  expect(look!.list_arr[0]).toMatchObject({ named: 'zd', child: [{ attr_title5: '午夜蓝' }, {}] })
})

test('the “DIY定制” menu lists and shares the parts, also unchanged ones, and the other menus the shop’s lists', async ({
  page,
  shop,
  openPage,
}) => {
  await openPlans(page, openPage)
  await tap(page, 'DIY定制')
  await expect(page.getByText('座椅部位定制')).toBeVisible()
  await tap(page, '更多功能')
  await tap(page, '定制清单')
  await expect(page.getByRole('button', { name: '生成订单' })).toBeVisible()
  await expect(page.getByRole('button', { name: '分享清单' })).toBeVisible()
  await page.goBack()
  await tap(page, '分享定制效果')
  await expect(page.getByText('请用手机微信扫码')).toBeVisible()
  await page.goBack()
  // The list of this menu is made from the parts, without asking the shop for one.
  expect(await shop.requests('getPlanList')).toEqual([])

  await tap(page, '选择方案')
  await tap(page, '更多功能')
  await tap(page, '分享定制效果')
  await expect(page.getByText('请用手机微信扫码')).toBeVisible()
  // Two looks are stored by now: the first is from the parts menu, the last from the plan menu.
  const stored = await looks(shop)
  expect(stored[0]!.list_arr[0]).toMatchObject({ named: 'zd', child: [{}, {}] })
  // From the plan menu, the look has no parts but carries the shop's list as HTML, which the "<"
  // stands for.
  expect(stored.at(-1)).toMatchObject({ list_arr: [], planList: expect.stringContaining('<') })
})
