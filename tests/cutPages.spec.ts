/*
 * Checks the two standalone pages that handle panoramas without tiles: one cuts and uploads them,
 * the other shows the uncut picture. The shop's answers are replaced by one plan with two schemes,
 * and uncut decides which of them lack tiles. The pages get the car from the query string and the
 * session from localStorage. Results are read from status texts, stored files and the mean colors
 * of screenshots.
 */
import sharp from 'sharp'
import { carOf } from '../server/shop/cars'
import { schemesOf } from '../server/shop/plans'
import { expect, LOADING_MS, test } from './app'

/** A car whose first plan has a second scheme without tiles. */
const car = carOf(101)!.record
const PLAN = 10101
/**
 * Copies the plan's first two schemes with one picture per color and marks the listed ones as
 * having no tiles. With [1010102] the first scheme keeps its own flags, since spreading false adds
 * nothing.
 */
const uncut = (ids: number[]) =>
  schemesOf(PLAN)
    .slice(0, 2)
    .map((scheme) => ({
      ...scheme,
      productColor: scheme.productColor.map((color) => ({
        ...color,
        ...(ids.includes(scheme.id) && { cube_zip: 0, is_cube: 0 }),
        productColorImage: color.productColorImage.slice(0, 1),
      })),
    }))
const plans = [
  {
    id: 1,
    title: '内饰',
    child: [{ title: '全车', plans: [{ id: PLAN, title: '星幕', named: 'xingmu', cover_path: '' }] }],
  },
]
const launch = new URLSearchParams({
  product_id: '101',
  product_named: car.named,
  brand_named: car.brand_named,
  car_named: car.car_named,
  year_named: car.year_named,
})

test('a scheme without tiles is cut and then shown, and batch cutting stops when the server refuses an archive', async ({
  page,
  shop,
  baseURL,
  openPage,
}) => {
  const scheme = 'uploads/images/product/101/10101/1010102'
  // Plain green in the 2:1 format of an equirectangular panorama. No sample scheme has to be
  // recognized later: a green view proves that the tiles came from this picture.
  const green = sharp({ create: { width: 2048, height: 1024, channels: 3, background: '#00ff00' } })
  await shop.store(`${scheme}/view_0.jpg`, await green.jpeg().toBuffer())
  const key = await shop.signIn('13800000002')
  // Init scripts run before the page's own scripts, so the session is there when the page first
  // looks for it.
  await page.addInitScript((text) => localStorage.setItem('sessionKey', text), key)
  await shop.answer('getVrPlan', plans)
  await shop.answer('getVrColors', uncut([1010102]))
  await page.goto(
    `${baseURL!.replace('127.0.0.1', 'localhost')}/static/VelnorVR_h5_v2_cut.html?${launch.toString()}`,
  )
  const status = page.getByText('状态:')
  await expect(page.getByText('焦糖棕 · 曜石黑')).toBeVisible()
  await page.getByRole('button', { name: '方案搭配' }).tap()
  await expect(page.getByRole('button', { name: '辅色' })).toBeVisible()
  await page.getByRole('button', { name: '方案推荐' }).tap()

  await page.getByRole('button', { name: '配色 2' }).tap()
  await expect(status).toHaveText('状态:切割中')
  await expect(page.getByText('全景图已上传')).toBeVisible({ timeout: LOADING_MS })
  await expect(status).toHaveText('状态:未开始')
  expect(await shop.file(`${scheme}/0/vague_0.jpg`)).toBeTruthy()

  // The refusal comes only when an archive is sent, after cutting. The status must then return to
  // 未开始 and not hang in 切割中.
  await shop.refuse('receiveColorZip', 0, '仅工厂账号可以上传')
  await page.getByRole('button', { name: '选中连切' }).tap()
  await expect(page.getByText('仅工厂账号可以上传')).toBeVisible({ timeout: LOADING_MS })
  await expect(status).toHaveText('状态:未开始')

  await openPage(page, '/pages/v2/vrInterior')
  await page.getByRole('button', { name: '北屿', exact: true }).tap()
  await page.getByRole('button', { name: /S7 2026款/ }).tap()
  await page.frameLocator('iframe').getByRole('button', { name: '配色 2' }).tap()
  await expect
    .poll(async () => {
      // An area inside the panorama. Green is the one channel that may have a mean above 128, and
      // polling gives the new tiles time to replace the earlier look.
      const clip = { x: 500, y: 300, width: 300, height: 200 }
      const { channels } = await sharp(await page.screenshot({ clip })).stats()
      return channels.slice(0, 3).map(({ mean }) => mean > 128)
    })
    .toEqual([false, true, false])
})

test('a car without tiles is shown as an equirectangular panorama', async ({ page, shop, baseURL }) => {
  const key = await shop.signIn('13800000002')
  await page.addInitScript((text) => localStorage.setItem('sessionKey', text), key)
  await shop.answer('getVrPlan', plans)
  // Both schemes lack tiles, so it doesn't matter which one the page shows first.
  await shop.answer('getVrColors', uncut([1010101, 1010102]))
  await page.goto(`${baseURL!.replace('127.0.0.1', 'localhost')}/static/footVr_cut.html?${launch.toString()}`)
  await shop.requests('*/vr_128.jpg', 1)
  await expect(page.locator('.uncut canvas')).toBeVisible()
  // This area below the panels shows brown leather if the panorama is the right way up.
  const clip = { x: 400, y: 640, width: 90, height: 60 }
  await expect
    .poll(async () => {
      // Brown has far more red than blue: means of 120 and 50 give 70, while grey or black gives
      // about 0 and keeps the poll waiting.
      const { channels } = await sharp(await page.screenshot({ clip })).stats()
      return channels[0]!.mean - channels[2]!.mean
    })
    .toBeGreaterThan(30)
})
