/*
 * Tests the shop's server over HTTP, in the way the tablet app, the phone page and the customer
 * pages use it. One server with a temporary data folder serves the tests, and the shop is reset
 * before each of them. The app's own `settings` are filled from the running server, so that
 * `signature` signs with a key that this server accepts. A typical test signs in by phone number,
 * posts requests and checks their `code`, which is 1 on success and 0 or negative for a refusal.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { get, type IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { PlanHue } from '@/features/interior/types'
import { priceParams } from '@/features/mats/partChoices'
import { signature } from '@/net/signature'
import { settings } from '@/settings'
import { Shop } from '../tests/shop'
import { developmentSettings } from './settings'
import { startShop } from './shop'
import { MAT_PARTS } from './shop/mats'
import { microLook } from './shop/micro'
import { findScheme } from './shop/plans'
import { Steering } from './steering'

/**
 * Created once and not in `start`, so that a restarted server finds the data of the one before.
 */
const dataFolder = mkdtempSync(join(tmpdir(), 'shop-'))
const open = () => startShop({ dataFolder, steering: new Steering() })
let running: Awaited<ReturnType<typeof open>>
let shop: Shop

/**
 * Sets `running`, `shop` and `settings` together, because all three depend on the server instance.
 * The test of uploaded pictures calls it again after closing the server.
 */
async function start() {
  running = await open()
  shop = new Shop(running.origin)
  Object.assign(settings, developmentSettings(running.origin, running.keys))
}
beforeAll(start)
// The cases of a table reuse keys such as `mat` or `outside`, so no records may remain from the
// case before.
beforeEach(() => shop.reset())
// The server is closed first, so that it no longer uses the folder when this is deleted.
afterAll(async () => {
  await running.close()
  rmSync(dataFolder, { recursive: true })
})

/**
 * Ways in which a request can differ from an ordinary one. `timestamp` is in seconds and gets
 * signed, whereas `headers` are applied after signing and can thus contradict the signature.
 */
interface SendOptions {
  sessionKey?: string
  timestamp?: number
  headers?: Record<string, string>
}
/** Sends a signed POST request like the app. Objects are sent as JSON, forms and archives unchanged. */
async function post(
  path: string,
  body?: object | null,
  { sessionKey = '', timestamp, headers }: SendOptions = {},
) {
  // For forms, `fetch` sets the content type itself, including the boundary of multipart data. A
  // JSON type set here would make them unreadable.
  const isRaw = body instanceof Uint8Array || body instanceof URLSearchParams || body instanceof FormData
  const response = await fetch(`${running.origin}/app/${path}`, {
    method: 'POST',
    headers: {
      ...Object.fromEntries(Object.entries(signature(sessionKey, timestamp)).map(([k, v]) => [k, String(v)])),
      ...(!isRaw && { 'Content-Type': 'application/json' }),
      ...headers,
    },
    body: isRaw ? (body as BodyInit) : JSON.stringify(body ?? {}),
  })
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- tests read responses of every type
  return (await response.json()) as { code: number; msg: string; data: any }
}
/** Confirms a sign-in or payment like the phone app. */
const confirmOnPhone = (kind: string, key: string, Origin = running.origin) =>
  fetch(`${running.origin}/phone/confirm`, {
    method: 'POST',
    headers: { Origin, 'Content-Type': 'application/json' },
    body: JSON.stringify({ kind, key, account: 101 }),
  })
const nowS = () => Math.floor(Date.now() / 1000)

test.each([
  ['localhost:8081', undefined, 200],
  ['127.0.0.1:8081', 'http://localhost:8080', 200],
  ['127.0.0.1:8081', 'https://shop.example', 403],
  ['127.0.0.1:8081', 'http://127.0.0.1.shop.example', 403],
  ['127.0.0.1:8081', 'null', 403],
  // A website can make its own name resolve to 127.0.0.1.
  ['shop.example:8081', undefined, 403],
  ['localhost.shop.example', 'http://localhost:8080', 403],
])('a request to %s from the origin %s gets the status %i', async (host, origin, status) => {
  // `fetch` can't set the header "Host".
  const request = get(`${running.origin}/phone`, { headers: { host, ...(origin && { origin }) } })
  const [response] = (await once(request, 'response')) as [IncomingMessage]
  // Only the status matters, but Node keeps the connection occupied until the body has been
  // consumed.
  response.resume()
  expect(response.statusCode).toBe(status)
})

test('requests with an old, wrong or foreign signature are refused', async () => {
  const code = async (sending?: SendOptions) => (await post('qrcodeIsOn', null, sending)).code
  expect(await code()).toBe(1)
  expect(await code({ timestamp: nowS() - 290 })).toBe(1)
  expect(await code({ timestamp: nowS() - 301 })).toBe(0)
  // Time that passes before the server's check brings a future timestamp closer, so 302 leaves a
  // second to spare. A past timestamp only gets older: 301 needs no reserve, while the accepted
  // 290 has ten seconds left before it.
  expect(await code({ timestamp: nowS() + 302 })).toBe(0)
  // This time is recent enough by itself. It is refused because the signature was made for another
  // one.
  expect(await code({ headers: { Timestamp: String(nowS() - 5) } })).toBe(0)
  expect(await code({ headers: { NonceStr: 'otherone' } })).toBe(0)
  expect(await code({ headers: { Signature: 'AAAA' } })).toBe(0)
  const { key } = settings
  settings.key = '000'
  expect(await code()).toBe(0)
  // `settings` is shared by all tests here, so the key has to be restored before anything else is
  // sent.
  settings.key = key
  // A device with a wrong clock can still request the time.
  expect((await post('getTimestamp', null, { timestamp: 1 })).data.timestamp).toBeCloseTo(nowS(), -1)
})

test('a shop signs in with an SMS code and signs out', async () => {
  const shopPhone = { phone: '13800000001', user_type: 2 }
  expect(await post('login', { ...shopPhone, verify: '111111' })).toMatchObject({
    code: 0,
    msg: '验证码错误',
  })
  // This number belongs to a user of another kind than the `user_type` sent, and is turned away
  // before any code is entered.
  expect((await post('sendSms', { phone: '13800000005', user_type: 2 })).msg).toBe('请从“车主”登录')
  const { data } = await post('login', { ...shopPhone, verify: '123456' })
  expect(data).toMatchObject({ registered: 1 })
  // `data` contains the `sessionKey`, so it can serve both as the body of `checkSession` and as
  // the options of `post`.
  expect(await post('checkSession', data)).toMatchObject({ code: 1 })
  expect((await post('userInfo', null, data)).data).toMatchObject({ phone: '13800000001' })
  expect(await post('appearance/scenes', null, data)).toMatchObject({ code: 1 })
  await post('logout', null, data)
  // For a session that was closed, `checkSession` has a code of its own, -11, whereas an endpoint
  // that needs an account answers with the -1 of `requireSignedIn`.
  expect(await post('checkSession', data)).toMatchObject({ code: -11 })
  expect(await post('appearance/scenes', null, data)).toMatchObject({ code: -1, msg: '请先登录' })
})

test.each([
  ['price/type', 'attrs'],
  ['price/appearance', 'products'],
])('%s refuses invalid JSON', async (name, list) => {
  const sessionKey = await shop.signIn('13800000001')
  // The list is JSON text inside the JSON body. The body itself is valid, so the error arises when
  // the endpoint parses the inner text.
  expect(await post(name, { [list]: '[{' }, { sessionKey })).toMatchObject({ code: 0, msg: '请求数据有误' })
})

test('shops with an incomplete or rejected profile can read their profile, but not upload pictures', async () => {
  // The codes are those of `requireApproved`: -5 for a profile that isn't complete, -4 for one
  // that was rejected.
  for (const [phone, code] of [
    ['13800000003', -5],
    ['13800000004', -4],
  ] as const) {
    const sessionKey = await shop.signIn(phone)
    expect(await post('userInfo', null, { sessionKey })).toMatchObject({ code: 1, data: { phone } })
    // The body contains no picture, and yet the answer is the code for the profile, so approval is
    // checked before the content.
    expect(await post('base64ToImage', {}, { sessionKey })).toMatchObject({ code })
  }
})

test('removing an account removes its records and files, but not files that other accounts use', async () => {
  const [removed, remaining] = [await shop.signIn('13800000001'), await shop.signIn('13800000002')]
  const upload = async (sessionKey: string, text: string) => {
    const form = new FormData()
    // The text after the picture's bytes makes the content differ between `own` and `shared`, and
    // with it the file name, which is derived from the content.
    form.set('file', new Blob([Buffer.from(pixel, 'base64'), text]), 'photo.png')
    return (await post('upload', form, { sessionKey })).data.src as string
  }
  const ownPicture = await upload(removed, 'own')
  const sharedPicture = await upload(removed, 'shared')
  // The same content leads to the same path, so from here on two accounts use one file.
  await upload(remaining, 'shared')
  const share = { product_id: 1, plan_id: 1, content: '{"plan_title":"a"}' }
  await post('createShare', share, { sessionKey: removed })
  await post('createShare', share, { sessionKey: remaining })

  const phone = '13800000001'
  // A wrong SMS code must not remove anything: the session has to remain valid for the next
  // request.
  expect(await post('removeAccount', { phone, verify: '1' }, { sessionKey: removed })).toMatchObject({
    code: 0,
  })
  expect(await post('removeAccount', { phone, verify: '123456' }, { sessionKey: removed })).toMatchObject({
    code: 1,
  })
  // Sessions are records with an `account`, so they are removed as well, and the key no longer
  // belongs to anybody.
  expect(await post('userInfo', null, { sessionKey: removed })).toMatchObject({ code: -1 })
  // Of the two shares created above, the one of the other account is left.
  expect(await shop.records('shares')).toHaveLength(1)
  expect(await shop.file(ownPicture)).toBeUndefined()
  expect(await shop.file(sharedPicture)).toBeDefined()
})

test('a QR code confirmed on the phone signs in once', async () => {
  const { data: code } = await post('requestQrcode', { type: 1 })
  // Code 2 means that the QR code still waits for its confirmation.
  expect(await post('checkQrcode', code)).toMatchObject({ code: 2 })
  const confirm = (origin?: string) => confirmOnPhone('signIn', code.content, origin)
  // Only the phone page itself may confirm, not even a page on another port.
  expect((await confirm('http://127.0.0.1:1')).status).toBe(403)
  // The refused confirmation must not have changed the state of the code.
  expect(await post('checkQrcode', code)).toMatchObject({ code: 2 })
  expect(await (await confirm()).json()).toMatchObject({ ok: true })
  const { data } = await post('checkQrcode', code)
  // 101 is the account that `confirmOnPhone` sends, so the tablet is signed in to the account
  // chosen on the phone.
  expect((await post('userInfo', null, data)).data.id).toBe(101)
  // The successful check above has used up the code. A second device that shows or copies it can't
  // sign in.
  expect(await post('checkQrcode', code)).toMatchObject({ code: 0 })
})

const pixel =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg=='

test('uploaded pictures are stored unchanged, survive a restart and are served for paths with a double slash', async () => {
  const sessionKey = await shop.signIn('13800000001')
  // `URLSearchParams` escapes characters with a meaning in forms, such as the `+` that base64 may
  // contain and that would arrive as a space.
  const image = new URLSearchParams({ image: `data:image/png;base64,${pixel}` })
  const { data: path } = await post('base64ToImage', image, { sessionKey })
  expect(path).toMatch(/^\/uploads\/images\//)
  const form = new FormData()
  // The name points out of the upload folder. The picture must nevertheless be found under the
  // `src` that the server returns.
  form.set('file', new Blob([Buffer.from(pixel, 'base64')]), '../../licence.png')
  const { src } = (await post('upload', form, { sessionKey })).data
  // The new server starts with nothing in memory, so the checks after this succeed only with what
  // was written to disk.
  await running.close()
  await start()
  for (const address of [path, `/${src}`]) expect((await shop.file(address))?.toString('base64')).toBe(pixel)
  // Sessions are stored like other records, so a key from before the restart is still valid.
  expect(await post('userInfo', null, { sessionKey })).toMatchObject({ code: 1 })

  // The encoding is valid here, so the refusal has to come from looking at the decoded content,
  // which is a web page and no picture.
  const page = Buffer.from('<script>alert(1)</script>').toString('base64')
  expect(await post('base64ToImage', { image: page }, { sessionKey })).toMatchObject({ code: 0 })
})

test('an uploaded picture replaces the drawn one', async () => {
  const path = 'uploads/images/cover/brand/beiyu.png'
  const drawn = await shop.file(path)
  // Bytes 1 to 3 of a PNG file are the letters of its name. Byte 0 is 0x89 and is left out, as it
  // isn't text.
  expect(drawn?.subarray(1, 4).toString()).toBe('PNG')
  // The drawn picture has been requested already, so this also covers that an earlier result
  // doesn't hide the stored file.
  await shop.store(path, Buffer.from('own'))
  expect(String(await shop.file(path))).toBe('own')
})

/**
 * Makes an archive in which each file contains its own name as text, so that a test can see which
 * entry was stored where. Names that end with a slash become empty folder entries.
 */
const zip = (...names: string[]) =>
  zipSync(
    Object.fromEntries(names.map((name) => [name, name.endsWith('/') ? new Uint8Array() : strToU8(name)])),
  )

test('the archive of a saved look is only unpacked into the folder of its own share', async () => {
  const sessionKey = await shop.signIn('13800000001')
  const send = (...names: string[]) =>
    post('receiveShareZip?share_id=96&title=1766400000000.zip', zip(...names), { sessionKey })
  const { data } = await send(
    '101/',
    '101/96/',
    '101/96/0/',
    '101/96/0/vague_0.jpg',
    '101/96/0/cube_5_7_7.jpg',
  )
  // The folder consists of the account, 101, and the `share_id` of the request, 96.
  expect(data.unzip_path).toBe('uploads/images/share/101/96')
  expect(String(await shop.file(`${data.unzip_path}/0/cube_5_7_7.jpg`))).toBe('101/96/0/cube_5_7_7.jpg')
  expect(await shop.file(data.file_path)).toBeDefined()
  // These names leave the folder, leave it halfway (the second one resolves to
  // `101/97/0/vague_0.jpg`), are absolute, belong to another account or another share, or have a
  // file type that isn't accepted.
  for (const name of [
    '../vague_0.jpg',
    '101/96/0/../../97/0/vague_0.jpg',
    '/101/96/0/vague_0.jpg',
    '102/96/0/vague_0.jpg',
    '101/97/0/vague_0.jpg',
    '101/96/0/index.html',
  ])
    expect(await send('101/96/0/vague_1.jpg', name), name).toMatchObject({ code: 0 })
  // A permitted entry preceded the wrong one in each archive and wasn't stored either. An archive
  // therefore has to be checked completely before its first file is written.
  expect(await shop.file('uploads/images/share/101/96/0/vague_1.jpg')).toBeUndefined()
})

test("panorama tiles are stored in their scheme's folder, and only the factory may upload them", async () => {
  const send = async (phone: string, archive: Uint8Array) =>
    post('receiveColorZip?product_id=7&color_id=999999&title=1.zip', archive, {
      sessionKey: await shop.signIn(phone),
    })
  const archive = zip('7/', '7/8/', '7/8/999999/', '1/', '1/vague_0.jpg')
  // The same archive is sent by a shop and then by the factory, so the different results depend on
  // the account alone.
  expect(await send('13800000001', archive)).toMatchObject({ code: 0 })
  expect(await send('13800000002', archive)).toMatchObject({ code: 1 })
  // The file's name in the archive is just `1/vague_0.jpg`. The folder of the scheme is put in
  // front of it.
  expect(await shop.file('uploads/images/product/7/8/999999/1/vague_0.jpg')).toBeDefined()
  // A small archive that declares an unpacked size of 130 MB.
  const bomb = Buffer.from(zipSync({ '1/vague_0.jpg': new Uint8Array(2e5) }, { level: 0 }))
  // The bytes `PK\x01\x02` begin the entry's header in the central directory, and its unpacked
  // size is stored 24 bytes further on, as a little-endian number. The data consists of zeros, so
  // the search can't stop there too early.
  bomb.writeUInt32LE(130e6, bomb.indexOf('PK\x01\x02') + 24)
  expect(await send('13800000002', bomb)).toMatchObject({ code: 0, msg: '压缩包过大' })
})

test('only a firm sets its prices, and only its shops see them', async () => {
  // The third account may set prices as well, but has no connection to the other two.
  const [shopKey, firmKey, otherKey] = await Promise.all(
    ['13800000001', '13800000002', '13800000111'].map((phone) => shop.signIn(phone)),
  )
  const seat = { product_id: 501, category: 1, type_id: 1 }
  const price = { ...seat, plan_id: 50102, price: '1680' }
  expect(await post('setPlanPrice', price, { sessionKey: shopKey })).toMatchObject({ code: 0 })
  expect(await post('setPlanPrice', price, { sessionKey: firmKey })).toMatchObject({ code: 1 })
  // A price can also be JSON with several amounts. One negative amount makes the whole price
  // invalid, and the 1680 saved before stays in force, as the next check shows.
  const below = { ...price, price: '{"zd":1200,"jd":-5}' }
  expect(await post('setPlanPrice', below, { sessionKey: firmKey })).toMatchObject({ code: 0 })
  const read = async (sessionKey = shopKey, more = {}) =>
    (await post('getPlansPrice', { ...seat, ...more, plan_ids: '50101,50102' }, { sessionKey })).data
  // Both plans are asked for, but 50101 has no price. It is missing from the answer instead of
  // being listed with 0.
  expect(await read()).toEqual([{ id: expect.any(Number), plan_id: 50102, price: '1680' }])
  // A price holds for one firm and one `type_id`, so neither another firm nor another type finds
  // it.
  expect([await read(otherKey), await read(shopKey, { type_id: 3 })]).toEqual([[], []])
  // Another firm's price for the same plan doesn't change this one.
  expect(await post('setPlanPrice', { ...price, price: '9' }, { sessionKey: otherKey })).toMatchObject({
    code: 1,
  })
  expect((await read())[0].price).toBe('1680')
  await post('setPlanPrice', { ...price, price: '' }, { sessionKey: firmKey })
  expect(await read()).toEqual([])
})

test('a shop can only change, order and list its own records', async () => {
  const own = { sessionKey: await shop.signIn('13800000001') }
  const other = { sessionKey: await shop.signIn('13800000111') }
  const look = { product_id: 1, plan_id: 1, content: '{"plan_title":"a"}' }
  const { id } = (await post('createShare', look, own)).data
  const { order_no } = (await post('makeOrder', { share_id: id }, own)).data
  // Each request is sent by the other shop first, and has to fail without an effect on the owner's
  // request that follows. The cancellation comes last, because a cancelled order can't be paid any
  // more.
  for (const [path, body] of [
    ['editShare', { id, content: '{"plan_title":"b"}' }],
    ['shareQrcode', { id }],
    ['makeOrder', { share_id: id }],
    ['unipay', { order_no, way: 3 }],
    [`orderCheck/${order_no}`, {}],
    ['order/cancel', { order_no }],
  ] as const) {
    expect(await post(path, body, other), path).toMatchObject({ code: 0 })
    expect(await post(path, body, own), path).toMatchObject({ code: 1 })
  }
  const listed = async (signedIn: SendOptions) =>
    (await post('order/plist', { page: 1, status: '2,-1' }, signedIn)).data.list.data.length
  // The owner has two orders: the one made before the loop, which was cancelled at its end, and
  // the one from `makeOrder` within it. Hence -1 is among the requested states.
  expect([await listed(own), await listed(other)]).toEqual([2, 0])
})

// `state` is the progress of the order and `status` tells whether it is paid. The expected values
// are the code for requesting the payment, whether the phone could confirm it, and the code for
// cancelling.
test.each([
  ['a new order can be paid and cancelled', { state: 2, status: 0 }, [1, true, 1]],
  ['a paid order can be cancelled, but not paid again', { state: 2, status: 1 }, [0, false, 1]],
  ['a cancelled order can neither be paid nor cancelled', { state: -1, status: 0 }, [0, false, 0]],
  ['an order in production can be paid, but not cancelled', { state: 6, status: 0 }, [1, true, 0]],
  ['a received order can neither be paid nor cancelled', { state: 8, status: 1 }, [0, false, 0]],
])('%s', async (_, states, expected) => {
  const order_no = 'one'
  // Stored directly, so that a case can begin in any state without the steps that lead there.
  await shop.insert('orders', {
    order_no,
    share_id: 1,
    user_id: 101,
    way: 2,
    created: 1,
    key: 'one',
    ...states,
  })
  const signedIn = { sessionKey: await shop.signIn('13800000001') }
  const paymentCode = await post('unipay', { order_no, way: 2 }, signedIn)
  const paid = await (await confirmOnPhone('payment', 'one')).json()
  // Follows the payment on the same order. In the first case, the order is thus already paid when
  // it is cancelled.
  const cancelled = await post('order/cancel', { order_no }, signedIn)
  expect([paymentCode.code, paid.ok, cancelled.code]).toEqual(expected)
})

test('a new phone number or agent is only saved with an SMS code', async () => {
  const signedIn = { sessionKey: await shop.signIn('13800000001') }
  const profile = { company: '星途汽车改装', phone: '13800000001', agent_phone: '13800000009' }
  const save = async (change: object) =>
    (await post('userInfoUpdate', { ...profile, ...change }, signedIn)).code
  const phone = '13900000001'
  // Saving the stored phone numbers again is no change, so it works without a code.
  expect(await save({})).toBe(1)
  expect([await save({ phone }), await save({ phone, verify: '1' })]).toEqual([0, 0])
  expect(await save({ agent_phone: '13800000002' })).toBe(0)
  // None of the refused requests may have saved a part of its changes.
  expect((await post('userInfo', null, signedIn)).data).toMatchObject({
    phone: profile.phone,
    parent: { phone: profile.agent_phone },
  })
  expect(await save({ phone, verify: '123456' })).toBe(1)
  expect((await post('userInfo', null, signedIn)).data.phone).toBe(phone)
})

test('the customer pages show the stored price, if any, and whether the order was paid or cancelled', async () => {
  const look = { columnAuth: '3d', plan_title: '电光蓝', list_title: [{ type_id: 1, price: 300 }] }
  const inside = { interior_plan_title: '运动双拼', interior_color_title: '赤霞红' }
  // Both looks have a `price` of 0 and a part for 300, so `totalPrice` makes the difference: 6800
  // is shown, while 0 means that there is no price and must not appear on the page.
  for (const [key, more] of [
    // A changed scheme whose parts weren't stored.
    ['priced', { price: 0, totalPrice: 6800, ...inside, content_interior: { image_path: 'uploads/' } }],
    ['open', { price: 0, totalPrice: 0, ...inside, content_interior: { type: 'bestColor', list_arr: [] } }],
  ] as const) {
    const content = JSON.stringify({ ...look, ...more })
    const { id: share_id } = await shop.insert('shares', { user_id: 101, content, key })
    const order = { order_no: key, share_id, user_id: 101, way: 2, created: 1, key }
    await shop.insert('orders', { ...order, status: key === 'priced' ? 1 : 0, state: -1 })
  }
  // White space is reduced to single blanks, so that the patterns don't depend on line breaks in
  // the page.
  const page = async (path: string) =>
    (await (await fetch(`${running.origin}/${path}`)).text()).replace(/\s+/g, ' ')
  expect(await page('share_web/index.html?s=priced')).toContain('参考价</small>￥6800<')
  expect(await page('share_web/index.html?s=open')).not.toMatch(/参考价|> ?0 ?</)
  expect(await page('share_web/index.html?s=open')).toMatch(/内饰<.*运动双拼<.*赤霞红<.*联系门店</)
  // This share contains the same color title as the other one. It is left out here because the
  // changed interior has no stored parts that it could describe.
  expect(await page('share_web/index.html?s=priced')).not.toContain('赤霞红')

  const paid = await page('share_web/pay.html?order=priced')
  const unpaid = await page('share_web/pay.html?order=open')
  expect([paid, unpaid].map((text) => /支付状态<\/dt> <dd>(.*?)<\/dd>/.exec(text)?.[1])).toEqual([
    '已支付，已取消',
    '已取消',
  ])
  // The order is unpaid, but it is cancelled, so neither its page nor the phone may offer the
  // payment.
  expect(unpaid).not.toContain('确认支付')
  expect(await page('phone/state')).not.toContain('确认支付')
  const sessionKey = await shop.signIn('13800000001')
  const { data } = await post('order/plist', { page: 1, status: -1 }, { sessionKey })
  // `sort` without a function compares as text, which is sufficient for 0 and 6800.
  expect(data.list.data.map(({ price }: { price: number }) => price).sort()).toEqual([0, 6800])
})

/** Look of a mat whose parts were chosen one by one. `price` is that of the plan. */
const customMat = (...prices: (string | number)[]) => ({
  columnAuth: 'jd',
  type: 'diy',
  plan_title: '双层丝圈 尊享双层',
  price: '1500',
  list_arr: prices.map((price, i) => ({ attr_name3: 'dc', attr_title3: `部件${i}`, price })),
})
// Part prices come as strings or numbers and have to be added as numbers: '1080.5' and 899.5 give
// 1980. A part with the price 0 has no price yet, so no sum is shown, as it would be too low.
test.each([
  ['the sum of its parts', customMat('1080.5', 899.5), 1980],
  ['"价格未定" if a part has no price', customMat('1080.5', 0), '价格未定'],
  ['nothing if the firm has set no price for the plan', { ...customMat('1080.5'), price: false }, 0],
  [
    'the reference price if it was made with the catalogue’s prices',
    { ...customMat(900), price_arr: false },
    '1500',
  ],
  ['the price of its plan if the parts weren’t changed', { ...customMat(900), type: 'plan' }, '1500'],
])('phone and store center show as price of a mat: %s', async (_, look, price) => {
  const { id: share_id } = await shop.insert('shares', {
    user_id: 101,
    content: JSON.stringify(look),
    key: 'mat',
  })
  const order = { order_no: 'mat', share_id, user_id: 101, way: 2, created: 1, key: 'mat', status: 0 }
  await shop.insert('orders', { ...order, state: 2 })
  const text = async (path: string) => (await fetch(`${running.origin}/share_web/${path}`)).text()
  const phone = /参考价<\/small>￥?(.*?)<\/p>/.exec(await text('index.html?s=mat'))?.[1]
  // For an expected price of 0, the page must not contain the price paragraph at all, so the
  // pattern finds nothing.
  expect(phone).toBe(price ? String(price) : undefined)
  // `Number` turns the text for an open price into NaN, which isn't greater than 0. This case and
  // the price 0 both lead to the note that the customer pays at the store.
  expect(await text('pay.html?order=mat')).toContain(Number(price) > 0 ? `￥${price}` : '到店结算')
  const sessionKey = await shop.signIn('13800000001')
  const { data } = await post('order/plist', { page: 1, status: 2 }, { sessionKey })
  // Compared as text, because the expected prices are numbers in some rows and strings in others.
  expect(String(data.list.data[0].price)).toBe(String(price))
})

test.each([
  [['', '焦糖棕'], { type: 'plan', columnAuth: 'zd' }],
  // Looks made part by part list their colors with the parts.
  [['', ''], { type: 'diy', columnAuth: 'zd' }],
  [['北屿 S7', ''], { type: 'diy', columnAuth: 'yx', car_title: '北屿 S7' }],
  // A plan list contains no colors, so the title is shown.
  [['北屿 S7', '焦糖棕'], { type: 'diy', columnAuth: 'yx', car_title: '北屿 S7', planList: '' }],
  [['尾箱垫 · 平铺款', '焦糖棕'], { type: 'plan', columnAuth: 'wxd', bx_title: '平铺款' }],
])('above and below the plan’s title, the phone shows %j for %o', async ([above, below], look) => {
  // Every look gets this color title. Where a row expects nothing below the plan's title, the page
  // has to leave the color out by itself.
  const content = JSON.stringify({ plan_title: '典藏版', color_title: '焦糖棕', ...look })
  await shop.insert('shares', { user_id: 101, content, key: 'heading' })
  const page = await (await fetch(`${running.origin}/share_web/index.html?s=heading`)).text()
  // The pattern also matches elements without text. An empty line above or below thus stays in the
  // list, and the three positions remain comparable.
  const heading = [...page.matchAll(/<(?:p class="quiet"|h1)>(.*?)</g)].map(([, text]) => text)
  expect(heading).toEqual([above, '典藏版', below])
})

// With a livery, `plan_title` is the title of the livery and not of a film. The row of the body
// therefore shows only the color, and the livery gets its own row.
test.each([
  ['the film and the freely chosen color', { plan_title: '缎面' }, ['车身: 缎面 · #91c432']],
  [
    'the body color below a livery, although it has no price',
    {
      plan_title: '双条赛道',
      painting: { title: '双条赛道' },
      is_tz: true,
      list_title: [
        { type_id: 9, type_title: '改色膜', price: 6800 },
        { type_id: 19, type_title: '涂装', color_title: '双条赛道' },
      ],
    },
    ['车身: #91c432', '涂装: 双条赛道'],
  ],
])('the phone lists %s', async (_, look, rows) => {
  const content = JSON.stringify({ columnAuth: '3d', diy_color: '#91c432', ...look })
  await shop.insert('shares', { user_id: 101, content, key: 'outside' })
  const page = await (await fetch(`${running.origin}/share_web/index.html?s=outside`)).text()
  // Takes the name of a row and the first `span` of its value. Anything after that, such as a
  // price, isn't compared.
  const listed = [...page.matchAll(/<dt>(.*?)<\/dt>\s*<dd><span>(.*?)</g)]
  expect(listed.map(([, name, text]) => `${name}: ${text}`)).toEqual(rows)
})

test('a saved plan can’t use a picture that another shop has uploaded', async () => {
  // The test signs in as account 101, so the first picture belongs to somebody else and the second
  // is its own.
  const [foreign, own] = await Promise.all(
    [102, 101].map((user_id) => shop.insert('pictures', { user_id, path: `uploads/${user_id}.jpg` })),
  )
  const sessionKey = await shop.signIn('13800000001')
  // `image` is the id of a picture record, which names the owner in `user_id`.
  const save = (image: number) =>
    post('createUserPlan', { product_id: 1, title: '新方案', plan_series_id: 1, image }, { sessionKey })
  expect((await save(foreign!.id)).code).toBe(0)
  expect((await save(own!.id)).code).toBe(1)
})

test('the reference price of a mat is the sum of the listed prices of its parts', async () => {
  const signedIn = { sessionKey: await shop.signIn('13800000001') }
  const rows = await Promise.all(
    MAT_PARTS.map(async ({ id, named, patterns }) => {
      // Requests the choices of one kind for this part and takes the last one. Kind 4 is the
      // material, 6 the pattern and 7 the texture.
      const ask = async (need_attr_type: number) =>
        (await post('getFootAttrs', { body: id, need_attr_type }, signedIn)).data.data.at(-1)
      const [material, texture] = [await ask(4), await ask(7)]
      const choice = { attr_id3: id, attr_name3: named, attr_id4: material.id, attr_id7: texture.id }
      // The editor lists the texture of the bottom layer, the pattern of the inlay and the material of other parts.
      const shown = { dc: texture, pk: await ask(6) }[named as 'dc'] ?? material
      // A choice without a listed price counts as 0 in the sum.
      return { ...choice, attr_id6: patterns.at(-1)!.id, price: shown.price ?? 0 }
    }),
  )
  const { data } = await post('price/type', priceParams(rows), signedIn)
  // The server calculates its price from the chosen ids and the test from the prices in the lists.
  // Both have to arrive at 2040, or the editor would show another price than the server.
  expect(data.price.price).toBe(1080 + 280 + 680)
  expect(rows.reduce((sum, { price }) => sum + price, 0)).toBe(data.price.price)
})

test.each([
  ['a car with two rows', 10101, ['后排座椅', '前排座椅']],
  ['a van', 11101, ['二排座椅', '前后排座椅']],
])('getPlanHue names the seat zones of %s by row', async (_, plan_id, titles) => {
  const { data } = await post('getPlanHue', { plan_id }, { sessionKey: await shop.signIn('13800000111') })
  // Type 9 comes first. In a van it is the second row, and type 8 stands for front and back row
  // together, whereas a car with two rows has one type for each.
  const seats = [9, 8].map((type) => data.find((zone: PlanHue) => zone.hue_type_id === type).title)
  expect(seats).toEqual(titles)
})

test('the layers of a scheme together show its whole look', async () => {
  const sessionKey = await shop.signIn('13800000001')
  const scheme = { plan_id: 10101, view_id: 116, color_id: 1010101 }
  const { data } = await post('busy/getPlanColorDetail', scheme, { sessionKey })
  const layers = (data.detail.productColors as { id: number }[]).map(({ id }) => microLook(id))
  // A layer contributes the part of the look that it shows. Merged, the layers must neither lack a
  // property of the scheme nor add one.
  expect(Object.assign({}, ...layers)).toEqual(findScheme(1010101)!.look)
})

test('files support range requests and ETags', async () => {
  await post('receiveShareZip?share_id=1&title=1.zip', zip('101/1/0/vague_0.jpg'), {
    sessionKey: await shop.signIn('13800000001'),
  })
  const get = (headers: Record<string, string>) =>
    fetch(`${running.origin}/uploads/images/share/101/1/0/vague_0.jpg`, { headers })
  // The file contains its own path of 19 characters, so byte 16 is the `j` of `jpg`, and byte 99
  // lies beyond the end.
  for (const [range, status, text] of [
    ['bytes=0-2', 206, '101'],
    ['bytes=-3', 206, 'jpg'],
    ['bytes=16-', 206, 'jpg'],
    ['bytes=99-', 416, ''],
  ] as const) {
    const response = await get({ Range: range })
    expect([range, response.status, await response.text()]).toEqual([range, status, text])
  }
  const tag = (await get({})).headers.get('etag')!
  // Without a `Cache-Control` header of its own, a request with `If-None-Match` gets `no-cache`
  // from `fetch`.
  expect((await get({ 'If-None-Match': tag, 'Cache-Control': 'max-age=0' })).status).toBe(304)
})

test('tests can hold, change and read responses', async () => {
  const held = await shop.hold('qrcodeIsOn')
  let hasArrived = false
  const late = post('qrcodeIsOn').then((response) => ((hasArrived = true), response))
  // Waits until the server has received the first request. Otherwise the second one might be held
  // in its place.
  await held.arrived()
  // Holding concerns a single request, so the same endpoint answers the next one at once.
  expect(await post('qrcodeIsOn')).toMatchObject({ code: 1 })
  expect(hasArrived).toBe(false)
  await held.release()
  expect(await late).toMatchObject({ code: 1 })

  await shop.refuse('login', -3, '请重新登录')
  expect(await post('login')).toMatchObject({ code: -3, msg: '请重新登录' })
  await shop.break('login', 'no answer')
  await expect(post('login')).rejects.toThrow()
  // The pattern covers every matching path, and the picture needn't exist, because the answer is
  // replaced.
  await shop.break('appimg/*.jpg', 503)
  expect((await fetch(`${running.origin}/appimg/any.jpg`)).status).toBe(503)
  // The endpoint answers again, so the failure set above was used up by one request. The
  // characters `&`, `+` and `%` would come back changed if the recorded body were decoded like a
  // form.
  await post('login', { phone: '1&2+3%' })
  expect((await shop.requests('login')).at(-1)!.body).toEqual({ phone: '1&2+3%' })
})
