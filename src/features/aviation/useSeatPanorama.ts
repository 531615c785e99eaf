import { reactive } from 'vue'
import { type Task, taskLine } from '@/editor/taskLine'
import type { EditorUi } from '@/editor/ui'
import type { Layer } from '@/engine/panorama/types'
import { bareFaces } from '@/features/interior/paths'
import { cdnAddress } from '@/net/address'
import { type AskSeats, take } from './steps'
import type {
  AviationColorScheme,
  AviationInterior,
  AviationPlan,
  AviationPlanSeries,
  AviationSeatBase,
} from './types'

export interface SeatLaunch {
  product_id: string
  product_named: string
  brand_named: string
  car_named: string
  year_named: string
  seat_id: string
}
export interface SeatDesk {
  launch: SeatLaunch
  ask: AskSeats
  ui: EditorUi
  /** False, with a word to staff, when it didn't come. */
  loadAccount(): Promise<boolean>
  panorama: {
    /** False when there is nothing to see. */
    build(layers: Layer[]): Promise<boolean>
    /** False when pictures are missing: all layers are as before. */
    swap(layers: Layer[]): Promise<boolean>
    show(key: string, visible: boolean): void
  }
}

/** What the pictures show; what is marked beside them can be ahead of it. */
export interface SeatLook {
  plan: AviationPlan
  scheme: AviationColorScheme
}

const BACKDROP: Layer = { key: 'bg_imgs', prefix: cdnAddress('appimg/vr/vr_null_bg/cube_'), type: 'jpg' }
const FRONT_ROW = 'plan_imgs0'

/** A car's interior with an aviation seat in it: interior colours, the seat's plans and their colour schemes. */
export function useSeatPanorama({ launch, ask, ui, loadAccount, panorama }: SeatDesk) {
  const seats = taskLine(ui)
  const interiors = taskLine(ui)
  const { product_id, product_named, seat_id } = launch
  const product = `uploads/images/product/${product_id}/`

  const view = reactive({
    interiors: [] as AviationInterior[],
    interiorIndex: -1,
    series: [] as AviationPlanSeries[],
    seriesIndex: -1,
    plans: [] as AviationPlan[],
    planIndex: -1,
    schemes: [] as AviationColorScheme[],
    schemeIndex: -1,
    look: undefined as SeatLook | undefined,
    /** The car's own seats, on which flat pictures lie. */
    bases: [] as AviationSeatBase[],
    isFrontHidden: false,
    isStarting: true,
  })
  /** The plan whose schemes are on offer. */
  let schemesOf: AviationPlan | undefined
  let hasAccount = false
  let interior: { index: number; layer: Layer } | undefined
  /** The marks that belong to what the panorama shows. */
  let marks: Pick<typeof view, 'seriesIndex' | 'plans' | 'planIndex' | 'schemes' | 'schemeIndex'> | undefined

  const goBack = () => Object.assign(view, marks ?? { planIndex: -1, schemeIndex: -1 })

  async function takeInterior(task: Task, index: number): Promise<Layer | undefined> {
    view.interiorIndex = index
    const found = await take(task, ask, 'interior', { id: view.interiors[index]!.id })
    if (!found) {
      if (task.isCurrent()) view.interiorIndex = interior?.index ?? -1
      return undefined
    }
    if (found.seats?.length) view.bases = found.seats
    const prefix = bareFaces(product_id, found.view[0]!.interior_id)
    const layer: Layer = { key: 'seat_interior', prefix, type: 'jpg' }
    interior = { index, layer }
    return layer
  }

  async function openSeries(task: Task, index: number): Promise<void> {
    Object.assign(view, { seriesIndex: index, planIndex: -1 })
    const { plans } = view.series[index]!
    // The cards before it stay, to go on from.
    if (!plans?.length) return task.stop('暂无授权方案数据')
    view.plans = plans
    await openPlan(task, 0)
  }

  async function openPlan(task: Task, index: number): Promise<void> {
    view.planIndex = index
    if (marks) task.busy('加载中')
    const plan = view.plans[index]!
    const question = { plan_id: plan.id, plan_named: plan.named, product_id, product_named }
    const found = await take(task, ask, 'schemes', question)
    if (found) {
      schemesOf = plan
      // Staff change colours in these.
      view.schemes = structuredClone(found)
      await openScheme(task, 0)
    } else if (task.isCurrent()) goBack()
  }

  async function openScheme(task: Task, index: number): Promise<void> {
    const plan = schemesOf!
    // Another plan may have been on its way.
    view.planIndex = view.plans.indexOf(plan)
    view.schemeIndex = index
    const { seriesIndex, plans, planIndex, schemes } = view
    const scheme = schemes[index]!
    const layerOf = (row: 0 | 1): Layer => {
      const prefix = cdnAddress(`${product}${plan.id}/${scheme.id}/${row}/cube`)
      return { key: `plan_imgs${row}`, prefix, type: 'png' }
    }
    // The front row lies on top.
    const layers = [layerOf(1), layerOf(0)]
    const isShown = marks
      ? await panorama.swap(layers)
      : await panorama.build([BACKDROP, interior!.layer, ...layers])
    if (!task.isCurrent()) return
    if (!isShown) return void goBack()
    marks = { seriesIndex, plans, planIndex, schemes, schemeIndex: index }
    view.look = { plan, scheme }
  }

  interface Choice {
    series?: number
    plan?: number
    scheme?: number
  }
  function open(task: Task, { series = Math.max(0, view.seriesIndex), plan, scheme }: Choice) {
    if (scheme !== undefined) return openScheme(task, scheme)
    return plan === undefined ? openSeries(task, series) : openPlan(task, plan)
  }

  /** From the account to the first picture; goes on where it failed before, with what was chosen since. */
  const start = (choice: Choice = {}, interiorIndex?: number) =>
    seats.run(async (task) => {
      view.isStarting = true
      task.progress('正在加载座椅')
      try {
        hasAccount ||= await loadAccount()
        if (!hasAccount || !task.isCurrent()) return
        if (!view.interiors.length)
          view.interiors = (await take(task, ask, 'interiors', { product_id }))?.views ?? []
        if (!view.interiors.length) return
        if (!interior || interiorIndex !== undefined)
          if (!(await takeInterior(task, interiorIndex ?? 0))) return
        if (!view.series.length)
          view.series = (await take(task, ask, 'series', { product_id, commodity_id: seat_id })) ?? []
        if (view.series.length) await open(task, choice)
      } finally {
        if (task.isCurrent()) view.isStarting = false
      }
    })
  const choose = (choice: Choice) => (marks ? seats.run((task) => open(task, choice)) : start(choice))

  return reactive({
    view,
    start: () => start(),
    end() {
      seats.end()
      interiors.end()
    },

    async setInterior(index: number) {
      if (index === view.interiorIndex) return
      if (!marks) return start({}, index)
      await interiors.run(async (task) => {
        task.busy('加载中')
        const layer = await takeInterior(task, index)
        if (layer) await panorama.swap([layer])
      })
    },
    async setSeries(series: number) {
      if (series !== view.seriesIndex) await choose({ series })
    },
    async setPlan(plan: number) {
      if (plan !== view.planIndex) await choose({ plan })
    },
    async setScheme(scheme: number) {
      if (scheme !== view.schemeIndex) await choose({ scheme })
    },
    toggleFrontRow() {
      panorama.show(FRONT_ROW, view.isFrontHidden)
      view.isFrontHidden = !view.isFrontHidden
    },
  })
}
export type SeatPanorama = ReturnType<typeof useSeatPanorama>

/** Seat, mats and steering wheel together; nothing when none has a price. */
export function priceOf({ factory_price }: AviationPlan): number {
  const { zd, jd, bt } = factory_price ?? {}
  return [zd, jd, bt].reduce<number>((sum, price) => sum + (Number(price) || 0), 0)
}
