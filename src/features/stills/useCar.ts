import { computed, reactive, ref, shallowRef } from 'vue'
import { type PutOn, type Task, taskLine } from '@/editor/taskLine'
import { isSignedOut, whole, wordOf } from '@/net/reply'
import type { PlanDesk } from './desk'
import { loadAll } from './pictures'
import type { Trouble } from '@/editor/ui'
import type { Shape } from './types'

export interface AroundCar {
  /** The shapes were refused: without them the page is of no use. */
  refused(word: string): void
  /** The car stands there in a colour; the first one invites to another. */
  onStock(isFirst: boolean): void
}

/** The car before it is dressed: the shape of its seats or wheel, photographed in its own interior colours. */
export function useCar(
  { product, server, ui, taps, saved, onLook }: PlanDesk,
  /** Another car stands there: what the one before wore is gone. */
  { refused, onStock, onShape }: AroundCar & { onShape(): void },
) {
  const line = taskLine(ui)
  const shapes = shallowRef<Shape[]>([])
  const shapeIndex = ref(0)
  const shape = computed(() => shapes.value[shapeIndex.value])
  const stockIndex = ref(-1)
  const stock = computed(() => shape.value?.interior[stockIndex.value])
  const photo = shallowRef<{ car?: string; seats?: string }>()
  let hasStood = false
  const trouble = shallowRef<Trouble>()
  /** Of the photo something didn't come. */
  const isPartial = ref(false)

  async function load(task: Task, wanted?: Shape): Promise<PutOn | undefined> {
    task.busy('加载中')
    const reply = whole(await server.shapes(task))
    if (!task.isCurrent()) return
    const isLasting = shapes.value.length > 0
    trouble.value = undefined
    if (!isLasting && !reply.ok && reply.why === 'lost') trouble.value = { why: 'lost' }
    if (!reply.ok && isSignedOut(reply)) {
      // Staff sign in over the page, and tap again.
      if (!isLasting) trouble.value = { why: 'refused' }
      return task.stop('')
    }
    if (!isLasting && !reply.ok && reply.why === 'refused') {
      task.uncover()
      refused(wordOf(reply))
      return
    }
    if (reply.ok && reply.data.length === 0) {
      const { noShapes: nothing = '暂无数据' } = product.texts
      if (isLasting) return task.stop(nothing)
      trouble.value = { nothing }
      return
    }
    // The list that is there still serves.
    if (!reply.ok && wordOf(reply)) ui.toast(wordOf(reply))
    const list = reply.ok ? reply.data : shapes.value
    if (!isLasting) shapes.value = list
    const index = wanted ? list.findIndex(({ id }) => id === wanted.id) : 0
    if (!trouble.value && index >= 0) return show(task, index, 0, list)
  }

  async function show(task: Task, toShape: number, toStock: number, list = shapes.value) {
    const view = list[toShape]?.interior[toStock]?.view[0]
    if (!view) return task.stop('该车型暂无效果图', 2000)
    task.busy('加载中')
    if (!photo.value) isPartial.value = false
    const paths = [view.image_path, product.hasRows && view.image_seat_path]
    const files = await Promise.all(paths.map((path) => (path ? saved(path) : undefined)))
    if (!task.isCurrent()) return
    const came = files.flatMap((file) => file || [])
    if (came.length === 0 || (files.includes(false) && !product.showsWhatCame)) {
      isPartial.value ||= !photo.value
      return task.stop('')
    }
    await loadAll(came)
    const [car, seats] = files.map((file) => file || undefined)
    return () => {
      const isOther = list[toShape]!.id !== shape.value!.id
      const isMended = isPartial.value && !isOther && toStock === stockIndex.value
      shapes.value = list
      shapeIndex.value = toShape
      stockIndex.value = toStock
      photo.value = { car, seats }
      isPartial.value = files.includes(false)
      if (isOther) onShape()
      // Who opens the plans now would have the same photo asked for again, without end where the CDN lacks it.
      if (!isMended) onStock(!hasStood)
      hasStood = true
      onLook()
    }
  }

  const showStock = (index: number) => line.run((task) => show(task, shapeIndex.value, index))
  return reactive({
    shapes,
    shapeIndex,
    shape,
    stock,
    stockIndex,
    photo,
    trouble,
    isPartial,
    /** There is no picture to show. */
    isLost: computed(() => isPartial.value && !photo.value),
    /** Nobody has photographed it. */
    isUnseen: computed(() => !!shape.value && !shape.value.interior[0]?.view[0]),

    start: () => line.run(load),
    setShape: (index: number) =>
      taps.run('shape', index, () =>
        line.run(async (task) => {
          const isFetched = product.shapeTap === 'fetch'
          const putOn = await (isFetched ? load(task, shapes.value[index]) : show(task, index, 0))
          return (
            putOn &&
            (() => {
              putOn()
              if (product.shapeTap === 'name') ui.toast(stock.value!.title, 3000)
            })
          )
        }),
      ),
    setStock: (index: number) => taps.tap('stock', index, () => showStock(index)),
    /** The same at once, whatever else was tapped. */
    showStock: (index: number) => taps.run('stock', index, () => showStock(index)),
    /** Asks again for what didn't come of the photo. */
    showAgain: () => showStock(Math.max(0, stockIndex.value)),
    settled: line.settled,
  })
}
export type Car = ReturnType<typeof useCar>
