// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import type { AskOptions } from '@/net/ask'
import { errorMessage } from '@/net/apiResult'
import { settings } from '@/settings'
import { ask, postArchive } from './api'
import { FakeUpload } from '../../tests/fakeUpload'
import { overlays } from './overlays/state'
import { hideLoading, showLoading } from './overlays'

vi.mock('@/net/signature', () => ({ signature: () => ({}), signedHeader: () => ({}) }))

const fetched = vi.fn<typeof fetch>()
const shown = () => ({ busy: overlays.loadings.plain.length, toast: overlays.toast.text })

beforeEach(() => {
  // Only the timeouts are fake: tests move the clock by hand, while promises still settle as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.stubGlobal('fetch', fetched.mockReset())
  overlays.toast.text = ''
  // Each test starts with exactly one loading overlay, so `busy: 1` afterwards shows that the
  // client neither closed it nor left another.
  hideLoading()
  showLoading('加载中')
})

/** A fetch that never gets a response. */
const silent: typeof fetch = (_, init) =>
  new Promise((_resolve, reject) =>
    init!.signal!.addEventListener('abort', () => reject(new Error('aborted'))),
  )

test('request values with special characters arrive unchanged', async () => {
  fetched.mockResolvedValue(new Response('{"code":-1,"msg":"refused","data":null}'))
  const content = JSON.stringify({ title: 'A&B + "50%" = 奔驰', price: 1 })
  const answer = await ask('createShare', { product_id: 12, content, plan_id: undefined })

  const [address, init] = fetched.mock.calls[0]!
  expect(address).toBe(`${settings.url}/app/createShare`)
  // Form fields are text, so 12 arrives as '12'. The undefined `plan_id` is left out, not sent as
  // the word "undefined".
  expect(Object.fromEntries(new URLSearchParams(init!.body as string))).toEqual({ product_id: '12', content })
  // The page itself has to show the error message.
  expect(answer).toMatchObject({ ok: false, code: -1, msg: 'refused' })
  expect(shown()).toEqual({ busy: 1, toast: '' })
})

test.each([
  ['an error status', () => Promise.resolve(new Response('{"code":1}', { status: 404 }))],
  ['no connection', () => Promise.reject(new TypeError('failed'))],
  ['a response that is not JSON', () => Promise.resolve(new Response('<html>'))],
])('%s gives the reason "lost" and keeps loading overlays open', async (_, answer) => {
  // Only a timeout makes the client show a toast itself; these failures come back unreported and
  // leave the words to the page.
  fetched.mockImplementation(answer)
  expect(await ask('userInfo')).toMatchObject({ ok: false, reason: 'lost' })
  expect(shown()).toEqual({ busy: 1, toast: '' })
})

test('requests time out after 30 s, uploads of archives when nothing was sent for 90 s', async () => {
  fetched.mockImplementation(silent)
  vi.stubGlobal('XMLHttpRequest', FakeUpload)
  const request = ask('userInfo')
  const settled = vi.fn()
  const upload = postArchive('receiveShareZip', new Blob(['zip']), { share_id: 5, title: '1.zip' }).then(
    settled,
  )
  // There is no await before this check, so `postArchive` has to open the upload in the same turn
  // in which it is called.
  expect(FakeUpload.last.address).toBe(`${settings.url}/app/receiveShareZip?share_id=5&title=1.zip`)

  vi.advanceTimersByTime(30_000)
  expect(await request).toMatchObject({ reason: 'lost', isReported: true })
  expect(shown().toast).toBe('请求超时')
  vi.advanceTimersByTime(59_999)
  // 89,999 ms have passed since the upload began, 1 ms short of the limit. Progress starts the 90
  // s again, so another 89,999 ms must not end it, but one more must.
  FakeUpload.last.upload.onprogress()
  vi.advanceTimersByTime(89_999)
  await Promise.resolve()
  expect(settled).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  await upload
  expect(settled).toHaveBeenCalledOnce()
})

test('a cancelled request shows no message and keeps loading overlays open', async () => {
  fetched.mockImplementation(silent)
  const lifetime = new AbortController()
  const request = ask('getVrPlan', { product_id: 1 }, { signal: lifetime.signal })
  // `silent` rejects with the same plain error for every abort, so the reason "cancelled" can't be
  // read from that error.
  lifetime.abort()
  expect(await request).toMatchObject({ reason: 'cancelled' })
  expect(shown()).toEqual({ busy: 1, toast: '' })
})

test.each([
  ['an error code', () => Promise.resolve(new Response('{"code":0,"msg":"库存不足"}')), '库存不足'],
  ['no connection', () => Promise.reject(new TypeError('failed')), '网络异常，请稍后再试'],
])('%s leaves showing the error message to the page', async (_, answer, word) => {
  fetched.mockImplementation(answer)
  const reply = await ask('getVrPlan', { product_id: 1 })
  expect(!reply.ok && errorMessage(reply)).toBe(word)
  expect(shown().toast).toBe('')
})

test('an ended session is reported to the app, which shows the message in place of the page', async () => {
  let stored = 'old'
  const postMessage = vi.fn()
  vi.stubGlobal('kitBridge', { getStorage: () => stored, postMessage })
  vi.resetModules()
  // Loads the client again now that `kitBridge` exists. This `ask` hides the one imported at the
  // top, which was loaded without it.
  const { ask } = await import('./api')
  const refuse = async (status: number, options?: AskOptions) => {
    // With status 401 the code is 0, so the status alone has to mark the session as ended; with
    // 200 the code -1 does.
    const answer = { code: status === 200 ? -1 : 0, msg: '请先登录', data: null }
    fetched.mockResolvedValue(new Response(JSON.stringify(answer), { status }))
    const reply = await ask('createShare', {}, options)
    return !reply.ok && errorMessage(reply)
  }
  const ended = { sessionKey: 'old', msg: '请先登录' }
  for (const status of [200, 401]) {
    // The app has taken over the message, so the reply counts as reported and the page gets no
    // text to show.
    expect(await refuse(status)).toBe('')
    expect(postMessage.mock.lastCall).toEqual([ended])
  }
  await refuse(200, { isQuiet: true })
  // Staff have signed in again since this request was sent.
  fetched.mockImplementationOnce(async () => {
    stored = 'new'
    return new Response(JSON.stringify({ code: -1, msg: '请先登录', data: null }))
  })
  await ask('createShare')
  // Both calls come from the loop. The quiet request reports nothing, and the last one was sent
  // with 'old' but answered when 'new' was stored, so the session that ended is no longer the
  // current one.
  expect(postMessage).toHaveBeenCalledTimes(2)
  vi.unstubAllGlobals()
})
