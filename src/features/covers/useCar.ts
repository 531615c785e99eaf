import { computed, reactive, ref, shallowRef } from 'vue'
import { type Task, taskLine } from '@/editor/taskLine'
import { loadAll } from '@/features/stills/pictures'
import { wordOf } from '@/net/reply'
import type { PlanDesk } from './desk'
import type { CoverShape } from './types'

interface Around {
  /** The shapes were refused: without them the page is of no use. */
  refused(word: string): void
  /** The car stands there in a colour; the first one invites to another. */
  onStock(isFirst: boolean): void
}

/** The car before it is dressed: the shape of its seats or wheel, photographed in its own interior colours. */
export function useCar({ product, server, ui, taps, saved, onLook }: PlanDesk, around: Around) {
  const line = taskLine(ui)
  const shapes = shallowRef<CoverShape[]>([])
  const shapeIndex = ref(0)
  const shape = computed(() => shapes.value[shapeIndex.value])
  const stockIndex = ref(-1)
  const stock = computed(() => shape.value?.interior[stockIndex.value])
  const photo = shallowRef<{ car: string; seats?: string }>()
  let hasStood = false
  /** No answer came: there is nothing to choose from. */
  const isUnanswered = ref(false)
  /** The shape has no picture to show. */
  const isLost = ref(false)

  async function load(task: Task) {
    task.busy('加载中')
    const reply = await server.shapes(task)
    if (!task.isCurrent()) return
    isUnanswered.value = !reply.ok && reply.why === 'lost' && shapes.value.length === 0
    if (!reply.ok && reply.why === 'refused') {
      task.uncover()
      return around.refused(wordOf(reply))
    }
    if (reply.ok) shapes.value = reply.data
    // The list that is there still serves.
    else if (wordOf(reply)) ui.toast(wordOf(reply))
    if (isUnanswered.value) return
    if (!shape.value) shapeIndex.value = 0
    if (!shape.value) return task.stop(product.texts.noShapes ?? '')
    await show(task, 0)
  }

  async function show(task: Task, index: number) {
    const view = shape.value?.interior[index]?.view[0]
    if (!view) return
    task.busy('加载中')
    isLost.value = false
    const [car, seats] = await Promise.all([
      saved(view.image_path),
      product.hasRows && view.image_seat_path ? saved(view.image_seat_path) : undefined,
    ])
    if (!task.isCurrent()) return
    if (!car || seats === false) {
      isLost.value = !stock.value
      return
    }
    await loadAll(seats ? [car, seats] : [car])
    if (!task.isCurrent()) return
    around.onStock(!hasStood)
    hasStood = true
    photo.value = { car, seats }
    stockIndex.value = index
    onLook()
  }

  return reactive({
    shapes,
    shapeIndex,
    shape,
    stock,
    stockIndex,
    photo,
    isUnanswered,
    isLost,

    start: () => line.run(load),
    setShape(index: number) {
      shapeIndex.value = index
      stockIndex.value = -1
      // Another shape's car must not stand in for this one.
      photo.value = undefined
      if (product.shapeTap === 'fetch') return line.run(load)
      const title = product.shapeTap === 'name' && shape.value?.interior[0]?.title
      if (title) ui.toast(title, 3000)
      return line.run((task) => show(task, 0))
    },
    setStock: (index: number) => taps.tap('stock', index, () => void line.run((task) => show(task, index))),
    /** The same at once, whatever else was tapped. */
    showStock: (index: number) => line.run((task) => show(task, index)),
    /** Asks again for a car whose picture didn't come. */
    showAgain: () => line.run((task) => show(task, 0)),
    end: line.end,
  })
}
export type Car = ReturnType<typeof useCar>
