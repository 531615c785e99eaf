import { computed, reactive, ref, shallowRef } from 'vue'
import {
  loadingIn,
  chooseIn,
  chosenOf,
  resolveCascade,
  type Path,
  indexIn,
  type Cascade,
} from '@/editor/cascade'
import { useTaps } from '@/editor/taps'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import type { Layer } from '@/engine/panorama/types'
import { originalInteriorPrefix } from '@/features/interior/paths'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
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
  /** False, with a word to staff, when it didn't come. */
  loadAccount(): Promise<boolean>
  panorama: {
    /** False when there is nothing to see. */
    build(layers: Layer[]): Promise<boolean>
    /** False when pictures are missing: all layers are as before. */
    swap(layers: Layer[]): Promise<boolean>
    show(key: string, visible: boolean): void
    /** Asks again for the pictures that didn't come, if any. */
    fillGaps(): Promise<void>
  }
}

/** What the pictures show. */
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

/** A car's interior with an aviation seat in it: interior colours, the seat's plans and their colour schemes. */
export function useSeatPanorama({ launch, ask, ui, loadAccount, panorama }: SeatContext) {
  const taps = useTaps<keyof SeatLevels | 'interior'>()
  const taskRunner = createTaskRunner(ui)
  const interiorLine = createTaskRunner(ui)
  const steps = useSeatRequests(ask)
  const { product_id, product_named, seat_id } = launch

  const interiors = shallowRef<AviationInterior[]>([])
  /** On screen, with the car's own seats, on which flat pictures lie. */
  const interior = shallowRef<{ index: number; layer: Layer; bases: AviationSeatBase[] }>()
  const path = shallowRef<Path<SeatLevels>>({})
  const applied = shallowRef<Path<SeatLevels>>({})
  const look = computed((): SeatLook | undefined => {
    const [plan, scheme] = [chosenOf(applied.value.plan), chosenOf(applied.value.scheme)]
    return plan && scheme && { plan, scheme }
  })
  const isFrontHidden = ref(false)
  const isStarting = ref(true)
  let mayStart = false

  async function findInterior(task: Task, index: number) {
    const found = await steps.load(task, 'interior', { id: interiors.value[index]!.id })
    if (!found) return undefined
    const prefix = originalInteriorPrefix(product_id, found.view[0]!.interior_id)
    const layer: Layer = { key: 'seat_interior', prefix, type: 'jpg' }
    return { index, layer, bases: found.seats?.length ? found.seats : (interior.value?.bases ?? []) }
  }

  const way: Cascade<SeatLevels> = {
    loadOptions: {
      async series(task) {
        const items = await steps.load(task, 'series', { product_id, commodity_id: seat_id })
        return items && { items, index: 0 }
      },
      plan(task, { series }) {
        const items = chosenOf(series)!.plans
        return items?.length ? { items, index: 0 } : steps.nothing(task, '暂无授权方案数据')
      },
      async scheme(task, above) {
        if (look.value) task.showLoading('加载中')
        const { id, named } = chosenOf(above.plan)!
        const items = await steps.load(task, 'scheme', {
          plan_id: id,
          plan_named: named,
          product_id,
          product_named,
        })
        return items && { items: structuredClone(items), index: 0 }
      },
    },
    async prepare(_, at) {
      const layerOf = (row: 0 | 1): Layer => {
        const folder = folders.scheme(product_id, chosenOf(at.plan)!.id, chosenOf(at.scheme)!.id)
        return { key: `plan_imgs${row}`, prefix: cdnAddress(`${folder}${row}/cube`), type: 'png' }
      }
      // The front row lies on top.
      const layers = [layerOf(1), layerOf(0)]
      const isShown = look.value
        ? await panorama.swap(layers)
        : await panorama.build([BACKDROP, interior.value!.layer, ...layers])
      if (!isShown) return undefined
      // It is on screen now, whatever was tapped meanwhile.
      path.value = applied.value = at
      return () => {}
    },
    openLists: (at) => void (path.value = at),
  }

  /** From the account to the first picture; goes on where it failed before, with what was chosen since. */
  const start = (to?: Path<SeatLevels>, toInterior = 0) =>
    taskRunner.run(async (task) => {
      isStarting.value = true
      steps.failure.value = undefined
      task.progress('正在加载座椅')
      try {
        mayStart ||= await loadAccount()
        if (!mayStart) steps.failure.value = { reason: 'refused' }
        if (!mayStart || !task.isCurrent()) return
        if (!interiors.value.length)
          interiors.value = (await steps.load(task, 'interiors', { product_id }))?.views ?? []
        if (!interiors.value.length) return
        if (interior.value?.index !== toInterior) {
          const found = await findInterior(task, toInterior)
          if (!found) return
          interior.value = found
        }
        return await resolveCascade(
          task,
          way,
          to ?? (path.value.series ? chooseIn(path.value, 'series', 0) : {}),
        )
      } finally {
        if (task.isCurrent()) isStarting.value = false
      }
    })

  const markOf = (level: keyof SeatLevels) => indexIn<unknown>(path.value[level], applied.value[level])

  return reactive({
    interiors,
    interior: computed(() => (look.value ? interior.value!.index : -1)),
    busyInterior: computed(() => taps.pendingIndex('interior')),
    bases: computed(() => interior.value?.bases ?? []),
    path,
    markOf,
    loadingAt: (level: keyof SeatLevels) =>
      loadingIn<unknown>(path.value[level], applied.value[level], taps.pendingIndex(level)),
    look,
    /** Of the plan on screen. Staff change colours in them, which go with the plan. */
    schemes: computed(() => applied.value.scheme?.items ?? []),
    isFrontHidden,
    /** Why there is no seat to see, and none on its way. */
    failure: computed(() => (look.value || isStarting.value ? undefined : steps.failure.value)),
    start: () => start(undefined, interior.value?.index),

    /** A tap on what is there already asks for the pictures that it lacks. */
    setInterior: (to: number) =>
      taps.run('interior', to, () => {
        if (!look.value) return start(undefined, to)
        if (to === interior.value!.index) return panorama.fillGaps()
        return interiorLine.run(async (task) => {
          task.showLoading('加载中')
          const found = await findInterior(task, to)
          if (found && (await panorama.swap([found.layer]))) interior.value = found
        })
      }),
    set: (level: keyof SeatLevels, to: number) =>
      taps.run(level, to, () => {
        const at = chooseIn(path.value, level, to)
        if (!look.value) return start(at, interior.value?.index)
        if (to === markOf(level)) {
          path.value = applied.value
          return panorama.fillGaps()
        }
        return taskRunner.run((task) => resolveCascade(task, way, at))
      }),
    toggleFrontRow() {
      panorama.show(FRONT_ROW, isFrontHidden.value)
      isFrontHidden.value = !isFrontHidden.value
    },
  })
}
export type SeatPanorama = ReturnType<typeof useSeatPanorama>

/** Seat, mats and steering wheel together; nothing when none has a price. */
export function priceOf({ factory_price }: AviationPlan): number {
  const { zd, jd, bt } = factory_price ?? {}
  return [zd, jd, bt].reduce<number>((sum, price) => sum + (Number(price) || 0), 0)
}
