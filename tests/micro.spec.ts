/*
 * Takes one shopping flow through the embedded web view: a product goes on the seats, the
 * comparison is opened twice, and the result is shared. The test then checks what the share left
 * behind: the stored record, the poster picture and the public share page. Seat colors are judged
 * by mean red minus mean blue, first on the screen and later on the poster. The steps build on
 * each other, so their order matters.
 */
import sharp from 'sharp'
import { expect, LOADING_MS, test } from './app'

const url = '/static/deep.html?product_id=101&brand_title=%E5%8C%97%E5%B1%BF&car_title=S7&is_factory=0'

test('a product that was put on the seats is visible on the poster', async ({ page, openPage, shop }) => {
  await openPage(page, '/pages/v2/webView', { url })
  const editor = page.frameLocator('iframe.web-view')
  const button = (name: string) => editor.getByRole('button', { name, exact: true })
  /** Difference between the red and blue values of the seat at the lower edge. */
  const warmth = async () => {
    const clip = { x: 960, y: 770, width: 60, height: 20 }
    const { channels } = await sharp(await page.screenshot({ clip })).stats()
    return channels[0]!.mean - channels[2]!.mean
  }
  // The spot has to be clearly orange first, otherwise the later drop below 20 would prove nothing
  // about the product.
  await expect.poll(warmth, { timeout: LOADING_MS }).toBeGreaterThan(50)

  await button('产品搭配').tap()
  await button('座椅').tap({ timeout: LOADING_MS })
  await button('素面').tap()
  await button('云端素面座椅').tap()
  await button('颜色 3').tap()
  await expect.poll(warmth).toBeLessThan(20)

  await button('展开').tap()
  await button('对比').tap()
  await expect(button('关闭对比')).toBeVisible()
  // Going back has to close only the comparison. The next tap needs the editor to be still open.
  await page.goBack()
  await button('对比').tap()
  await expect(button('关闭对比')).toBeVisible()
  await button('分享').tap()
  await expect(page.locator('[data-route="pages/v2/share"]')).toBeVisible({ timeout: LOADING_MS })
  const share = (await shop.records<{ content: string; key: string }>('shares')).at(-1)!
  const content = JSON.parse(share.content) as { merge_img: string }
  expect(content).toMatchObject({ type: 'hueColor', plan_title: '全车定制 星幕 NAPPA全包' })
  // The center of the seat is orange on the poster. In the original interior, which was shown for comparison, it is grey.
  const poster = (await shop.file(content.merge_img.replace(`${shop.origin}/`, '')))!
  const middle = sharp(poster).extract({ left: 1040, top: 780, width: 60, height: 40 })
  // `stats()` reads the input picture and ignores a pending `extract`, so the cut-out is written
  // to a buffer first.
  const { channels } = await sharp(await middle.toBuffer()).stats()
  expect(channels[0]!.mean - channels[2]!.mean).toBeGreaterThan(50)

  await page.goto(`${shop.origin}/share_web/index.html?s=${share.key}`)
  await expect(page.locator('header')).toContainText('焦糖棕 · 曜石黑')
  await expect(page.getByRole('term').filter({ hasText: '云端素面座椅' })).toBeVisible()
})
