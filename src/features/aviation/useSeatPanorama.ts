import { computed, reactive, ref, shallowRef } from 'vue'
import {
  loadingIndexIn,
  pathTo,
  selectedItem,
  resolveCascade,
  type Path,
  appliedIndexIn,
  type Cascade,
} from '@/editor/cascade'
import { useTaps } from '@/editor/taps'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import type { Layer } from '@/engine/panorama/types'
import { originalInteriorPrefix } from '@/features/interior/paths'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import { sumPrices } from '@/net/price'
import { type AskSeats, useSeatRequests } from './seatRequests'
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
export interface SeatContext {
  launch: SeatLaunch
  ask: AskSeats
  ui: EditorUi
  /** Returns false, after a message to staff, if the request failed. */
  loadAccount(): Promise<boolean>
  panorama: {
    /** Returns false if the panorama could not be shown. */
    build(layers: Layer[]): Promise<boolean>
    /** Returns false if pictures are missing or `signal` is aborted; then no layer changes. */
    swap(layers: Layer[], signal: AbortSignal): Promise<boolean>
    show(key: string, visible: boolean): void
    /** Loads pictures again that failed before. */
    fillGaps(): Promise<unknown>
  }
}

/** The plan and color scheme that the panorama shows. */
export interface SeatLook {
  plan: AviationPlan
  scheme: AviationColorScheme
}

const BACKDROP: Layer = { key: 'bg_imgs', prefix: cdnAddress('appimg/vr/vr_null_bg/cube_'), type: 'jpg' }
const FRONT_ROW = 'plan_imgs0'

interface SeatLevels {
  series: AviationPlanSeries
  plan: AviationPlan
  scheme: AviationColorScheme
}

/** State and actions of the panorama: interior colors, plans of the aviation seat and their color schemes. */
export function useSeatPanorama({ launch, ask, ui, loadAccount, panorama }: SeatContext) {
  const taps = useTaps<keyof SeatLevels | 'interior'>()
  const taskRunner = createTaskRunner(ui, {
    /** Before the first look is on screen, the back key leaves the page. */
    get isCancelledByBackKey() {
      return !!look.value
    },
  })
  const interiorTaskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })
  const requests = useSeatRequests(ask)
  const { product_id, product_named, seat_id } = launch

  const interiors = shallowRef<AviationInterior[]>([])
  /** The interior on screen, with the pictures of the original seats. */
  const interior = shallowRef<{ index: number; layer: Layer; bases: AviationSeatBase[] }>()
  const path = shallowRef<Path<SeatLevels>>({})
  const applied = shallowRef<Path<SeatLevels>>({})
  const look = computed((): SeatLook | undefined => {
    const [plan, scheme] = [selectedItem(applied.value.plan), selectedItem(applied.value.scheme)]
    return plan && scheme && { plan, scheme }
  })
  const isFrontHidden = ref(false)
  const isStarting = ref(true)
  let isAccountLoaded = false

  async function findInterior(task: Task, index: number) {
    const found = await requests.load(task, 'interior', { id: interiors.value[index]!.id })
    if (!found) return undefined
    const { view, seats } = found.data
    const prefix = originalInteriorPrefix(product_id, view[0]!.interior_id)
    const layer: Layer = { key: 'seat_interior', prefix, type: 'jpg' }
    return { index, layer, bases: seats?.length ? seats : (interior.value?.bases ?? []) }
  }

  const cascade: Cascade<SeatLevels> = {
    loadOptions: {
      async series(task) {
        const items = await requests.load(task, 'series', { product_id, commodity_id: seat_id })
        return items && { items, index: 0 }
      },
      plan(task, { series }) {
        const items = selectedItem(series)!.plans
        return items?.length ? { items, index: 0 } : requests.showEmpty(task, '暂无授权方案数据')
      },
      async scheme(task, above) {
        if (look.value) task.showLoading('加载中')
        const { id, named } = selectedItem(above.plan)!
        const items = await requests.load(task, 'scheme', {
          plan_id: id,
          plan_named: named,
          product_id,
          product_named,
        })
        return items && { items: structuredClone(items), index: 0 }
      },
    },
    async prepare(task, at) {
      const layerOf = (row: 0 | 1): Layer => {
        const folder = folders.scheme(product_id, selectedItem(at.plan)!.id, selectedItem(at.scheme)!.id)
        return { key: `plan_imgs${row}`, prefix: cdnAddress(`${folder}${row}/cube`), type: 'png' }
      }
      // The front row is drawn on top.
      const layers = [layerOf(1), layerOf(0)]
      if (look.value) task.showLoading('加载中')
      const isShown = look.value
        ? await panorama.swap(layers, task.signal)
        : await panorama.build([BACKDROP, interior.value!.layer, ...layers])
      if (!isShown) return undefined
      // The layers have changed already, so this is applied even if the task was replaced meanwhile.
      path.value = applied.value = at
      return () => {}
    },
    openLists: (at) => void (path.value = at),
  }

  /** Loads everything up to the first picture. After a failure, loads only what is missing. */
  const start = (to?: Path<SeatLevels>, toInterior = 0) =>
    taskRunner.run(async (task) => {
      isStarting.value = true
      requests.failure.value = undefined
      task.progress('正在加载座椅')
      try {
        isAccountLoaded ||= await loadAccount()
        if (!isAccountLoaded) requests.failure.value = { reason: 'refused' }
        if (!isAccountLoaded || !task.isCurrent()) return
        if (!interiors.value.length)
          interiors.value = (await requests.load(task, 'interiors', { product_id }))?.views ?? []
        if (!interiors.value.length) return
        if (interior.value?.index !== toInterior) {
          const found = await findInterior(task, toInterior)
          if (!found) return
          interior.value = found
        }
        return await resolveCascade(
          task,
          cascade,
          to ?? (path.value.series ? pathTo(path.value, 'series', 0) : {}),
        )
      } finally {
        if (task.isCurrent()) isStarting.value = false
      }
    })

  const markOf = (level: keyof SeatLevels) => appliedIndexIn<unknown>(path.value[level], applied.value[level])

  return reactive({
    interiors,
    interior: computed(() => (look.value ? interior.value!.index : -1)),
    busyInterior: computed(() => taps.pendingIndex('interior')),
    bases: computed(() => interior.value?.bases ?? []),
    path,
    markOf,
    loadingAt: (level: keyof SeatLevels) =>
      loadingIndexIn<unknown>(path.value[level], applied.value[level], taps.pendingIndex(level)),
    look,
    /** Color schemes of the plan on screen. Changed colors are stored in them and are lost with another plan. */
    schemes: computed(() => applied.value.scheme?.items ?? []),
    isFrontHidden,
    /** The reason why there is no picture. */
    failure: computed(() => (look.value || isStarting.value ? undefined : requests.failure.value)),
    start: () => start(undefined, interior.value?.index),

    /** A tap on the interior that is shown already loads its missing pictures again. */
    setInterior: (to: number) =>
      taps.run('interior', to, () => {
        if (!look.value) return start(undefined, to)
        if (to === interior.value!.index) return panorama.fillGaps()
        return interiorTaskRunner.run(async (task) => {
          task.showLoading('加载中')
          const found = await findInterior(task, to)
          if (found && (await panorama.swap([found.layer], task.signal))) interior.value = found
        })
      }),
    set: (level: keyof SeatLevels, to: number) =>
      taps.run(level, to, () => {
        const at = pathTo(path.value, level, to)
        if (!look.value) return start(at, interior.value?.index)
        if (to === markOf(level)) {
          path.value = applied.value
          return panorama.fillGaps()
        }
        return taskRunner.run((task) => resolveCascade(task, cascade, at))
      }),
    toggleFrontRow() {
      panorama.show(FRONT_ROW, isFrontHidden.value)
      isFrontHidden.value = !isFrontHidden.value
    },
  })
}
export type SeatPanorama = ReturnType<typeof useSeatPanorama>

/** Price of seat, mats and steering wheel together; 0 if none has a price. */
export function priceOf({ factory_price }: AviationPlan): number {
  const { zd, jd, bt } = factory_price ?? {}
  return sumPrices([zd, jd, bt])
}
