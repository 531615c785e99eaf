/*
 * Runs the real exterior editor in Vitest against a sample shop and a car that is never rendered.
 * Requests, car files and some engine calls get their result through `getResponse`, where a test
 * can replace it once or `chance` can disturb it. Requests, engine calls and opened pages are
 * recorded on the way. The returned helpers find things by title, start an action and let it
 * settle, so a test reads like a series of taps.
 */
import { vi } from 'vitest'
import type { CarEngine, CarHit } from '@/engine/model/types'
import { type ExteriorEdition, exteriorEditions } from '@/features/exterior/editions'
import { useExteriorEditor } from '@/features/exterior/editor'
import type { ExteriorShareContent } from '@/features/share/content'
import type { Ask } from '@/net/ask'
import { noResponse, toApiResult } from '@/net/apiResult'
import type { RandomResponses } from './fuzz'
import { picture, sampleShop, settle } from './editorHarness'
import { createHeadlessCar, type Seen } from './headlessCar'
import { testUi } from './testUi'

vi.stubGlobal('innerWidth', 1280)
vi.stubGlobal('innerHeight', 800)

/**
 * `real` gives the usual response, so an override can delay it, change it or leave it out.
 */
type ResponseOverride = (real: () => Promise<unknown>, body: Record<string, unknown>) => unknown

interface Options {
  edition?: ExteriorEdition
  productId?: string
  /** Random delays and failures for fuzz tests. */
  chance?: RandomResponses
}

/**
 * Creates an exterior editor with the sample shop and a car without renderer. Tests can replace the next response or file:
 * `next.getBrands = () => false`, `next.materials = () => false`. The function may also return a failed `ApiResult`.
 */
export async function createExteriorHarness({
  edition = exteriorEditions.main,
  productId = '101',
  chance,
}: Options = {}) {
  const shop = sampleShop(101)
  const sent: { name: string; body: object }[] = []
  const leave = vi.fn()
  /** Replaces the next response or file with this name. */
  const next: Record<string, ResponseOverride | undefined> = {}
  // One line for each engine call: the verb, then its arguments, with objects as JSON.
  const drawn: string[] = []
  /** Opened app pages with their query, and the state of the car at the last snapshot. */
  const openedPages: { route: string; query: Record<string, string>; seen: Seen | undefined }[] = []
  let hits: CarHit[] = []

  // An override comes first, then `chance`, then the usual response. The override is deleted
  // before it runs, so a second request with the same name gets the usual response even while the
  // first is pending.
  const getResponse = async <T>(name: string, usual: () => Promise<T>) => {
    const step = next[name]
    delete next[name]
    return (step ? await step(usual, {}) : await (chance?.answer(usual) ?? usual())) as T | false
  }
  // Questions are answered with yes, unless a test sets `next.question` or `chance` decides.
  const { ui, toasts, loadings, dialogs } = testUi(async () =>
    next.question || !chance ? getResponse('question', async () => true) : chance.question(),
  )
  // The request is recorded before it is answered, so failed ones count as well. A false answer
  // becomes a lost response, and an answer with `isReported` is already an `ApiResult` and is
  // passed on as it is.
  const ask = (async (name: string, body: object) => {
    sent.push({ name, body })
    const answer = await getResponse(name, () => shop.answer(name, body))
    if (!answer) return noResponse()
    return 'isReported' in answer ? answer : toApiResult(answer)
  }) as unknown as Ask

  const car = createHeadlessCar(edition.engine, (kind, file) => getResponse(kind, async () => file()), ui)
  let photographed: Seen | undefined
  // The steps below the spread replace the actions of the headless car with the same name.
  const steps: Partial<CarEngine> = {
    ...car.actions,
    start: async () => 'shown',
    setScene: async () => ((await getResponse('setScene', async () => true)) ? 'shown' : 'failed'),
    // This flag is only read, not used up: it holds until the test resets it.
    lacksScene: () => !!next.lacksScene,
    placeDecal: () => getResponse('placeDecal', async () => 'o_velnor_map_1'),
    pick: () => hits,
    // The state is kept before the response is awaited, so it is the one at the moment of the
    // snapshot, even if the car changes while the picture is pending.
    async snapshot() {
      photographed = car.seen()
      return getResponse('snapshot', async () => picture)
    },
  }
  // Each property is a function that records its call, and verbs without a step return undefined.
  // Don't await the engine itself: its `then` would be such a function too and never settle.
  const engine = new Proxy({} as CarEngine, {
    get:
      (_, verb: keyof CarEngine) =>
      (...what: unknown[]) => {
        const words = what.map((one) => (typeof one === 'object' ? JSON.stringify(one) : one))
        drawn.push([verb, ...words].join(' '))
        return (steps[verb] as ((...what: unknown[]) => unknown) | undefined)?.(...what)
      },
  })
  const editor = useExteriorEditor({
    engine,
    ask,
    edition,
    ui,
    host: {
      productId: () => productId,
      // The company contains characters with a meaning in addresses. If it weren't encoded, it
      // would add a second `share_id` or cut off the rest at "#".
      account: () => ({ ...shop.account.info, company: 'A&share_id=9#%' }),
      launch: () => ({ title: '甲 乙', isIos: false, local: false }),
      openAppPage: (route, query) =>
        void openedPages.push({ route, query: Object.fromEntries(query), seen: photographed }),
      leave,
    },
  })
  const isReady = await editor.start()
  await settle()

  const { menuState, menus } = editor
  // The action isn't awaited, so a test can hold back a response and still go on. A title that
  // isn't found is passed on as index -1.
  const menu = async (title: string) => {
    void menus.openMenu(menuState.menus.findIndex(({ short_title }) => short_title === title))
    await settle()
  }
  const product = async (title: string) => {
    void menus.tapProduct(menuState.products.find((one) => one.title === title)!)
    await settle()
  }
  const tab = async (title: string) => {
    void menus.openType(menuState.menu!.types.findIndex((type) => type.title === title))
    await settle()
  }
  const brand = async (title: string) => {
    void menus.setBrand(menuState.brands.findIndex((one) => one.title === title))
    await settle()
  }
  const card = async (title: string) => {
    void editor.applyCard(menuState.cards.findIndex((one) => one.title === title))
    await settle()
  }
  // Needs a share that succeeds, since it reads the page opened last.
  const share = async () => {
    void editor.goShare(0)
    await settle()
    const { query } = openedPages.at(-1)!
    return { query, content: JSON.parse(query.content!) as ExteriorShareContent }
  }
  // The hits must be set before the click, because `pick` returns them whatever the coordinates
  // are. Without arguments, the tap misses the car.
  const tapCar = (...on: { mesh: string; parent?: string }[]) => {
    hits = on.map((hit) => ({ parent: '', intersection: {}, ...hit }))
    editor.canvasTaps.click({ clientX: 400, clientY: 300 } as MouseEvent)
  }
  return {
    editor,
    isReady,
    car,
    shop,
    next,
    drawn,
    sent,
    ui,
    toasts,
    loadings,
    dialogs,
    openedPages,
    // The calls are grouped by kind, not in the order in which they happened.
    recordedCalls: () => [...sent, ...drawn, ...toasts, ...dialogs, ...openedPages],
    leave,
    menu,
    tab,
    product,
    brand,
    card,
    share,
    tapCar,
  }
}
