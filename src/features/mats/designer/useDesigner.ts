import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import {
  loadingIndexIn,
  selectedItem,
  resolveCascade,
  type Level,
  type Path,
  appliedIndexIn,
  tappedPath,
  type Cascade,
} from '@/editor/cascade'
import { useTaps } from '@/editor/taps'
import { type Commit, type Task, createTaskRunner } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import type { PlanContext } from '@/features/editor2d/editorContext'
import { layerName } from '@/features/editor2d/layerName'
import { loadExistingLayers } from '@/features/editor2d/loadLayers'
import type { ImageLayer } from '@/features/editor2d/pictures'
import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import { NO_PHOTO } from '@/features/editor2d/useCar'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import type { Ask } from '@/net/ask'
import { ATTR } from '@/net/attributeTypes'
import { isSignedOut, requireData, errorMessage } from '@/net/apiResult'
import type { MatOption } from '../types'
import { useClips } from '../useClips'
import type { ColorFamily, DesignerCar, MatArea } from './types'

const HIGH_SIDE = 232

/** The lists of a part. Each one depends on the choices above it. */
export interface DesignerLevels {
  series: MatArea['mat_series'][number]
  pattern: MatOption
  material: MatOption
  texture: MatOption
  family: ColorFamily
  color: MatOption
}
type DesignerLevel = keyof DesignerLevels
const OPTION_LEVELS = ['pattern', 'material', 'texture'] as const

export interface DesignerPart {
  area: MatArea
  /** The open lists. */
  path: Path<DesignerLevels>
  /** The lists with the applied entries. They are kept when the car changes, and selected again for the new car. */
  applied: Path<DesignerLevels>
  /** Address of its image, or `NO_LAYER`. Undefined while the mat doesn't have the part. */
  layer?: string
}

const seriesPath = ({ mat_series: items }: MatArea): Path<DesignerLevels> => ({
  series: { items, index: -1 },
})

interface DesignerDeps {
  ask: Ask
  ui: EditorUi
  /** Colors are grouped in families. */
  hasFamilies: boolean
  downloadImage: PlanContext['downloadImage']
  /** Called with the error message if cars or areas are refused. The page can't be used without them. */
  onRefused(message: string): void
}

/**
 * The mat designer. Staff choose a car, then series, pattern, material, texture and color for each area of the mat.
 */
export function useDesigner({ ask, ui, hasFamilies, downloadImage, onRefused }: DesignerDeps) {
  const taps = useTaps<'car' | 'originalColor' | DesignerLevel>()
  const cars = shallowRef<DesignerCar[]>([])
  const carIndex = ref(-1)
  const car = computed(() => cars.value[carIndex.value])
  const originalColorIndex = ref(-1)
  const originalColor = computed(() => car.value?.interior[originalColorIndex.value])
  const photo = shallowRef<{ floor: string; seats: string | undefined }>()
  const carTaskRunner = createTaskRunner(ui, {
    /** Without a photo there is nothing to stay for, so the back key leaves the page. */
    get isCancelledByBackKey() {
      return !!photo.value
    },
  })
  /** Parts have their own task runner, so that loading a part and loading a car picture don't abort each other. */
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })
  const isUnanswered = ref(false)
  /** Why no car is shown: its picture could not be loaded, or the server has none. */
  const failure = ref<'lost' | 'nothing'>()
  /** Index of the car whose picture could not be loaded. */
  let failedCar = 0

  const parts = shallowRef<DesignerPart[]>([])
  const partIndex = ref(-1)
  const part = computed(() => parts.value[partIndex.value])

  const total = ref(0)
  /** Request field with the parts that `total` is the price of. */
  let pricedAttrs = ''
  const isTopShown = ref(true)
  const areSeatsShown = ref(true)
  /** An area with series was opened. From then on, the list and the button that hides the top layer are shown. */
  const hasOpenedArea = ref(false)

  async function load(task: Task) {
    task.showLoading('加载中')
    const [carsResult, areas] = await Promise.all([
      ask('getMatData', undefined, task).then(requireData),
      ask('getMatParts', undefined, task).then(requireData),
    ])
    if (!task.isCurrent()) return
    const failed = [carsResult, areas].find((response) => !response.ok)
    isUnanswered.value = !!failed && !failed.ok && (failed.reason === 'lost' || isSignedOut(failed))
    if (!carsResult.ok || !areas.ok) {
      task.closeLoading()
      if (failed && !failed.ok && !isUnanswered.value) onRefused(errorMessage(failed))
      return
    }
    if (!carsResult.data.length) return onRefused('暂无授权车型数据')
    cars.value = carsResult.data
    const list = areas.data.list ?? []
    const hidesHighSide = String(list[0]?.mat_series[0]?.is_highside ?? '') === '0'
    parts.value = list.flatMap((area) =>
      hidesHighSide && area.id === HIGH_SIDE
        ? []
        : shallowReactive({ area, path: seriesPath(area), applied: {} }),
    )
    return showCar(task, 0, 0)
  }

  /** Shows a car in one of its original colors. Another car starts without a mat. */
  async function showCar(task: Task, toCar: number, toColor: number): Promise<Commit | undefined> {
    const view = cars.value[toCar]?.interior[toColor]?.view?.[0]
    failure.value = undefined
    if (!view?.image_path) {
      if (!photo.value) failure.value = 'nothing'
      return task.stop(NO_PHOTO, 2000)
    }
    task.showLoading('加载中')
    const [floor, seats] = await Promise.all([
      downloadImage(view.image_path, task),
      view.image_seat_path ? downloadImage(view.image_seat_path, task) : undefined,
    ])
    if (!task.isCurrent()) return
    if (!floor || seats === false) {
      if (!photo.value) failure.value = 'lost'
      failedCar = toCar
      return task.stop('')
    }
    return () => {
      if (toCar !== carIndex.value) clear()
      carIndex.value = toCar
      originalColorIndex.value = toColor
      photo.value = { floor, seats }
    }
  }
  function clear() {
    taskRunner.cancel()
    for (const part of parts.value) Object.assign(part, { path: seriesPath(part.area), layer: undefined })
    total.value = 0
    pricedAttrs = ''
    hasOpenedArea.value = false
    // The button that shows the top layer again is hidden until an area is opened.
    isTopShown.value = true
  }

  const createCascade = (editedPart: DesignerPart, isOpening: boolean): Cascade<DesignerLevels> => {
    /** Selects the entry that was applied before, or else the first one. Shows a message if the list is empty. */
    function toLevel<Name extends DesignerLevel>(
      task: Task,
      name: Name,
      items: DesignerLevels[Name][] | null | undefined,
      emptyMessage: string,
    ): Level<DesignerLevels[Name]> {
      if (!items?.length) {
        task.stop(emptyMessage, 2000)
        return { items: [], index: -1 }
      }
      const appliedId = selectedItem(editedPart.applied[name])?.id
      return {
        items,
        index: Math.max(
          0,
          items.findIndex(({ id }) => id === appliedId),
        ),
      }
    }
    /** Loads the list below the choices in `above`. */
    async function loadLevel(task: Task, above: Path<DesignerLevels>, more = {}) {
      task.showLoading('加载中')
      const chosen = OPTION_LEVELS.flatMap((name) => {
        const id = selectedItem<MatOption>(above[name])?.id
        return id === undefined ? [] : [[name, id] as const]
      })
      const body = {
        mat_series_id: selectedItem(above.series)!.id,
        ...(chosen.length > 0 && { current_id: chosen.at(-1)![1] }),
        ...Object.fromEntries(chosen),
        ...more,
      }
      const found = task.dataOrStop(await ask('getMatAttrs', body, task), '没有数据')
      return found && (found.data ?? [])
    }
    const option =
      (name: (typeof OPTION_LEVELS)[number]) => async (task: Task, above: Path<DesignerLevels>) => {
        const items = await loadLevel(task, above)
        return items && toLevel(task, name, items, '没有数据')
      }

    return {
      loadOptions: {
        series: (task) => toLevel(task, 'series', editedPart.area.mat_series, '未授权系列数据'),
        pattern: option('pattern'),
        material: option('material'),
        texture: option('texture'),
        ...(hasFamilies && {
          async family(task, above) {
            const items = await loadLevel(task, above, { is_color_series: 1 })
            return items && toLevel(task, 'family', items, '没有色系数据')
          },
        }),
        async color(task, above) {
          if (hasFamilies)
            return toLevel(task, 'color', selectedItem(above.family)!.data, '该色系没有颜色数据')
          const items = await loadLevel(task, above)
          return items && toLevel(task, 'color', items, '没有数据')
        },
      },
      async prepare(task, at) {
        task.showLoading('加载中')
        const attrs = priceAttrs(editedPart, at)
        // The price doesn't depend on the color, so it is only loaded if something else has changed.
        const price = attrs === pricedAttrs ? total.value : await loadPrice(task, attrs)
        if (price === undefined) return
        const address = imageAddress(editedPart, at)
        const found = await loadExistingLayers(task, [address], { isOpening })
        if (!found) return
        const isFound = found[0]!
        return () => {
          Object.assign(editedPart, { path: at, applied: at, layer: isFound ? address : NO_LAYER })
          total.value = price
          pricedAttrs = attrs
          // The color is applied even without a picture, because the shop can supply it.
          if (!isFound) ui.toast('该颜色暂无效果图', 3000)
        }
      },
      openLists: (at) => void (editedPart.path = at),
    }
  }

  /** Returns 0 if the shop has no price, or undefined if loading failed; an error message has been shown then. */
  async function loadPrice(task: Task, attrs: string): Promise<number | undefined> {
    const response = await ask('priceType', { category: 1, type_id: 2, attrs }, task)
    if (!response.ok) return task.dataOrStop(response, '价格获取失败')
    return Number(response.data?.price?.price) || 0
  }

  /** Request field with the attributes of all parts, including the new ones of `editedPart`. */
  const priceAttrs = (editedPart: DesignerPart, at: Path<DesignerLevels>) =>
    JSON.stringify(
      parts.value.flatMap((part) => {
        const { pattern, material, texture } = part === editedPart ? at : part.applied
        if (part !== editedPart && !part.layer) return []
        return {
          attr_id3: part.area.id,
          attr_id6: selectedItem(pattern)!.id,
          attr_id4: selectedItem(material)!.id,
          attr_id7: selectedItem(texture)!.id,
        }
      }),
    )

  function imageAddress({ area }: DesignerPart, at: Path<DesignerLevels>): string {
    const { id, carType, named } = car.value!
    const levels = {
      [ATTR.view]: 'zj',
      [ATTR.part]: area.named,
      [ATTR.pattern]: selectedItem(at.pattern)!.named,
      [ATTR.material]: selectedItem(at.material)!.named,
      [ATTR.texture]: selectedItem(at.texture)!.named,
      [ATTR.color]: selectedItem(at.color)!.named,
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
        layer && layer !== NO_LAYER ? { src: layer, hidden: area.named === 'mc' && !isTopShown.value } : [],
      ),
      ...(clips.value ? [{ src: clips.value, hidden: !isTopShown.value }] : []),
      ...(seats ? [{ src: seats, hidden: !areSeatsShown.value }] : []),
    ]
  })

  const appliedAt = (level: DesignerLevel): Level<unknown> | undefined =>
    part.value?.layer ? part.value.applied[level] : undefined
  const applyPath = (editedPart: DesignerPart, to: Path<DesignerLevels> | undefined, isOpening = false) =>
    taskRunner.run((task) => resolveCascade(task, createCascade(editedPart, isOpening), to))
  function choose(level: DesignerLevel, to: number) {
    const editedPart = part.value!
    const tapped = tappedPath(() => editedPart.path, level, to)
    return () => applyPath(editedPart, tapped())
  }

  return reactive({
    cars,
    carIndex,
    car,
    originalColor,
    originalColorIndex,
    isUnanswered,
    failure,
    parts,
    part,
    total,
    isTopShown,
    areSeatsShown,
    hasOpenedArea,
    layers,
    markOf: (level: DesignerLevel) => appliedIndexIn<unknown>(part.value?.path[level], appliedAt(level)),
    loadingAt: (level: DesignerLevel) =>
      loadingIndexIn<unknown>(part.value?.path[level], appliedAt(level), taps.pendingIndex(level)),
    loadingCar: computed(() => taps.pendingIndex('car')),
    loadingOriginalColor: computed(() => taps.pendingIndex('originalColor')),

    start: () => carTaskRunner.run(load),
    async setCar(to: number) {
      if (to !== carIndex.value)
        await taps.run('car', to, () => carTaskRunner.run((task) => showCar(task, to, 0)))
    },
    setOriginalColor: (to: number) =>
      taps.tap('originalColor', to, () => carTaskRunner.run((task) => showCar(task, carIndex.value, to))),
    retryPhoto: () => carTaskRunner.run((task) => showCar(task, failedCar, 0)),
    /**
     * Opens an area. If the mat doesn't have it yet, the previous car's choices are applied, or else the first entries.
     */
    async openArea(index: number) {
      await taps.flush()
      partIndex.value = index
      const editedPart = part.value!
      if (editedPart.area.mat_series.length) hasOpenedArea.value = true
      if (editedPart.layer) editedPart.path = editedPart.applied
      else await applyPath(editedPart, {}, true)
    },
    set: (level: Exclude<DesignerLevel, 'color'>, to: number) => taps.run(level, to, choose(level, to)),
    setColor: (to: number) => taps.tap('color', to, choose('color', to)),
    /** Waits until the last tap is carried out. Returns false if staff cancelled it, or if it failed with an error message. */
    settled: async () =>
      (await taps.flush()) && (await carTaskRunner.settled()) && (await taskRunner.settled()),
  })
}
export type Designer = ReturnType<typeof useDesigner>
