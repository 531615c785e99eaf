/*
 * Checks the page of a van, which runs in a frame inside the app, with its plans, their colors and
 * the tree of its parts. The `openVan` fixture sets the answer for the van, opens the page and
 * returns its frame; the tests then tap inside the frame and use the outer page for the back key.
 * Much of it is about interrupted or refused loading, after which the earlier state must stay and
 * the next tap must load again.
 */
import type { FrameLocator } from '@playwright/test'
import { expect, test as base } from './app'

const van = {
  model_path: 'uploads/models/cars/van.glb',
  json_file_path: 'uploads/models/cars/16243d.json',
  model_size: 900_000,
}

const test = base.extend<{ openVan: () => Promise<FrameLocator> }>({
  // The fixture passes on a function and doesn't open the page itself, so a test can set up
  // refusals first.
  openVan: ({ page, shop, openPage }, use) =>
    use(async () => {
      await shop.answer('getVrPartsAndOthers', { product: van }, 9)
      // The title has a space and Chinese characters, so it is encoded to survive as a query
      // parameter.
      const url = `/static/business_h5_v2?product_id=111&car_title=${encodeURIComponent('云栈 V9')}`
      await openPage(page, '/pages/v2/webView', { url })
      return page.frameLocator('iframe.web-view')
    }),
})
/**
 * The same text may stand in several places, and a strict locator would fail then, hence
 * `first()`.
 */
const says = (page: FrameLocator, text: string) =>
  expect(page.getByText(text, { exact: true }).first()).toBeVisible()
const plan = (page: FrameLocator, name: string) => page.getByRole('button', { name, exact: true })

test('plans and colors of a van are shown outside and inside, and its parts as a tree', async ({
  page: appPage,
  shop,
  openVan,
}) => {
  const page = await openVan()
  await expect(plan(page, '行政金属漆')).toHaveAttribute('aria-pressed', 'true')
  await expect(page.getByRole('group', { name: '颜色' }).getByRole('button')).toHaveCount(5)
  const colors = page.getByRole('group', { name: '颜色' })
  // The page doesn't use this response, so its refusal shows no message.
  await shop.refuse('getMpvAttrColorGroup', -1, '请先登录')
  // This choice is checked again further down, after the other plan has been open.
  await colors.getByRole('button', { name: '酒红' }).click()

  // A plan whose colors can't be loaded isn't selected, and the next tap requests them again.
  await shop.refuse('getMpvColors', 0, '配色整理中')
  await plan(page, '商旅哑光').click()
  await says(page, '配色整理中')
  await expect(plan(page, '商旅哑光')).toHaveAttribute('aria-pressed', 'false')
  // The back key ends the loading of another plan, and the open one stays.
  const late = await shop.hold('getMpvColors')
  await plan(page, '商旅哑光').click()
  await late.arrived()
  // The back key belongs to the outer page, because a frame locator has no history.
  await appPage.goBack()
  await expect(page.getByRole('status')).toHaveCount(0)
  await late.release()
  await expect(plan(page, '行政金属漆')).toHaveAttribute('aria-pressed', 'true')
  await plan(page, '商旅哑光').click()
  await expect(colors.getByRole('button', { name: '军绿' })).toBeVisible()
  // None of these colors is applied.
  await expect(colors.getByRole('button', { pressed: true })).toHaveCount(0)
  await plan(page, '行政金属漆').click()
  // The color chosen at the start is still the applied one when its plan is opened again.
  await expect(colors.getByRole('button', { pressed: true })).toHaveAccessibleName('酒红')
  await plan(page, '商旅哑光').click()
  await expect(colors.getByRole('button', { name: '军绿' })).toBeVisible()

  await page.getByRole('button', { name: '切换内饰' }).click()
  await says(page, '内饰方案')
  await expect(page.getByRole('group', { name: '颜色' }).getByRole('button').first()).toBeVisible()
  await page.getByRole('button', { name: '切换外观' }).click()
  await expect(plan(page, '商旅哑光')).toHaveAttribute('aria-pressed', 'true')
  // One request is for the outside and one for the inside. Returning to the outside sends no third
  // one.
  expect(await shop.requests('getMpvPlans')).toHaveLength(2)

  // The back key ends the loading of the parts, and the plans are shown again.
  for (const side of ['切换内饰', '切换外观']) {
    // The inside comes first, so the loop ends outside, where the selected plan is checked next.
    await page.getByRole('button', { name: side }).click()
    const tree = await shop.hold('getMpvClassTree')
    await page.getByRole('button', { name: 'DIY定制' }).click()
    await tree.arrived()
    await appPage.goBack()
    await expect(page.getByRole('status')).toHaveCount(0)
    await tree.release()
    await expect(page.getByRole('button', { name: '方案推荐' })).toBeVisible()
  }
  await expect(plan(page, '商旅哑光')).toHaveAttribute('aria-pressed', 'true')
  await shop.refuse('getMpvClassTree', 0, '暂无DIY数据')
  await page.getByRole('button', { name: 'DIY定制' }).click()
  await says(page, '暂无DIY数据')
  // This runs twice, after the refusal and from the tree. The first time it ends where DIY定制 can
  // be tapped again, and the parts load then.
  const leave = async () => {
    await page.getByRole('button', { name: '商旅哑光' }).click()
    await page.getByRole('button', { name: '返回', exact: true }).click()
  }
  await leave()
  await page.getByRole('button', { name: 'DIY定制' }).click()
  await page.getByRole('button', { name: '侧门' }).click()
  await says(page, '熏黑')
  // Another tab replaces the open branch, so the side door of the former one is gone.
  await page.getByRole('tab', { name: '灯光' }).click()
  await expect(page.getByRole('button', { name: '侧门' })).toHaveCount(0)
  await leave()
  await says(page, '云栈 V9')
})

test('if the van or its plans can’t be loaded, a message with a retry is shown', async ({
  shop,
  openVan,
}) => {
  // This refusal is set before `openVan` adds its answer, and it still comes first.
  await shop.refuse('getVrPartsAndOthers', 0, '车型未上线')
  const page = await openVan()
  await says(page, '车型未上线')
  // The plans are requested after the van has loaded, so their refusal must be in place before the
  // retry.
  await shop.refuse('getMpvPlans', 0, '方案整理中')
  await page.getByRole('button', { name: /重新|重试/ }).click()
  await says(page, '方案整理中')
  // The plans need no reload of the page: tapping their button requests them again.
  await page.getByRole('button', { name: '方案推荐' }).click()
  await expect(plan(page, '珍珠流光')).toBeVisible()
})
