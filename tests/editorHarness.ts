import { expect, vi } from 'vitest'
import { folders } from '@/net/folders'
import { LEAVING } from '@/editor/ui'
import { noResponse, toApiResult } from '@/net/apiResult'
import type { ApiResponse } from '@/net/types'
import { settings } from '@/settings'
import { accounts, accountTables } from '../server/accounts'
import { type Collection, ApiError, type ShopRequest } from '../server/endpoint'
import aviation from '../server/endpoints/aviation'
import exterior from '../server/endpoints/exterior'
import interior from '../server/endpoints/interior'
import micro from '../server/endpoints/micro'
import prices from '../server/endpoints/prices'
import share from '../server/endpoints/share'
import uploads from '../server/endpoints/uploads'
import { carOf } from '../server/shop/cars'
import type { Ask, AskOptions } from '@/net/ask'
import type { SendLook } from '@/features/interior/editorContext'
import { type InteriorEdition, interiorEditions } from '@/features/interior/editions'
import { useInteriorEditor } from '@/features/interior/editor'
import type { InteriorHost, InterceptView } from '@/features/interior/host'
import type { RandomResponses } from './fuzz'
import { playPanorama, type Seen, seenIn } from './fakePanorama'
import { testUi } from './testUi'

settings.tables = accountTables

type Handler = (request: ShopRequest) => unknown
const handlers = {
  ...aviation,
  ...exterior,
  ...interior,
  ...micro,
  ...prices,
  ...share,
  ...uploads,
} as Record<string, Handler>

/** The sample shop's records and endpoints, without a server between. */
export function sampleShop(accountId: number) {
  const account = accounts.find(({ id }) => id === accountId)!
  const tables = new Map<string, Map<number, { id: number }>>()
  /** One counter for all tables: an id that is handed on as another record's is found nowhere. */
  let lastId = 0
  const collection = <T extends { id: number }>(name: string): Collection<T> => {
    if (!tables.has(name)) tables.set(name, new Map())
    const table = tables.get(name) as Map<number, T>
    return {
      all: () => [...table.values()],
      get: (id) => table.get(Number(id)),
      insert(record) {
        const id = ++lastId
        table.set(id, { ...record, id } as T)
        return table.get(id)!
      },
      update: (id, change) => table.set(Number(id), { ...table.get(Number(id))!, ...change }).get(Number(id)),
      remove: (id) => table.delete(Number(id)),
    }
  }
  /** What was uploaded, by its path. */
  const files = new Map<string, Buffer>()
  const request = (body: object): ShopRequest => ({
    body: body as Record<string, unknown>,
    segments: [],
    query: new URLSearchParams(),
    raw: Buffer.alloc(0),
    contentType: '',
    account,
    requireAccount: () => account,
    sessionKey: 'k',
    collection,
    storeFile(path, content) {
      files.set(path, content)
      return Promise.resolve(path)
    },
    fileSize: () => Promise.resolve(0),
    removeAccount: () => Promise.resolve(),
    origin: 'http://shop',
  })
  const answer = async (name: string, body: object): Promise<ApiResponse> => {
    try {
      const data = await handlers[name]!(request(body))
      const isWhole = typeof data === 'object' && data !== null && 'code' in data
      return isWhole ? (data as ApiResponse) : { code: 1, msg: '', data }
    } catch (error) {
      if (error instanceof ApiError) return { code: error.code, msg: error.message, data: null }
      throw error
    }
  }
  return { account, collection, answer, files }
}

type Intervention = (real: () => Promise<unknown>, body: Record<string, unknown>) => unknown

/** Long enough to be one. */
export const picture = `data:image/jpeg;base64,${Buffer.concat([Buffer.from([0xff, 0xd8]), Buffer.alloc(20)]).toString('base64')}`

interface Options {
  productId?: number
  accountId?: number
  edition?: InteriorEdition
  vanPlanId?: string
  interceptView?: InterceptView
  /** What a page has that shows more than the interior. */
  host?: Partial<InteriorHost>
  /** Decides when answers come, and whether. */
  chance?: RandomResponses
}

/**
 * What a web page with a panorama works with: the sample shop, and an engine that only writes down what it is told.
 * Tests step in where they want another answer: `next.getVrColors = () => false`, `next.swap = () => 'failed'`.
 */
export function panoramaDesk({ accountId = 101, chance }: Pick<Options, 'accountId' | 'chance'>) {
  const shop = sampleShop(accountId)
  /** What chance kept from coming. */
  const lost: string[] = []
  /** What the next call gets in place of the usual result. */
  const next: Record<string, Intervention | undefined> = {}
  const sent: { name: string; body: Record<string, unknown> }[] = []
  const drawn: { step: string; with: unknown }[] = []

  const result = async <T>(name: string, usual: () => Promise<T>, body: Record<string, unknown> = {}) => {
    const step = next[name]
    delete next[name]
    const answer = step ? await step(usual, body) : await (chance?.answer(usual) ?? usual())
    if (!step && answer === false) lost.push(name)
    return answer as T
  }
  const ask = (async (name: string, body: Record<string, unknown>, { signal }: AskOptions = {}) => {
    const cancelled = noResponse({ reason: 'cancelled' })
    if (signal?.aborted) return cancelled
    sent.push({ name, body })
    const letGo = new Promise<void>((resolve) => signal?.addEventListener('abort', () => resolve()))
    const answer = await Promise.race([result(name, () => shop.answer(name, body), body), letGo])
    if (signal?.aborted) return cancelled
    return answer ? toApiResult(answer) : noResponse()
  }) as unknown as Ask
  /** Looks that were packed, by the share that they belong to. */
  const packed = new Map<number, Seen | undefined>()
  const sendLook: SendLook = async (archive, query) => {
    packed.set(query.share_id, seenIn(archive))
    sent.push({ name: 'sendLook', body: query })
    const path = folders.savedLook(accountId, query.share_id).replace(/\/$/, '')
    const data = { file_path: `uploads/zip/${query.share_id}.zip`, unzip_path: path }
    const taken: ReturnType<SendLook> = Promise.resolve({ ok: true, data, msg: '' })
    return (await result('sendLook', () => taken)) || noResponse()
  }

  const { ui, covers, cover, toasts, questions, cancel } = testUi(async () => {
    if (next.question || !chance) return result('question', () => Promise.resolve(true))
    const isConfirmed = await chance.question()
    if (!isConfirmed) lost.push('question')
    return isConfirmed
  })
  const note = (step: string, what: unknown) => void drawn.push({ step, with: what })
  /** The engine tells by itself which pictures are missing. */
  const engineToasts: string[] = []
  let endProgress = () => {}
  const { engine, panorama, seen } = playPanorama({
    note,
    fetch(step, what) {
      // Tiles and layers that stay away leave the picture as it is.
      if (step !== 'loadVisibleTiles' && step !== 'layers') note(step, what)
      return result(step, () => Promise.resolve(true), { what })
    },
    words: {
      toast: (text) => void engineToasts.push(text),
      showLoading: (title) => cover(title),
      progress(title) {
        const before = covers.splice(0).findLast(({ end }) => end)
        endProgress = cover(title, before?.end)
      },
      endProgress: () => endProgress(),
    },
  })

  /** What a stored picture shows, by its address or by the share that its tiles belong to. */
  const pictured = (at: string | number): Seen | undefined => {
    if (typeof at === 'number') return packed.get(at)
    const path = [...shop.files.keys()].find((path) => at.endsWith(path))
    return path === undefined ? undefined : seenIn(shop.files.get(path)!)
  }

  const handedOver: { route: string; query: Record<string, string> }[] = []
  /** A photograph that was waited for is nothing that anybody sees. */
  const recordedCalls = () => [
    ...sent,
    ...drawn.filter(({ step }) => step !== 'snapshot'),
    ...toasts,
    ...questions,
    ...handedOver,
  ]

  return {
    staff: lastTap({ toasts, engineToasts, questions, lost }),
    shop,
    ask,
    sendLook,
    next,
    lost,
    sent,
    drawn,
    engine,
    panorama,
    seen,
    pictured,
    ui,
    covers,
    toasts,
    engineToasts,
    questions,
    cancel,
    handedOver,
    openAppPage(route: string, query: [string, string][]) {
      cancel()
      handedOver.push({ route, query: Object.fromEntries(query) })
    },
    recordedCalls,
  }
}

/**
 * Staff who tap by chance. What they tapped last stands there once all has settled, or they know why not. `said` is all
 * that a desk writes down of words and losses.
 */
function lastTap(said: Record<'toasts' | 'engineToasts' | 'questions' | 'lost', readonly unknown[]>) {
  const words = () => said.toasts.length + said.engineToasts.length + said.questions.length
  let last: { isThere(): boolean; words: number; lost: number } | undefined
  return {
    /** A tap on an entry of a list. */
    entry:
      <Thing>(
        list: readonly Thing[] | undefined,
        tap: (at: number) => unknown,
        isThere?: (thing: Thing, at: number) => boolean,
      ) =>
      (_: unknown, pick: (from: number) => number) => {
        const at = pick(list?.length ?? 0)
        const thing = list?.[at]
        if (thing === undefined) return
        if (isThere) last = { isThere: () => isThere(thing, at), words: words(), lost: said.lost.length }
        return tap(at)
      },
    /** Staff have given it up. */
    forget: () => void (last = undefined),
    check() {
      if (!last || last.isThere()) return
      expect(said.lost.length, 'nothing was lost, and yet it is not there').toBeGreaterThan(last.lost)
      expect(words(), 'nobody said that it was lost').toBeGreaterThan(last.words)
    },
  }
}

/** The interior editor at work. */
export function testDesk({
  productId = 101,
  edition = interiorEditions.main,
  vanPlanId,
  interceptView,
  host,
  ...around
}: Options = {}) {
  const harness = panoramaDesk(around)
  const { engine, ask, sendLook, ui, shop, openAppPage, cancel, covers } = harness
  const car = carOf(productId)!.record
  const editor = useInteriorEditor({
    engine,
    ask,
    sendLook,
    edition,
    interceptView,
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
      openAppPage,
      leave: ui.end,
      ...host,
    },
  })
  /**
   * The back key, as the page hears it: what came last is closed first, and a look isn't left without a question. True
   * when it ended what a cover stood for.
   */
  function pressBack(): boolean {
    const { panorama, savePanel, inventory, listPreview, prices } = editor
    const hasLook = panorama.shown !== 'nothing'
    if (cancel()) return false
    if (covers.length > 0) {
      const end = covers.find((cover) => cover.end)?.end
      if (end) end()
      else if (hasLook) void ui.confirm(LEAVING).then((isConfirmed) => isConfirmed && ui.end())
      else ui.end()
      return !!end
    }
    if (inventory.isOpen) inventory.close()
    else if (listPreview.parts.length > 0) listPreview.close()
    else if (prices.plans.editing !== undefined) prices.plans.edit()
    else if (panorama.isComparing) void panorama.endCompare()
    else if (savePanel.isOpen) savePanel.close()
    else if (hasLook) void editor.back()
    else ui.end()
    return false
  }

  return { ...harness, editor, pressBack }
}

/** Lets everything run that waits for nothing but time. */
export const settle = (ms = 600) => vi.advanceTimersByTimeAsync(ms)

/** An answer that comes when the test says so. */
export function held() {
  let release = () => {}
  const gate = new Promise<void>((resolve) => (release = resolve))
  const step: Intervention = async (real) => {
    await gate
    return real()
  }
  return { step, release: () => release() }
}
