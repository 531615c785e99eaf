import { computed, reactive, ref, shallowRef } from 'vue'
import { type Commit, type Task, createTaskRunner } from '@/editor/taskRunner'
import { isSignedOut, requireData, errorMessage } from '@/net/apiResult'
import type { PlanContext } from './editorContext'
import { loadImages } from './pictures'
import type { Failure } from '@/editor/ui'
import type { Shape } from './types'

export interface CarOptions {
  /** The shapes were refused: without them the page is of no use. */
  refused(word: string): void
  /** The car stands there in a colour; the first one invites to another. */
  onOriginalColor(isFirst: boolean): void
}

/** The car before it is dressed: the shape of its seats or wheel, photographed in its own interior colours. */
export function useCar(
  { product, server, ui, taps, saved, onLook }: PlanContext,
  /** Another car stands there: what the one before wore is gone. */
  { refused, onOriginalColor, onShape }: CarOptions & { onShape(): void },
) {
  const taskRunner = createTaskRunner(ui)
  const shapes = shallowRef<Shape[]>([])
  const shapeIndex = ref(0)
  const shape = computed(() => shapes.value[shapeIndex.value])
  const originalColorIndex = ref(-1)
  const originalColor = computed(() => shape.value?.interior[originalColorIndex.value])
  const photo = shallowRef<{ car?: string; seats?: string }>()
  let hasStood = false
  const failure = shallowRef<Failure>()
  /** Of the photo something didn't come. */
  const isPartial = ref(false)

  async function load(task: Task, wanted?: Shape): Promise<Commit | undefined> {
    task.showLoading('加载中')
    const reply = requireData(await server.shapes(task))
    if (!task.isCurrent()) return
    const isLasting = shapes.value.length > 0
    failure.value = undefined
    if (!isLasting && !reply.ok && reply.reason === 'lost') failure.value = { reason: 'lost' }
    if (!reply.ok && isSignedOut(reply)) {
      // Staff sign in over the page, and tap again.
      if (!isLasting) failure.value = { reason: 'refused' }
      return task.stop('')
    }
    if (!isLasting && !reply.ok && reply.reason === 'refused') {
      task.closeLoading()
      refused(errorMessage(reply))
      return
    }
    if (reply.ok && reply.data.length === 0) {
      const { noShapes: nothing = '暂无数据' } = product.texts
      if (isLasting) return task.stop(nothing)
      failure.value = { nothing }
      return
    }
    // The list that is there still serves.
    if (!reply.ok && errorMessage(reply)) ui.toast(errorMessage(reply))
    const list = reply.ok ? reply.data : shapes.value
    if (!isLasting) shapes.value = list
    const index = wanted ? list.findIndex(({ id }) => id === wanted.id) : 0
    if (!failure.value && index >= 0) return show(task, index, 0, list)
  }

  async function show(task: Task, toShape: number, toStock: number, list = shapes.value) {
    const view = list[toShape]?.interior[toStock]?.view[0]
    if (!view) return task.stop('该车型暂无效果图', 2000)
    task.showLoading('加载中')
    if (!photo.value) isPartial.value = false
    const paths = [view.image_path, product.hasRows && view.image_seat_path]
    const files = await Promise.all(paths.map((path) => (path ? saved(path) : undefined)))
    if (!task.isCurrent()) return
    const came = files.flatMap((file) => file || [])
    if (came.length === 0 || (files.includes(false) && !product.showsWhatCame)) {
      isPartial.value ||= !photo.value
      return task.stop('')
    }
    await loadImages(came)
    const [car, seats] = files.map((file) => file || undefined)
    return () => {
      const isOther = list[toShape]!.id !== shape.value!.id
      const isMended = isPartial.value && !isOther && toStock === originalColorIndex.value
      shapes.value = list
      shapeIndex.value = toShape
      originalColorIndex.value = toStock
      photo.value = { car, seats }
      isPartial.value = files.includes(false)
      if (isOther) onShape()
      // Who opens the plans now would have the same photo asked for again, without end where the CDN lacks it.
      if (!isMended) onOriginalColor(!hasStood)
      hasStood = true
      onLook()
    }
  }

  const showOriginalColor = (index: number) => taskRunner.run((task) => show(task, shapeIndex.value, index))
  return reactive({
    shapes,
    shapeIndex,
    shape,
    originalColor,
    originalColorIndex,
    photo,
    failure,
    isPartial,
    /** There is no picture to show. */
    hasFailed: computed(() => isPartial.value && !photo.value),
    /** Nobody has photographed it. */
    isUnseen: computed(() => !!shape.value && !shape.value.interior[0]?.view[0]),

    start: () => taskRunner.run(load),
    setShape: (index: number) =>
      taps.run('shape', index, () =>
        taskRunner.run(async (task) => {
          const isFetched = product.shapeTap === 'fetch'
          const commit = await (isFetched ? load(task, shapes.value[index]) : show(task, index, 0))
          return (
            commit &&
            (() => {
              commit()
              if (product.shapeTap === 'name') ui.toast(originalColor.value!.title, 3000)
            })
          )
        }),
      ),
    setOriginalColor: (index: number) => taps.tap('stock', index, () => showOriginalColor(index)),
    /** The same at once, whatever else was tapped. */
    showOriginalColor: (index: number) => taps.run('stock', index, () => showOriginalColor(index)),
    /** Asks again for what didn't come of the photo. */
    showAgain: () => showOriginalColor(Math.max(0, originalColorIndex.value)),
    settled: taskRunner.settled,
  })
}
export type Car = ReturnType<typeof useCar>
