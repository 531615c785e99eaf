import { computed, reactive, ref, shallowRef } from 'vue'
import { type Commit, type Task, createTaskRunner } from '@/editor/taskRunner'
import { isSignedOut, requireData, errorMessage } from '@/net/apiResult'
import type { PlanContext } from './editorContext'
import { loadLayers } from './loadLayers'
import type { Failure } from '@/editor/ui'
import type { Category, OriginalColor, Shape } from './types'

export const NO_PHOTO = '该车型暂无效果图'

export interface CarOptions {
  /** Called with the error message if the server refuses the list of shapes. The page can't be used without it. */
  onRefused(message: string): void
  /** Called when the car is shown in one of its original colors. `isFirst` is true for the first time. */
  onOriginalColor(isFirst: boolean): void
}

/** The car without a plan: the list of shapes, and the photo of the chosen one in its original colors. */
export function useCar(
  { product, api, ui, taps, downloadImage, onLookChange }: PlanContext,
  {
    onRefused,
    onOriginalColor,
    onShape,
    category,
  }: CarOptions & {
    /** Called when another shape is shown. */
    onShape(): void
    /** Returns the category of the applied plan. */
    category(): Category | undefined
  },
) {
  const shapes = shallowRef<Shape[]>([])
  const shapeIndex = ref(0)
  const shape = computed(() => shapes.value[shapeIndex.value])
  const originalColorIndex = ref(-1)
  const originalColor = computed(() => shape.value?.interior[originalColorIndex.value])
  const photo = shallowRef<{ car?: string; seats?: string }>()
  const taskRunner = createTaskRunner(ui, {
    /** Without a photo there is nothing to stay for, so the back key leaves the page. */
    get isCancelledByBackKey() {
      return !!photo.value
    },
  })
  let hasShownCar = false
  const failure = shallowRef<Failure>()
  /** A part of the photo could not be loaded. */
  const isPartial = ref(false)

  async function load(task: Task, tappedShape?: Shape): Promise<Commit | undefined> {
    task.showLoading('加载中')
    const response = requireData(await api.shapes(task))
    if (!task.isCurrent()) return
    const hasShapes = shapes.value.length > 0
    failure.value = undefined
    if (!hasShapes && !response.ok && response.reason === 'lost') failure.value = { reason: 'lost' }
    if (!response.ok && isSignedOut(response)) {
      // The sign-in page opens over this one. Staff tap "retry" afterwards.
      if (!hasShapes) failure.value = { reason: 'refused' }
      return task.stop('')
    }
    if (!hasShapes && !response.ok && response.reason === 'refused') {
      task.closeLoading()
      onRefused(errorMessage(response))
      return
    }
    if (response.ok && response.data.length === 0) {
      const { noShapes: emptyMessage = '暂无数据' } = product.texts
      if (hasShapes) return task.stop(emptyMessage)
      failure.value = { emptyMessage }
      return
    }
    // If the request failed, keep using the previous list.
    if (!response.ok && errorMessage(response)) ui.toast(errorMessage(response))
    const list = response.ok ? response.data : shapes.value
    if (!hasShapes) shapes.value = list
    const index = tappedShape ? list.findIndex(({ id }) => id === tappedShape.id) : 0
    if (!failure.value && index >= 0) return show(task, index, 0, list)
  }

  const { allowsMissingImages } = product
  /** Paths of the pictures of car and seats. Undefined if the server has none, and the car can't be shown without them. */
  function photoPaths(color: OriginalColor | undefined) {
    const view = color?.view?.[0]
    if (!view) return undefined
    const paths = [view.image_path, product.hasRows && view.image_seat_path]
    return allowsMissingImages === 'notOnCdn' || paths.some(Boolean) ? paths : undefined
  }
  /** The server has no photo of this shape. */
  const hasNoPhoto = computed(() =>
    photo.value
      ? !photo.value.car && !photo.value.seats
      : !!shape.value && !photoPaths(shape.value.interior[0]),
  )

  async function show(task: Task, toShape: number, toColor: number, list = shapes.value) {
    const color = list[toShape]?.interior[toColor]
    const paths = photoPaths(color)
    if (!paths) return task.stop(NO_PHOTO, 2000)
    task.showLoading('加载中')
    if (!photo.value) isPartial.value = false
    const isOtherShape = list[toShape]!.id !== shape.value?.id
    const options = { signal: task.signal, isOptional: allowsMissingImages === 'notOnCdn' }
    const [areOriginalsLoaded, ...files] = await Promise.all([
      // The plan is removed when another shape is shown.
      loadLayers(task, product.originalsOver?.(isOtherShape ? undefined : category(), color) ?? []),
      ...paths.map((path) => (path ? downloadImage(path, options) : undefined)),
    ])
    if (!task.isCurrent() || !areOriginalsLoaded) return
    const [car, seats] = files.map((file) => file || undefined)
    const isEmpty = !car && !seats
    const hasFailed = files.includes(false) && allowsMissingImages !== 'always'
    if (hasFailed || (isEmpty && allowsMissingImages !== 'notOnCdn')) {
      // Only if a retry can help: it loads the photo of the current shape, not that of the tapped one.
      isPartial.value ||= !photo.value && !hasNoPhoto.value
      return task.stop('')
    }
    return () => {
      const isRetry = isPartial.value && !isOtherShape && toColor === originalColorIndex.value
      shapes.value = list
      shapeIndex.value = toShape
      originalColorIndex.value = toColor
      photo.value = { car, seats }
      isPartial.value = files.includes(false)
      if (isOtherShape) onShape()
      // Not after a retry: the callback may open the plans, which retry an incomplete photo. That would be an endless
      // loop if the CDN doesn't have the file.
      if (!isRetry) onOriginalColor(!hasShownCar)
      hasShownCar = true
      if (isEmpty) ui.toast(NO_PHOTO, 2000)
      onLookChange()
    }
  }

  const showOriginalColor = (index: number) => taskRunner.run((task) => show(task, shapeIndex.value, index))
  return reactive({
    shapes,
    shapeIndex,
    /** Index of the shape that is on the screen, or -1 if there is none. */
    markedShape: computed(() => (photo.value ? shapeIndex.value : -1)),
    shape,
    originalColor,
    originalColorIndex,
    photo,
    failure,
    isPartial,
    /** The photo could not be loaded, so there is nothing to show. */
    hasFailed: computed(() => isPartial.value && !photo.value),
    hasNoPhoto,
    /** No car is shown, because the server has no photo of this shape. Staff have to choose another one before a plan. */
    isUnavailable: computed(
      () => !photo.value && hasNoPhoto.value && product.allowsMissingImages !== 'notOnCdn',
    ),

    start: () => taskRunner.run(load),
    setShape: (index: number) =>
      taps.run('shape', index, () =>
        taskRunner.run(async (task) => {
          const isReloaded = product.shapeTap === 'fetch'
          const commit = await (isReloaded ? load(task, shapes.value[index]) : show(task, index, 0))
          return (
            commit &&
            (() => {
              commit()
              if (product.shapeTap === 'name') ui.toast(originalColor.value!.title, 3000)
            })
          )
        }),
      ),
    setOriginalColor: (index: number) => taps.tap('originalColor', index, () => showOriginalColor(index)),
    /** The same without the delay for further taps. */
    showOriginalColor: (index: number) => taps.run('originalColor', index, () => showOriginalColor(index)),
    /** Loads the photo again. */
    retryPhoto: () => showOriginalColor(Math.max(0, originalColorIndex.value)),
    settled: taskRunner.settled,
  })
}
export type Car = ReturnType<typeof useCar>
