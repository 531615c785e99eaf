/*
 * Covers the catalogues from which staff open a car: rows of cards, lists by letter, plans and
 * seats. The tests prepare what the shop answers, refuses or holds back, tap through a page and
 * read the address of the frame in which a car opens. Several of them leave a page while a request
 * is still under way or has failed, to see that the way back stays open and that a late answer has
 * no effect.
 */
import { expect, isOpen, LOADING_MS, test } from './app'

/** Pages with a row of cards: their tabs, the index of a card, and what a second tap on this card opens. */
const strips: [path: string, tabs: string[], card: number, opens: string | RegExp][] = [
  ['/pages/v2/accordionVR', ['车型'], 1, /VelnorVR_h5_v2\.html\?product_id=111&/],
  ['/pages/v2/swcBrandShow', ['车型'], 2, /VelnorVR_h5_v2_5\.html\?product_id=122&.*image_type=2/],
  ['/pages/sg/deep', [], 0, /VelnorVR_h5_v2_5\.html\?product_id=162&/],
]

for (const [path, tabs, place, opens] of strips)
  test(`${path} selects a card with the first tap and opens its car with the second`, async ({
    page,
    shop,
    openPage,
  }) => {
    await shop.sendTexts()
    await openPage(page, path)
    const card = page.locator('button[aria-expanded]').nth(place)
    // An empty list expects that there are no tabs at all.
    await expect(page.getByRole('tab')).toHaveText(tabs)
    // The first card is selected from the start, so a tap on it would already open the car. Other
    // cards need one tap to be selected, which must not open anything.
    if (place) {
      await card.tap()
      await expect(page.locator('iframe')).toHaveCount(0)
    }
    await expect(card).toHaveAttribute('aria-expanded', 'true')
    await card.tap()
    await expect(page.locator('iframe')).toHaveAttribute('src', opens)
  })

test('a car without a picture opens like any other', async ({ page, shop, openPage }) => {
  const car = { id: 121, named: 'te', brand_title: '岸澜', car_title: 'TE', recommend_cover2_path: null }
  await shop.answer('getVrBrand', { letters: {}, push_hot_series: [{ id: 1, title: '精选', list: [car] }] })
  await openPage(page, '/pages/v2/accordionVR')
  await page.getByRole('button', { name: /TE/ }).tap()
  await expect(page.locator('iframe')).toHaveAttribute('src', /product_id=121&/)
})

test('the car of a hot series leads to its brand, and a car that is not online shows a message', async ({
  page,
  shop,
  openPage,
}) => {
  const car = { id: 1, named: 'a', brand_title: '北屿', recommend_cover_path: '', mode: 2 }
  // The second car is locked; apart from its number and title it equals the first.
  const list = [
    { ...car, car_title: '甲' },
    { ...car, id: 2, car_title: '乙', lock: 1 },
  ]
  await shop.answer('getAppearanceBrand', { letters: {}, push_hot_series: [{ id: 1, title: '精选', list }] })
  await openPage(page, '/pages/v2/accordion')
  await expect(page.getByRole('tab')).toHaveText(['精选', '品牌'])
  const locked = page.getByRole('button', { name: '乙' })
  await locked.tap()
  // The first tap selects the card, and this one tries to open the car.
  await locked.tap()
  await expect(page.getByText('该车型未上线')).toBeVisible()
  await page.getByRole('tab', { name: '品牌' }).tap()
  await expect(page.locator('[data-route="pages/v2/appearance"]')).toBeVisible()
})

test('the exterior catalogue lists cars by letter, and some only for showcase firms', async ({
  page,
  shop,
  openPage,
}) => {
  const car = { id: 1, title: 'S7 2026款', named: 'a', cover_path: '', lock: 0, is_diy: 1 }
  // The letter of the brand differs on purpose from the keys of the groups below, so the
  // navigation shows which of the two counts.
  const brand = (id: number, title: string, cars: object[]) => ({ id, title, named: 'b', letter: 'B', cars })
  await shop.answer('getAppearanceBrand', {
    letters: {
      C: [brand(1, '岸澜', [car, { ...car, id: 142, title: '展厅专供' }])],
      '#': [brand(2, '内部', [car])],
    },
  })
  await openPage(page, '/pages/v2/appearance')
  await expect(page.getByRole('button', { name: /S7 2026款/ })).toContainText('DIY')
  // The same car with the number 142 is left out here, although the shop's answer contains it.
  await expect(page.getByRole('button', { name: '展厅专供' })).toHaveCount(0)
  // The group "#" gets no button, and the letter comes from the key "C" and not from the brand's
  // own "B".
  await expect(page.getByRole('navigation').getByRole('button')).toHaveText(['岸澜', 'C'])
})

test('plans of business vans open on a separate page, where a refused request can be repeated', async ({
  page,
  shop,
  openPage,
}) => {
  await shop.refuse('getMpvPlans', 0, '方案整理中')
  await openPage(page, '/pages/v2/vrInteriorSwc')
  await expect(page.getByText('方案整理中')).toBeVisible()
  await page.getByRole('button', { name: '重试' }).tap()
  await page.locator('.four button').nth(1).tap()
  await expect(page.locator('iframe')).toHaveAttribute('src', /is_mpvPlan=1&mpvPlan_id=11107&/)
  // The pictures must belong to the plan in the frame's address, so its number 11107 is expected
  // in their path as well.
  const [first] = await shop.requests('uploads/images/product/*/vague_0.jpg', 1)
  expect(first!.path).toContain('/111/11107/')
})

test('a row of cards shows a retry after a refused request and a message without cars, both with a way back', async ({
  page,
  shop,
  openFromHome,
}) => {
  await shop.refuse('getCars')
  await openFromHome(page, '/pages/v2/inOutRefit')
  // Prepared after the first request was refused, so it is the retry that receives the empty list.
  await shop.answer('getCars', { list: [] })
  await page.getByRole('button', { name: '重试' }).tap()
  await expect(page.getByText('暂无车型')).toBeVisible()
  // An empty list is a valid answer, and repeating the request is not offered for it.
  await expect(page.getByRole('button', { name: '重试' })).toHaveCount(0)
  await page.getByRole('button', { name: '返回' }).tap()
  await isOpen(page, 'pages/v2/index')
})

test('a catalogue without lists shows a message with a retry', async ({ page, shop, openPage }) => {
  // A list in place of the object with `letters` stands for an answer of the wrong shape.
  await shop.answer('getVrBrand', [])
  await openPage(page, '/pages/v2/vrInterior')
  await expect(page.getByText('数据异常，请稍后再试')).toBeVisible()
  await page.getByRole('button', { name: '重试' }).tap()
  // An exact name keeps buttons that merely contain the brand's name from matching.
  await expect(page.getByRole('button', { name: '岸澜', exact: true })).toBeVisible()
})

test('staff can go back while the model of a car is downloading', async ({ page, shop, openFromHome }) => {
  await openFromHome(page, '/pages/v2/appearance_inToOut')
  // Held before the tap, so that the download can't finish before staff go back.
  const model = await shop.hold('*.glb')
  await page.locator('.three button').first().tap()
  await model.arrived()
  await expect(page.getByText('预下载模型中')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).tap()
  await expect(page.locator('[data-route="pages/v2/appearance_inToOut"]')).toHaveCount(0)
  await expect(page.getByText('预下载模型中')).toHaveCount(0)
  // Released after the checks, so it was going back and not a finished download that removed the
  // message.
  await model.release()
})

test('on a full tablet a catalogue shows its pictures and opens cars without saving them', async ({
  page,
  openPage,
}) => {
  // The script runs before those of the page, and in frames too, so the editor's frame also fails
  // to save.
  await page.addInitScript(() => {
    Cache.prototype.put = () => Promise.reject(new DOMException('full', 'QuotaExceededError'))
  })
  await openPage(page, '/pages/v2/appearance')
  const car = page.getByRole('button', { name: /X6 2025款/ })
  await expect(car.locator('img')).toBeVisible({ timeout: LOADING_MS })
  await car.tap()
  // The message about memory is a hint: the car still has to open, as the next check shows.
  await expect(page.getByText('请检查系统内存是否充足')).toBeVisible()
  // The list of brands opens when the car is visible.
  await expect(page.frameLocator('iframe').getByRole('option').first()).toBeVisible({ timeout: LOADING_MS })
})

test('the catalogue of aviation seats starts with the second seat in the middle', async ({
  page,
  openFromHome,
}) => {
  await openFromHome(page, '/pages/v2/vrSeatCar')
  await expect(page.locator('.current')).toHaveText('星航电动腿托')
  await page.locator('.current button').tap()
  await expect(page.locator('iframe')).toHaveAttribute('src', /\?product_id=162&.*&seat_id=2&/)
  // The first step back closes the seat's frame; the button then closes the catalogue itself.
  await page.goBack()
  await page.getByRole('button', { name: '关闭' }).tap()
  await isOpen(page, 'pages/v2/index')
})

test('without hot cars the older catalogue starts with a brand, and going back cancels opening a car', async ({
  page,
  shop,
  openFromHome,
}) => {
  const car = { id: 1, title: 'S7', named: 'a', cover_path: '', lock: 0, hot: 1 }
  const cars = [car, { ...car, id: 2, title: 'X6', lock: 1 }]
  const letters = { B: [{ id: 1, title: '北屿', named: 'beiyu', letter: 'B', cars }] }
  // Without hot cars there is nothing to show first, so the page has to fall back on the first
  // brand.
  await shop.answer('getVrBrand', { letters, push_hot: null })
  await openFromHome(page, '/pages/v2/vrInterior_test')
  await expect(page.getByRole('heading', { name: '北屿' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'X6 即将上线' })).toBeVisible()
  // Opening a car waits for the account, which leaves time to go back in between.
  const accountRequest = await shop.hold('userInfo')
  await page.getByRole('button', { name: 'S7' }).tap()
  await accountRequest.arrived()
  await page.getByRole('button', { name: '返回' }).tap()
  await isOpen(page, 'pages/v2/index')
  // The answer arrives when staff have already left the catalogue, the moment at which it could
  // still open the car.
  await accountRequest.release()
  await page.getByRole('button', { name: 'another page' }).tap()
  await isOpen(page, 'pages/v2/vrInterior_test')
  // A car opened by the late answer would show up as a frame.
  await expect(page.locator('iframe')).toHaveCount(0)
})
