/*
 * Checks in several panorama editors that the back key cancels a color whose pictures are still
 * loading. Each entry of `panoramas` becomes one test, which opens the editor in the app's web
 * view and works through its taps in order. For each tap, the pressed buttons and a reduced
 * screenshot are recorded, the pictures are held back, and the state after cancelling is compared
 * with the record. A second tap then has to change both.
 */
import sharp from 'sharp'
import { carOf } from '../server/shop/cars'
import { launchAddress } from '../src/net/launches'
import { expect, LOADING_MS, test } from './app'

/** A tap on a color whose pictures arrive late. */
interface SlowTap {
  /** Buttons that open its menu. */
  menus?: string[]
  /** Name of the group that contains the color, and the color's position in it. */
  group: string
  /**
   * Counted from 0, so 2 is the third button.
   */
  at: number
  /** The pictures that it needs. */
  files: string
}
/**
 * Builds launch parameters from a car's record, in which the id, name and title go by other keys.
 */
const launch = (id: number) => {
  const { id: product_id, ...car } = carOf(id)!.record
  const device = { isIos: 0, safe_left: '0upx', safe_bottom: '0upx' }
  return { ...car, ...device, product_id, product_named: car.named, brand_car_title: car.car_title }
}
const model = { model_path: '', json_path: '', bar_img: '' }
const tiles = 'uploads/*/vague_*'
const parts = ['DIY定制', '前排主体', 'NAPPA色卡']
/**
 * The taps of an entry share one page, so each starts with the menus and colors that the previous
 * one left.
 */
const panoramas: Record<string, { url: string; taps: SlowTap[] }> = {
  'schemes, viewpoints and zones': {
    url: launchAddress('showroom', launch(101)),
    taps: [
      { group: '配色', at: 2, files: tiles },
      { group: '视角', at: 1, files: tiles },
      { menus: ['色区搭配'], group: '颜色', at: 1, files: 'uploads/*/hue/*' },
    ],
  },
  'colors of parts': {
    url: launchAddress('interior', { ...launch(101), is_factory: 0, is8k: 0, image_type: 2 }),
    taps: [{ menus: parts, group: '颜色', at: 2, files: 'uploads/*/pngImgs_2k/*' }],
  },
  'the interior of the combined editor': {
    url: launchAddress('combined', { ...launch(101), ...model }),
    taps: [{ menus: ['内饰'], group: '配色', at: 2, files: tiles }],
  },
  'the micro modification': {
    url: '/static/deep.html?product_id=101&brand_title=&car_title=S7&is_factory=0',
    taps: [
      { group: '颜色', at: 2, files: tiles },
      {
        menus: ['产品搭配', '座椅', '素面', '云端素面座椅'],
        group: '颜色',
        at: 1,
        files: 'uploads/*/busyPlanProduct/*',
      },
    ],
  },
  'aviation seats': {
    url: launchAddress('aviationSeat', { ...launch(111), seat_id: 1 }),
    taps: [
      { group: '颜色', at: 1, files: 'uploads/*/interior/*' },
      { menus: ['座椅版型'], group: '颜色', at: 1, files: 'uploads/*/cube*.png' },
    ],
  },
}
for (const [name, { url, taps }] of Object.entries(panoramas))
  test(`${name}: the back key ends the loading of a color, and the next tap loads it again`, async ({
    page,
    shop,
    openPage,
  }) => {
    await openPage(page, '/pages/v2/webView', { url })
    const editor = page.frameLocator('iframe.web-view')
    const isIdle = () => expect(editor.getByRole('status')).toHaveCount(0, { timeout: LOADING_MS })
    /** Reduced picture of an area that no panel covers. It shows a part of a seat. */
    const picture = async () => {
      // Reducing 400 x 630 to 40 x 63 leaves one pixel for each 10 x 10 area, which evens out fine
      // noise.
      const clip = { x: 720, y: 160, width: 400, height: 630 }
      return sharp(await page.screenshot({ clip }))
        .resize(40, 63, { fit: 'fill' })
        .raw()
        .toBuffer()
    }
    const differsFrom = async (other: Buffer) => {
      // A channel value counts as changed if it is more than 24 off, and the picture if more than
      // 1% of its values are.
      const changed = (await picture()).filter((value, i) => Math.abs(value - other[i]!) > 24)
      return changed.length > other.length / 100
    }
    /** Waits until the picture no longer moves, as it does when a panel opens. */
    const restingPicture = async () => {
      let latest = await picture()
      // Ends when two screenshots in a row are alike. Endless movement would run into the test's
      // timeout.
      while (await differsFrom(latest)) latest = await picture()
      return latest
    }

    for (const { menus = [], group, at, files } of taps) {
      for (const menu of menus) {
        await editor.getByRole('button', { name: menu, exact: true }).first().click({ timeout: LOADING_MS })
        await isIdle()
      }
      const colors = editor.getByRole('group', { name: group, exact: true }).getByRole('button')
      const color = colors.nth(at)
      const marks = () => colors.evaluateAll((all) => all.map((one) => one.getAttribute('aria-pressed')))
      // `evaluateAll` in `marks` doesn't wait for elements, so the buttons must exist before it
      // runs.
      await color.waitFor({ timeout: LOADING_MS })
      await isIdle()
      const [marked, shown] = [await marks(), await restingPicture()]

      // A color can need many pictures, so all of them are held, not just the first.
      const late = await shop.hold(files, 999)
      await color.click()
      await late.arrived()
      await page.goBack()
      // The pictures are still held here, so only the back key can have ended the loading.
      await isIdle()
      await late.release()
      // The late pictures have arrived by now and must not select or show the color.
      expect(await marks()).toEqual(marked)
      await expect(editor.getByRole('dialog')).toHaveCount(0)
      expect(await differsFrom(shown)).toBe(false)

      await color.click()
      await expect(color).toHaveAttribute('aria-pressed', 'true', { timeout: LOADING_MS })
      // Polled, because the picture may change later than the button's mark.
      await expect.poll(() => differsFrom(shown)).toBe(true)
      await isIdle()
    }
  })
