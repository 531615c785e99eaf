/*
 * Measures in the browser where the pictures of the 2D editors end up on screen. The parameterised
 * test opens a page, taps its way to a part and polls `measure`, which compares the part's opaque
 * pixels with the gap between the side panels; then it closes the panels and expects a wider part.
 * Two more tests cover a resized window and a missing photo. Pictures load asynchronously, so
 * sizes are polled instead of read once.
 */
import type { Page } from '@playwright/test'
import { expect, LOADING_MS, test } from './app'

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/** Returns the visible bounds of the edited part and the area between the panels. */
const measure = (page: Page, file: string) =>
  page.evaluate(async (file) => {
    // Leaves out the first layer, the picture that fills the screen, because its edges would reach
    // beyond the panels. An empty `file` matches any address, so then the remaining layers all
    // count.
    const [, ...layers] = document.querySelectorAll<HTMLImageElement>('img.layer:not(.hidden)')
    const own = layers.filter(({ src }) => src.includes(file))
    const edges = await Promise.all(
      own.map(async (layer) => {
        const picture = await createImageBitmap(await (await fetch(layer.src)).blob())
        const { width, height } = picture
        const pen = new OffscreenCanvas(width, height).getContext('2d')!
        pen.drawImage(picture, 0, 0)
        const { data } = pen.getImageData(0, 0, width, height)
        // A column is solid if one of its sampled rows has an alpha above 200, so faint shadows
        // don't widen the part. With a width of 100, the alpha of x = 2, y = 4 is at 4 * 402 + 3 =
        // 1611.
        const solid = [...Array(width).keys()].filter((x) => {
          for (let y = 0; y < height; y += 4) if (data[4 * (y * width + x) + 3]! > 200) return true
          return false
        })
        const box = layer.getBoundingClientRect()
        // Assumes that the picture is centred and as high as its box, while its sides may be
        // cropped. In a box of 1000 x 500 at x = 0, column 200 of a 1600 x 1000 picture is at 500
        // - 600 * 500 / 1000 = 200.
        const onScreen = (x: number) => box.x + box.width / 2 + ((x - width / 2) * box.height) / height
        return solid.length ? [onScreen(solid[0]!), onScreen(solid.at(-1)!)] : []
      }),
    )
    const panels = (side: string) =>
      [...document.querySelectorAll(`.${side} .panel:not(button)`)]
        .filter((panel) => !panel.closest('.away'))
        .map((panel) => panel.getBoundingClientRect())
    // A side without open panels sets no limit, because the maximum of nothing is -Infinity and
    // the minimum Infinity. Without solid columns, the width becomes -Infinity, so polling goes
    // on.
    return {
      part: [Math.min(...edges.flat()), Math.max(...edges.flat())],
      room: [
        Math.max(...panels('at-left').map(({ right }) => right)),
        Math.min(...panels('at-right').map(({ left }) => left)),
      ],
    }
  }, file)

interface Part {
  route: string
  query?: Record<string, string>
  taps?: string[]
  /** Text in the file names of its layers. */
  file?: string
  /** Button that shows another part with the same number of layers. */
  next?: string
}
const parts: Record<string, Part> = {
  'a steering wheel': { route: 'steeringWheel', taps: ['选择方案'] },
  'a bench from nearby': { route: 'seatDetail', taps: ['选择方案', '切换后排'] },
  'a dashboard': {
    route: 'optimization',
    taps: ['选择方案', 'DIY定制', '仪表台部位定制'],
    file: '-ybt-',
  },
  'a trunk mat': { route: 'foot', query: { footName: 'wxd' }, next: '全包围款' },
}
for (const [name, { route, query, taps = [], file = '', next }] of Object.entries(parts))
  test(`${name} is completely visible between the panels, and grows when they are closed`, async ({
    page,
    openPage,
  }) => {
    await page.setViewportSize({ width: 1024, height: 768 })
    await openPage(page, `/pages/v2/${route}`, query)
    for (const button of taps) await tap(page, button)
    const widthInRoom = async () => {
      const { part, room } = await measure(page, file)
      return part[0]! > room[0]! && part[1]! < room[1]! ? part[1]! - part[0]! : 0
    }
    await expect.poll(widthInRoom, { timeout: LOADING_MS }).toBeGreaterThan(0)
    if (next) {
      const own = page.locator('img.layer').last()
      // Wait for another address before measuring, or the old picture could pass the check.
      const address = (await own.getAttribute('src'))!
      await tap(page, next)
      await expect(own).not.toHaveAttribute('src', address, { timeout: LOADING_MS })
      await expect.poll(widthInRoom).toBeGreaterThan(0)
    }
    const before = await widthInRoom()
    await page.getByRole('navigation', { name: '菜单' }).locator('[aria-current]').click()
    await expect.poll(widthInRoom).toBeGreaterThan(before * 1.05)
  })

test('the picture fills the screen again after its size has changed', async ({ page, openPage }) => {
  await page.setViewportSize({ width: 1024, height: 768 })
  await openPage(page, '/pages/v2/steeringWheel')
  const picture = page.locator('img.layer').first()
  await expect(picture).toBeVisible({ timeout: LOADING_MS })
  await page.setViewportSize({ width: 1600, height: 700 })
  const widthPx = () =>
    picture.evaluate((image: HTMLImageElement) => {
      const { height } = image.getBoundingClientRect()
      // The width of the drawn picture, which can differ from that of its box: 1600 x 900 pixels
      // at a height of 700 give only 1244.
      return (height * image.naturalWidth) / image.naturalHeight
    })
  await expect.poll(widthPx).toBeGreaterThanOrEqual(1600)
})

test('trunk mats are shown even if the photo of the trunk is missing', async ({ page, shop, openPage }) => {
  await shop.break('uploads/images/product/801/interior/*', 404, 9)
  await openPage(page, '/pages/v2/foot', { footName: 'wxd' })
  await expect(page.getByText('焦糖棕', { exact: true })).toBeVisible()
  const layer = page.locator('img.layer')
  await expect(layer).toHaveAttribute('src', /./)
})
