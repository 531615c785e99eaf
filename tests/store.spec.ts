/*
 * Walks through the store center and the profile forms in a browser, while `shop` plays the server
 * whose requests a test can hold back, refuse, answer or read. The usual pattern is to set up a
 * hold or a refusal, act on the page, wait for the message or the arrival, and then compare what
 * was sent or stored. That order matters, because a request that leaves before its hold is set
 * can't be delayed any more. The helpers at the top find controls by their accessible names, and
 * `openStore` leads from the home page to the profile.
 */
import type { Page } from '@playwright/test'
import jsQR from 'jsqr'
import sharp from 'sharp'
import { expect, isOpen, getsPosition, test } from './app'

/**
 * The exact match keeps 取消 apart from 取消订单, and 注销 from 注销账号.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const field = (page: Page, label: string) => page.getByLabel(label, { exact: true })
const says = (page: Page, text: string) =>
  expect(page.getByRole('status').filter({ hasText: text })).toBeVisible()

/**
 * Draws a plain PNG of the given size, so uploads carry a real image without a file on disk.
 */
const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#a3c95a' } })
    .png()
    .toBuffer()

/** Opens the store center from the home. */
async function openStore(page: Page) {
  // This needs the home page to be open. The wait for 编辑 at the end lets callers tap at once.
  await button(page, '门店中心').tap()
  await isOpen(page, 'pages/user/index')
  await expect(button(page, '编辑')).toBeVisible()
}

// These coordinates come back in the profile tests with six decimals, as 31.230400,121.473700.
test.use({ geolocation: { latitude: 31.2304, longitude: 121.4737 }, permissions: ['geolocation'] })

test('a new location is chosen on the map, and the back key there keeps the input', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await signIn(page)
  await openApp(page)
  await openStore(page)
  await button(page, '编辑').tap()
  await field(page, '门店详细地址').fill('2 层')
  await field(page, '门店定位').tap()
  // A frame locator is looked up anew at each use, so `map` also fits the frames that are opened
  // later.
  const map = page.frameLocator('iframe')
  await expect(map.getByRole('status')).toContainText('云港市')
  expect(await getsPosition(map)).toBe(true)
  // The address is typed but not saved yet, so its value afterwards shows that the back key closed
  // the map and left the form alone.
  await page.goBack()
  await expect(page.locator('iframe')).toHaveCount(0)
  await expect(field(page, '门店详细地址')).toHaveValue('2 层')

  // The second way out is the button of the map itself, which is looked up inside `.map`.
  await field(page, '门店定位').tap()
  await page.locator('.map').getByRole('button', { name: '返回' }).tap()
  await expect(page.locator('iframe')).toHaveCount(0)
  await field(page, '门店定位').tap()
  // The address is read while the map is still open, to compare it with the field after the
  // choice.
  const picked = await map.getByRole('status').textContent()
  await map.getByRole('button', { name: '使用此位置' }).tap()
  await expect(field(page, '门店定位')).toHaveValue(picked!)
  // A refusal holds for one request: the same button succeeds at the second tap. The accepted body
  // is therefore at index 1 below.
  await shop.refuse('userInfoUpdate', 0, '地址正在核实')
  await button(page, '保存更改').tap()
  await says(page, '地址正在核实')
  await button(page, '保存更改').tap()
  await says(page, '保存成功')
  // The map starts at the tablet's position.
  const location = '31.230400,121.473700'
  expect((await shop.requests('userInfoUpdate'))[1]!.body).toMatchObject({ location, address_parse: picked })
  // The reload discards the state of the form, so these values show that the save lasted.
  await page.reload()
  await openStore(page)
  await expect(field(page, '门店定位')).toHaveValue(picked!)
  await expect(field(page, '门店详细地址')).toHaveValue('2 层')
})

test('saving a profile waits for the upload of its photo', async ({ page, shop, openPage }) => {
  await openPage(page, '/pages/user/index')
  await button(page, '编辑').tap()
  const save = page.locator('footer .strong')
  // Listening starts before the tap, since the chooser could otherwise open unnoticed.
  const picking = page.waitForEvent('filechooser')
  await button(page, '添加照片').tap()
  const chooser = await picking
  // An open chooser alone doesn't block saving; a running upload does.
  await expect(save).toBeEnabled()
  const sending = await shop.hold('upload')
  await chooser.setFiles({ name: '门头.png', mimeType: 'image/png', buffer: await picture(60, 40) })
  await sending.arrived()
  await expect(save).toBeDisabled()
  await sending.release()
  await save.tap()
  await says(page, '保存成功')
  // The newest picture is the last record, so its id is that of this upload.
  const [photo] = (await shop.records<{ id: number }>('pictures')).slice(-1)
  // The ids are joined by commas, with the new one last: an id of 3 gives "1,2,3".
  expect((await shop.requests('userInfoUpdate'))[0]!.body.photos).toBe(`1,2,${photo!.id}`)
})

test('a photo or an inviter that arrives after 取消 is dropped; after a failed save it is used', async ({
  page,
  shop,
  openPage,
}) => {
  const inviter = field(page, '上级代理商(邀请人)')
  const photos = page.getByRole('button', { name: '删除照片' })
  await openPage(page, '/pages/user/index')
  await button(page, '编辑').tap()
  // This upload stays unanswered until the form has been left and opened again.
  const uploading = await shop.hold('upload')
  const picking = page.waitForEvent('filechooser')
  await button(page, '添加照片').tap()
  await (await picking).setFiles({ name: '门头.png', mimeType: 'image/png', buffer: await picture(60, 40) })
  await uploading.arrived()
  const lookup = await shop.hold('agentInfo')
  await field(page, '邀请码/编码').fill('13800000002')
  // Leaving the field starts the lookup of the inviter.
  await field(page, '邀请码/编码').blur()
  // 取消 aborts the request, so it may never arrive if that happens at once.
  await lookup.arrived()
  await button(page, '取消').tap()
  // Editing starts again before the answers are released, so they meet an open form to which they
  // don't belong.
  await button(page, '编辑').tap()
  await lookup.release()
  await uploading.release()
  // The save button is enabled, so the dropped upload doesn't count as a running one.
  await expect(page.locator('footer .strong')).toBeEnabled()
  // A photo that wasn't dropped would make three.
  await expect(photos).toHaveCount(2)
  // The held lookup would have put 周敏 here, as the end of this test shows.
  await expect(inviter).toHaveValue('陈岚')

  // Now the lookup is still running while the save fails. The form stays in the same round of
  // editing, so the late answer is welcome.
  const secondLookup = await shop.hold('agentInfo')
  await field(page, '邀请码/编码').fill('13800000002')
  await button(page, '保存更改').tap()
  await secondLookup.arrived()
  await shop.refuse('userInfoUpdate', 0, '验证码错误')
  await button(page, '确认').tap()
  await says(page, '验证码错误')
  await secondLookup.release()
  await expect(inviter).toHaveValue('周敏')
})

test('a profile isn’t saved if the upload of its new avatar is refused', async ({ page, shop, openPage }) => {
  await openPage(page, '/pages/brand/user')
  await button(page, '编辑').tap()
  const picking = page.waitForEvent('filechooser')
  await button(page, '更换头像').tap()
  await (await picking).setFiles({ name: '头像.png', mimeType: 'image/png', buffer: await picture(60, 40) })
  // The refusal is set between choosing the file and saving, so the test counts on the upload
  // starting with the save.
  await shop.refuse('upload', 0, '图片不清晰')
  await button(page, '保存更改').tap()
  await says(page, '图片不清晰')
  // The second tap sends the picture again without another choice of a file.
  await button(page, '保存更改').tap()
  await says(page, '保存成功')
  const [photo] = (await shop.records<{ id: number }>('pictures')).slice(-1)
  const saved = await shop.requests('userInfoUpdate')
  // The list has a single entry, because the refused upload kept the first save from sending the
  // profile. The new id stands in the first place, before 2.
  expect(saved.map(({ body }) => body.photos)).toEqual([`${photo!.id},2`])
})

// Each row is one way to give up waiting for a position. A row without `leave` uses the back key,
// and a row without `route` uses the store center.
for (const { after, route = 'index', leave } of [
  { after: 'editing has ended', leave: '取消' },
  { after: 'the back key was pressed', leave: undefined },
  { after: 'another panel was opened', leave: '账号设置' },
  { after: 'the code for the phone was opened', route: 'userUpdate', leave: '扫码修改' },
])
  test(`a position that arrives after ${after} opens no map`, async ({ page, openPage }) => {
    await openPage(page, `/pages/user/${route}`)
    // The callback is kept as `find`, so the test decides when the position comes. This is done
    // after opening the page, because loading a page would bring back the browser's own function.
    await page.evaluate(() => {
      navigator.geolocation.getCurrentPosition = (found) =>
        Object.assign(window, { find: () => found({ coords: { latitude: 31, longitude: 121 } } as never) })
    })
    if (route === 'index') {
      await button(page, '编辑').tap()
      await field(page, '门店定位').tap()
    } else await button(page, '选择定位').tap()
    // Without this check, the page could be left before it asks for a position, and the test would
    // prove nothing.
    await expect(page.getByText('定位中')).toBeVisible()
    if (leave) await button(page, leave).tap()
    else await page.goBack()
    await expect(page.getByText('定位中')).toBeHidden()
    // The route is the same in all four cases: even the back key ends the waiting and doesn't
    // leave the page.
    await isOpen(page, `pages/user/${route}`)
    // Delivers the late position and waits for the next frame. Otherwise the count of zero could
    // pass before a map had time to appear.
    await page.evaluate('find(), new Promise(requestAnimationFrame)')
    await expect(page.locator('iframe')).toHaveCount(0)
  })

test('the default inviter is shown masked, but saved completely after an SMS code', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  const inviter = '13800000002'
  await signIn(page)
  await openApp(page)
  const accounts = await shop.records<{ id: number; info: { location: string } }>('accounts')
  const own = accounts.find(({ id }) => id === 101)!
  const parent = { phone: inviter, realname: '周敏', company: '沐岚内饰工厂' }
  // The stored profile is spread first, so the location stays as it was and can be compared after
  // saving.
  await shop.answer('userInfo', { ...own.info, photos_url: ['a.jpg', 'b.jpg'], parent })
  await openStore(page)
  await button(page, '编辑').tap()
  // The last four digits are masked: 13800000002 becomes 1380000****.
  await expect(field(page, '邀请码/编码')).toHaveValue('1380000****')
  await button(page, '保存更改').tap()
  const popup = page.getByRole('dialog', { name: '验证账号' })
  await popup.getByPlaceholder('请输入验证码').fill('123456')
  // The save is held so that the popup can be checked while it runs: it can't be cancelled then.
  const saving = await shop.hold('userInfoUpdate')
  await popup.getByRole('button', { name: '确认' }).tap()
  await saving.arrived()
  await expect(popup.getByRole('button', { name: '取消' })).toBeDisabled()
  await saving.release()
  await says(page, '保存成功')
  const [saved] = await shop.requests('userInfoUpdate')
  const { location } = own.info
  // The number arrives in full, although the form shows it masked and nobody typed it.
  expect(saved!.body).toMatchObject({ agent_phone: inviter, verify: '123456', photos: '1,2', location })
  await button(page, '返回').tap()
  await isOpen(page, 'pages/v2/index')
})

test('an order is listed in the store center with its code until it is cancelled', async ({
  page,
  shop,
  openFromHome,
}) => {
  const plan_title = '行政系列 典藏版'
  const merge_img = `${shop.origin}/appimg/muban_1.jpg`
  const content = JSON.stringify({ plan_title, merge_img, price: 12800, list_arr: [], columnAuth: 'vr' })
  const { id } = await shop.insert('shares', { user_id: 101, content, key: 'look' })
  const handedOver = {
    share_id: id,
    content,
    plan_title,
    company: '星途',
    phone: '13800000001',
    shareType: 1,
  }
  await openFromHome(page, '/pages/v2/share', handedOver)
  await button(page, '生成订单').tap()
  await page.getByRole('radio', { name: '线下支付' }).tap()
  await button(page, '确认支付').tap()
  await button(page, '关闭').tap()
  await page.goBack()
  const later = await shop.insert('shares', {
    user_id: 101,
    content: JSON.stringify({ plan_title: '星幕', price: 18800 }),
    key: 'later',
  })
  // The time lies a second ahead, so this order is newer than the one made through the page.
  const newer = { order_no: 'newer', user_id: 101, share_id: later.id, state: 2, created: Date.now() + 1000 }
  await shop.insert('orders', newer)
  await openStore(page)
  await button(page, '订单列表').tap()
  // The pattern ties the title to the price, so both must be on the same card.
  const newerCard = page.getByRole('button', { name: /星幕.*￥18800/ })
  await expect(newerCard).toBeVisible()
  const card = page.getByRole('button', { name: /行政系列 典藏版.*￥12800/ })
  await card.tap()
  // The order made through the page was stored before `newer`, so it is the first record.
  const [order] = await shop.records<{ order_no: string }>('orders')
  const code = page.getByRole('dialog').getByRole('img', { name: '二维码' })
  // Scans a screenshot until the code can be read. `jsQR` expects four bytes per pixel, hence the
  // added alpha channel, and while it finds nothing the result is undefined and the poll tries
  // again. An order number of 7 would read "odd7&os2".
  await expect
    .poll(async () => {
      const picture = sharp(await code.screenshot()).ensureAlpha()
      const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true })
      return jsQR(new Uint8ClampedArray(data), info.width, info.height)?.data
    })
    .toBe(`odd${order!.order_no}&os2`)
  await button(page, '关闭').tap()

  // After this tap, a card asks whether to cancel its order and doesn't show its code.
  await button(page, '取消订单').tap()
  await card.tap()
  await shop.refuse('orderCancel', 0, '订单正在审核')
  await button(page, '确认取消').tap()
  await says(page, '订单正在审核')
  // The question is still open after the refusal, so it can be confirmed again without another tap
  // on the card.
  await button(page, '确认取消').tap()
  await expect(card).toHaveCount(0)
  // The other order stays, so the cancelling touched one card and not the whole list.
  await expect(newerCard).toBeVisible()
  expect((await shop.requests('orderCancel'))[1]!.body.order_no).toBe(order!.order_no)
  await page.getByRole('tab', { name: '已取消' }).tap()
  await expect(card).toBeVisible()
  // After another tap on the same button, a card shows its code again, also that of a cancelled
  // order.
  await button(page, '取消订单').tap()
  await card.tap()
  await expect(code).toBeVisible()
})

test('deleting an account sends the SMS code to its own phone, not to the number typed in the profile', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await signIn(page)
  await openApp(page)
  await openStore(page)
  await button(page, '编辑').tap()
  // This number is typed but not saved, and it differs from that of the account.
  await field(page, '店主手机号').fill('13911112222')
  await button(page, '账号设置').tap()
  await button(page, '注销账号').tap()
  await button(page, '注销').tap()
  const popup = page.getByRole('dialog', { name: '验证账号' })
  await expect(popup).toContainText('13800000001')
  // A tap without a code shows a message and sends nothing, which the single removal request at
  // the end confirms.
  await popup.getByRole('button', { name: '注销' }).tap()
  await says(page, '请输入验证码')
  await popup.getByRole('button', { name: '获取验证码' }).tap()
  await popup.getByPlaceholder('请输入验证码').fill('123456')
  await popup.getByRole('button', { name: '注销' }).tap()
  await isOpen(page, 'pages/session/login')
  const phone = '13800000001'
  // Comparing the whole list checks the number of messages as well as their target.
  expect((await shop.requests('sendSms')).map(({ body }) => body.phone)).toEqual([phone])
  expect((await shop.requests('removeAccount')).map(({ body }) => body.phone)).toEqual([phone])
})

test('a shop that failed its review corrects its profile and can use the app', async ({
  page,
  shop,
  signIn,
}) => {
  await signIn(page, '13800000004')
  // The hold is set before the page opens, because the profile is requested while it loads.
  const profile = await shop.hold('userInfo')
  await page.goto('/')
  await isOpen(page, 'pages/user/userUpdate')
  await profile.arrived()
  // The form stays hidden while the profile is loading, because it would be empty.
  await expect(button(page, '提交')).toHaveCount(0)
  await profile.release()
  await field(page, '门店地址：').fill('星河路 6 号')
  await field(page, '代理商号码：').fill('13800000002')
  await button(page, '获取验证码').tap()
  await expect(page.getByText('已发送(')).toBeVisible()
  await field(page, '短信验证码').fill('123456')
  await shop.refuse('userInfoUpdate', 0, '请补充定位')
  await button(page, '提交').tap()
  await says(page, '请补充定位')

  // Here a dialog has to be confirmed before the chooser opens, so the listening spans both taps.
  const picking = page.waitForEvent('filechooser')
  await button(page, '添加照片').tap()
  await button(page, '确定').tap()
  const file = { name: '门头.png', mimeType: 'image/png', buffer: await picture(2600, 1300) }
  await (await picking).setFiles(file)
  await expect(button(page, '删除照片')).toBeVisible()
  await button(page, '选择定位').tap()
  await page.frameLocator('iframe').getByRole('button', { name: '使用此位置' }).tap()
  await shop.refuse('userInfoUpdate', 0, '照片不清晰')
  await button(page, '提交').tap()
  await says(page, '照片不清晰')
  // The refused save must not open the dialog that reports success.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await button(page, '提交').tap()
  await expect(page.getByRole('dialog', { name: '修改成功' })).toBeVisible()
  const [photo] = (await shop.records<{ id: number }>('pictures')).slice(-1)
  const sent = await shop.requests('userInfoUpdate')
  // Without a new photo, the shop keeps those that it has.
  expect(sent[0]!.body.photos).toBe('2')
  // Index 2 is the third and accepted save, after two refusals. The new photo replaces the old
  // one: the list holds its id alone, without the 2.
  expect(sent[2]!.body).toMatchObject({
    photos: String(photo!.id),
    location: '31.230400,121.473700',
    agent_phone: '13800000002',
  })
  await button(page, '确定').tap()
  await isOpen(page, 'pages/session/login')

  // The same account started on the correction form; after the save, signing in leads to the home
  // page.
  await page.getByText('我同意沐岚车改HD的').tap()
  await page.getByPlaceholder('手机号').fill('13800000004')
  await page.getByPlaceholder('验证码').fill('123456')
  await button(page, '登录').tap()
  await isOpen(page, 'pages/v2/index')
})

test('a shop that corrects its profile sees why no map opens', async ({ page, context, openPage }) => {
  await openPage(page, '/pages/user/userUpdate')
  // Without a position the permission still stands, so the message is about the device. Clearing
  // the permissions then leads to the other message.
  await context.setGeolocation(null)
  await button(page, '选择定位').tap()
  await says(page, '请开启设备定位')
  await context.clearPermissions()
  await button(page, '选择定位').tap()
  await says(page, '获取定位权限失败，请允许获取定位')
})

test('the code for correcting a profile on the phone can be requested again', async ({
  page,
  shop,
  openPage,
}) => {
  await openPage(page, '/pages/user/userUpdate')
  // This is a server error and not a refusal with a message, and the page offers a retry for it.
  await shop.break('userInfoQrcode', 500)
  await button(page, '扫码修改').tap()
  await button(page, '重试').tap()
  await expect(page.getByRole('img', { name: '二维码' })).toBeVisible()
})

test('scrolling to the end of the orders loads the next ones', async ({ page, shop, signIn, openApp }) => {
  // Twelve orders are more than one portion: ten cards come first, and scrolling to the last one
  // brings the other two.
  for (let i = 0; i < 12; i++)
    await shop.insert('orders', { order_no: `no${i}`, user_id: 101, share_id: 0, state: 2, created: i })
  await signIn(page)
  await openApp(page)
  await openStore(page)
  // The answer is held, since the loading text could otherwise vanish before it is checked.
  const answer = await shop.hold('orderPlist')
  await button(page, '订单列表').tap()
  await expect(page.getByText('加载中')).toBeVisible()
  await answer.release()
  const cards = page.getByRole('button', { name: /￥/ })
  await expect(cards).toHaveCount(10)
  await cards.last().scrollIntoViewIfNeeded()
  await expect(cards).toHaveCount(12)
})
