/*
 * Checks the home pages of the different accounts: where a sign-in lands, what the page shows, and
 * which editor address or store center it opens. Tests that differ just in data are generated from
 * tables by loops, so a new row adds a test. Car lists are set through `shop` before the page
 * opens, because the home requests them while loading. The address of the editor's iframe shows
 * which car was chosen.
 */
import { expect, isOpen, test } from './app'

/** The home page of each account, by the last digits of its phone number. */
const landings: [account: string, home: string][] = [
  ['111', 'pages/lchn/index'],
  ['112', 'pages/shlg/index'],
  ['114', 'pages/brand/index'],
  // A shop of firm 111.
  ['116', 'pages/lchn/index'],
]
// The three digits complete the eight fixed ones to a phone number of 11 digits. They are also in
// the title, since two rows share a home and titles must be unique.
for (const [account, home] of landings)
  test(`account ${account} starts on ${home}`, async ({ page, signIn, openApp }) => {
    await signIn(page, `13800000${account}`)
    await openApp(page)
    await isOpen(page, home)
  })

test('the back key closes a home that was opened from a tile', async ({ page, openFromHome }) => {
  await openFromHome(page, '/pages/lsui/index')
  await page.goBack()
  // The count shows that the opened home was removed and not just covered; the route alone would
  // not tell.
  await expect(page.locator('[data-route]')).toHaveCount(1)
  await isOpen(page, 'pages/v2/index')
})

test('the home of a brand has no albums and opens the brand’s store center', async ({ page, openPage }) => {
  await openPage(page, '/pages/brand/index')
  // Given a list, `toHaveText` also checks the number of elements, so an additional album tab
  // would fail here.
  await expect(page.getByRole('tab')).toHaveText(['定制'])
  await page.getByRole('button', { name: '门店中心' }).tap()
  await isOpen(page, 'pages/brand/user')
})

test('the demonstration home always opens its own car', async ({ page, openPage }) => {
  await openPage(page, '/pages/v2/indexDeduza')
  const albums = page.getByRole('tab', { name: '画册' })
  await albums.tap()
  // The tab is there but can't be selected: tapping it leaves the page as it is.
  await expect(albums).toHaveAttribute('aria-selected', 'false')
  await page.getByRole('button', { name: '开启定制' }).tap()
  await expect(page.locator('iframe')).toHaveAttribute(
    'src',
    /VelnorVR_h5_v2_5\.html\?product_id=121&.*image_type=2&isIos=0&.*is_factory=false/,
  )
})

test.describe('a home of full-screen pictures', () => {
  const car = { brand_named: 'beiyu', brand_title: '北屿', car_named: 's7', car_title: 'S7', year_named: '' }
  // `carousels_path` comes as a list for one car and as a single string for the other, so both
  // forms are covered.
  const list = [
    { ...car, id: 101, title: 'S7 2026款', carousels_path: ['appimg/indexBanner.jpg', 'appimg/foot.jpg'] },
    { ...car, id: 102, title: 'X6 2025款', carousels_path: 'appimg/testDeduza.jpg' },
  ]
  // `shlg` shows the title alone, the others put the brand before it. `lsui` has no store center
  // of its own here and opens that of `chyu`.
  const names = [
    ['shlg', 'S7 2026款', 'pages/shlg/user'],
    ['lsui', '北屿 S7 2026款', 'pages/chyu/user'],
    ['chyu', '北屿 S7 2026款', 'pages/chyu/user'],
  ] as const
  for (const [home, name, store] of names)
    test(`${home} shows the car’s name and opens its store center`, async ({ page, shop, openPage }) => {
      await shop.answer('getCars', { list })
      await openPage(page, `/pages/${home}/index`)
      await expect(page.locator('strong').first()).toHaveText(name)
      await expect(page.getByRole('button', { name: /第\d张/ })).toHaveCount(2)
      await page.getByRole('button', { name: '我的' }).tap()
      await isOpen(page, store)
    })

  // Without a picture the car must still open, with an empty `bar_img` in the address. Both
  // patterns ask for 102, the second car, so opening the first one by mistake fails.
  for (const [carousels_path, launch] of [
    ['appimg/testDeduza.jpg', /\?product_id=102&.*testDeduza\.jpg/],
    [null, /\?product_id=102&.*bar_img=&/],
  ] as const)
    test(`the visible car opens if its picture is ${carousels_path}`, async ({ page, shop, openPage }) => {
      await shop.answer('getCars', { list: [list[0], { ...list[1], carousels_path }] })
      await openPage(page, '/pages/lsui/index')
      await page.getByRole('button', { name: '第2张' }).tap()
      const second = page.getByText('北屿 X6 2025款').first()
      // Wait until the second car has slid in; otherwise the tap hits the first one.
      await expect(second).toBeInViewport({ ratio: 1 })
      await second.tap()
      await expect(page.locator('iframe')).toHaveAttribute('src', launch)
    })
})

for (const [home, endpoint, message, account] of [
  ['lsui', 'getCars', '暂未授权车型', '我的'],
  ['chyu', 'getCars', '暂未授权车型', '我的'],
  ['lchn', 'getLchnCars', '未授权车型', '设置'],
] as const)
  test(`while the firm of ${home} has no cars, the home says so and offers the account and another try`, async ({
    page,
    shop,
    openPage,
  }) => {
    const retry = page.getByRole('button', { name: '重试' })
    // Covers two requests, the one on opening and the one of the first retry. The second retry
    // gets the regular cars.
    await shop.answer(endpoint, { list: [] }, 2)
    await openPage(page, `/pages/${home}/index`)
    await expect(page.getByRole('paragraph')).toHaveText(message)
    await expect(page.getByRole('button', { name: account })).toBeVisible()
    await retry.tap()
    // The paragraph was already there before the retry, so the status message is what shows that
    // the second answer has come and was empty too.
    await expect(page.getByRole('status').filter({ hasText: message })).toBeVisible()
    await expect(page.getByRole('paragraph')).toHaveText(message)
    await retry.tap()
    await expect(page.getByText('开启定制').first()).toBeVisible()
    await expect(retry).toHaveCount(0)
  })

test.describe('a home of products by maker', () => {
  const title = '.home h1'

  test('choosing another maker shows its first car, and a tap opens the car in the middle', async ({
    page,
    openPage,
  }) => {
    await openPage(page, '/pages/lchn/index')
    await expect(page.locator(title)).toHaveText('S7 2026款')
    // Drags the current car to the left by half its width: `hover` puts the mouse on its middle,
    // and the move ends at its left edge. With x = 100 and a width of 400, that is from 300 to
    // 100. The steps produce several move events, as a real drag does. The car is looked up again
    // at each call, because another one is current after a swipe.
    const swipe = async () => {
      const car = page.locator('.current')
      await car.hover()
      const box = (await car.boundingBox())!
      await page.mouse.down()
      await page.mouse.move(box.x, box.y + box.height / 2, { steps: 5 })
      await page.mouse.up()
    }
    await swipe()
    // Wait for the new title before going on, so that the next action doesn't meet a carousel that
    // still shows the old car.
    await expect(page.locator(title)).toHaveText('X6 2025款')
    await page.getByRole('tab', { name: '青砚' }).tap()
    await expect(page.locator(title)).toHaveText('ONE 2026款')
    await swipe()
    await expect(page.locator(title)).toHaveText('LITE 2025款')
    await page.getByRole('button', { name: '开启定制' }).tap()
    const address = await page.locator('iframe').getAttribute('src')
    // The second car of the second maker must open. The heading joins title and year, while the
    // address carries them apart: `LITE` and `2025`.
    expect(decodeURI(address!)).toContain(
      '?product_id=152&brand_named=qingyan&brand_title=青砚&product_named=qingyanmini2025&car_named=qingyanmini' +
        '&car_title=LITE&year_named=2025&',
    )
  })

  test('a single maker has no tab, and without cars there is no start button', async ({
    page,
    shop,
    openPage,
  }) => {
    const start = page.getByRole('button', { name: '开启定制' })
    // The products are rest arguments, so `maker('鹤川')` gets an empty list: a maker without cars.
    const maker = (title: string, ...product: object[]) => ({ title, named: title, product })
    const full = maker('北屿', { id: 1, title: 'S7', cover_path: '' })
    await shop.answer('getLchnCars', { list: [full] })
    await openPage(page, '/pages/lchn/index')
    // The start button shows that the cars have arrived. Before that, a count of 0 tabs would
    // prove nothing.
    await expect(start).toBeVisible()
    await expect(page.getByRole('tab')).toHaveCount(0)
    await shop.answer('getLchnCars', { list: [full, maker('鹤川')] })
    await openPage(page, '/pages/lchn/index')
    await expect(start).toBeVisible()
    await page.getByRole('tab', { name: '鹤川' }).tap()
    await expect(start).toHaveCount(0)
  })

  test('a refused SMS code can be requested again, and signing out opens the sign-in page', async ({
    page,
    shop,
    openPage,
  }) => {
    // Exact names are needed because `注销` is also part of `注销账号`, and `退出` part of `退出登录`.
    const button = (name: string) => page.getByRole('button', { name, exact: true })
    await shop.refuse('sendSms', 0, '短信额度已用完')
    await openPage(page, '/pages/lchn/index')
    await button('设置').tap()
    await button('注销账号').tap()
    await button('注销').tap()
    await button('获取验证码').tap()
    await expect(page.getByText('短信额度已用完')).toBeVisible()
    await button('注销').tap()
    await expect(page.getByText('请输入验证码')).toBeVisible()
    // Without a code the removal must end at the hint, before any request. The dialog stays open,
    // so it is cancelled before signing out.
    expect(await shop.requests('removeAccount')).toHaveLength(0)
    await button('取消').tap()
    await button('退出登录').tap()
    await button('退出').tap()
    await isOpen(page, 'pages/session/login')
  })
})
