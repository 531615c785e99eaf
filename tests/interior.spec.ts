/*
 * Opens a car in the interior editor, which runs in an iframe, and operates it by taps and the
 * back key of the outer page. What the user sees is judged in two ways: by pressed buttons and
 * messages in the iframe, and by the average color of a small area of a screenshot. What the app
 * sent or stored is read from the shop fixture, which can also hold, break or refuse a request.
 * Such a fault has to be set up before the tap that causes the request. Most checks retry, so a
 * test waits for a state and not for a fixed time.
 */
import type { FrameLocator, Page } from '@playwright/test'
import sharp from 'sharp'
import type { VrShareContent } from '../src/features/share/content'
import { expect, LOADING_MS, test as base } from './app'
import type { Shop } from './shop'

/** `openCar` opens a car from the catalogue in the interior editor. */
const test = base.extend<{ openCar: () => Promise<FrameLocator> }>({
  // The fixture hands over a function and doesn't open the car itself, so a test can prepare the
  // shop first. The returned editor has its schemes and no overlay.
  openCar: ({ page, openPage }, use) =>
    use(async () => {
      await openPage(page, '/pages/v2/vrInterior')
      await page.getByRole('button', { name: '岸澜', exact: true }).tap()
      await page.getByRole('button', { name: /TE 2026款/ }).tap()
      const editor = page.frameLocator('iframe.web-view')
      // A count of zero overlays is also true while the iframe is still empty. Waiting for a
      // scheme first makes the idle check below mean that loading is over.
      await expect(schemes(editor).first()).toBeVisible()
      await idle(editor)
      return editor
    }),
})

/**
 * A string has to match the whole name, while a regular expression ignores `exact` and may match a
 * part, as /疾风/ does. `first()` avoids the strict mode error if several buttons match. The locator
 * is resolved again at each use, so it survives a redrawn menu.
 */
const button = (editor: FrameLocator, name: string | RegExp) =>
  editor.getByRole('button', { name, exact: true }).first()
/**
 * The group name matches as a substring, so a name that is part of another group's name would
 * collect the buttons of both.
 */
const within = (editor: FrameLocator, group: string) =>
  editor.getByRole('group', { name: group }).getByRole('button')
const schemes = (editor: FrameLocator) => within(editor, '配色')
const isOn = (entry: ReturnType<typeof button>) => expect(entry).toHaveAttribute('aria-pressed', 'true')
/** Expects no loading overlay. */
const idle = (editor: FrameLocator) =>
  expect(editor.getByRole('status')).toHaveCount(0, { timeout: LOADING_MS })
/**
 * Other alerts may be open at the same time, so the text selects one. Two alerts with the same
 * text would fail in strict mode.
 */
const says = (editor: FrameLocator, text: string) =>
  expect(editor.getByRole('alert').filter({ hasText: text })).toBeVisible()

/** Chooses the second scheme, whose seats are wine red, and opens the menu for its parts. */
async function openWineParts(editor: FrameLocator) {
  // `nth` counts from zero, so 1 is the second scheme.
  await schemes(editor).nth(1).tap()
  await idle(editor)
  await button(editor, 'DIY定制').tap()
  await idle(editor)
}

async function averageColor(picture: Buffer) {
  const { channels } = await sharp(picture).stats()
  // Means range from 0 to 255. A screenshot may have a fourth channel for transparency, which the
  // destructuring drops.
  const [red, green, blue] = channels.map(({ mean }) => mean) as [number, number, number]
  return { red, green, blue }
}
/** Returns the average color of the front seat, in an area that no panel covers. */
const seat = async (page: Page) =>
  averageColor(await page.screenshot({ clip: { x: 400, y: 640, width: 90, height: 60 } }))
/**
 * Red has to lead green by more than 25 and green has to lead blue by more than 15. For example,
 * 150/110/80 passes, since 150 > 135 and 110 > 95.
 */
const isCaramel = async (page: Page) => {
  const { red, green, blue } = await seat(page)
  return red > green + 25 && green > blue + 15
}
/**
 * Green and blue have to be nearly equal, as in 120/40/45. Caramel needs green more than 15 above
 * blue, so no color can pass both checks.
 */
const isWineRed = ({ red, green, blue }: Awaited<ReturnType<typeof averageColor>>) =>
  red > green + 25 && Math.abs(green - blue) < 15
const isWine = async (page: Page) => isWineRed(await seat(page))
/**
 * Ivory is bright and almost neutral: 200 red and 180 blue differ by 20 and pass. Caramel puts red
 * more than 40 above blue, so it can't pass as ivory.
 */
const isIvory = async (page: Page) => {
  const { red, blue } = await seat(page)
  return red > 130 && red - blue < 40
}

async function lastShare(shop: Shop): Promise<VrShareContent> {
  // The content is stored as a JSON string inside the record, so it needs a parse of its own.
  // Without any share this throws, so call it only after one was stored.
  const stored = await shop.records<{ content: string }>('shares')
  return JSON.parse(stored.at(-1)!.content) as VrShareContent
}
/**
 * Turns an absolute address into a file name of the shop: the path `/uploads/a.jpg` becomes
 * `uploads/a.jpg`. A relative address would make `new URL` throw.
 */
const fileOf = (shop: Shop, address: string) => shop.file(new URL(address).pathname.slice(1))

test('the picture changes with scheme, viewpoint and plan', async ({ page, shop, openCar }) => {
  const editor = await openCar()
  // A screenshot shows one moment and doesn't retry by itself, so the color is polled until the
  // new picture is drawn.
  await expect.poll(() => isCaramel(page)).toBe(true)
  await schemes(editor).nth(2).tap()
  await expect.poll(() => isIvory(page)).toBe(true)

  // The path of the latest picture request tells what the editor is showing. Product 121, plan
  // 12101, its third scheme 1210103 and the second row give `/121/12101/1210103/1/`.
  const view = async () => (await shop.requests('uploads/*/vague_0.jpg')).at(-1)!.path
  await button(editor, '二排').tap()
  await expect.poll(view).toContain('/121/12101/1210103/1/')
  await idle(editor)
  await button(editor, /疾风/).tap()
  // Another plan starts with its first scheme, but the viewpoint is kept: the path changes to
  // 1210201 and still ends with `/1/`.
  await isOn(schemes(editor).first())
  await expect.poll(view).toContain('/121/12102/1210201/1/')
  await isOn(button(editor, '二排'))
})

test('of two plans tapped in a row the second one is shown, whichever response arrives first', async ({
  page,
  shop,
  openCar,
}) => {
  const editor = await openCar()
  // The hold has to be in place before the tap. It delays the first plan's response while the
  // second plan's gets through.
  const first = await shop.hold('getVrPartsAndOthers')
  await button(editor, /疾风/).tap()
  await first.arrived()
  await editor.getByRole('tab', { name: '微改' }).tap()
  await expect(schemes(editor)).toHaveCount(2)
  await first.release()
  await idle(editor)
  // The same check as before the release, now with the late response delivered. It must not
  // replace the schemes or the ivory picture of the second plan.
  await expect(schemes(editor)).toHaveCount(2)
  await expect.poll(() => isIvory(page)).toBe(true)
})

test('the back key ends the loading of another plan or of the parts menu at any step, and the look stays', async ({
  page,
  shop,
  openCar,
}) => {
  const editor = await openCar()
  // Starts from the second scheme, because a fallback to the plan's first one would then show as a
  // change of color.
  await schemes(editor).nth(1).tap()
  await expect.poll(() => isWine(page)).toBe(true)
  // Pairs the button to tap with the request at which its loading is interrupted.
  const steps: [string | RegExp, string][] = [
    [/疾风/, 'getVrPartsAndOthers'],
    [/疾风/, 'getVrColors'],
    [/疾风/, 'uploads/*/vague_*'],
    ['DIY定制', 'getPlanHue2'],
    // By then the engine has removed the scheme's picture.
    ['DIY定制', 'uploads/*/pngImgs_2k/*'],
  ]
  for (const [entry, step] of steps) {
    const held = await shop.hold(step, 999)
    await button(editor, entry).tap()
    await held.arrived()
    await page.goBack()
    // The overlay has to go while the response is still held, which shows that cancelling doesn't
    // wait for it. The checks after the release show that the late response changes nothing.
    await idle(editor)
    await held.release()
    // The key press is used up by the cancelling and must not also open a dialog, such as the one
    // that asks before leaving.
    await expect(editor.getByRole('dialog')).toHaveCount(0)
    await isOn(button(editor, /星幕/))
    await isOn(schemes(editor).nth(1))
    await expect.poll(() => isWine(page)).toBe(true)
  }
  // After the cancelled attempts the same plan still opens, so none of them left the editor
  // blocked.
  await button(editor, /疾风/).tap()
  await isOn(button(editor, /疾风/))
})

test('a DIY look is shared with its list, picture and panorama', async ({ page, shop, openCar }) => {
  await shop.sendTexts()
  const editor = await openCar()
  await button(editor, 'DIY定制').tap()
  await idle(editor)
  await button(editor, '前排主体').tap()
  await button(editor, 'NAPPA色卡').tap()
  await within(editor, '色系').filter({ hasText: '红橙系' }).tap()
  await within(editor, '颜色').first().tap()
  await expect(editor.getByText('酒红', { exact: true })).toBeVisible()
  // The second part gets the color chosen for the first one through 使用, without opening the color
  // cards again. The shared list below has to name both.
  await button(editor, '前排内芯').tap()
  await button(editor, '使用').tap()
  await expect(editor.getByText('当前颜色：酒红')).toBeVisible()

  await button(editor, '清单').tap()
  const sharePage = page.locator('[data-route="pages/v2/share"]')
  await sharePage.waitFor({ timeout: LOADING_MS })
  // An array in `toMatchObject` also has to match in length, so this proves that exactly one share
  // was stored.
  expect(await shop.records('shares')).toMatchObject([{ product_id: '121', plan_id: '12101' }])
  const { type, list_arr, merge_img, image_path } = await lastShare(shop)
  expect(type).toBe('diyColor')
  const seats = list_arr.find(({ named }) => named === 'zd')!
  const colors = seats.child!.map((item) => [item.attr_title3, item.attr_title5])
  expect(colors.slice(0, 2)).toEqual([
    ['前排主体', '酒红'],
    ['前排内芯', '酒红'],
  ])
  expect(await sharp(await fileOf(shop, merge_img as string)).metadata()).toMatchObject({
    width: 1600,
    height: 900,
  })
  // `image_path` is a prefix that already contains its separator. The tile is read from the shop's
  // files, so the panorama must have been stored by the time the share page opens.
  const tile = await fileOf(shop, `${image_path as string}0/cube_5_7_7.jpg`)
  expect(await sharp(tile).metadata()).toMatchObject({ width: 192, height: 192 })

  await page.goBack()
  await expect(editor.getByText('当前颜色：酒红')).toBeVisible()
})

test('a look stays while its high-resolution picture is loading, and when that is cancelled or fails', async ({
  page,
  shop,
  openCar,
}) => {
  const editor = await openCar()
  await openWineParts(editor)
  const preview = async () => {
    await button(editor, '合成高清图').tap()
    await button(editor, '高清').tap()
  }
  /** Expects the parts menu, and that no picture was loaded again. */
  const isKept = async (requests: number) => {
    // Waits for the overlay to go, then compares the total number of picture requests with the
    // number before the preview. An equal total means that the look was kept and not loaded again.
    await idle(editor)
    await expect(button(editor, '合成高清图')).toBeVisible()
    // Checked once and not polled, because polling would also accept a look that vanished and came
    // back.
    expect(await isWine(page)).toBe(true)
    expect(await shop.requests('uploads/*/pngImgs_2k/*')).toHaveLength(requests)
  }
  const { length } = await shop.requests('uploads/*/pngImgs_2k/*')

  const held = await shop.hold('uploads/*/pngImgs_6k/*', 999)
  await preview()
  await held.arrived()
  await page.goBack()
  await isKept(length)
  await held.release()

  // One failing cube face is enough to make the whole preview fail.
  await shop.break('uploads/*/pngImgs_6k/*cube5.png', 500)
  await preview()
  await says(editor, '加载失败,数据缺失')
  await isKept(length)

  // The failure is used up by now, so the third attempt succeeds without reopening the menu.
  await preview()
  await expect(editor.getByText('高清图效果预览')).toBeVisible()
  await idle(editor)
  expect(await isWine(page)).toBe(true)
})

test('a share loads missing pictures first, and nothing is stored if the server can’t send them', async ({
  page,
  shop,
  openCar,
}) => {
  const editor = await openCar()
  // This cube face contains the dashboard.
  const broken = await shop.break('uploads/*/pngImgs_2k/*cube0.png', 503, 999)
  // The parts menu opens although a picture is missing, and offers 重试 in place of failing as a
  // whole.
  await openWineParts(editor)
  await expect(button(editor, '重试')).toBeVisible()
  // Sharing first tries to load the missing face again. While that fails, the share stops before
  // the upload of a picture, so neither an image nor a record is left behind.
  await button(editor, '清单').tap()
  // The message with 重试 has the same text and stays.
  await expect(editor.getByRole('alert').filter({ hasText: /^图片加载失败$/ })).toBeVisible()
  await idle(editor)
  await expect(button(editor, '重试')).toBeVisible()
  expect(await shop.requests('base64ToImage')).toHaveLength(0)
  expect(await shop.records('shares')).toHaveLength(0)

  // The face is now available, and 重试 isn't tapped on purpose: the share itself has to load what
  // is missing.
  await shop.release(broken)
  await button(editor, '清单').tap()
  await page.locator('[data-route="pages/v2/share"]').waitFor({ timeout: LOADING_MS })
  // The dashboard of the shared picture has the color of the list.
  const picture = sharp(await fileOf(shop, (await lastShare(shop)).merge_img as string))
  const dashboard = picture.extract({ left: 880, top: 485, width: 60, height: 20 })
  expect(isWineRed(await averageColor(await dashboard.toBuffer()))).toBe(true)
  await page.goBack()
  await expect(button(editor, '清单')).toBeVisible()
  // The pictures loaded for the share also complete the editor's own look, so the retry is gone.
  await expect(button(editor, '重试')).toHaveCount(0)
})

test('a saved look is listed in 我的方案 and shared without a new record', async ({
  page,
  shop,
  openCar,
}) => {
  const editor = await openCar()
  await openWineParts(editor)
  await button(editor, '合成高清图').tap()
  await button(editor, '高清').tap()
  await idle(editor)
  await button(editor, '保存方案').tap()
  // These characters have a meaning in addresses, JSON or HTML. If the name were inserted anywhere
  // without escaping, the button with this exact name wouldn't be found later.
  const name = '张&李=+%#"'
  await editor.getByLabel('方案名称').fill(name)
  await button(editor, '创建').tap()
  await editor.getByLabel('配色名称').fill('酒红')
  await button(editor, '色卡 1').tap()
  await button(editor, '保存').tap()
  // False while there is no record yet and while its `share_id` is still null. Waiting for the id
  // matters, because the end of the test expects that this one share is used again.
  const isKept = async () => !!(await shop.records<{ share_id: number | null }>('userColors'))[0]?.share_id
  await expect.poll(isKept, { timeout: LOADING_MS }).toBe(true)

  // Leaves the preview, the parts menu and the editor in turn. The last two ask in a dialog first.
  await button(editor, '返回').tap()
  await idle(editor)
  await button(editor, '返回').tap()
  await editor.getByRole('dialog').getByRole('button', { name: '返回' }).tap()
  await button(editor, '返回').tap()
  await editor.getByRole('dialog').getByRole('button', { name: '退出' }).tap()
  await expect(page.locator('iframe')).toHaveCount(0)

  await page.getByRole('button', { name: /TE 2026款/ }).tap()
  // The reopened editor starts with the caramel scheme. So the wine red that follows must come
  // from the saved look and not from the earlier session.
  await expect.poll(() => isCaramel(page)).toBe(true)
  await button(editor, '我的方案').tap()
  await isOn(button(editor, name))
  await expect.poll(() => isWine(page)).toBe(true)

  await button(editor, '展开').tap()
  await button(editor, '分享').tap()
  await page.locator('[data-route="pages/v2/share"]').waitFor()
  expect(await shop.records('shares')).toHaveLength(1)
})

test.describe('on a first visit', () => {
  // Requests that a service worker answers don't reach `page.route`, so the script below could not
  // be held back with one.
  test.use({ serviceWorkers: 'block' })

  test('a plan without parts has a plan list that can be ordered, once', async ({ page, shop, openCar }) => {
    const editor = await openCar()
    await editor.getByRole('tab', { name: '微改' }).tap()
    await expect(schemes(editor)).toHaveCount(2)
    await button(editor, '展开').tap()
    await button(editor, '清单').tap()
    await button(editor, '超纤皮').tap()
    // `resolve` and the assignment to `load` run in the same turn. Once `isLoading` is awaited,
    // `load` therefore is the function that lets the script through and no longer the empty one.
    let load = () => {}
    const isLoading = new Promise<void>((resolve) => {
      void page.route('**/planShare-*.js', async (route) => {
        resolve()
        await new Promise<void>((resume) => (load = resume))
        await route.continue()
      })
    })
    await button(editor, '生成订单').tap()
    await isLoading
    // The overlay catches a second tap, which would place another order.
    await expect(editor.getByRole('status')).toBeVisible()
    load()
    const order = page.locator('[data-route="pages/v2/planShare"]')
    await expect(order.getByText('车型：岸澜 TE 2026款')).toBeVisible()
    // There has to be a single order, and it has to refer to the share that was stored with it.
    const orders = () => shop.records<{ share_id: number }>('orders')
    await expect.poll(orders).toHaveLength(1)
    const [share] = await shop.records<{ id: number }>('shares')
    expect((await orders())[0]!.share_id).toBe(share!.id)
    await page.goBack()
    await isOn(button(editor, '超纤皮'))
  })
})

test('failures show a message, and the next tap works', async ({ page, shop, openCar }) => {
  const editor = await openCar()
  const plan = button(editor, /星幕/)

  // A refusal brings a message from the server, which is shown as it is. A broken request brings
  // only a status, so the editor shows a text of its own.
  await shop.refuse('getVrPartsAndOthers', 0, '方案已下架')
  await button(editor, /疾风/).tap()
  await says(editor, '方案已下架')
  await isOn(plan)

  await shop.break('uploads/*/1210103/0/vague_*', 404, 6)
  await schemes(editor).nth(2).tap()
  await says(editor, '图片加载失败')
  // The failed scheme must not stay selected, since its picture isn't the one on the screen.
  await isOn(schemes(editor).first())

  await shop.break('getPlanHue2', 500)
  await button(editor, 'DIY定制').tap()
  await says(editor, '网络异常，请稍后再试')
  await isOn(plan)

  await button(editor, '展开').tap()
  await shop.break('uploads/*/interior/*', 404, 6)
  await button(editor, '对比').tap()
  await says(editor, '该方案暂无对比数据')
  // A share uploads its picture before it creates the record. Refusing one request after the other
  // lets the second attempt get further than the first, and the last one succeeds.
  await shop.refuse('base64ToImage', 0, '图片过大')
  await button(editor, '分享').tap()
  await says(editor, '图片过大')
  await shop.refuse('createShare', 0, '分享次数已用完')
  await button(editor, '分享').tap()
  await says(editor, '分享次数已用完')

  // The loading overlay would catch the tap, so it has to be gone first.
  await idle(editor)
  await button(editor, '分享').tap()
  await page.locator('[data-route="pages/v2/share"]').waitFor()
})

test('the back key cancels a share at any step, and the look stays', async ({ page, shop, openCar }) => {
  const editor = await openCar()
  await button(editor, 'DIY定制').tap()
  await idle(editor)
  const sharePage = page.locator('[data-route="pages/v2/share"]')
  // Each round stops the share at another request. The answer is released only after the
  // cancelling, so it arrives when nobody waits for it.
  for (const slow of ['base64ToImage', 'uploads/*/pngImgs_6k/*', 'receiveShareZip']) {
    const answer = await shop.hold(slow)
    await button(editor, '清单').tap()
    await answer.arrived()
    // Passes with one or more overlays, whereas `toBeVisible` would fail in strict mode if there
    // were several.
    await expect(editor.getByRole('status')).not.toHaveCount(0)
    await page.goBack()
    await idle(editor)
    await answer.release()
    await expect(button(editor, '清单')).toBeVisible()
    await expect(editor.getByRole('dialog')).toHaveCount(0)
  }
  // Checked after all rounds, so it also covers a released answer that opens the share page late.
  await expect(sharePage).toHaveCount(0)
  await button(editor, '清单').tap()
  await sharePage.waitFor({ timeout: LOADING_MS })
})

test('if the account is refused, staff can leave the editor or retry', async ({ page, shop, openPage }) => {
  await openPage(page, '/pages/v2/vrInterior')
  await page.getByRole('button', { name: '岸澜', exact: true }).tap()
  // Set only now, so that a page before the editor can't use up the refusal.
  await shop.refuse('userInfo', 0, '账号已停用')
  await page.getByRole('button', { name: /TE 2026款/ }).tap()
  const editor = page.frameLocator('iframe.web-view')
  await says(editor, '账号已停用')
  await idle(editor)
  // 选择方案 serves as the retry here: the menu with DIY定制 appears once the account is accepted.
  await button(editor, '选择方案').tap()
  await button(editor, 'DIY定制').waitFor()
  await idle(editor)
  await button(editor, '返回').tap()
  await editor.getByRole('dialog').getByRole('button', { name: '退出' }).tap()
  await expect(page.locator('iframe')).toHaveCount(0)
})

test('if the plans can’t be loaded, the editor offers a retry', async ({ page, shop, openPage }) => {
  await shop.break('getVrPlan', 500)
  await openPage(page, '/pages/v2/vrInterior')
  await page.getByRole('button', { name: '岸澜', exact: true }).tap()
  await page.getByRole('button', { name: /TE 2026款/ }).tap()
  const editor = page.frameLocator('iframe.web-view')
  // The tap waits until the button appears, so it also proves that the failure led to an offer to
  // retry.
  await button(editor, '重试').tap()
  await expect(schemes(editor).first()).toBeVisible()
})
