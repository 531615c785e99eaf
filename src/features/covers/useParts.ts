import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import type { Task, TaskLine } from '@/editor/taskLine'
import { loadAll, probe } from '@/features/stills/pictures'
import type { CoverDesk } from './desk'
import { type DressedPart, layersIn, NO_LAYER, partsOf } from './parts'
import type { Car } from './useCar'
import type { Plans } from './usePlans'

/** Dressing a scheme part by part, each in a colour of its own. */
export function useParts(
  { product, server, taps, onLook }: CoverDesk,
  { car, plans, line }: { car: Car; plans: Plans; line: TaskLine },
) {
  /** Parts belong to the look that they were taken from: any other scheme on screen drops them. */
  const taken = shallowRef<{ from: Plans['worn']; parts: DressedPart[] }>()
  const list = computed(() =>
    taken.value && taken.value.from === plans.worn ? taken.value.parts : undefined,
  )
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])
  /** The latest pick is on screen, under its name. */
  const isColourNamed = ref(false)

  async function takeApart(task: Task) {
    const parts = partsOf(product, car.shape!, plans.scheme!.colorGroup ?? [])
    if (parts.length === 0) return task.stop('该方案暂不支持DIY', product.missingMs)
    task.busy('0.01%')
    await loadAll(
      parts.flatMap(({ layer, back }) => (back ? [back.layer, layer] : [layer])),
      (ended, all) => {
        if (ended < all) task.busy(`${((ended / (all - 1)) * 100).toFixed(2)}%`)
      },
    )
    if (!task.isCurrent()) return
    taken.value = { from: plans.worn, parts: parts.map((part) => shallowReactive(part)) }
    isColourNamed.value = false
    await open(task, 0)
  }

  async function open(task: Task, to: number) {
    index.value = to
    const part = current.value
    if (!part || part.colours.length > 0) return
    task.busy('加载中')
    const answer = task.take(await server.colours(car.shape!, plans.plan!, part, task))
    if (!answer) return
    if (!answer.data?.length) return task.stop(product.texts.noParts, 2000)
    part.colours = answer.data
    part.colour = answer.data.findIndex(({ id }) => id === part.choice.attr_id5)
  }

  async function paint(task: Task, to: number) {
    const part = current.value
    const colour = part?.colours[to]
    if (!colour) return
    task.busy('加载中')
    const addresses = layersIn(product, car.shape!, plans.plan!, part, colour)
    const found = await Promise.all(addresses.map((address) => probe(address, task.signal)))
    await loadAll(addresses.filter((_, row) => found[row]))
    if (!task.isCurrent()) return
    const [front, back] = addresses.map((address, row) => (found[row] ? address : NO_LAYER))
    part.layer = front!
    if (part.back && back) part.back = { ...part.back, layer: back }
    part.colour = to
    part.picked = colour
    isColourNamed.value = !found.includes(false)
    onLook()
    if (!isColourNamed.value) task.stop('该颜色暂无效果图', product.missingMs)
  }

  return reactive({
    list,
    index,
    current,
    isColourNamed,
    isOffered: computed(() => {
      const marks = plans.worn?.marks
      const scheme = marks?.schemes[marks.scheme]
      return !!scheme && (product.alwaysOffersParts || !!scheme.colorGroup?.length)
    }),
    sketchOf: ({ choice }: DressedPart) =>
      plans.plan && product.sketchOf(choice.attr_name3 ?? '', plans.plan),

    /** False when there is nothing to dress, which staff have been told. */
    async enter() {
      if (taps.marked('scheme', -1) >= 0 || !list.value) await plans.goOn(takeApart)
      return !!list.value
    },
    setPart(to: number) {
      taps.cancel()
      return line.run((task) => open(task, to))
    },
    setColour: (to: number) => taps.tap('colour', to, () => void line.run((task) => paint(task, to))),
  })
}
