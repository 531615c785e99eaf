/*
 * Tests the way into the app: the launch page with its checks of clock, session and updates, then
 * the sign-in by SMS and by QR code. Most tests first set how the sample shop will answer, then
 * open the app, and finally check the open page and the requests that the shop recorded. The order
 * matters, since an answer only affects responses that come after it was set. Tests that depend on
 * countdowns or polling go through `openSignIn`, which puts the page's clock under their control.
 */
import type { Page } from '@playwright/test'
import { expect, isOpen, test } from './app'

/**
 * Exact, because some names contain others, such as 登录 in 二维码登录 or 退出 in 退出登录.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const consent = (page: Page) => page.getByText('我同意沐岚车改HD的')

/** Key of the stored flag for accounts that may set prices. */
const mayPrice = (page: Page) => page.evaluate(() => localStorage.getItem('kit:is_factory_login'))

/** Opens the sign-in page and skips the three seconds of the launch page. */
async function openSignIn(page: Page) {
  // Installed before the page loads, so that the timers of the launch page already use this clock.
  await page.clock.install()
  await page.goto('/')
  const signIn = page.locator('[data-route="pages/session/login"]')
  // Repeated jumps of a second work no matter when the launch page sets its timer. A single long
  // jump could come too early and have no effect.
  await expect(async () => {
    await page.clock.fastForward(1000)
    await expect(signIn).toBeVisible({ timeout: 100 })
  }).toPass()
}

test.describe('launch', () => {
  // The limit is 300 s in both directions, and 299 s is still accepted. The two stopping cases
  // also cover both ways to close the notice, the back key and its button.
  for (const { offByS, stops, closeNotice } of [
    { offByS: -300, stops: true, closeNotice: (page: Page) => page.goBack() },
    { offByS: 300, stops: true, closeNotice: (page: Page) => button(page, '确定').tap() },
    { offByS: 299, stops: false },
  ])
    test(`a clock that is wrong by ${offByS} s ${stops ? 'stops the start' : 'is accepted'}`, async ({
      page,
      shop,
    }) => {
      // One value serves both sides, so the time that the test takes doesn't change the
      // difference.
      const now = Date.now()
      await page.clock.setFixedTime(now)
      // The server's time is in whole seconds. With `now` at 1,000,500 ms, an offset of 299 gives
      // 1000 + 299 = 1299.
      await shop.answer('getTimestamp', { timestamp: Math.floor(now / 1000) + offByS })
      await page.goto('/')
      if (!stops) return isOpen(page, 'pages/session/login')
      await expect(page.getByRole('dialog')).toContainText(
        '当前设备日期时间不准确，请调整设备正确日期时间(北京时间)后重启应用',
      )
      // The clock is checked first, so a wrong one stops the start before any update check.
      expect(await shop.requests('checkUpdate2')).toHaveLength(0)
      await closeNotice?.(page)
      await expect(page.getByText('加载失败', { exact: true })).toBeVisible()
      // The wrong time was set for one response only, so the retry gets the shop's own time.
      await button(page, '重试').tap()
      await isOpen(page, 'pages/session/login')
    })

  test('without a session the app only checks for updates and opens the sign-in page', async ({
    page,
    shop,
  }) => {
    await openSignIn(page)
    // The sign-in page is already open, so requests of the start that are missing here were
    // skipped and are not just late.
    expect(await shop.requests('checkUpdate2')).toHaveLength(1)
    expect(await shop.requests('checkSession')).toHaveLength(0)
    expect(await shop.requests('getAppTpl')).toHaveLength(0)
  })

  test('a signed-in shop sees its start picture, then the home', async ({ page, shop, signIn }) => {
    await signIn(page)
    await shop.answer('getAppTpl', { start_image_path: 'appimg/own.jpg' })
    await page.goto('/')
    // Waits until the picture was requested, which shows that the shop's own picture is used
    // before the home opens.
    await shop.requests('appimg/own.jpg', 1)
    await isOpen(page, 'pages/v2/index')
  })

  test('a shop that failed its review sees the reason and can sign out', async ({ page, shop, signIn }) => {
    await signIn(page, '13800000004')
    await page.goto('/')
    await isOpen(page, 'pages/user/userUpdate')
    await button(page, '退出登录').tap()
    const question = page.getByRole('dialog', { name: '退出登录' })
    await expect(question).toContainText('退出登录后将无法定制，是否退出')
    // The refusal applies once. The dialog has to stay open after it, because the next tap uses
    // the same button.
    await shop.refuse('logout', 0, '系统繁忙')
    await button(page, '退出').tap()
    await expect(page.getByText('系统繁忙')).toBeVisible()
    const answer = await shop.hold('logout')
    await button(page, '退出').tap()
    await answer.arrived()
    // While the request is under way, the sign-out can't be called off, as the server may already
    // have ended the session.
    await expect(question.getByRole('button', { name: '取消' })).toBeDisabled()
    await answer.release()
    await isOpen(page, 'pages/session/login')
    // The key is deleted from the device too, otherwise the next start would find a session.
    expect(await page.evaluate(() => localStorage.getItem('kit:sessionKey'))).toBeNull()
  })

  test('a shop with an incomplete profile completes it in a form over the home', async ({
    page,
    shop,
    signIn,
  }) => {
    await signIn(page, '13800000003')
    await page.goto('/')
    await isOpen(page, 'pages/user/index')
    const home = page.locator('[data-route="pages/v2/index"]')
    // Counts elements in the document, visible or not, so it also finds the home beneath the form.
    await expect(home).toHaveCount(1)
    expect(await shop.requests('getAppTpl')).toHaveLength(0)

    await button(page, '点击完善信息').tap()
    await page.getByLabel('门店名称', { exact: true }).fill('云岸车改')
    await page.getByLabel('邀请码/编码', { exact: true }).fill('13800000002')
    await button(page, '保存更改').tap()
    await page.getByPlaceholder('请输入验证码').fill('123456')
    await button(page, '确认').tap()
    await expect(page.getByText('保存成功')).toBeVisible()
    await button(page, '返回').tap()
    await expect(button(page, '外观改色')).toBeVisible()
    // Still one home: closing the form returns to the existing page and doesn't open a second one.
    await expect(home).toHaveCount(1)
    // The form was closed, so the back key leaves the app.
    await page.goBack()
    await expect(page.getByText('再按一次退出应用')).toBeVisible()
  })

  test('if the server doesn’t respond, the launch page shows a message with a retry', async ({
    page,
    shop,
  }) => {
    await shop.break('getTimestamp', 'no answer', 5) // Browsers repeat a request when the connection is closed.
    await page.goto('/')
    await expect(page.getByRole('status').filter({ hasText: '网络异常，请稍后再试' })).toBeVisible()
    // The message disappears by itself, while the retry button stays.
    await expect(page.getByRole('status')).toHaveCount(0)
    // The browser may have used fewer than five of the silent responses. The rest must be gone
    // before the retry.
    await shop.reset()
    await button(page, '重试').tap()
    await isOpen(page, 'pages/session/login')
  })

  test.describe('on a first visit', () => {
    // Playwright's `page.route` doesn't see requests that a service worker answers, so the script
    // could still load from its cache.
    test.use({ serviceWorkers: 'block' })

    test('if the home’s script can’t be loaded, the launch page offers a retry', async ({ page, signIn }) => {
      await signIn(page)
      const script = '**/assets/HomePage-*.js'
      await page.route(script, (route) => route.abort())
      await page.goto('/')
      await expect(button(page, '重试')).toBeVisible()
      // Has to come before the retry, which would otherwise fail in the same way.
      await page.unroute(script)
      await button(page, '重试').tap()
      await isOpen(page, 'pages/v2/index')
    })
  })

  test('the start continues when the network is available again', async ({ page, shop, signIn }) => {
    await signIn(page)
    // With two failures in a row, the launch page gives up and shows its retry button.
    await shop.break('checkSession', 500, 2)
    await page.goto('/')
    await expect(button(page, '重试')).toBeVisible()
    // The browser was never offline, so the event is sent by hand. It must restart the launch
    // without a tap.
    await page.evaluate(() => dispatchEvent(new Event('online')))
    await isOpen(page, 'pages/v2/index')
  })

  test('the app starts although start picture, update check and server time fail', async ({
    page,
    shop,
    signIn,
  }) => {
    await signIn(page)
    // A successful response without data, unlike the two server errors below. None of the three
    // may block the start.
    await shop.answer('getTimestamp', null)
    await shop.break('getAppTpl', 500)
    await shop.break('checkUpdate2', 500)
    await page.goto('/')
    await isOpen(page, 'pages/v2/index')
  })

  test('a full update that this device can’t install is not downloaded and not offered again on the same day', async ({
    page,
    shop,
    signIn,
  }) => {
    // Nine responses are enough for every check in this test: at launch, in the home and again
    // after the reload.
    await shop.answer('checkUpdate2', { update_code: 0, is_force: 1, file_url: 'app.apk' }, 9)
    await signIn(page)
    await page.goto('/')
    // Postpones the offer of the launch page. The update is forced, so the home offers it again,
    // and the next line accepts that one.
    await button(page, '以后再说').tap()
    await button(page, '马上更新').tap()
    await expect(page.getByText('安装失败')).toBeVisible()
    await button(page, '内饰 VR 定制').tap()
    await isOpen(page, 'pages/v2/vrInterior')
    // Starts the app anew on the same day while the shop still announces the update.
    await page.reload()
    await isOpen(page, 'pages/v2/index')
    // Waits for the home's content, because the check for a missing button would pass at once on
    // an empty page.
    await expect(button(page, '内饰 VR 定制')).toBeVisible()
    await expect(button(page, '马上更新')).toHaveCount(0)
    // The installation fails before any download, so the package was never requested.
    expect(await shop.requests('app.apk')).toHaveLength(0)
  })

  test('a full update is offered with the server’s description and can be postponed', async ({
    page,
    shop,
    signIn,
  }) => {
    // Not marked as forced, in contrast to the previous test. The two responses are for the launch
    // page and the home.
    await shop.answer('checkUpdate2', { update_code: 0, desc: '新增三款车型', file_url: 'app.apk' }, 2)
    await signIn(page)
    await page.goto('/')
    const offer = page.getByRole('dialog', { name: '检查到有新版本，是否更新？' })
    await expect(offer).toContainText('新增三款车型')
    // Starts to listen before the tap, since the home's check could be answered before a later
    // call.
    const askedAgain = page.waitForResponse('**/checkUpdate2')
    await offer.getByRole('button', { name: '以后再说' }).tap()
    await isOpen(page, 'pages/v2/index')
    // The home checks again, but only shows forced updates.
    await (await askedAgain).finished()
    // Opening another page gives an unwanted offer time to appear before the count below.
    await button(page, '内饰 VR 定制').tap()
    await isOpen(page, 'pages/v2/vrInterior')
    await expect(button(page, '马上更新')).toHaveCount(0)
    expect(await shop.requests('app.apk')).toHaveLength(0)
  })

  test('the download of a package is repeated after a server error, but not if it doesn’t exist', async ({
    page,
    shop,
  }) => {
    // Three responses, one for each start: the first and the two restarts.
    await shop.answer('checkUpdate2', { update_code: 1, wgt_path: 'missing.wgt' }, 3)
    // Only the first download meets this error. The second one finds that the file doesn't exist.
    await shop.break('missing.wgt', 503)
    await page.goto('/')
    const failure = page.getByRole('dialog', { name: '数据解析失败' })
    // Round 1 follows the server error with one request so far, round 2 the missing file with two.
    // After the second restart the app opens without a third request.
    for (const tries of [1, 2]) {
      await expect(failure).toContainText('点击确定重试')
      expect(await shop.requests('missing.wgt')).toHaveLength(tries)
      // Confirming reloads the whole page. The listener is set before the tap so that the event
      // isn't missed.
      const restarted = page.waitForEvent('load')
      await failure.getByRole('button', { name: '确定' }).tap()
      await restarted
    }
    await isOpen(page, 'pages/session/login')
    expect(await shop.requests('checkUpdate2')).toHaveLength(3)
    expect(await shop.requests('missing.wgt')).toHaveLength(2)
  })
})

test.describe('sign-in by SMS', () => {
  test('shows which input is missing, keeps the input and opens the home', async ({ page, shop }) => {
    await openSignIn(page)
    // Nothing is filled in yet, and the consent is asked for first. The phone number is only
    // missed once the box is ticked.
    await button(page, '登录').tap()
    await expect(page.getByText('请阅读并勾选服务协议和隐私政策')).toBeVisible()
    await consent(page).tap()
    await button(page, '登录').tap()
    await expect(page.getByText('请填写手机号')).toBeVisible()
    // Both incomplete attempts were stopped on the device.
    expect(await shop.requests('login')).toHaveLength(0)

    await page.getByPlaceholder('手机号').fill('13800000001')
    await page.getByPlaceholder('验证码').fill('000000')
    await button(page, '登录').tap()
    await expect(page.getByText('验证码错误')).toBeVisible()
    await expect(page.getByPlaceholder('手机号')).toHaveValue('13800000001')

    await page.getByPlaceholder('验证码').fill('123456')
    // A success without a session must not count as a sign-in. It applies once, so the next
    // attempt gets a real answer.
    await shop.answer('login', null)
    await button(page, '登录').tap()
    await expect(page.getByText('登录失败，请重试')).toBeVisible()
    // Submits with the keyboard instead of the button, with the input that was kept after the
    // failure.
    await page.getByPlaceholder('验证码').press('Enter')
    await isOpen(page, 'pages/v2/index')
    expect(await mayPrice(page)).toBe('true')
    const [first] = await shop.requests('userInfo', 1)
    expect(first!.headers.sessionkey).toBeTruthy()
  })

  test('a full tablet that can’t store the session shows a message', async ({ page }) => {
    await openSignIn(page)
    // Replaced only after the page has loaded, so that the start itself can still store values.
    await page.evaluate(() => {
      Storage.prototype.setItem = () => {
        throw new DOMException('full', 'QuotaExceededError')
      }
    })
    await consent(page).tap()
    await page.getByPlaceholder('手机号').fill('13800000001')
    await page.getByPlaceholder('验证码').fill('123456')
    await button(page, '登录').tap()
    await expect(page.getByText('设备存储空间已满，请清理后重试')).toBeVisible()
    // The button has to be usable again, so that the user can retry after making room.
    await expect(button(page, '登录')).toBeEnabled()
  })

  test('after a new sign-in no page of the previous session is open', async ({ page, shop, openPage }) => {
    await openPage(page, '/pages/v2/vrInterior')
    // This refusal ends the session and leads to the sign-in page, whatever page is open.
    await shop.refuse('getMpvProductCars', -1, '请重新登录')
    await button(page, '商务车方案').tap()
    await isOpen(page, 'pages/session/login')
    // The hint to press again shows that the back key finds no earlier page to return to.
    await page.goBack()
    await expect(page.getByText('再按一次退出应用')).toBeVisible()
    await consent(page).tap()
    await page.getByPlaceholder('手机号').fill('13800000001')
    await page.getByPlaceholder('验证码').fill('123456')
    await button(page, '登录').tap()
    await expect(page.locator('[data-route]')).toHaveCount(1)
    await isOpen(page, 'pages/v2/index')
  })

  test('the SMS button is blocked for a minute after a success, but not after a refusal', async ({
    page,
    shop,
  }) => {
    await openSignIn(page)
    await page.getByPlaceholder('手机号').fill('13800000001')
    await shop.refuse('sendSms', 0, '发送过于频繁')
    await button(page, '获取验证码').tap()
    await expect(page.getByText('发送过于频繁')).toBeVisible()

    // Tapping again right after the refusal works, so a refusal starts no countdown.
    await button(page, '获取验证码').tap()
    // The clock keeps running after `openSignIn`, so the first second may already have passed.
    await expect(page.getByText(/^已发送\((60|59)\)$/)).toBeVisible()
    // `force` skips Playwright's check that the element can be tapped, which a blocked button
    // might not pass.
    await page.getByText('已发送').tap({ force: true })
    await expect(page.getByText('请稍后再发送短信')).toBeVisible()
    // `runFor` fires every timer on the way, whereas `fastForward` fires each due timer at most
    // once and could leave a countdown by seconds unfinished.
    await page.clock.runFor(60_000)
    await expect(button(page, '获取验证码')).toBeVisible()
    const sent = await shop.requests('sendSms')
    // Two requests for three taps: the refused one and the successful one. The tap during the
    // countdown sent nothing.
    expect(sent.map(({ body }) => body)).toEqual(
      Array(2).fill({ phone: '13800000001', type: 'login', user_type: 2 }),
    )
  })

  test('on the second sign-in page the countdown starts with the tap and stops after a refusal', async ({
    page,
    shop,
    openPage,
  }) => {
    await openPage(page, '/pages/session/login_one')
    // Holding the answer shows that the countdown begins with the tap and doesn't wait for the
    // server.
    const answer = await shop.hold('sendSms')
    await page.getByRole('tab', { name: '车主' }).tap()
    await page.getByPlaceholder('手机号').fill('138999')
    await button(page, '获取验证码').tap()
    await expect(page.getByText('已发送(59)')).toBeVisible()
    await answer.release()
    await expect(page.getByText('请输入正确的手机号')).toBeVisible()
    await expect(button(page, '获取验证码')).toBeVisible()
    const [sent] = await shop.requests('sendSms')
    // This page asks for a code of type `operate`, where the other sign-in page sends `login`.
    expect(sent!.body).toEqual({ phone: '138999', type: 'operate', user_type: 2 })
  })

  test('a shop without a profile has to complete it first', async ({ page }) => {
    await openSignIn(page)
    await consent(page).tap()
    await page.getByPlaceholder('手机号').fill('13800000003')
    await page.getByPlaceholder('验证码').fill('123456')
    await button(page, '登录').tap()
    await isOpen(page, 'pages/user/index')
    await expect(page.getByText('请完善资料')).toBeVisible()
    await expect(button(page, '点击完善信息')).toBeVisible()
  })

  test('agreeing in the document ticks the checkbox, closing it doesn’t change the checkbox', async ({
    page,
  }) => {
    await openSignIn(page)
    const box = page.getByRole('checkbox')
    // The rows build on each other: closing leaves the box empty, agreeing ticks it, and closing
    // again leaves it ticked.
    for (const { link, title, answer, ticked } of [
      { link: '服务协议', title: '《用户服务协议》', answer: '关闭', ticked: false },
      { link: '隐私政策', title: '《隐私政策》', answer: '同意', ticked: true },
      { link: '服务协议', title: '《用户服务协议》', answer: '关闭', ticked: true },
    ]) {
      await button(page, link).tap()
      await expect(page.getByRole('tab', { name: title })).toHaveAttribute('aria-selected', 'true')
      await button(page, answer).tap()
      await expect(page.getByRole('dialog')).toHaveCount(0)
      await expect(box).toBeChecked({ checked: ticked })
    }
  })
})

test.describe('sign-in by QR code', () => {
  const code = (page: Page) => page.getByAltText('登录二维码')

  // Waits for the picture of the code, so it only suits tests in which the first code loads and
  // stays for a moment.
  async function openCode(page: Page) {
    await openSignIn(page)
    await consent(page).tap()
    await button(page, '二维码登录').tap()
    await expect(code(page)).toBeVisible()
  }

  test('a used code is replaced, and a confirmed code opens the home', async ({ page, shop }) => {
    await shop.sendTexts()
    await shop.refuse('checkQrcode', 0, '')
    await openCode(page)
    await expect(page.getByText('二维码已被使用，重新获取')).toBeVisible()
    // Waits for the replacement, so that the confirmation below is meant for the second code.
    await shop.requests('requestQrcode', 2)
    const sessionKey = await shop.signIn('13800000001')
    await shop.answer('checkQrcode', { sessionKey })
    await isOpen(page, 'pages/v2/index')
    expect(await mayPrice(page)).toBe('true')
    const [asked] = await shop.requests('getAuthUserPhone')
    // The new key has to be sent with this request already, as it identifies the account that
    // confirmed the code.
    expect(asked!.headers.sessionkey).toBe(sessionKey)
  })

  test('if a confirmed code is refused, a new one is shown', async ({ page, shop }) => {
    const sessionKey = await shop.signIn('13800000001')
    await shop.answer('checkQrcode', { sessionKey })
    // Refused once, so the confirmation of the second code goes through.
    await shop.refuse('getAuthUserPhone', 0, '账号正在核实')
    await openSignIn(page)
    await consent(page).tap()
    const first = await shop.hold('requestQrcode')
    await button(page, '二维码登录').tap()
    await first.arrived()
    await expect(page.locator('.paper .spinner')).toBeVisible()
    // Set up before the first code is released, because its refusal requests the next code at
    // once.
    const second = await shop.hold('requestQrcode')
    await first.release()
    await second.arrived()
    await expect(page.getByText('账号正在核实')).toBeVisible()
    // The second code is still held, so the refused one must have been removed without waiting for
    // its successor.
    await expect(code(page)).toHaveCount(0)
    await shop.answer('checkQrcode', { sessionKey })
    await second.release()
    await isOpen(page, 'pages/v2/index')
  })

  test('failed requests are repeated, and after several failures a new code is offered', async ({
    page,
    shop,
  }) => {
    await shop.break('checkQrcode', 502, 5)
    await openCode(page)
    // The polls depend on timers, so time is advanced step by step until the app gives up.
    await expect(async () => {
      await page.clock.fastForward(1500)
      await expect(button(page, '重新获取')).toBeVisible({ timeout: 100 })
    }).toPass()
    // Exactly five: after the fifth failure in a row the app stops asking and offers a new code.
    expect(await shop.requests('checkQrcode')).toHaveLength(5)

    // One more failure follows before the confirmation. It must not bring back the offer, so the
    // new code starts with a fresh count.
    await shop.break('checkQrcode', 502)
    await shop.answer('checkQrcode', { sessionKey: await shop.signIn('13800000001') })
    await button(page, '重新获取').tap()
    await isOpen(page, 'pages/v2/index')
  })

  for (const { answer, text, route } of [
    { answer: 2, text: 'not yet confirmed', route: 'pages/session/login' },
    { answer: 0, text: 'used up', route: 'pages/session/login' },
    { answer: 1, text: 'confirmed', route: 'pages/v2/index' },
  ])
    test(`"${text}" after the code was closed keeps ${route} open`, async ({ page, shop }) => {
      // The session key is the same in all three cases, so only the response code decides whether
      // the home opens.
      const json = { code: answer, msg: '', data: { sessionKey: await shop.signIn('13800000001') } }
      // Collects the intercepted polls as functions. A request stays unanswered until its function
      // is called, here after the code was closed.
      const polls: (() => Promise<void>)[] = []
      await page.route('**/checkQrcode', (poll) => {
        // The API has another origin than the page, so the browser only passes the response on
        // with this header.
        polls.push(() => poll.fulfill({ json, headers: { 'Access-Control-Allow-Origin': '*' } }))
      })
      await openCode(page)
      await expect.poll(() => polls.length).toBe(1)
      await button(page, '返回').tap()
      await expect(page.getByPlaceholder('手机号')).toBeVisible()
      await polls[0]!()
      await page.clock.runFor(5000)
      await isOpen(page, route)
      // Another five seconds without a second poll or a new code show that closing really ended
      // the polling.
      await page.clock.runFor(5000)
      expect(polls).toHaveLength(1)
      expect(await shop.requests('requestQrcode')).toHaveLength(1)
    })

  test('a signed-in tablet can confirm the code of another tablet', async ({
    page,
    browser,
    baseURL,
    openFromHome,
  }) => {
    // Starts to listen before the code is requested, as its id and content are only found in that
    // response.
    const given = page.waitForResponse('**/requestQrcode')
    await openCode(page)
    const { id, content } = (await (await given).json()).data
    // A page opened through the browser gets its own context, so this tablet doesn't share the
    // first one's storage or session.
    const other = await browser.newPage({ baseURL })
    await openFromHome(other, '/pages/v2/ConfirmLogin', { qrcode_id: id, content })
    await button(other, '确认登录').click()
    await isOpen(page, 'pages/v2/index')
    await isOpen(other, 'pages/v2/index')
    // The `page` fixture doesn't cover this page, so the test closes it itself.
    await other.close()
  })

  test('a code that failed to load can be requested again', async ({ page, shop }) => {
    await shop.refuse('requestQrcode', 0, '系统繁忙')
    await openSignIn(page)
    await consent(page).tap()
    await button(page, '二维码登录').tap()
    await expect(page.getByText('二维码获取失败')).toBeVisible()
    // Without a code there is nothing to ask about, so polling must not start.
    expect(await shop.requests('checkQrcode')).toHaveLength(0)
    await button(page, '重新获取').tap()
    await expect(code(page)).toBeVisible()
  })

  test('a new code is offered if the server refuses the code on the screen', async ({ page, shop }) => {
    await shop.refuse('checkQrcode', -6, '二维码无效')
    // The steps of `openCode` are repeated without its last wait, because the refused code may
    // vanish before it is seen.
    await openSignIn(page)
    await consent(page).tap()
    await button(page, '二维码登录').tap()
    await button(page, '重新获取').tap()
    await expect(code(page)).toBeVisible()
    // The second request comes from the tap. A code refused in this way is not replaced
    // automatically, unlike a used one.
    expect(await shop.requests('requestQrcode')).toHaveLength(2)
  })

  test('is not offered if the server has disabled it', async ({ page, shop }) => {
    // Set before the app opens, so that the sign-in page finds the setting when it asks.
    await shop.answer('qrcodeIsOn', { login_qrcode: 0 })
    await openSignIn(page)
    await expect(button(page, '二维码登录')).toHaveCount(0)
  })
})
