/*
 * Covers the editor that combines a car's exterior with its separate interior, from switching
 * between the two to sharing both at once. The editor runs in a frame inside the app, so taps go
 * to the frame, while the back key and the share pages belong to the page around it. Requests are
 * held, refused or broken at chosen steps, and afterwards the screen and the shop's stored shares
 * are checked. The tests are long walks in which each step relies on the state left by the one
 * before.
 */
import type { ExteriorShareContent } from '../src/features/share/content'
import { launchAddress } from '../src/net/launches'
import { carOf, SEPARATE_INTERIOR } from '../server/shop/cars'
import type { Page } from '@playwright/test'
import { expect, isOpen, LOADING_MS, test } from './app'
import { readQrCode } from './qrCode'

/**
 * The number is taken out of the record because the launch data carries it as `product_id`.
 */
const { id, ...car } = carOf(SEPARATE_INTERIOR.exterior)!.record
const launch = {
  ...car,
  product_id: id,
  brand_car_title: '北屿 S7',
  model_path: '',
  json_path: '',
  isIos: 0,
  safe_left: '0upx',
  safe_bottom: '0upx',
  bar_img: '',
}
const url = launchAddress('combined', launch)

/** Controls of the editor in its frame. */
function editorOn(page: Page) {
  const editor = page.frameLocator('iframe.web-view')
  return {
    editor,
    // Exact names are needed because some contain others: "内饰" is also part of "内饰清单".
    button: (name: string) => editor.getByRole('button', { name, exact: true }),
    /** Resolves when no loading overlay is open. */
    loaded: () => expect(editor.getByRole('status')).toHaveCount(0, { timeout: LOADING_MS }),
    confirmDialog: editor.getByText('退出后当前定制效果将消失'),
  }
}

test('staff switch between exterior and interior, and the back key cancels the switch', async ({
  page,
  openPage,
  shop,
}) => {
  await openPage(page, '/pages/v2/webView', { url })
  const { editor, button, loaded, confirmDialog } = editorOn(page)

  // The two buttons above the colors are in one line.
  const topOf = async (name: string) => (await button(name).boundingBox({ timeout: LOADING_MS }))!.y
  expect(await topOf('搜索配色')).toBe(await topOf('收起配色'))

  // Several alerts can be open at once, so the expected one is picked by its text.
  const seesMessage = (text: string) =>
    expect(editor.getByRole('alert').filter({ hasText: text })).toBeVisible()
  // A broken request and a refused one must read differently: the first is a network problem, the
  // second means that the car has no interior.
  await shop.break('findRelation', 500)
  await button('内饰').click({ timeout: LOADING_MS })
  await seesMessage('网络异常，请稍后再试')
  await shop.refuse('findRelation')
  await button('内饰').click()
  await seesMessage('该车型暂无内饰')
  await expect(button('回到外观')).toBeHidden()
  // An empty answer counts like a refusal.
  await shop.answer('findRelation', null)
  await button('内饰').click()
  await seesMessage('该车型暂无内饰')

  // The back key cancels loading the interior without a question. The exterior stays.
  const cancelsLoading = async (step: string, buttonName: string) => {
    const slow = await shop.hold(step)
    await button(buttonName).click()
    // Going back makes sense once the request is under way; earlier there might be nothing to
    // cancel.
    await slow.arrived()
    await page.goBack()
    await loaded()
    // Released after the overlay has gone, so a late answer must not open the interior either. The
    // two checks below would notice it.
    await slow.release()
    await expect(button('内饰')).toBeVisible()
    await expect(confirmDialog).toHaveCount(0)
  }
  // Loading has three stages: finding the interior, its colors and its first pictures. Each of
  // them is cancelled once.
  for (const step of ['findRelation', 'getVrColors', 'uploads/*/vague_*']) await cancelsLoading(step, '内饰')

  // With missing pictures the editor offers a retry, and the loading that this starts can be
  // cancelled in the same way.
  await shop.break('uploads/*/vague_*', 404, 6)
  await button('内饰').click()
  await cancelsLoading('uploads/*/vague_*', '重试')
  await button('内饰').click()
  await button('二排').click({ timeout: LOADING_MS })
  await expect(button('二排')).toHaveAttribute('aria-pressed', 'true')
  await loaded()
  // The second tap of a double tap must not hit the livery menu, which appears in the same place.
  await button('回到外观').dblclick()
  // The livery entry is still the current one, so the second tap changed nothing.
  await expect(button('改色')).toHaveAttribute('aria-current', 'true')
  await button('内饰').click()
  // Coming back to the interior keeps the row of seats that was chosen before.
  await expect(button('二排')).toHaveAttribute('aria-pressed', 'true')
  // The exact number makes any additional request during the steps above fail the test.
  expect(await shop.requests('findRelation')).toHaveLength(7)

  // The back key also cancels a list while its picture of the interior is uploaded.
  await button('回到外观').click()
  const slow = await shop.hold('base64ToImage')
  await button('清单').click()
  await slow.arrived()
  await page.goBack()
  await loaded()
  await slow.release()
  await expect(confirmDialog).toHaveCount(0)
  // Staff are still in the exterior, because the way back to it isn't offered.
  await expect(button('回到外观')).toBeHidden()
})

test('staff are asked before an interior is lost, also if the car has no film', async ({
  page,
  openPage,
  shop,
}) => {
  // Without films there is nothing to lose in the exterior, so the question at the end must come
  // from the interior.
  await shop.answer('getProductsV2', { list: [] })
  await openPage(page, '/pages/v2/webView', { url: launchAddress('combinedChyu', launch) })
  const { editor, button, loaded, confirmDialog } = editorOn(page)
  await button('内饰').click({ timeout: LOADING_MS })
  await expect(button('二排')).toBeVisible({ timeout: LOADING_MS })
  await loaded()

  // The interior is a product of its own, but the lists belong to the car.
  await editor.getByRole('tab', { name: '微改' }).click({ timeout: LOADING_MS })
  await loaded()
  await button('内饰清单').click()
  await expect(button('生成清单效果图')).toBeVisible()
  // This closes the list and not the editor, which the next steps go on using.
  await page.goBack()

  await button('回到外观').click()
  // Now the back key would leave the editor and lose the interior, even though the exterior is on
  // screen.
  await page.goBack()
  await expect(confirmDialog).toBeVisible()
})

test('one share contains exterior and interior', async ({ page, openPage, shop }) => {
  await openPage(page, '/pages/v2/webView', { url })
  const { editor, button, loaded } = editorOn(page)
  await button('内饰').click({ timeout: LOADING_MS })
  await expect(button('二排')).toBeVisible({ timeout: LOADING_MS })
  await loaded()

  // Broken after the interior has loaded, so the pictures of the color areas fail while the rest
  // is there.
  await shop.break('uploads/*/hue/*', 404)
  await button('色区搭配').click()
  await loaded()
  // The retry offer for interior pictures is hidden in the exterior.
  await expect(button('重试')).toBeVisible()
  await button('回到外观').click()
  await expect(button('重试')).toBeHidden()
  // The retry offer has to survive the change to the exterior and back.
  await button('内饰').click()
  await button('重试').click()
  await loaded()
  await expect(button('重试')).toBeHidden()
  await editor.getByRole('button', { name: '展开', exact: true }).click()
  await button('分享').click()
  await isOpen(page, 'pages/v2/appearance_share_2')

  const shares = await shop.records<{ id: number; content: string }>('shares')
  expect(shares).toHaveLength(1)
  // The content of a share is stored as JSON text.
  const look = JSON.parse(shares[0]!.content) as ExteriorShareContent
  expect(look).toMatchObject({ columnAuth: '3d', hasInterior: true, product: { id } })
  expect(look.content_interior).toMatchObject({ type: 'hueColor' })
  // At least one entry of the list must have parts of its own.
  expect(look.content_interior?.list_arr?.some(({ child }) => child?.length)).toBe(true)
  // Without the origin, the address becomes the path under which the shop stores the file.
  const folder = String(look.content_interior?.image_path).replace(`${shop.origin}/`, '')
  expect(await shop.file(`${folder}cube_5_7_7.jpg`)).toBeDefined()
  expect(await shop.requests('editShare')).toHaveLength(1)

  // Scanned with a phone, the poster's code opens a page with exterior and interior.
  await page.getByRole('button', { name: '保存图片' }).click()
  const code = page.getByRole('dialog').getByRole('img', { name: '二维码' })
  // The code takes a moment to be drawn, so it is read until it yields something.
  await expect.poll(async () => readQrCode(await code.screenshot())).toBeTruthy()
  // Two codes are followed. The address in the first names a picture in `img_path`, and that
  // picture contains the second code, whose text is the address of the customer's page.
  const offered = new URL((await readQrCode(await code.screenshot()))!).searchParams.get('img_path')!
  const phone = await page.context().newPage()
  await phone.goto((await readQrCode((await shop.file(new URL(offered).pathname.slice(1)))!))!)
  await expect(phone.getByRole('heading', { name: '外观', exact: true })).toBeVisible()
  await expect(phone.getByRole('heading', { name: '座椅' })).toBeVisible()
  await phone.close()
  await page.getByRole('button', { name: '关闭' }).click()

  // If pictures of the look are missing, it can't be shared.
  await page.goBack()
  await button('内饰').click()
  // The pictures are missing again, this time while the share collects them.
  await shop.break('uploads/*/hue/*', 404)
  await button('分享').click()
  await expect(editor.getByRole('alert').filter({ hasText: '保存失败，数据缺失' })).toBeVisible({
    timeout: LOADING_MS,
  })
  await loaded()
  // The alert alone isn't enough: no share page may have opened behind it.
  await expect(page.locator('[data-route="pages/v2/appearance_share_2"]')).toHaveCount(0)

  // If the upload of its pictures is refused, staff see the reason and decide whether to share the original scheme.
  await expect(button('回到外观')).toBeVisible()
  await shop.refuse('receiveShareZip', 0, '空间已满')
  await button('分享').click()
  await expect(editor.getByText('空间已满')).toBeVisible({ timeout: LOADING_MS })
  await expect(page.locator('[data-route="pages/v2/appearance_share_2"]')).toHaveCount(0)
  // Staff decide to go on, and the share page opens despite the refused upload.
  await button('继续分享').click()
  await isOpen(page, 'pages/v2/appearance_share_2')
  const plain = JSON.parse((await shop.records<{ content: string }>('shares'))[2]!.content)
  // The share then points to the product's own pictures instead of an uploaded folder.
  expect(plain.content_interior.image_path).toContain('/product/')

  await page.goBack()
  // A refused record brings a message, but the list opens nevertheless.
  await shop.refuse('editShare', 0, '记录已锁定')
  await button('清单').click()
  await expect(editor.getByRole('alert').filter({ hasText: '记录已锁定' })).toBeVisible({
    timeout: LOADING_MS,
  })
  await isOpen(page, 'pages/v2/appearance_share_inToOut')
  const last = (await shop.records<{ content: string }>('shares')).at(-1)!
  const { list_cover, merge_img } = JSON.parse(last.content) as ExteriorShareContent
  // The exterior's cover is the merged picture. The interior needs a different one, or the list
  // would show the car twice.
  expect(list_cover!.appearance_path).toBe(merge_img)
  expect(list_cover!.interior_path).toMatch(/jpg/)
  expect(list_cover!.interior_path).not.toBe(merge_img)

  // A plan without schemes doesn't replace the plan on screen.
  await page.goBack()
  await button('内饰').click()
  await button('选择方案').click()
  await loaded()
  // The plan is found but has no colors, so there is nothing to switch to.
  await shop.answer('getVrColors', [])
  await editor.getByRole('button', { name: /疾风/ }).click()
  await expect(editor.getByRole('alert').filter({ hasText: '该方案暂无配色' })).toBeVisible()
  await loaded()
  await button('回到外观').click()
  await button('分享').click()
  await isOpen(page, 'pages/v2/appearance_share_2')
  const kept = JSON.parse((await shop.records<{ content: string }>('shares')).at(-1)!.content)
  // The share still names the earlier plan and not the one just tapped, so the failed choice left
  // the look untouched.
  expect(kept.interior_plan_title).toContain('星幕')
})
