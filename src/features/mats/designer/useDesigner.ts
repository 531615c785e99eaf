import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import {
  loadingIn,
  chosenOf,
  resolveCascade,
  type Level,
  type Path,
  indexIn,
  tappedIn,
  type Cascade,
} from '@/editor/cascade'
import { useTaps } from '@/editor/taps'
import { type Commit, type Task, createTaskRunner } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import { layerName } from '@/features/editor2d/layerName'
import { loadImages, fileExists, type ImageLayer } from '@/features/editor2d/pictures'
import { NO_LAYER } from '@/features/editor2d/record'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import type { Ask } from '@/net/ask'
import { ATTR } from '@/net/attributeTypes'
import { isSignedOut, requireData, errorMessage } from '@/net/apiResult'
import type { MatOption } from '../types'
import { useClips } from '../useClips'
import type { ColorFamily, DesignerCar, MatArea } from './types'

const HIGH_SIDE = 232

/** Chosen one after another; what is on offer for each depends on all before it. */
export interface DesignerLevels {
  series: MatArea['mat_series'][number]
  pattern: MatOption
  material: MatOption
  texture: MatOption
  family: ColorFamily
  color: MatOption
}
type DesignerLevel = keyof DesignerLevels
const ASKED = ['pattern', 'material', 'texture'] as const

export interface DesignerPart {
  area: MatArea
  /** The lists that lie open. */
  path: Path<DesignerLevels>
  /** What it is made of. Outlives a change of car: the next one is offered the same. */
  applied: Path<DesignerLevels>
  /** Address of its picture, or `NO_LAYER`; nothing while the car doesn't wear it. */
  layer?: string
}

const seriesOf = ({ mat_series: items }: MatArea): Path<DesignerLevels> => ({ series: { items, index: -1 } })

interface DesignerDeps {
  ask: Ask
  ui: EditorUi
  /** Colours come in families. */
  hasFamilies: boolean
  /** The path of a picture's saved copy; false when it can't be had, which staff have been told. */
  saved(path: string): Promise<string | false>
  /** Without cars and areas the page is of no use. */
  refused(word: string): void
}

/** A mat put together from nothing: a car, then area by area series, material, texture and colour. */
export function useDesigner({ ask, ui, hasFamilies, saved, refused }: DesignerDeps) {
  const taps = useTaps<'car' | 'stock' | DesignerLevel>()
  const carTaskRunner = createTaskRunner(ui)
  /** What the car wears loads beside the car itself: neither overtakes the other. */
  const taskRunner = createTaskRunner(ui)

  const cars = shallowRef<DesignerCar[]>([])
  const carIndex = ref(-1)
  const car = computed(() => cars.value[carIndex.value])
  const originalColorIndex = ref(-1)
  const originalColor = computed(() => car.value?.interior[originalColorIndex.value])
  const photo = shallowRef<{ floor: string; seats: string | undefined }>()
  const isUnanswered = ref(false)
  /** Why no car stands there: its picture didn't come, or nobody has taken one. */
  const reason = ref<'lost' | 'nothing'>()

  const parts = shallowRef<DesignerPart[]>([])
  const open = ref(-1)
  const part = computed(() => parts.value[open.value])

  const total = ref(0)
  /** What the total is the price of. */
  let referencePrice = ''
  const hasTop = ref(true)
  const hasSeats = ref(true)
  /** The first area was opened: from now on there is something to list and to lift off. */
  const hasBegun = ref(false)

  async function load(task: Task) {
    task.showLoading('加载中')
    const [found, areas] = await Promise.all([
      ask('getMatData', undefined, task).then(requireData),
      ask('getMatParts', undefined, task).then(requireData),
    ])
    if (!task.isCurrent()) return
    const failed = [found, areas].find((answer) => !answer.ok)
    isUnanswered.value = !!failed && !failed.ok && (failed.reason === 'lost' || isSignedOut(failed))
    if (!found.ok || !areas.ok) {
      task.closeLoading()
      if (failed && !failed.ok && !isUnanswered.value) refused(errorMessage(failed))
      return
    }
    if (!found.data.length) return refused('暂无授权车型数据')
    cars.value = found.data
    const { list } = areas.data
    const hidesHighSide = String(list[0]?.mat_series[0]?.is_highside ?? '') === '0'
    parts.value = list.flatMap((area) =>
      hidesHighSide && area.id === HIGH_SIDE
        ? []
        : shallowReactive({ area, path: seriesOf(area), applied: {} }),
    )
    return showCar(task, 0, 0)
  }

  /** Another car stands there bare. */
  async function showCar(task: Task, toCar: number, toStock: number): Promise<Commit | undefined> {
    const view = cars.value[toCar]?.interior[toStock]?.view[0]
    reason.value = undefined
    if (!view) {
      if (!photo.value) reason.value = 'nothing'
      return task.stop('该车型暂无效果图', 2000)
    }
    task.showLoading('加载中')
    const [floor, seats] = await Promise.all([
      saved(view.image_path),
      view.image_seat_path ? saved(view.image_seat_path) : undefined,
    ])
    if (!task.isCurrent()) return
    if (!floor || seats === false) {
      if (!photo.value) reason.value = 'lost'
      return task.stop('')
    }
    return () => {
      if (toCar !== carIndex.value) clear()
      carIndex.value = toCar
      originalColorIndex.value = toStock
      photo.value = { floor, seats }
    }
  }
  function clear() {
    taskRunner.end()
    for (const part of parts.value) Object.assign(part, { path: seriesOf(part.area), layer: undefined })
    total.value = 0
    referencePrice = ''
    hasBegun.value = false
  }

  const way = (on: DesignerPart): Cascade<DesignerLevels> => {
    /** With what was chosen before, where it is still on offer. */
    function offer<Name extends DesignerLevel>(
      task: Task,
      name: Name,
      items: DesignerLevels[Name][] | null | undefined,
      nothing: string,
    ): Level<DesignerLevels[Name]> {
      if (!items?.length) {
        task.stop(nothing, 2000)
        return { items: [], index: -1 }
      }
      const before = chosenOf(on.applied[name])?.id
      return {
        items,
        index: Math.max(
          0,
          items.findIndex(({ id }) => id === before),
        ),
      }
    }
    /** What follows the choices above a level. */
    async function asked(task: Task, above: Path<DesignerLevels>, more = {}) {
      task.showLoading('加载中')
      const chosen = ASKED.flatMap((name) => {
        const id = chosenOf<MatOption>(above[name])?.id
        return id === undefined ? [] : [[name, id] as const]
      })
      const body = {
        mat_series_id: chosenOf(above.series)!.id,
        ...(chosen.length > 0 && { current_id: chosen.at(-1)![1] }),
        ...Object.fromEntries(chosen),
        ...more,
      }
      return task.dataOrStop(await ask('getMatAttrs', body, task), '没有数据')?.data
    }
    const option = (name: (typeof ASKED)[number]) => async (task: Task, above: Path<DesignerLevels>) => {
      const items = await asked(task, above)
      return items && offer(task, name, items, '没有数据')
    }

    return {
      loadOptions: {
        series: (task) => offer(task, 'series', on.area.mat_series, '未授权系列数据'),
        pattern: option('pattern'),
        material: option('material'),
        texture: option('texture'),
        ...(hasFamilies && {
          async family(task, above) {
            const items = await asked(task, above, { is_color_series: 1 })
            return items && offer(task, 'family', items, '没有色系数据')
          },
        }),
        async color(task, above) {
          if (hasFamilies) return offer(task, 'color', chosenOf(above.family)!.data, '该色系没有颜色数据')
          const items = await asked(task, above)
          return items && offer(task, 'color', items, '没有数据')
        },
      },
      async prepare(task, at) {
        task.showLoading('加载中')
        const attrs = priced(on, at)
        // No colour has a price of its own.
        const answer =
          attrs !== referencePrice &&
          task.dataOrStop(await ask('priceType', { category: 1, type_id: 2, attrs }, task), '价格获取失败')
        if (attrs !== referencePrice && !answer) return
        const address = pictureOf(on, at)
        const isThere = task.dataOrStop(await fileExists(address, task.signal))
        if (isThere === undefined) return
        if (isThere) await loadImages([address])
        return () => {
          Object.assign(on, { path: at, applied: at, layer: isThere ? address : NO_LAYER })
          if (answer) total.value = Number(answer.price.price) || 0
          referencePrice = attrs
          // The shop makes it all the same.
          if (!isThere) ui.toast('该颜色暂无效果图', 3000)
        }
      },
      openLists: (at) => void (on.path = at),
    }
  }

  /** All that the car wears, with what a part is about to. */
  const priced = (on: DesignerPart, at: Path<DesignerLevels>) =>
    JSON.stringify(
      parts.value.flatMap((part) => {
        const { pattern, material, texture } = part === on ? at : part.applied
        if (part !== on && !part.layer) return []
        return {
          attr_id3: part.area.id,
          attr_id6: chosenOf(pattern)!.id,
          attr_id4: chosenOf(material)!.id,
          attr_id7: chosenOf(texture)!.id,
        }
      }),
    )

  function pictureOf({ area }: DesignerPart, at: Path<DesignerLevels>): string {
    const { id, carType, named } = car.value!
    const levels = {
      [ATTR.view]: 'zj',
      [ATTR.part]: area.named,
      [ATTR.pattern]: chosenOf(at.pattern)!.named,
      [ATTR.material]: chosenOf(at.material)!.named,
      [ATTR.texture]: chosenOf(at.texture)!.named,
      [ATTR.color]: chosenOf(at.color)!.named,
    }
    const name = layerName(['jd', carType?.named ?? '', named, 'tyfa'], levels, {
      dropEmpty: false,
      suffix: '.png',
    })
    return cdnAddress(folders.product(id) + name)
  }

  const clips = useClips(
    () => car.value,
    () => photo.value,
  )
  const layers = computed((): ImageLayer[] => {
    if (!photo.value || !car.value) return []
    const { floor, seats } = photo.value
    return [
      { src: floor },
      ...parts.value.flatMap(({ area, layer }) =>
        layer && layer !== NO_LAYER ? { src: layer, hidden: area.named === 'mc' && !hasTop.value } : [],
      ),
      ...(clips.value ? [{ src: clips.value, hidden: !hasTop.value }] : []),
      ...(seats ? [{ src: seats, hidden: !hasSeats.value }] : []),
    ]
  })

  const appliedAt = (level: DesignerLevel): Level<unknown> | undefined =>
    part.value?.layer ? part.value.applied[level] : undefined
  const descend = (on: DesignerPart, to: Path<DesignerLevels> | undefined) =>
    taskRunner.run((task) => resolveCascade(task, way(on), to))
  function choose(level: DesignerLevel, to: number) {
    const on = part.value!
    const tapped = tappedIn(() => on.path, level, to)
    return () => descend(on, tapped())
  }

  return reactive({
    cars,
    carIndex,
    car,
    originalColor,
    originalColorIndex,
    isUnanswered,
    reason,
    parts,
    part,
    total,
    hasTop,
    hasSeats,
    hasBegun,
    layers,
    markOf: (level: DesignerLevel) => indexIn<unknown>(part.value?.path[level], appliedAt(level)),
    loadingAt: (level: DesignerLevel) =>
      loadingIn<unknown>(part.value?.path[level], appliedAt(level), taps.pendingIndex(level)),
    busyCar: computed(() => taps.pendingIndex('car')),
    busyStock: computed(() => taps.pendingIndex('stock')),

    start: () => carTaskRunner.run(load),
    async setCar(to: number) {
      if (to !== carIndex.value)
        await taps.run('car', to, () => carTaskRunner.run((task) => showCar(task, to, 0)))
    },
    setOriginalColor: (to: number) =>
      taps.tap('stock', to, () => carTaskRunner.run((task) => showCar(task, carIndex.value, to))),
    showAgain: () => carTaskRunner.run((task) => showCar(task, Math.max(0, carIndex.value), 0)),
    /** Dresses an area that the car doesn't wear yet in what was chosen for the car before, else in the first of all. */
    async openArea(index: number) {
      await taps.flush()
      open.value = index
      const on = part.value!
      if (on.area.mat_series.length) hasBegun.value = true
      if (on.layer) on.path = on.applied
      else await descend(on, {})
    },
    set: (level: Exclude<DesignerLevel, 'color'>, to: number) => taps.run(level, to, choose(level, to)),
    setColor: (to: number) => taps.tap('color', to, choose('color', to)),
    /** Waits for what was tapped. False when it came to nothing; an error message has been shown then. */
    settled: async () =>
      (await taps.flush()) && (await carTaskRunner.settled()) && (await taskRunner.settled()),
  })
}
export type Designer = ReturnType<typeof useDesigner>
