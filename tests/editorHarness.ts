import { expect, vi } from 'vitest'
import { folders } from '@/net/folders'
import { LEAVE_CONFIRMATION } from '@/editor/ui'
import { noResponse, toApiResult } from '@/net/apiResult'
import type { ApiResponse } from '@/net/types'
import { settings } from '@/settings'
import { accounts, firmTables } from '../server/accounts'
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
import type { EndpointName } from '@/net/endpoints'
import type { SendLook } from '@/features/interior/editorContext'
import { type InteriorEdition, interiorEditions } from '@/features/interior/editions'
import { useInteriorEditor } from '@/features/interior/editor'
import type { InteriorHost, InterceptView } from '@/features/interior/host'
import type { RandomResponses } from './fuzz'
import { createFakePanorama, type PanoramaState, stateIn } from './fakePanorama'
import { testUi } from './testUi'

settings.tables = firmTables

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

/** The sample shop's endpoints and data, called directly without a server. */
export function sampleShop(accountId: number) {
  const account = accounts.find(({ id }) => id === accountId)!
  const tables = new Map<string, Map<number, { id: number }>>()
  /** All tables share one counter, so that a test fails if the id of a wrong record is used. */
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
  /** Uploaded files by path. */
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

type ResponseOverride = (real: () => Promise<unknown>, body: Record<string, unknown>) => unknown

/** A data address that the sample shop accepts as a picture. */
export const picture = `data:image/jpeg;base64,${Buffer.concat([Buffer.from([0xff, 0xd8]), Buffer.alloc(20)]).toString('base64')}`

/** Engine calls that load only a part of the picture. Tests don't read them. */
const UNRECORDED = ['loadVisibleTiles', 'layers', 'findLayer', 'fillGaps']

interface Options {
  productId?: number
  accountId?: number
  edition?: InteriorEdition
  vanPlanId?: string
  interceptView?: InterceptView
  /** Host functions of pages that show more than the interior. */
  host?: Partial<InteriorHost>
  /** Random delays and failures for fuzz tests. */
  chance?: RandomResponses
}

/**
 * Creates what tests of pages with a panorama need: the sample shop, a fake UI and a fake engine that records its calls.
 * Tests can replace the next result of a request or engine call: `next.getVrColors = () => false`, `next.swap = () => 'failed'`.
 * A request can also get an `ApiResult`.
 */
export function createPanoramaHarness({ accountId = 101, chance }: Pick<Options, 'accountId' | 'chance'>) {
  const shop = sampleShop(accountId)
  /** Names of requests and calls that failed at random. */
  const lost: string[] = []
  /** Replaces the result of the next call with this name. */
  const next: Record<string, ResponseOverride | undefined> = {}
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
    const aborted = new Promise<void>((resolve) => signal?.addEventListener('abort', () => resolve()))
    const answer = await Promise.race([result(name, () => shop.answer(name, body), body), aborted])
    if (signal?.aborted) return cancelled
    if (!answer) return noResponse()
    return 'ok' in answer ? answer : toApiResult(answer, name as EndpointName)
  }) as unknown as Ask
  /** Uploaded panoramas of looks, by the id of their share. */
  const packed = new Map<number, PanoramaState | undefined>()
  const sendLook: SendLook = async (archive, query) => {
    packed.set(query.share_id, stateIn(archive))
    sent.push({ name: 'sendLook', body: query })
    const path = folders.savedLook(accountId, query.share_id).replace(/\/$/, '')
    const data = { file_path: `uploads/zip/${query.share_id}.zip`, unzip_path: path }
    const uploaded: ReturnType<SendLook> = Promise.resolve({ ok: true, data, msg: '' })
    return (await result('sendLook', () => uploaded)) || noResponse()
  }

  const { ui, loadings, openLoading, toasts, dialogs, cancel } = testUi(async () => {
    if (next.question || !chance) return result('question', () => Promise.resolve(true))
    const isConfirmed = await chance.question()
    if (!isConfirmed) lost.push('question')
    return isConfirmed
  })
  const note = (step: string, what: unknown) => void drawn.push({ step, with: what })
  /** Messages that the engine shows itself, for example about missing pictures. */
  const engineToasts: string[] = []
  let endProgress = () => {}
  const { engine, panorama, state } = createFakePanorama({
    note,
    fetch(step, what) {
      if (!UNRECORDED.includes(step)) note(step, what)
      return result(step, () => Promise.resolve(true), { what })
    },
    messageCount: {
      toast: (text) => void engineToasts.push(text),
      showLoading: (title) => openLoading(title),
      progress(title) {
        const before = loadings.splice(0).findLast(({ cancel }) => cancel)
        endProgress = openLoading(title, before?.cancel)
      },
      endProgress: () => endProgress(),
    },
  })

  /** Returns what a stored picture shows, by its address or by the id of its share. */
  const contentOf = (at: string | number): PanoramaState | undefined => {
    if (typeof at === 'number') return packed.get(at)
    const path = [...shop.files.keys()].find((path) => at.endsWith(path))
    return path === undefined ? undefined : stateIn(shop.files.get(path)!)
  }

  const openedPages: { route: string; query: Record<string, string> }[] = []
  /** Everything that staff or the server could notice. Snapshots alone aren't visible. */
  const recordedCalls = () => [
    ...sent,
    ...drawn.filter(({ step }) => step !== 'snapshot'),
    ...toasts,
    ...dialogs,
    ...openedPages,
  ]

  return {
    tapCheck: createTapCheck({ toasts, engineToasts, dialogs, lost }),
    shop,
    ask,
    sendLook,
    next,
    lost,
    sent,
    drawn,
    engine,
    panorama,
    state,
    contentOf,
    ui,
    loadings,
    toasts,
    engineToasts,
    dialogs,
    cancel,
    openedPages,
    openAppPage(route: string, query: [string, string][]) {
      cancel()
      openedPages.push({ route, query: Object.fromEntries(query) })
    },
    recordedCalls,
  }
}

/**
 * Taps entries for fuzz tests and checks the result: when nothing is running, the last tapped entry must be applied, or a
 * request must have failed and a message must have been shown.
 */
function createTapCheck(record: Record<'toasts' | 'engineToasts' | 'dialogs' | 'lost', readonly unknown[]>) {
  const messageCount = () => record.toasts.length + record.engineToasts.length + record.dialogs.length
  let last: { isThere(): boolean; messageCount: number; lost: number } | undefined
  return {
    /** Creates a fuzz action that taps a random entry of a list. */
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
        if (isThere)
          last = { isThere: () => isThere(thing, at), messageCount: messageCount(), lost: record.lost.length }
        return tap(at)
      },
    /** Skips the check of the last tap, because staff have discarded it. */
    forget: () => void (last = undefined),
    check() {
      if (!last || last.isThere()) return
      expect(record.lost.length, 'the tapped entry is not applied, although nothing failed').toBeGreaterThan(
        last.lost,
      )
      expect(messageCount(), 'something failed without a message').toBeGreaterThan(last.messageCount)
    },
  }
}

/** Creates an interior editor with the sample shop and a fake engine. */
export function createInteriorHarness({
  productId = 101,
  edition = interiorEditions.main,
  vanPlanId,
  interceptView,
  host,
  ...options
}: Options = {}) {
  const harness = createPanoramaHarness(options)
  const { engine, ask, sendLook, ui, shop, openAppPage, cancel, loadings } = harness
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
      leave: ui.dispose,
      ...host,
    },
  })
  /**
   * Simulates the back key as the page handles it: closes what is on top, and asks before a look is discarded. Returns true if
   * it cancelled a running task.
   */
  function pressBack(): boolean {
    const { panorama, savePanel, planLists, listPreview, prices } = editor
    const hasLook = panorama.shown !== 'nothing'
    if (cancel()) return false
    if (loadings.length > 0) {
      const cancelTask = loadings.find((loading) => loading.cancel)?.cancel
      if (cancelTask) cancelTask()
      else if (hasLook) void ui.confirm(LEAVE_CONFIRMATION).then((isConfirmed) => isConfirmed && ui.dispose())
      else ui.dispose()
      return !!cancelTask
    }
    if (planLists.isOpen) planLists.close()
    else if (listPreview.parts.length > 0) listPreview.close()
    else if (prices.plans.editing !== undefined) prices.plans.edit()
    else if (panorama.isComparing) void panorama.endCompare()
    else if (savePanel.isOpen) savePanel.close()
    else if (hasLook) void editor.back()
    else ui.dispose()
    return false
  }

  return { ...harness, editor, pressBack }
}

/** Advances the fake timers and runs everything that is due. */
export const settle = (ms = 600) => vi.advanceTimersByTimeAsync(ms)

/** A response that is held back until `release` is called. Use `step` as an entry of `next`. */
export function held() {
  let release = () => {}
  const gate = new Promise<void>((resolve) => (release = resolve))
  const step: ResponseOverride = async (real) => {
    await gate
    return real()
  }
  return { step, release: () => release() }
}
