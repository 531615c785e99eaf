/*
 * Tests the dialog that downloads plans for use without the network: selecting, resuming after a
 * restart, deleting and handling faults. Most tests use two small plans from offer and hold or
 * break single pictures to stop a download at a known point. What was kept is judged by counting
 * requests at the shop and by the plan's entry in localStorage. Confirmations are dialogs that
 * must be closed before the next tap.
 */
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { coverCategories, SHAPES } from '../server/shop/covers'
import { expect, test } from './app'
import type { Shop } from './shop'

/**
 * The two ids differ on purpose: plan 1 has id 71 and plan_id 1. The picture lists are matched by
 * plan_id, while the state in localStorage is stored under id, as in kit:plan_id_71.
 */
const PLANS = [1, 2].map((n) => ({ id: 70 + n, plan_id: n, plan_title: `方案${n}`, cover_path: '' }))
const image = (plan: number, n: number) => `uploads/images/still/${plan}_${n}.png`

/** Offers two plans with three pictures each. */
async function offer(shop: Shop) {
  await shop.answer('getTypePlans', PLANS, 9)
  // The three pictures are spread over two entries, and one path is empty. An empty path must not
  // count as a picture, or the percentages below would be based on four.
  await shop.answer(
    'downloadPlans',
    PLANS.map(({ plan_id: id }) => ({
      id,
      productColor: [
        {
          productColorImage: [
            { image_path: image(id, 1), image_seat_path: image(id, 2), image_surface_path: '' },
            { image_path: image(id, 3) },
          ],
        },
      ],
    })),
    9,
  )
  const body = await sharp({ create: { width: 8, height: 8, channels: 3, background: '#a3c95a' } })
    .png()
    .toBuffer()
  for (const plan of [1, 2]) for (const n of [1, 2, 3]) await shop.store(image(plan, n), body)
}
/**
 * Looks for the button inside the dialog with this text, so a different message makes the test
 * fail here instead of being closed unread.
 */
const confirm = async (page: Page, text: string) => {
  const told = page.getByRole('dialog').filter({ hasText: text })
  await told.getByRole('button', { name: '确定' }).click()
}
const query = { type: 2, type_id: 1 }
async function openDownloads(page: Page) {
  // Wait until the previous page has faded out, because it has the same buttons.
  await expect(page.locator('[data-route="pages/v2/plansDownload"]')).toHaveCount(0)
  await page.getByRole('button', { name: '数据下载' }).click()
}

test('an interrupted download continues at the next start, and a picture that always fails doesn’t stop it', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await offer(shop)
  // The fault lasts longer than the test needs, so this picture fails both before and after the
  // restart.
  await shop.break(image(1, 2), 503, 9)
  const interrupted = await shop.hold(image(1, 3))
  await signIn(page, '13800000107')
  await openApp(page)
  await openDownloads(page)
  await page.getByRole('button', { name: '开始下载' }).click()
  await confirm(page, '请选择需要下载的方案')
  await page.getByRole('button', { name: '全选' }).click()
  await page.getByRole('button', { name: '开始下载' }).click()
  await interrupted.arrived()
  await page.getByRole('tab', { name: '下载中' }).click()
  // One of the three pictures of plan 1 is stored, one has failed and one is held: 1 / 3 is
  // 33.33%. A failed picture doesn't count as progress.
  await expect(page.getByText('33.33%')).toBeVisible()

  // Opening the app again restarts it in the middle of the download. The held picture is released
  // only afterwards, so the old page can't finish the work.
  await openApp(page)
  await interrupted.release()
  await openDownloads(page)
  // Nobody tapped 开始下载 after the restart, so this message shows that the download went on by
  // itself.
  await confirm(page, '所选方案已下载完成，部分图片下载失败')
  // Only missing pictures are downloaded again.
  expect(await shop.requests(image(1, 1))).toHaveLength(1)
  expect(await shop.requests(image(1, 2))).toHaveLength(2)

  await page.getByRole('tab', { name: '已完成' }).click()
  // Plan 1 is listed as finished although one of its pictures is missing. Otherwise a picture that
  // is gone from the shop would keep the plan unfinished forever.
  await expect(page.locator('.plan')).toHaveText(['方案1', '方案2'])
  await page.getByRole('button', { name: '全选' }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await expect(page.getByText('删除成功')).toBeVisible()
  await expect(page.getByRole('button', { name: '方案1' })).toHaveCount(0)
})

test('the tiles of plans don’t move while their pictures are loading', async ({ page, shop, openPage }) => {
  const cover_path = 'uploads/images/still/cover.png'
  const body = await sharp({ create: { width: 90, height: 160, channels: 3, background: '#a3c95a' } })
    .png()
    .toBuffer()
  await shop.store(cover_path, body)
  await shop.answer(
    'getTypePlans',
    PLANS.map((plan) => ({ ...plan, cover_path })),
  )
  const cover = await shop.hold(cover_path)
  await openPage(page, '/pages/v2/plansDownload', query)
  const plan = page.getByRole('button', { name: '方案2' })
  await cover.arrived()
  // Measured while the picture is known to be requested but not delivered. The tall 90 by 160
  // picture would push the second tile if its place weren't reserved.
  const before = await plan.boundingBox()
  await cover.release()
  await expect(plan.locator('.shown')).toBeVisible()
  expect(await plan.boundingBox()).toEqual(before)
})

test('a plan without a list of pictures shows a message and is requested again only after another tap', async ({
  page,
  shop,
  openPage,
}) => {
  // This list is registered before the ones from offer and is served first. The picture lists in
  // offer cover plans 1 and 2 only, so 方案3 has none.
  await shop.answer('getTypePlans', [...PLANS, { id: 73, plan_id: 3, plan_title: '方案3', cover_path: '' }])
  await offer(shop)
  await openPage(page, '/pages/v2/plansDownload', query)
  await page.getByRole('tab', { name: '已完成' }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await confirm(page, '请选择需要删除的方案')
  await page.getByRole('tab', { name: '未下载' }).click()
  const start = page.getByRole('button', { name: '开始下载' })
  await page.getByRole('button', { name: '方案3' }).click()
  await start.click()
  await confirm(page, '所选方案暂无图片数据')
  await page.getByRole('button', { name: '全选' }).click()
  await start.click()
  // The two plans with pictures were downloaded and left this tab, while 方案3 stays.
  await confirm(page, '部分方案暂无图片数据')
  await expect(page.locator('.plan')).toHaveText(['方案3'])
  // The selection was cleared after the last attempt, so this tap asks for a plan instead of
  // requesting the missing list again.
  await start.click()
  await confirm(page, '请选择需要下载的方案')
})

test('a download continues after its dialog was closed, and the dialog shows it again', async ({
  page,
  shop,
  signIn,
  openApp,
  openPage,
}) => {
  await offer(shop)
  // The last picture of the second plan is held, so the download is still running when the dialog
  // is closed and opened again.
  const last = await shop.hold(image(2, 3))
  await signIn(page, '13800000107')
  await openApp(page)
  await openDownloads(page)
  await page.getByRole('button', { name: '全选' }).click()
  await page.getByRole('button', { name: '开始下载' }).click()
  await last.arrived()
  await page.getByRole('button', { name: '返回' }).click()
  await openDownloads(page)
  await page.getByRole('tab', { name: '下载中' }).click()
  // Progress is counted per plan: two of the three pictures of plan 2 are there. Over both plans
  // it would be 5 / 6, or 83.33%.
  await expect(page.getByText('66.67%')).toBeVisible()
  await page.getByRole('tab', { name: '未下载' }).click()
  // While a download runs, the start button is called 下载中. Tapping it must explain this and not
  // start a second download, which the single downloadPlans request confirms.
  await page.getByRole('button', { name: '下载中' }).click()
  await confirm(page, '已有下载任务在进行，请等待下载完成')
  await last.release()
  await confirm(page, '所选方案已下载完成')
  expect(await shop.requests('downloadPlans')).toHaveLength(1)

  // Downloaded pictures are kept after a restart, so the plan is complete immediately.
  await page.evaluate(() => localStorage.removeItem('kit:plan_id_71'))
  await openPage(page, '/pages/v2/plansDownload', query)
  await page.getByRole('button', { name: '方案1' }).click()
  await page.getByRole('button', { name: '开始下载' }).click()
  await confirm(page, '所选方案已下载完成')
  expect(await shop.requests(image(1, 1))).toHaveLength(1)
})

test('deleting plans continues after going back, without blocking the next page', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await signIn(page, '13800000107')
  await openApp(page)
  // Listening starts before the dialog opens, because the list is requested as part of opening it.
  // The plan is taken from the sample shop's real answer.
  const offered = page.waitForResponse('**/getTypePlans')
  await openDownloads(page)
  const [plan] = (await (await offered).json()).data
  const state = () => page.evaluate((id) => localStorage.getItem(`kit:plan_id_${id}`), plan.id)
  await page.getByRole('button', { name: plan.plan_title }).first().click()
  await page.getByRole('button', { name: '开始下载' }).click()
  await confirm(page, '所选方案已下载完成')
  expect(await state()).toBe('3')

  await page.getByRole('tab', { name: '已完成' }).click()
  await page.getByRole('button', { name: '全选' }).click()
  // Deleting asks for the plan's pictures first. Holding that answer stops the deletion halfway,
  // so the page can be left in the middle of it.
  const sets = await shop.hold('downloadPlans')
  await page.getByRole('button', { name: '删除' }).click()
  await sets.arrived()
  await expect(page.getByRole('status')).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('status')).toHaveCount(0)
  await sets.release()
  // The entry disappears only after the answer was released, when the page was already closed, so
  // the deletion doesn't depend on the page.
  await expect.poll(state).toBeNull()
  await expect(page.getByRole('status')).toHaveCount(0)
})

test('a full tablet shows a message, and a downloaded plan is shown without the CDN', async ({
  page,
  shop,
  openPage,
}) => {
  await openPage(page, '/pages/v2/plansDownload', query)
  const [plan] = coverCategories(SHAPES[0]!)[0]!.plans
  await page.getByRole('button', { name: `${SHAPES[0]!.title} ${plan!.title}` }).click()
  // Makes every write to the browser's cache fail as if the storage were full. The real put is
  // kept by makeRoom, which restores it without a reload that would also undo the replacement.
  await page.evaluate(() => {
    const { put } = Cache.prototype
    Cache.prototype.put = () => Promise.reject(new DOMException('full', 'QuotaExceededError'))
    Object.assign(window, { makeRoom: () => (Cache.prototype.put = put) })
  })
  await page.getByRole('button', { name: '开始下载' }).click()
  await confirm(page, '请检查系统内存是否充足')
  await page.evaluate('makeRoom()')
  await page.getByRole('button', { name: '开始下载' }).click()
  await confirm(page, '所选方案已下载完成')

  // From here on the shop fails for all pictures of this plan, so the covers can appear only from
  // what was downloaded.
  await shop.break(`uploads/images/product/501/${plan!.id}/*`, 503, 99)
  await openPage(page, '/pages/v2/seatDetail')
  await page.getByRole('button', { name: '选择方案', exact: true }).click()
  await expect(page.getByText('焦糖棕 · 象牙白').first()).toBeVisible()
})
