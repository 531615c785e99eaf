/*
 * Checks the panorama of floor mats in the browser, from cutting one picture into cube faces to
 * viewing them in a frame above the editor. For the cutting, a picture with a known color in each
 * direction is generated and stored in the shop, and the middle pixel of each resulting face is
 * compared with it. The other tests cover the timing of a color change, the back key and faces
 * that don't load. Failures are caused at the shop or in the browser, and the same page then has
 * to recover.
 */
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { expect, LOADING_MS, test } from './app'

/**
 * Takes the first match because some names occur more than once on the page, and a click on
 * several matches would throw.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click()
const says = (page: Page, text: string, timeout?: number) =>
  expect(page.getByRole('status').filter({ hasText: text })).toBeVisible({ timeout })
/** The page with the panorama, which is shown above the editor. */
const panorama = (page: Page) => page.frameLocator('iframe')

const FOLDER = 'uploads/images/product/701/70101/7010104/'
/** Colors of the faces in front, right, behind and left. */
const SIDES = [
  [200, 30, 30],
  [30, 200, 30],
  [30, 30, 200],
  [200, 200, 30],
]
const GROUND = [120, 60, 180]

/**
 * Draws a panorama twice as wide as high. Rows 0 to 63 stay transparent because the buffer starts
 * with zeros, rows 64 to 191 show the sides, and rows 192 to 255 show the ground.
 */
function sixColors() {
  const [width, height] = [512, 256]
  const pixels = Buffer.alloc(width * height * 4)
  for (let y = height / 4; y < height; y++)
    for (let x = 0; x < width; x++) {
      // The front is in the middle: column 256 gives 0, 384 gives 1 and 128 gives 3. Columns 0 and
      // 511 both give 2, as the back is split between the two edges. Adding 4 keeps the remainder
      // from being negative.
      const side = (Math.round((x / width - 0.5) * 4) + 4) % 4
      pixels.set([...(y < (height * 3) / 4 ? SIDES[side]! : GROUND), 255], (y * width + x) * 4)
    }
  return sharp(pixels, { raw: { width, height, channels: 4 } })
    .png()
    .toBuffer()
}
/**
 * Reads the pixel at half the height and half the width. The factor 4 requires an image with an
 * alpha channel, and even sizes keep the index whole.
 */
async function middleOf(file: Buffer) {
  const { data, info } = await sharp(file).raw().toBuffer({ resolveWithObject: true })
  return [...data.subarray((info.width * (info.height / 2) + info.width / 2) * 4)].slice(0, 4)
}

test('cutting a scheme’s panorama shows each error, and the next attempt works', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  // The folder already ends with a slash, so the file name follows directly.
  await shop.store(`${FOLDER}vr.png`, await sixColors())
  await signIn(page, '13800000002')
  await openApp(page)
  await page.getByRole('button', { name: '全景切图' }).click()
  await says(page, '请右侧选择原车颜色')
  await tap(page, '方案推荐')
  await tap(page, '石墨灰 · 炭灰（无全景）')
  await says(page, '需要切割')
  await tap(page, '360视角')
  await says(page, '该方案暂无vr数据')
  // Opening the parts doesn't replace the scheme's panorama, which staff want to check.
  await tap(page, 'DIY定制')
  await expect(page.getByRole('button', { name: '荔枝纹' })).toBeVisible()
  await tap(page, '方案推荐')

  // The first attempt fails at reading the picture, the second at the upload. Each fault lasts for
  // one attempt, so the third one succeeds.
  await shop.break(`${FOLDER}vr.png`, 404)
  await tap(page, '切割')
  await says(page, '全景图切割失败，请重试')
  await shop.break('receiveColorZip', 500)
  await tap(page, '切割')
  await says(page, '上传失败，请重试', LOADING_MS)
  await tap(page, '切割')
  await says(page, '全景图已上传', LOADING_MS)

  // The index is the number of the face: 0 to 3 are the sides, 4 is the top, which has no color
  // and must be transparent, and 5 is the ground.
  for (const [face, color] of [...SIDES, undefined, GROUND].entries()) {
    const seen = await middleOf((await shop.file(`${FOLDER}0/cube${face}.png`))!)
    // Resampling can change the values slightly.
    if (color) [...color, 255].forEach((value, i) => expect(Math.abs(seen[i]! - value)).toBeLessThan(4))
    else expect(seen[3]).toBe(0)
  }
  expect(await shop.file(`${FOLDER}1/cube5.png`)).toBeDefined()

  // The new panorama can be opened immediately.
  await tap(page, '360视角')
  await expect(panorama(page).getByText('尊享双层')).toBeVisible()
  // The folder is passed inside the query, where its slashes are encoded as %2F.
  await expect(page.locator('iframe')).toHaveAttribute('src', /%2F701%2F70101%2F7010104%2F0%2F/)
  await expect(panorama(page).getByRole('button', { name: '隐藏面层' })).toBeVisible({ timeout: LOADING_MS })
  await panorama(page).getByRole('button', { name: '返回' }).click()
  await expect(page.getByText('3D效果预览')).toBeHidden()
  await expect(page.getByText('石墨灰 · 炭灰（无全景）')).toBeVisible()
})

test('a mat is designed part by part, priced, listed and shown as a panorama', async ({ page, openPage }) => {
  await openPage(page, 'pages/v2/footMat')
  await tap(page, '底层')
  // Each color family shows its colors.
  await expect(page.getByRole('group', { name: '色系' }).locator('.shown')).toHaveCount(5)
  await tap(page, '荔枝纹')
  await tap(page, '￥780')
  await expect(page.getByText('参考价：￥780')).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('dialog')).toBeHidden()
  await tap(page, '面层')
  await tap(page, '￥1160')
  await expect(page.getByRole('dialog').getByText('脚垫面层')).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('dialog')).toBeHidden()

  // The panorama waits until the color tapped before is applied.
  const lookAround = await page.getByRole('button', { name: '360视角' }).elementHandle()
  // Both clicks run in one task of the page, so the color can't be applied in between. Two
  // separate taps would leave time for that.
  await page.getByRole('button', { name: '可可棕' }).evaluate((color: HTMLElement, next) => {
    color.click()
    ;(next as HTMLElement).click()
  }, lookAround)
  await expect(page.locator('iframe')).toHaveAttribute('src', /-kekezong-vr/)
  const seats = panorama(page).getByRole('button', { name: '显示座椅' })
  await expect(seats).toBeVisible({ timeout: LOADING_MS })
  await seats.click()
  await expect(panorama(page).getByRole('button', { name: '隐藏座椅' })).toBeVisible()
  // The back key closes the panorama, not the page.
  await page.goBack()
  await expect(page.locator('iframe')).toHaveCount(0)
  await expect(page.getByRole('button', { name: '￥1160' })).toBeVisible()
})

test('the panorama of a mat opens even if one face of the interior is missing, but not without a network', async ({
  page,
  shop,
  openPage,
}) => {
  // The asterisk covers the interiors of this car, and the count leaves the face missing during
  // the retries too.
  await shop.break('uploads/images/product/701/interior/*/0/cube1.jpg', 404, 9)
  await openPage(page, 'pages/v2/foot')
  await tap(page, '选择方案')
  await expect(page.getByRole('button', { name: '尊享双层' })).toBeVisible()
  // Aborting in the browser makes all faces fail as they would without a network, while the shop
  // keeps running.
  await page.route('**/cube*', (route) => route.abort())
  await tap(page, '360视角')
  await expect(panorama(page).getByText('加载失败，请检查网络')).toBeVisible({ timeout: LOADING_MS })
  const toggle = panorama(page).getByRole('button', { name: '隐藏面层' })
  await expect(toggle).toBeHidden()

  // From here on only the face that the shop refuses is missing, which isn't enough to keep the
  // panorama closed.
  await page.unroute('**/cube*')
  const retry = panorama(page).getByRole('button', { name: '重试' })
  await retry.click()
  await expect(toggle).toBeVisible({ timeout: LOADING_MS })
  // The CDN doesn't have the face, so a second retry isn't offered.
  await retry.click()
  await expect(retry).toBeHidden()
})
