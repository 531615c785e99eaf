import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { HttpResponse } from '@/kit/types'
import type { AskOptions } from '@/net/ask'
import type { EndpointName } from '@/net/endpoints'
import { errorMessage } from '@/net/apiResult'
import { settings } from '@/settings'

/** A kit of paper: what the client shows and opens is written down, requests wait for the test. */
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
      /** Null is an answer without anything in it. */
      answer: (code: number | null, msg?: string, statusCode?: number) => Promise<void>
      fail: (reason?: string) => Promise<void>
    }[],
  }
  const settled = () => new Promise<void>((resolve) => setImmediate(resolve))
  const showToast = (o: { title: string; durationMs?: number }) =>
    void state.events.push(`toast ${o.title}${o.durationMs ? ` ${o.durationMs}` : ''}`)
  const go = (kind: string) => async (path: string, query?: object) => {
    const asked = query && Object.keys(query).length ? ` ${JSON.stringify(query)}` : ''
    state.events.push(`${kind} ${path}${asked}`)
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
      hideLoading: () => void state.events.push('uncover all'),
    }),
    showLoading: () => {
      state.events.push('cover')
      return () => void state.events.push('uncover')
    },
    uploadFile: async () => ({ statusCode: 401, data: JSON.stringify({ code: 0, msg: 'expired' }) }),
    request: (o: { url: string; method: string; data: unknown; timeoutMs: number }) =>
      new Promise<HttpResponse>((resolve, reject) => {
        state.sent.push({
          ...o,
          answer: (code, msg = '', statusCode = 200) => {
            resolve({ statusCode, header: {}, data: code === null ? null : { code, msg, data: null } })
            return settled()
          },
          fail: (reason = 'timeout') => {
            reject({ reason, errMsg: '' })
            return settled()
          },
        })
      }),
  }
})
vi.mock('@/kit', () => kit)
vi.mock('@/net/signature', () => ({ signature: () => ({}), signedHeader: () => ({}) }))
const { state } = kit

let app: typeof import('./index')
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.resetModules()
  state.storage.clear()
  state.storage.set('sessionKey', 'old')
  state.route = 'pages/v2/index'
  state.isPageSeen = true
  state.events.length = 0
  state.sent.length = 0
  app = await import('./index')
})

const send = (options?: AskOptions) => {
  void app.ask('getTags', undefined, options)
  return state.sent.at(-1)!
}

test.each([
  [1, 'hi', []],
  [0, 'no', []],
  [-11, '', ['toast 登录凭据已失效']],
  [-1, 'who?', ['toast who?', 'replace by /pages/session/login']],
  [-8, 'who?', ['toast who?', 'replace by /pages/session/login']],
  [-5, 'more', ['toast more', 'open /pages/user/index {"userType":"edit"}']],
  [-4, 'again', ['toast again 2000', 'replace by /pages/user/userUpdate']],
])('answer %i "%s" leads on, unless it was asked quietly', async (code, msg, events) => {
  await send().answer(code, msg)
  vi.advanceTimersByTime(2000)
  expect(state.events).toEqual(events)

  state.events.length = 0
  await send({ isQuiet: true }).answer(code, msg)
  await send({ isQuiet: true }).answer(code, msg, 500)
  await send({ isQuiet: true }).fail()
  vi.advanceTimersByTime(2000)
  expect(state.events).toEqual([])
})

test('a status or no answer at all is told, and closes no loading overlay of the page', async () => {
  await send().answer(0, 'boom', 500)
  await send().fail()
  expect(state.events).toEqual(['toast 网络异常，状态码:500', 'toast 网络异常，请稍后再试'])
})

test('an answer that is null is none', async () => {
  const reply = app.ask('getTags')
  await state.sent[0]!.answer(null)
  const lost = await reply
  expect(!lost.ok && errorMessage(lost)).toBe('网络异常，请稍后再试')
})

test('a question always settles, with what is left to tell', async () => {
  const asked = (act: (sent: (typeof state.sent)[0]) => void, signal?: AbortSignal) => {
    const reply = app.ask('getVrPlan', { product_id: 12 }, { signal })
    act(state.sent.at(-1)!)
    return reply
  }
  expect(await asked((sent) => sent.answer(1))).toMatchObject({ ok: true, data: null })
  const refused = await asked((sent) => sent.answer(0, '库存不足'))
  expect(refused).toMatchObject({ ok: false, reason: 'refused', code: 0 })
  expect(!refused.ok && errorMessage(refused)).toBe('库存不足')
  expect(state.events).toEqual([])

  for (const lost of [
    await asked((sent) => sent.answer(0, 'boom', 500)),
    await asked((sent) => sent.fail()),
    await asked((sent) => sent.fail('cancelled')),
  ])
    expect(!lost.ok && errorMessage(lost)).toBe('')
  expect(state.events.filter((event) => event.startsWith('toast'))).toHaveLength(2)
})

test('a refusal has nothing left to tell once its page was left', async () => {
  const reply = app.ask('getVrPlan', { product_id: 12 })
  state.isPageSeen = false
  void state.sent.at(-1)!.answer(0, '库存不足')
  const refused = await reply
  expect(refused).toMatchObject({ ok: false, reason: 'refused', code: 0 })
  expect(!refused.ok && errorMessage(refused)).toBe('')
})

test("the caller's own message comes after the client's", async () => {
  const done = app
    .ask('login', { phone: '1' })
    .then((answer) => state.events.push(`page: ${answer.ok ? '' : answer.msg}`))
  await state.sent[0]!.answer(-3, 'wrong code')
  await done
  expect(state.events).toEqual(['toast wrong code', 'replace by /pages/session/login', 'page: wrong code'])
})

test('many answers that end the session open the sign-in page once, and never again over typed text', async () => {
  const [first, second, third, late] = [send(), send(), send(), send()]
  await first.answer(0, 'expired', 401)
  vi.advanceTimersByTime(1000)
  await second.answer(0, 'expired', 401)
  await third.answer(0, 'expired', 401)
  vi.advanceTimersByTime(3000)
  expect(state.route).toBe('pages/session/login')

  await late.answer(-1, 'expired')
  vi.advanceTimersByTime(10_000)
  expect(state.events.filter((event) => event.startsWith('replace'))).toHaveLength(1)
})

test('a sign-in that succeeded meanwhile is not undone by answers to the old session', async () => {
  const [first, second] = [send(), send()]
  await first.answer(0, 'expired', 401)
  state.storage.set('sessionKey', 'new')
  await second.answer(-1, 'expired')
  vi.advanceTimersByTime(4000)
  expect(state.route).toBe('pages/v2/index')
})

test('a refused sign-in starts the sign-in page afresh', async () => {
  state.route = 'pages/session/login'
  await send().answer(-3, 'wrong code')
  expect(state.events).toContain('replace by /pages/session/login')
})

test('over a look the sign-in page opens once, and takes the place only of a page that can’t go on', async () => {
  const { registerLook } = await import('./routing')
  let hasLook = false
  effectScope().run(() => registerLook(() => hasLook))
  const refused = async (name: EndpointName, route: string, ...answer: [code: number, status?: number]) => {
    state.route = route
    const asked = [name, name].map((asked) => (void app.ask(asked), state.sent.at(-1)!))
    state.events.length = 0
    for (const { answer: say } of asked) await say(answer[0], '请先登录', answer[1])
    return state.events.filter((event) => !event.startsWith('toast'))
  }
  const [editor, signIn] = ['pages/v2/foot', 'pages/session/login']
  expect(await refused('getTags', editor, -1)).toEqual([`replace by /${signIn}`])
  hasLook = true
  expect(await refused('getTags', editor, -1)).toEqual([`open /${signIn}`])
  expect(await refused('getTags', editor, 0, 401)).toEqual([`open /${signIn}`])
  expect(await refused('userInfo', editor, -1)).toEqual([`replace by /${signIn}`])
  expect(state.events).toContain('toast 请先登录 4000')

  // The page that asked was left: what is on top now is the look.
  state.route = 'pages/user/index'
  void app.ask('userInfo')
  state.route = editor
  state.events.length = 0
  await state.sent.at(-1)!.answer(-1)
  expect(state.events).toEqual([`open /${signIn}`])

  // Sent with the old session, refused after staff have signed in again.
  state.route = editor
  const late = send()
  state.storage.set('sessionKey', 'new')
  await late.answer(0, '请先登录', 401)
  expect(state.route).toBe(editor)
})

test.each([
  ['picture', () => app.upload(new Blob())],
  ['archive', () => app.postArchive('receiveColorZip', new Blob(), {})],
])('a 401 to a sent %s leads to the sign-in page', async (_, sendFile) => {
  vi.stubGlobal('fetch', async () => Response.json({ code: 0, msg: 'expired' }, { status: 401 }))
  expect(await sendFile()).toMatchObject({ ok: false, status: 401, isReported: true })
  vi.advanceTimersByTime(4000)
  expect(state.route).toBe('pages/session/login')
  expect(state.events).toContain('toast expired 4000')
  expect(state.events).not.toContain('uncover all')
})

test('a large picture has a minute to arrive, anything else 10 s', () => {
  void app.ask('base64ToImage', { image: 'data:' })
  void app.ask('createShare')
  expect(state.sent.map(({ timeoutMs }) => timeoutMs)).toEqual([60_000, 10_000])
})

test('a shop on its way to re-submission is not sent to the sign-in page by a 401', async () => {
  const [first, second] = [send(), send()]
  await first.answer(-4, 'again')
  await second.answer(0, 'expired', 401)
  vi.advanceTimersByTime(10_000)
  expect(state.route).toBe('pages/user/userUpdate')
})

test('the session check goes home with a good session, and gives way to a page the client opened', async () => {
  state.route = 'pages/index/init'
  void app.checkSession(true)
  await state.sent[0]!.answer(1)
  vi.advanceTimersByTime(2999)
  expect(state.events).toEqual([])
  vi.advanceTimersByTime(1)
  expect(state.events).toEqual(['replace by /pages/v2/index'])

  void app.checkSession(true)
  await state.sent[1]!.answer(-1, 'expired')
  vi.advanceTimersByTime(3000)
  expect(state.events.slice(1)).toEqual(['toast expired', 'replace by /pages/session/login'])
})

test('without a session key nothing is asked', async () => {
  state.storage.clear()
  await app.checkSession(true)
  vi.advanceTimersByTime(3000)
  expect(state.sent).toEqual([])
  expect(state.route).toBe('pages/session/login')
})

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
