/*
 * Runs the interior editor in unit tests without a server or a real engine. A request of the
 * editor passes through `ask` to the endpoint handlers of the sample shop, which keep their
 * records in memory; an engine call is written to `drawn` and gets a prepared result. Both take
 * their results from `result`, where a test can step in through `next` or let `chance` decide.
 * Each desk has its own shop and lists, but the account tables are set for the whole module on
 * import. `settle` needs vitest's fake timers.
 */
import { vi } from 'vitest'
import type { Outcome } from '@/engine/core/tasks'
import { folders } from '@/net/folders'
import { noReply, replyOf } from '@/net/reply'
import { settings } from '@/settings'
import { accounts, accountTables } from '../server/accounts'
import { type Collection, Refusal, type ShopAnswer, type ShopRequest } from '../server/endpoint'
import exterior from '../server/endpoints/exterior'
import interior from '../server/endpoints/interior'
import prices from '../server/endpoints/prices'
import share from '../server/endpoints/share'
import uploads from '../server/endpoints/uploads'
import { carOf } from '../server/shop/cars'
import type { Ask } from '@/net/ask'
import type { Desk, SendLook } from '@/features/interior/desk'
import { type InteriorEdition, editions } from '@/features/interior/editions'
import { useInteriorEditor } from '@/features/interior/editor'
import type { TakeView, TileView } from '@/features/interior/ports'
import type { Chance } from './chance'
import { testUi } from './testUi'

settings.tables = accountTables

type Handler = (request: ShopRequest) => unknown
/**
 * Handlers are found by endpoint name alone. If two groups had the same name, the later one in
 * this list would win.
 */
const handlers = { ...exterior, ...interior, ...prices, ...share, ...uploads } as Record<string, Handler>

/** The sample shop's records and endpoints, without a server between. */
export function sampleShop(accountId: number) {
  const account = accounts.find(({ id }) => id === accountId)!
  const tables = new Map<string, Map<number, { id: number }>>()
  /** One counter for all tables: an id that is handed on as another record's is found nowhere. */
  let lastId = 0
  // Tables are created on first use and shared by name, so a record that one request inserts is
  // found by the next request to the same shop.
  const collection = <T extends { id: number }>(name: string): Collection<T> => {
    if (!tables.has(name)) tables.set(name, new Map())
    const table = tables.get(name) as Map<number, T>
    return {
      all: () => [...table.values()],
      // Keys are numbers, but a request may carry an id as text: '7' finds record 7.
      get: (id) => table.get(Number(id)),
      insert(record) {
        const id = ++lastId
        // The new id comes last, so it replaces an id that the record brings along.
        table.set(id, { ...record, id } as T)
        return table.get(id)!
      },
      // Stores a merged copy under the same id and returns it. An object that was read earlier
      // keeps its old values.
      update: (id, change) => table.set(Number(id), { ...table.get(Number(id))!, ...change }).get(Number(id)),
      remove: (id) => table.delete(Number(id)),
    }
  }
  const request = (body: object): ShopRequest => ({
    body: body as Record<string, unknown>,
    segments: [],
    query: new URLSearchParams(),
    raw: Buffer.alloc(0),
    contentType: '',
    account,
    // Handlers get the account of this shop on each request, so a signed-out user can't be tested
    // here.
    needAccount: () => account,
    sessionKey: 'k',
    collection,
    // Returns the path without keeping the content, so a stored file can't be read back.
    storeFile: (path) => Promise.resolve(path),
    fileSize: () => Promise.resolve(0),
    removeAccount: () => Promise.resolve(),
    origin: 'http://shop',
  })
  const answer = async (name: string, body: object): Promise<ShopAnswer<unknown>> => {
    try {
      const data = await handlers[name]!(request(body))
      // An object with a `code` counts as a complete answer and is passed on as it is. Anything
      // else is wrapped: [1, 2] becomes { code: 1, msg: '', data: [1, 2] }.
      const isWhole = typeof data === 'object' && data !== null && 'code' in data
      return isWhole ? (data as ShopAnswer<unknown>) : { code: 1, msg: '', data }
    } catch (error) {
      // A refusal is a regular answer of the shop. Other errors are thrown on, so that a broken
      // handler or an unknown endpoint name doesn't look like one.
      if (error instanceof Refusal) return { code: error.code, msg: error.message, data: null }
      throw error
    }
  }
  return { account, collection, answer }
}

/**
 * Gets the usual call and its input, and may run it, delay it or return something else. For engine
 * calls made through `result`, the input is { what }.
 */
type Intervention = (real: () => Promise<unknown>, body: Record<string, unknown>) => unknown

/** Long enough to be one. */
export const picture = `data:image/jpeg;base64,${Buffer.concat([Buffer.from([0xff, 0xd8]), Buffer.alloc(20)]).toString('base64')}`

interface Options {
  productId?: number
  accountId?: number
  edition?: InteriorEdition
  vanPlanId?: string
  takesView?: TakeView
  /** Decides when answers come, and whether. */
  chance?: Chance
}

/**
 * An editor at work with the sample shop, on an engine that only writes down what it is told. Tests step in where
 * they want another answer: `next.getVrColors = () => false`, `next.swap = () => 'failed'`.
 */
export function testDesk({
  productId = 101,
  accountId = 101,
  edition = editions.main,
  vanPlanId,
  takesView,
  chance,
}: Options = {}) {
  const shop = sampleShop(accountId)
  const car = carOf(productId)!.record
  /** What the next call gets in place of the usual result. */
  const next: Record<string, Intervention | undefined> = {}
  const sent: { name: string; body: Record<string, unknown> }[] = []
  const drawn: { step: string; with: unknown }[] = []

  // An intervention is removed before it runs, so it serves one call, even if another with the
  // same name starts meanwhile. It also takes precedence over `chance`; without either, the usual
  // result is returned.
  const result = async <T>(name: string, usual: () => Promise<T>, body: Record<string, unknown> = {}) => {
    const step = next[name]
    delete next[name]
    return (step ? await step(usual, body) : await (chance?.answer(usual) ?? usual())) as T
  }
  const ask = (async (name: string, body: Record<string, unknown>) => {
    // Recorded before the answer is awaited, so tests can see a request that is still held back. A
    // falsy answer, such as that of `() => false`, becomes `noReply()`.
    sent.push({ name, body })
    const answer = await result(name, () => shop.answer(name, body), body)
    return answer ? replyOf(answer) : noReply()
  }) as unknown as Ask
  // Doesn't reach the shop's handlers: the archive is ignored and the paths are made up from the
  // share's id, without a slash at the end.
  const sendLook: SendLook = (_archive, query) => {
    sent.push({ name: 'sendLook', body: query })
    const path = folders.savedLook(accountId, query.share_id).replace(/\/$/, '')
    const data = { file_path: `uploads/zip/${query.share_id}.zip`, unzip_path: path }
    return result('sendLook', () => Promise.resolve({ ok: true, data, msg: '' }))
  }

  const draw = <T>(step: string, usual: T) =>
    vi.fn((what?: unknown) => {
      drawn.push({ step, with: what })
      return result(step, () => Promise.resolve(usual), { what })
    })
  /** What the engine shows: a whole panorama, of which a later one takes the place, also while it comes. */
  const onScreen: { view?: TileView } = {}
  let lastView = 0
  // Each call takes a number, and one that is no longer the latest when its result comes reports
  // 'overtaken' and leaves `onScreen` alone. If `start` gets 1 and `swap` gets 2 before `start` is
  // done, 1 !== 2 holds for `start`, even if `swap` fails later. A falsy result counts as
  // 'failed'.
  const show = (step: string) =>
    vi.fn(async (what: TileView): Promise<Outcome> => {
      const own = ++lastView
      drawn.push({ step, with: what })
      const end = (await result<Outcome>(step, () => Promise.resolve('shown'), { what })) || 'failed'
      if (own !== lastView) return 'overtaken'
      if (end === 'shown') onScreen.view = what
      return end
    })
  /** A comparison tells when it ends, however that comes. */
  let ended = () => {}
  const engine = {
    start: show('start'),
    swap: show('swap'),
    // Releasing the engine also ends a comparison, so its callback runs before the call is
    // recorded.
    release() {
      ended()
      return draw('release', undefined)()
    },
    showLayers: draw('showLayers', true),
    swapLayers: draw('swapLayers', true),
    showLayer: vi.fn(),
    pose: vi.fn(),
    rotate: vi.fn(),
    // A prefix starts a comparison and stores its callback; null runs the stored one. The mock
    // inside is new for each call, so tests have to look for comparisons in `drawn`.
    compare(prefix: string | null, whenEnded = () => {}) {
      if (prefix === null) ended()
      else ended = whenEnded
      return draw('compare', true)(prefix)
    },
    composeHd: draw('composeHd', true),
    snapshot: draw('snapshot', picture),
    packLook: draw<Blob | false>('packLook', new Blob(['zip'])),
  } as unknown as Desk['engine']

  const { ui, covers, toasts, questions } = testUi(() =>
    next.question || !chance ? result('question', () => Promise.resolve(true)) : chance.question(),
  )
  const handedOver: { route: string; query: Record<string, string> }[] = []
  // Grouped by kind, not by time: all requests come before the first engine call. The list is a
  // copy, so a later call has to be made to see new entries.
  const traces = () => [...sent, ...drawn, ...toasts, ...questions, ...handedOver]
  const leave = vi.fn()

  const editor = useInteriorEditor({
    engine,
    ask,
    sendLook,
    edition,
    takesView,
    ui,
    host: {
      productId: () => String(productId),
      productNamed: () => car.named,
      slugs: car,
      account: () => shop.account.info,
      launch: () => ({
        title: `${car.brand_title} ${car.car_title}`,
        is8k: '1',
        isIos: false,
        isFactory: false,
        vanPlanId: vanPlanId ?? false,
      }),
      handOver: (route, pairs) => void handedOver.push({ route, query: Object.fromEntries(pairs) }),
      leave,
    },
  })
  return {
    editor,
    shop,
    next,
    sent,
    drawn,
    onScreen,
    ui,
    covers,
    toasts,
    questions,
    handedOver,
    traces,
    leave,
    engine,
  }
}

/** Lets everything run that waits for nothing but time. */
export const settle = (ms = 600) => vi.advanceTimersByTimeAsync(ms)

/** An answer that comes when the test says so. */
export function held() {
  let release = () => {}
  const gate = new Promise<void>((resolve) => (release = resolve))
  // The real call starts after the release, so the shop's records don't change while the answer is
  // held. The gate then stays open for further uses of the step.
  const step: Intervention = async (real) => {
    await gate
    return real()
  }
  return { step, release: () => release() }
}
