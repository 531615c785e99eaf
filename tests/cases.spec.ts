/*
 * Covers the pages of a case, from the description that the shop supplies as HTML to the poster
 * and the customer's page behind its QR code. Most tests first prepare the shop's answer or a
 * blocked request, then open the page and check what is visible. The description is treated as
 * foreign content: its scripts, styles and links must not affect the app around it.
 */
import sharp from 'sharp'
import { expect, test } from './app'
import { readQrCode } from './qrCode'

test('a case shows the shop’s description without its scripts', async ({ page, shop, openPage }) => {
  // The picture can't be loaded, so its error handler would set the mark on `window` if it were
  // kept.
  const description = '<p>三天完工</p><img src="x" onerror="window.harmed = true">'
  await shop.answer('getCase', { title: '焦糖棕座舱', cover_url: '', description, images_url: [] })
  await openPage(page, '/pages/v2/caseDetails', { id: 1 })
  await expect(page.getByText('三天完工')).toBeVisible()
  expect(await page.evaluate(() => 'harmed' in window)).toBe(false)
  await page.getByRole('button', { name: '分享' }).click()
  await expect(page.getByText('即将开放，敬请期待')).toBeVisible()
})

test('wide pictures of a case fit the screen and keep their proportions', async ({
  page,
  shop,
  openPage,
}) => {
  // The picture is 8 times as wide as it is high, and the checks below rest on this ratio.
  const picture = sharp({ create: { width: 800, height: 100, channels: 3, background: 'red' } })
  const body = await picture.png().toBuffer()
  await page.route('**/wide.png', (route) => route.fulfill({ contentType: 'image/png', body }))
  // Sizes given as attributes, as styles, with a height alone and with a limited width, since each
  // can distort a picture in its own way when it is made to fit.
  const sizes = [
    'width="1600" height="200"',
    'style="width: 1600px; height: 200px"',
    'style="height: 200px"',
    'style="max-width: 100%; height: 50px"',
  ]
  const description = sizes.map((size) => `<img src="${shop.origin}/wide.png" ${size}>`).join('')
  await shop.answer('getCase', { title: '焦糖棕座舱', cover_url: '', description, images_url: ['wide.png'] })
  await openPage(page, '/pages/v2/caseDetails', { id: 1 })
  // The picture from `images_url` fills the width of 1280, so its height must be 1280 / 8 = 160.
  await expect
    .poll(() => page.locator('article > img').boundingBox())
    .toMatchObject({ width: 1280, height: 160 })
  const pictures = page.locator('.text img')
  for (const picture of await pictures.all())
    await expect
      .poll(async () => {
        const { width, height } = (await picture.boundingBox())!
        return width / height
      })
      .toBeCloseTo(8)
  // The last picture is small enough to keep its height of 50, which makes it 8 x 50 = 400 wide.
  expect(await pictures.last().boundingBox()).toMatchObject({ width: 400, height: 50 })
})

test('links of a case open outside the app, and its styles don’t change the rest of the page', async ({
  page,
  shop,
  openPage,
}) => {
  // If these rules reached beyond the description, its host or a red block would cover the whole
  // screen.
  const style = ':host, .all { position: fixed; inset: 0 } .all { background: red }'
  const links = `<a href="${shop.origin}/phone">门店主页</a><a href="/">首页</a>`
  const description = `<style>${style}</style><div class="all">${links}</div>`
  await shop.answer('getCase', { title: '焦糖棕座舱', cover_url: '', description, images_url: [] })
  await openPage(page, '/pages/v2/caseDetails', { id: 1 })
  // Waiting starts before the click, or a popup that opens at once would be missed.
  const opened = page.waitForEvent('popup')
  // A dispatched event reaches the link without checking whether something lies over it.
  await page.getByText('门店主页').dispatchEvent('click')
  expect((await opened).url()).toBe(`${shop.origin}/phone`)
  await page.getByText('首页').dispatchEvent('click')
  // A real click needs a button that is present and uncovered. It therefore shows that the second
  // link didn't replace the page and that the styles stayed inside the description.
  await page.getByRole('button', { name: '分享' }).click()
  await expect(page.getByText('即将开放，敬请期待')).toBeVisible()
})

test('a case whose data is missing can be requested again', async ({ page, shop, openPage }) => {
  // The article can appear after the retry because this empty answer isn't given a second time.
  await shop.answer('getCase', null)
  await openPage(page, '/pages/v2/caseDetails', { id: 1 })
  await page.getByRole('button', { name: '重试' }).click()
  await expect(page.getByRole('article')).toBeVisible()
})

test('the poster of a case opens without the loading overlay of the page behind it', async ({
  page,
  openPage,
}) => {
  // The clock has to be replaced before the page opens, so that the timers of the page run on it.
  await page.clock.install()
  // The handler neither answers nor continues the request, so the page keeps loading.
  await page.route('**/demoShare/**', () => {})
  await openPage(page, '/pages/v2/schemeDetails', { id: 2 })
  await expect(page.getByRole('status')).toBeVisible()
  // The overlay would end by itself after 15 s.
  await page.clock.pauseAt(Date.now() + 1000)
  await page.getByRole('button', { name: '分享' }).click()
  await expect(page.getByRole('dialog')).toBeVisible()
  // Runs the timers that fall due within a second of the stopped clock, including any that opening
  // the poster has set.
  await page.clock.runFor(1000)
  await expect(page.getByRole('status')).toHaveCount(0)
})

test('the customer’s page of a case shows the phone number that staff entered', async ({
  page,
  shop,
  openPage,
}) => {
  // The poster requests the case again after a refused request.
  await shop.refuse('getCase', 0, '案例整理中')
  await openPage(page, '/pages/v2/schemeDetails', { id: 2 })
  await expect(page.getByText('案例整理中')).toBeVisible()
  await page.getByRole('button', { name: '分享' }).click()
  const panel = page.getByRole('dialog')
  // Wait until the first share is stored; otherwise the number would change it.
  await shop.requests('editShare', 1)
  await panel.getByLabel('联系电话').fill('13900000000')
  // Leaving the field stores the number, which the second request below confirms.
  await panel.getByLabel('联系电话').blur()
  await shop.requests('editShare', 2)
  // Reads the code afresh on each call, because the picture can still change after the number is
  // stored.
  const codeOf = async () => readQrCode(await panel.getByRole('img', { name: '二维码' }).last().screenshot())
  await expect.poll(codeOf).toContain('share_id=2')
  // Follows the code's address as a customer's phone would.
  await page.goto((await codeOf())!)
  await expect(page.getByRole('link', { name: '联系门店' })).toHaveAttribute('href', 'tel:13900000000')
  // The page that was opened by scanning the code shows the photo without the code.
  await expect(page.getByRole('img', { name: '二维码' })).toHaveCount(0)
  const download = page.waitForEvent('download')
  await page.getByRole('link', { name: '保存图片' }).click()
  expect((await download).url()).toMatch(/1110101_rear_/)
})
