import sharp from 'sharp'
import { carOf } from '../server/shop/cars'
import { launchAddress } from '../src/net/launches'
import { expect, LOADING_MS, test } from './app'

const car = carOf(111)!.record
const url = launchAddress('aviationSeat', {
  ...car,
  product_id: car.id,
  product_named: car.named,
  seat_id: 1,
  brand_car_title: '头等舱 & 座椅',
  isIos: 0,
  safe_left: '0.00upx',
  safe_bottom: '0.00upx',
})

test('an aviation seat is shown in the car, and its parts are recolored in the side view', async ({
  page,
  shop,
  openPage,
}) => {
  // This face isn't visible at first, but its loss is reported with a retry.
  await shop.break('*/vr_null_bg/cube_4.jpg', 404, 9)
  await openPage(page, '/pages/v2/webView', { url })
  const seat = page.frameLocator('iframe.web-view')
  await expect(seat.getByRole('button', { name: '返回' })).toHaveText('头等舱 & 座椅')
  /** Difference between the red and blue values of an area that no panel covers. */
  const warmth = async (clip: { x: number; y: number; width: number; height: number }) => {
    const { channels } = await sharp(await page.screenshot({ clip })).stats()
    return channels[0]!.mean - channels[2]!.mean
  }
  // This area shows the brown center of the front seats, or the floor mats if the seats are hidden.
  const middle = { x: 460, y: 300, width: 50, height: 60 }
  await seat.getByRole('button', { name: '隐藏座椅' }).tap({ timeout: LOADING_MS })
  await expect.poll(() => warmth(middle)).toBeLessThan(30)
  await seat.getByRole('button', { name: '显示座椅' }).tap()
  await expect.poll(() => warmth(middle)).toBeGreaterThan(60)

  const isMissing = seat.getByText('图片加载失败')
  await expect(isMissing).toBeVisible()
  // The back key ends the first loading of the side view and returns to the panorama.
  const late = await shop.hold('getAviationAttrs')
  await seat.getByRole('button', { name: '侧面改色' }).tap()
  await late.arrived()
  await page.goBack()
  await expect(isMissing).toBeVisible()
  await late.release()
  await seat.getByRole('button', { name: '侧面改色' }).tap()
  await expect(isMissing).toBeHidden()
  await seat.getByRole('button', { name: 'DIY改色' }).tap()
  const red = seat.getByRole('button', { name: '赤霞红' })
  await red.tap({ timeout: LOADING_MS })
  await expect(red).toHaveAttribute('aria-pressed', 'true')
  await expect.poll(() => warmth({ x: 900, y: 135, width: 40, height: 30 })).toBeGreaterThan(60)
  // The back key returns from the side view to the panorama.
  await page.goBack()
  await expect(seat.getByRole('button', { name: '侧面改色' })).toBeVisible()
  await expect(isMissing).toBeVisible()
  // The chosen colors would be lost, so leaving the page needs a confirmation.
  await page.goBack()
  await seat.getByRole('button', { name: '取消' }).tap()
  await seat.getByRole('button', { name: '返回' }).tap()
  await expect(seat.getByText('退出后当前定制效果将消失，是否退出')).toBeVisible()
})
