import type { ExteriorShareContent } from '../src/features/share/content'
import { launchAddress } from '../src/net/launches'
import { carOf } from '../server/shop/cars'
import { expect, isOpen, test } from './app'
import { scan } from './codes'

const { id, ...car } = carOf(101)!.record
const url = launchAddress('combined', {
  ...car,
  product_id: id,
  brand_car_title: '北屿 S7',
  model_path: '',
  json_path: '',
  isIos: 0,
  safe_left: '0upx',
  safe_bottom: '0upx',
  bar_img: '',
})

test('a car is dressed outside and inside, and one share holds both', async ({ page, openPage, shop }) => {
  await openPage(page, '/pages/v2/webView', { url })
  const editor = page.frameLocator('iframe.web-view')
  const quiet = () => expect(editor.getByRole('status')).toHaveCount(0, { timeout: 60_000 })
  const button = (name: string) => editor.getByRole('button', { name, exact: true })
  const question = editor.getByText('退出后当前定制效果将消失')

  // The buttons above the colours share one line.
  const topOf = async (name: string) => (await button(name).boundingBox({ timeout: 60_000 }))!.y
  expect(await topOf('搜索配色')).toBe(await topOf('收起配色'))

  const told = (word: string) => expect(editor.getByRole('alert').filter({ hasText: word })).toBeVisible()
  await shop.break('findRelation', 500)
  await button('内饰').click({ timeout: 60_000 })
  await told('网络异常，请稍后再试')
  await shop.refuse('findRelation')
  await button('内饰').click()
  await told('该车型暂无内饰')
  await expect(button('回到外观')).toBeHidden()
  await shop.answer('findRelation', null)
  await button('内饰').click()
  await told('该车型暂无内饰')

  // Whoever doesn't wait for the inside is asked nothing, and stays outside.
  const turnsBack = async (step: string, way: string) => {
    const slow = await shop.hold(step)
    await button(way).click()
    await slow.arrived()
    await page.goBack()
    await quiet()
    await slow.release()
    await expect(button('内饰')).toBeVisible()
    await expect(question).toHaveCount(0)
  }
  for (const step of ['findRelation', 'getVrColors', 'uploads/*/vague_*']) await turnsBack(step, '内饰')

  // The same car has another number inside.
  await shop.answer('findRelation', { product_car_id: 121 })
  await shop.break('uploads/*/vague_*', 404, 6)
  await button('内饰').click()
  await turnsBack('uploads/*/vague_*', '重试')
  await button('内饰').click()
  await button('二排').click({ timeout: 60_000 })
  expect((await shop.requests('getVrPlan')).at(-1)!.body).toMatchObject({ product_id: '121' })
  await expect(button('二排')).toHaveAttribute('aria-pressed', 'true')
  await quiet()
  // The livery menu comes to where the finger taps once too often.
  await button('回到外观').dblclick()
  await expect(button('改色')).toHaveAttribute('aria-current', 'true')
  await button('内饰').click()
  await expect(button('二排')).toHaveAttribute('aria-pressed', 'true')
  expect(await shop.requests('findRelation')).toHaveLength(7)

  // A list that is photographed inside ends under its cover, too.
  await button('回到外观').click()
  const slow = await shop.hold('base64ToImage')
  await button('清单').click()
  await slow.arrived()
  await page.goBack()
  await quiet()
  await slow.release()
  await expect(question).toHaveCount(0)
  await expect(button('回到外观')).toBeHidden()
  await button('内饰').click()

  await shop.break('uploads/*/hue/*', 404)
  await button('色区搭配').click()
  await quiet()
  // What is missing inside is no matter outside.
  await expect(button('重试')).toBeVisible()
  await button('回到外观').click()
  await expect(button('重试')).toBeHidden()
  await button('内饰').click()
  await button('重试').click()
  await quiet()
  await expect(button('重试')).toBeHidden()
  await editor.getByRole('button', { name: '展开', exact: true }).click()
  await button('分享').click()
  await isOpen(page, 'pages/v2/appearance_share_2')

  const shares = await shop.records<{ id: number; content: string }>('shares')
  expect(shares).toHaveLength(1)
  const look = JSON.parse(shares[0]!.content) as ExteriorShareContent
  expect(look).toMatchObject({ columnAuth: '3d', hasInterior: true, product: { id } })
  expect(look.content_interior).toMatchObject({ type: 'hueColor' })
  expect(look.content_interior?.list_arr?.some(({ child }) => child?.length)).toBe(true)
  const folder = String(look.content_interior?.image_path).replace(`${shop.origin}/`, '')
  expect(await shop.file(`${folder}cube_5_7_7.jpg`)).toBeDefined()
  expect(await shop.requests('editShare')).toHaveLength(1)

  // The customer's phone opens both from the poster's code.
  await page.getByRole('button', { name: '保存图片' }).click()
  const code = page.getByRole('dialog').getByRole('img', { name: '二维码' })
  await expect.poll(async () => scan(await code.screenshot())).toBeTruthy()
  const offered = new URL((await scan(await code.screenshot()))!).searchParams.get('img_path')!
  const phone = await page.context().newPage()
  await phone.goto((await scan((await shop.file(new URL(offered).pathname.slice(1)))!))!)
  await expect(phone.getByRole('heading', { name: '外观', exact: true })).toBeVisible()
  await expect(phone.getByRole('heading', { name: '座椅' })).toBeVisible()
  await phone.close()
  await page.getByRole('button', { name: '关闭' }).click()

  // Without all of its own pictures it would be another look.
  await page.goBack()
  await button('内饰').click()
  await shop.break('uploads/*/hue/*', 404)
  await button('分享').click()
  await expect(editor.getByRole('alert').filter({ hasText: '保存失败，数据缺失' })).toBeVisible({
    timeout: 60_000,
  })
  await quiet()
  await expect(page.locator('[data-route="pages/v2/appearance_share_2"]')).toHaveCount(0)

  // A look whose pictures stay behind is shared as the scheme that it was made of, and staff can read why.
  await expect(button('回到外观')).toBeVisible()
  await shop.refuse('receiveShareZip', 0, '空间已满')
  await button('分享').click()
  await expect(editor.getByRole('alert').filter({ hasText: '空间已满' })).toBeVisible({ timeout: 60_000 })
  await expect(page.locator('[data-route="pages/v2/appearance_share_2"]')).toHaveCount(0)
  await isOpen(page, 'pages/v2/appearance_share_2')
  const plain = JSON.parse((await shop.records<{ content: string }>('shares'))[2]!.content)
  expect(plain.content_interior.image_path).toContain('/product/')

  await page.goBack()
  await shop.refuse('editShare', 0, '记录已锁定')
  await button('清单').click()
  await expect(editor.getByRole('alert').filter({ hasText: '记录已锁定' })).toBeVisible({ timeout: 60_000 })
  await isOpen(page, 'pages/v2/appearance_share_inToOut')
  const last = (await shop.records<{ content: string }>('shares')).at(-1)!
  const { list_cover, merge_img } = JSON.parse(last.content) as ExteriorShareContent
  expect(list_cover!.appearance_path).toBe(merge_img)
  expect(list_cover!.interior_path).toMatch(/jpg/)
  expect(list_cover!.interior_path).not.toBe(merge_img)

  // A plan that has nothing to show takes the place of none.
  await page.goBack()
  await button('内饰').click()
  await button('选择方案').click()
  await quiet()
  await shop.answer('getVrColors', [])
  await editor.getByRole('button', { name: /疾风/ }).click()
  await expect(editor.getByRole('alert').filter({ hasText: '该方案暂无配色' })).toBeVisible()
  await quiet()
  await button('回到外观').click()
  await button('分享').click()
  await isOpen(page, 'pages/v2/appearance_share_2')
  const kept = JSON.parse((await shop.records<{ content: string }>('shares')).at(-1)!.content)
  expect(kept.interior_plan_title).toContain('星幕')
})
