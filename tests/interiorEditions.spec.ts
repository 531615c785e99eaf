/*
 * Checks the web pages that show the interior editor in its different editions. The edition table
 * drives the tests: it decides which menus, tools and share button a page has to show. The pages
 * are opened with the same launch address, in which only the page name and, for the prices, the
 * factory flag are replaced.
 */
import { readdirSync, readFileSync } from 'node:fs'
import sharp from 'sharp'
import { carOf } from '../server/shop/cars'
import { interiorEditions, type InteriorEdition } from '../src/features/interior/editions'
import { launchAddress } from '../src/net/launches'
import { expect, isOpen, LOADING_MS, test } from './app'

/** Name of the web page that uses an edition. */
const pageOf = (name: string) =>
  readdirSync('src/static')
    .find((file) =>
      readFileSync(`src/static/${file}`, 'utf8').includes(`:edition="interiorEditions.${name}"`),
    )!
    .replace('.vue', '')

const car = carOf(101)!.record
/**
 * The record supplies most of the query, and the fields below add the names and device values the
 * page gets at launch.
 */
const launch = launchAddress('interior', {
  ...car,
  product_id: car.id,
  product_named: car.named,
  isIos: 0,
  safe_left: '0.00upx',
  safe_bottom: '0.00upx',
  is_factory: 0,
})

// Tests are created from the table, so a new edition gets one without a change here. It needs a
// page in `src/static` that names it, otherwise `pageOf` throws.
for (const [name, edition] of Object.entries<InteriorEdition>(interiorEditions)) {
  test(`the page "${name}" shows the car and its menus, and shares a look`, async ({ page, openPage }) => {
    const url = launch.replace('VelnorVR_h5_v2', pageOf(name))
    await openPage(page, '/pages/v2/webView', { url })
    const editor = page.frameLocator('iframe.web-view')
    await expect(editor.getByRole('group', { name: '配色' }).getByRole('button')).not.toHaveCount(0)
    await expect(editor.getByRole('status')).toHaveCount(0, { timeout: LOADING_MS })

    const { menus, share, bars } = edition
    // An array in `toHaveText` checks the number and order of the buttons too, so a menu that the
    // edition excludes makes the test fail.
    await expect(editor.getByRole('navigation', { name: '菜单' }).getByRole('button')).toHaveText([
      '选择方案',
      ...(menus.zones === 'never' ? [] : ['色区搭配']),
      ...(menus.diy === 'never' ? [] : ['DIY定制']),
      ...(menus.myPlans === 'never' ? [] : ['我的方案']),
      ...(menus.toExterior ? ['回到外观'] : []),
    ])
    // Only factory accounts may set prices.
    await expect(editor.getByText('￥点击编辑价格')).toHaveCount(0)
    // This area isn't covered by a panel and shows brown leather in the first scheme.
    const clip = { x: 400, y: 640, width: 90, height: 60 }
    await expect
      .poll(async () => {
        // Compares red with blue: 140 and 90 differ by 50 and pass, while a gray or empty area
        // gives about 0.
        const { channels } = await sharp(await page.screenshot({ clip })).stats()
        return channels[0]!.mean - channels[2]!.mean
      })
      .toBeGreaterThan(30)

    if (bars.tools === 'tray') await editor.getByRole('button', { name: '展开' }).tap()
    const button = editor.getByRole('button', { name: '分享', exact: true })
    // The neighboring tool has to be visible first. Otherwise a missing share button could just
    // mean that the tools aren't shown yet.
    await expect(editor.getByRole('button', { name: '对比', exact: true })).toBeVisible()
    await expect(button).toHaveCount(share.kinds.length > 0 ? 1 : 0)
    if (share.kinds.length === 0) return
    await button.tap()
    await isOpen(page, 'pages/v2/share')
  })
}

test('a factory account sets prices for the parts of a plan', async ({ page, openPage, shop }) => {
  const url = launch.replace('VelnorVR_h5_v2', pageOf('ownPrices')).replace('is_factory=0', 'is_factory=1')
  await openPage(page, '/pages/v2/webView', { url })
  const editor = page.frameLocator('iframe.web-view')
  await editor.getByRole('button', { name: '￥点击编辑价格' }).nth(1).tap()
  await editor.getByLabel('座椅').fill('12800')
  await editor.getByLabel('方向盘').fill('980')
  await shop.answer('setPlanPrice', null)
  await editor.getByRole('button', { name: '确定' }).tap()
  // The plan's button now shows the sum of its parts, 12800 + 980 = 13780.
  await editor.getByRole('button', { name: '￥13780' }).tap()

  await expect(editor.getByLabel('座椅')).toHaveValue('12800')
  // Typing at the end turns 980 into `980-1280`, which isn't a number. The dialog has to stay open
  // with a message.
  await editor.getByLabel('方向盘').press('End')
  await editor.getByLabel('方向盘').pressSequentially('-1280')
  await editor.getByRole('button', { name: '确定' }).tap()
  await expect(editor.getByText('请输入正确的价格')).toBeVisible()
  await expect(editor.getByLabel('座椅')).toBeVisible()
  // Read after the rejected input, so an empty `more` proves that only the first, valid prices
  // were sent.
  const [saved, ...more] = await shop.requests('setPlanPrice')
  expect(more).toEqual([])
  // The prices travel as a JSON string with numbers in it. A part whose field was left empty is
  // sent as 0.
  expect(saved!.body).toMatchObject({ plan_id: '10102', price: '{"zd":12800,"jd":0,"bt":980}' })
})
