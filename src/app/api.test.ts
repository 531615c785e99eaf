/*
 * Runs the app's API client against a fake kit, so that requests, storage and page changes stay in
 * memory. A test sends through `ask`, `upload`, `postArchive` or `checkSession`, usually answers
 * the recorded request by hand, moves the fake clock, and then compares `state.events` and
 * `state.route`. The client is imported again before each test because it keeps state in module
 * variables, whereas the kit is created once and its `state` is reset.
 */
import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { HttpResponse } from '@/kit/types'
import type { AskOptions } from '@/net/ask'
import type { EndpointName } from '@/net/endpoints'
import { errorMessage } from '@/net/apiResult'
import { settings } from '@/settings'
import { FakeUpload } from '../../tests/fakeUpload'

/** A fake of src/kit: it records messages and page changes, and the test responds to the requests. */
const kit = vi.hoisted(() => {
  const storage = new Map<string, unknown>()
  const state = {
    storage,
    route: 'pages/v2/index',
    isPageSeen: true,
    events: [] as string[],
    sent: [] as {
      url: string
      method: string
      data: unknown
      timeoutMs: number
      /** A null code sends the JSON text `null`. */
      respond: (code: number | string | null, msg?: string, statusCode?: number) => Promise<void>
      fail: (reason?: string) => Promise<void>
    }[],
  }
  // `setImmediate` runs after the pending promise callbacks, so the client has handled a response
  // once `respond` resolves. It must stay a real timer: `beforeEach` fakes just `setTimeout` and
  // `clearTimeout`.
  const settled = () => new Promise<void>((resolve) => setImmediate(resolve))
  const showToast = (o: { title: string; durationMs?: number }) =>
    void state.events.push(`toast ${o.title}${o.durationMs ? ` ${o.durationMs}` : ''}`)
  // Changes the route at once, without the leading slash: `/pages/session/login` becomes
  // `pages/session/login`, the form that `currentRoute` returns. An empty query adds nothing to
  // the event.
  const go = (kind: string) => async (path: string, query?: object) => {
    const queryText = query && Object.keys(query).length ? ` ${JSON.stringify(query)}` : ''
    state.events.push(`${kind} ${path}${queryText}`)
    state.route = path.slice(1)
    return true
  }
  return {
    state,
    getStorage: (key: string) => storage.get(key),
    setStorage: (key: string, value: unknown) => void storage.set(key, value),
    removeStorage: (key: string) => void storage.delete(key),
    clearStorage: () => storage.clear(),
    currentRoute: () => state.route,
    redirectTo: go('replace by'),
    navigateTo: go('open'),
    appOverlays: { showToast },
    pageOverlays: () => ({
      isSeen: () => state.isPageSeen,
      showToast,
      hideLoading: () => void state.events.push('close all loading overlays'),
    }),
    showLoading: () => {
      state.events.push('show loading overlay')
      return () => void state.events.push('close loading overlay')
    },
    uploadFile: async () => ({ statusCode: 401, data: JSON.stringify({ code: 0, msg: 'expired' }) }),
    request: (o: { url: string; method: string; data: unknown; timeoutMs: number }) =>
      new Promise<HttpResponse>((resolve, reject) => {
        state.sent.push({
          ...o,
          respond: (code, msg = '', statusCode = 200) => {
            resolve({ statusCode, header: {}, data: code === null ? null : { code, msg, data: null } })
            return settled()
          },
          // Rejects with a plain object, because `ask` throws an `Error` on to its caller and
          // turns other failures into a result.
          fail: (reason = 'timeout') => {
            reject({ reason, errMsg: '' })
            return settled()
          },
        })
      }),
  }
})
// Vitest moves `vi.mock` above the imports, so `kit` has to come from `vi.hoisted` to exist by
// then.
vi.mock('@/kit', () => kit)
vi.mock('@/net/signature', () => ({ signature: () => ({}), signedHeader: () => ({}) }))
const { state } = kit

let app: typeof import('./index')
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Without new modules, the -4 case below would leave `isResubmitting` true, since quiet requests
  // skip `handleCode`. A 401 in a later test would then open no page.
  vi.resetModules()
  state.storage.clear()
  state.storage.set('sessionKey', 'old')
  state.route = 'pages/v2/index'
  state.isPageSeen = true
  state.events.length = 0
  state.sent.length = 0
  app = await import('./index')
})

/**
 * `ask` calls `request` before it first waits, so the last entry of `state.sent` is already the
 * request sent here.
 */
const send = (options?: AskOptions) => {
  void app.ask('getTags', undefined, options)
  return state.sent.at(-1)!
}

// Each row has a code, the server's message and the expected events. Code 0 shows nothing, because
// its message is left to the caller. -11 has a fixed text, and '-8' checks a code sent as text.
// The page for -4 opens after 2 s, hence the 2000 ms below.
test.each([
  [1, 'hi', []],
  [0, 'no', []],
  [-11, '', ['toast 登录凭据已失效']],
  [-1, 'who?', ['toast who?', 'replace by /pages/session/login']],
  ['-8', 'who?', ['toast who?', 'replace by /pages/session/login']],
  [-5, 'more', ['toast more', 'open /pages/user/index {"userType":"edit"}']],
  [-4, 'again', ['toast again 2000', 'replace by /pages/user/userUpdate']],
])(
  'response code %s with "%s" shows its message and opens its page, except for quiet requests',
  async (code, msg, events) => {
    await send().respond(code, msg)
    vi.advanceTimersByTime(2000)
    expect(state.events).toEqual(events)

    state.events.length = 0
    await send({ isQuiet: true }).respond(code, msg)
    await send({ isQuiet: true }).respond(code, msg, 500)
    await send({ isQuiet: true }).fail()
    vi.advanceTimersByTime(2000)
    expect(state.events).toEqual([])
  },
)

test('an HTTP error or a missing response shows a message and keeps the loading overlays of the page', async () => {
  await send().respond(0, 'boom', 500)
  await send().fail()
  // The exact comparison also proves that the overlays stay: `hideLoading` would have added an
  // event.
  expect(state.events).toEqual(['toast 网络异常，状态码:500', 'toast 网络异常，请稍后再试'])
})

test('a response with the JSON text null counts as a network error', async () => {
  const result = app.ask('getTags')
  // The status is 200, so this goes through `handleResponse`. The missing code becomes `NaN`,
  // which matches no case, and the message is left for the caller to show.
  await state.sent[0]!.respond(null)
  const lost = await result
  expect(!lost.ok && errorMessage(lost)).toBe('网络异常，请稍后再试')
})

test('a request always settles, and returns the error message only if it was not shown yet', async () => {
  const request = (respond: (sent: (typeof state.sent)[0]) => void, signal?: AbortSignal) => {
    const result = app.ask('getVrPlan', { product_id: 12 }, { signal })
    respond(state.sent.at(-1)!)
    return result
  }
  // The fake sends `data: null` with every code, yet the caller gets an empty list for this
  // endpoint.
  expect(await request((sent) => sent.respond(1))).toMatchObject({ ok: true, data: [] })
  const refused = await request((sent) => sent.respond(0, '库存不足'))
  expect(refused).toMatchObject({ ok: false, reason: 'refused', code: 0 })
  expect(!refused.ok && errorMessage(refused)).toBe('库存不足')
  expect(state.events).toEqual([])

  // The requests run one after another. The first two errors were already shown by the client and
  // the cancelled one needs no message, so all three return an empty text and just two toasts are
  // counted.
  for (const lost of [
    await request((sent) => sent.respond(0, 'boom', 500)),
    await request((sent) => sent.fail()),
    await request((sent) => sent.fail('cancelled')),
  ])
    expect(!lost.ok && errorMessage(lost)).toBe('')
  expect(state.events.filter((event) => event.startsWith('toast'))).toHaveLength(2)
})

test('an error message is not shown after its page was left', async () => {
  const result = app.ask('getVrPlan', { product_id: 12 })
  // The page is left between request and response. The result keeps its reason and code, so the
  // caller can still react, but it is marked as reported.
  state.isPageSeen = false
  void state.sent.at(-1)!.respond(0, '库存不足')
  const refused = await result
  expect(refused).toMatchObject({ ok: false, reason: 'refused', code: 0 })
  expect(!refused.ok && errorMessage(refused)).toBe('')
})

test('the message of the caller is shown after the message of the client', async () => {
  const done = app
    .ask('login', { phone: '1' })
    .then((result) => state.events.push(`page: ${result.ok ? '' : result.msg}`))
  await state.sent[0]!.respond(-3, 'wrong code')
  await done
  expect(state.events).toEqual(['toast wrong code', 'replace by /pages/session/login', 'page: wrong code'])
})

test('several responses that end the session open the sign-in page once, and a late one does not reload it', async () => {
  // All four requests carry the old session. The first 401 plans the sign-in page for 4 s later.
  // The other two arrive after 1 s, and 3 s more make up the 4 s. The last 10 s would reveal a
  // second replacement that was still planned.
  const [first, second, third, late] = [send(), send(), send(), send()]
  await first.respond(0, 'expired', 401)
  vi.advanceTimersByTime(1000)
  await second.respond(0, 'expired', 401)
  await third.respond(0, 'expired', 401)
  vi.advanceTimersByTime(3000)
  expect(state.route).toBe('pages/session/login')

  await late.respond(-1, 'expired')
  vi.advanceTimersByTime(10_000)
  expect(state.events.filter((event) => event.startsWith('replace'))).toHaveLength(1)
})

test('late responses to the old session do not end a new session', async () => {
  const [first, second] = [send(), send()]
  // Covers two cases: a replacement that is already planned when the new key is stored, and a -1
  // response that would otherwise replace the page at once.
  await first.respond(0, 'expired', 401)
  state.storage.set('sessionKey', 'new')
  await second.respond(-1, 'expired')
  vi.advanceTimersByTime(4000)
  expect(state.route).toBe('pages/v2/index')
})

test('only a refused sign-in reloads the sign-in page, not other requests that are sent while it is open', async () => {
  state.route = 'pages/session/login'
  // `reloads` is true just for code -3 from `login`, so -3 from `getTags` shows its message and
  // leaves the page alone.
  for (const code of [-1, -3]) await send().respond(code, 'expired')
  expect(state.events).toEqual(['toast expired', 'toast expired'])
  void app.ask('login', { phone: '1' })
  await state.sent.at(-1)!.respond(-3, 'wrong code')
  expect(state.events).toContain('replace by /pages/session/login')
})

test('with an open look the sign-in page opens over it, and replaces only a page that cannot work without the response', async () => {
  // Imported here rather than at the top, because after `vi.resetModules` a static import would be
  // another instance than the one `app` uses, and the client wouldn't see the look.
  const { registerLook } = await import('./routing')
  let hasLook = false
  effectScope().run(() => registerLook(() => hasLook))
  // Sends the endpoint twice before either response arrives, and returns the page changes without
  // the toasts. A single expected event therefore also proves that the second refusal opens
  // nothing.
  const refused = async (name: EndpointName, route: string, ...response: [code: number, status?: number]) => {
    state.route = route
    const requests = [name, name].map((endpoint) => (void app.ask(endpoint), state.sent.at(-1)!))
    state.events.length = 0
    for (const { respond } of requests) await respond(response[0], '请先登录', response[1])
    return state.events.filter((event) => !event.startsWith('toast'))
  }
  const [editor, signIn] = ['pages/v2/foot', 'pages/session/login']
  expect(await refused('getTags', editor, -1)).toEqual([`replace by /${signIn}`])
  hasLook = true
  expect(await refused('getTags', editor, -1)).toEqual([`open /${signIn}`])
  expect(await refused('getTags', editor, 0, 401)).toEqual([`open /${signIn}`])
  // `ask` marks `userInfo` as needed by its page, so the sign-in page replaces the editor even
  // though a look is open.
  expect(await refused('userInfo', editor, -1)).toEqual([`replace by /${signIn}`])
  expect(state.events).toContain('toast 请先登录 4000')

  // The page that sent the request was left. Now the page with the look is on top.
  state.route = 'pages/user/index'
  void app.ask('userInfo')
  state.route = editor
  state.events.length = 0
  await state.sent.at(-1)!.respond(-1)
  expect(state.events).toEqual([`open /${signIn}`])

  // A request with the old session is refused after staff have signed in again.
  state.route = editor
  const late = send()
  state.storage.set('sessionKey', 'new')
  await late.respond(0, '请先登录', 401)
  expect(state.route).toBe(editor)
})

const sendArchive = () => {
  vi.stubGlobal('XMLHttpRequest', FakeUpload)
  return app.postArchive('receiveColorZip', new Blob(), {})
}
test.each([
  ['picture', () => app.upload(new Blob())],
  [
    'archive',
    () => {
      // An archive goes through `XMLHttpRequest` instead of the kit, so it is answered through
      // `FakeUpload`. The kit's `uploadFile` answers the picture with 401 by itself.
      const result = sendArchive()
      FakeUpload.last.respond(401, { code: 0, msg: 'expired' })
      return result
    },
  ],
])('a 401 response to an uploaded %s opens the sign-in page', async (_, sendFile) => {
  expect(await sendFile()).toMatchObject({ ok: false, status: 401, isReported: true })
  vi.advanceTimersByTime(4000)
  expect(state.route).toBe('pages/session/login')
  expect(state.events).toContain('toast expired 4000')
  // `upload` closes its own loading overlay, which is recorded with a different text. Other
  // overlays of the page must stay.
  expect(state.events).not.toContain('close all loading overlays')
})

test('the timeout is 60 s for a picture and 10 s for other requests', () => {
  void app.ask('base64ToImage', { image: 'data:' })
  void app.ask('createShare')
  expect(state.sent.map(({ timeoutMs }) => timeoutMs)).toEqual([60_000, 10_000])
})

test('an archive that is no longer sent ends with a message', async () => {
  const stored = vi.fn()
  void sendArchive().then(stored)
  // Nothing answers the upload, so it ends after 90 s: still waiting at 89 s, finished 1 s later.
  // The async variant also runs the promise callbacks that lead to `stored`.
  await vi.advanceTimersByTimeAsync(89_000)
  expect(stored).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(stored).toHaveBeenCalledWith(expect.objectContaining({ ok: false, isReported: true }))
})

test('a 401 response does not replace the re-submission page by the sign-in page', async () => {
  const [first, second] = [send(), send()]
  // Plans the re-submission page for 2 s later and sets `isResubmitting`. Without that flag, the
  // 401 would plan the sign-in page for 4 s later, and it would be on top after the 10 s.
  await first.respond(-4, 'again')
  await second.respond(0, 'expired', 401)
  vi.advanceTimersByTime(10_000)
  expect(state.route).toBe('pages/user/userUpdate')
})

test.each([
  ['a valid session', 1],
  ['an account with an incomplete profile', -5],
])('the session check only opens the home for %s', async (_, code) => {
  state.route = 'pages/index/init'
  void app.checkSession(true)
  // For `checkSession`, code -5 returns before its message and the profile form, so both rows
  // expect the home alone, exactly 3 s after the start.
  await state.sent[0]!.respond(code, '请完善资料')
  vi.advanceTimersByTime(2999)
  expect(state.events).toEqual([])
  vi.advanceTimersByTime(1)
  expect(state.events).toEqual(['replace by /pages/v2/index'])
})

test('the session check opens the sign-in page only once for an expired session', async () => {
  state.route = 'pages/index/init'
  void app.checkSession(true)
  await state.sent[0]!.respond(-1, 'expired')
  // The client has already opened the sign-in page at the response. The 3 s let the page change of
  // the session check come due, which must add nothing.
  vi.advanceTimersByTime(3000)
  expect(state.events).toEqual(['toast expired', 'replace by /pages/session/login'])
})

test('without a session key no request is sent and the sign-in page opens', async () => {
  state.storage.clear()
  await app.checkSession(true)
  vi.advanceTimersByTime(3000)
  expect(state.sent).toEqual([])
  expect(state.route).toBe('pages/session/login')
})

// `id` becomes the last part of the address, encoded so that `a/b` stays one part. Without
// parameters, a POST sends an empty object, and a GET has no body. `getHotCar` shows that an
// address can differ from the endpoint's name.
test.each([
  ['getCase', { id: 7 }, 'POST', '/app/getCase/7', {}],
  ['getSeatData', undefined, 'POST', '/app/getSeatData', {}],
  ['getHotCar', { id: 3, type: 1, hot: 1 }, 'POST', '/app/getCar/3', { type: 1, hot: 1 }],
  ['getCars', undefined, 'POST', '/appearance/getCars', {}],
  ['getStyle', { id: 'a/b' }, 'GET', '/app/getStyle/a%2Fb', undefined],
] as const)('%s with %j is sent as %s %s', (name, params, method, address, data) => {
  void app.ask(name, params)
  const { url, ...sent } = state.sent[0]!
  expect(url).toBe(settings.url + address)
  expect(sent).toMatchObject({ method, data })
})
