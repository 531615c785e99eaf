/*
 * Dresses the worn scheme part by part, with all loading done in tasks on the given line.
 * takeApart builds the list and fetches the first part's colours, openPart fetches those of
 * another part, and paint swaps a part's layers. Each returns a function that puts the result on,
 * and leaves list and parts alone until then. The index is the exception: setPart moves it before
 * the colours have come.
 */
import { computed, reactive, ref, shallowReactive } from 'vue'
import type { PutOn, Task, TaskLine } from '@/editor/taskLine'
import { loadAll, probe } from '@/features/stills/pictures'
import { NO_LAYER } from '@/features/stills/record'
import { useAppliedValue } from '@/features/stills/useAppliedValue'
import type { Car } from '@/features/stills/useCar'
import type { Plans } from '@/features/stills/usePlans'
import type { CoverDesk } from './desk'
import { type DressedPart, layersIn, partsOf } from './parts'

/** Dressing a scheme part by part, each in a colour of its own. */
export function useParts(
  { product, server, ui, taps, onLook }: CoverDesk,
  { car, plans, line }: { car: Car; plans: Plans; line: TaskLine },
) {
  const list = useAppliedValue<DressedPart[]>(plans)
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])
  /** The latest pick is on screen, under its name. */
  const isColourNamed = ref(false)

  async function takeApart(task: Task): Promise<PutOn | undefined> {
    // Vue tracks assignments to a part's own properties here, but not changes deeper inside, so
    // paint has to assign a whole new `back`.
    const parts = partsOf(product, car.shape!, plans.scheme!.colorGroup ?? []).map((part) =>
      shallowReactive(part),
    )
    if (parts.length === 0) return task.stop('该方案暂不支持DIY', product.missingMs)
    task.busy('0.01%')
    await loadAll(
      parts.flatMap(({ layer, back }) => (back ? [back.layer, layer] : [layer])),
      (ended, all) => {
        // The last picture isn't counted: of 3 pictures, the first to end shows 50.00% and the
        // second 100.00%.
        if (ended < all) task.busy(`${((ended / (all - 1)) * 100).toFixed(2)}%`)
      },
    )
    // Another task may have taken over during the wait; its work must not be followed by requests
    // for this list.
    if (!task.isCurrent()) return
    const open = await openPart(task, parts[0]!)
    return () => {
      list.value = parts
      isColourNamed.value = false
      index.value = 0
      open?.()
    }
  }

  /** The colours that a part comes in; nothing new when they are at hand. */
  async function openPart(task: Task, part: DressedPart): Promise<PutOn | undefined> {
    if (part.colours.length > 0) return
    task.busy('加载中')
    const answer = task.take(await server.colours(car.shape!, plans.plan!, part, task))
    if (!answer) return
    if (!answer.data?.length) return task.stop(product.texts.noParts, 2000)
    return () => {
      part.colours = answer.data
      // If the ids are 7, 8 and 9 and the scheme has 8, index 1 is marked. An id that isn't in the
      // list gives -1.
      part.colour = answer.data.findIndex(({ id }) => id === part.choice.attr_id5)
    }
  }

  // Probes the addresses of the part's layers in this colour, loads the pictures that exist, and
  // only then hands back the change. An index without a colour does nothing.
  async function paint(task: Task, part: DressedPart, to: number): Promise<PutOn | undefined> {
    const colour = part.colours[to]
    if (!colour) return
    task.busy('加载中')
    const addresses = layersIn(product, car.shape!, plans.plan!, part, colour)
    const answers = await Promise.all(addresses.map((address) => probe(address, task.signal)))
    // One answer that take turns into undefined ends the whole change, so front and back never get
    // different colours that way.
    if (answers.some((answer) => task.take(answer) === undefined)) return
    const found = answers.map((answer) => answer.ok && answer.data)
    await loadAll(addresses.filter((_, row) => found[row]))
    return () => {
      // The filter above only chose what to load; here the full address list is needed, so that
      // each row still matches its entry in `found`. A row without a picture becomes NO_LAYER.
      const [front, back] = addresses.map((address, row) => (found[row] ? address : NO_LAYER))
      part.layer = front!
      if (part.back && back) part.back = { ...part.back, layer: back }
      part.colour = to
      part.picked = colour
      // The shop makes it all the same.
      isColourNamed.value = !found.includes(false)
      if (!isColourNamed.value) ui.toast('该颜色暂无效果图', product.missingMs)
      onLook()
    }
  }

  return reactive({
    list,
    index,
    current,
    isColourNamed,
    isChanged: computed(
      () => !!list.value?.some(({ picked, choice }) => picked && picked.id !== choice.attr_id5),
    ),
    isOffered: computed(
      () => !!plans.worn && (product.alwaysOffersParts || !!plans.scheme?.colorGroup?.length),
    ),
    sketchOf: ({ choice }: DressedPart) =>
      plans.plan && product.sketchOf(choice.attr_name3 ?? '', plans.plan),

    /** False when there is nothing to dress, which staff have been told. */
    async enter() {
      if (!(await plans.isReady())) return false
      // A list that exists is kept along with the colours picked in it. The result depends on the
      // list alone, not on how the run ended.
      if (!list.value) await line.run(takeApart)
      return !!list.value
    },
    setPart: (to: number) =>
      taps.run('part', to, () => {
        const part = list.value?.[to]
        // Set before the colours are loaded, so `current` is the new part at once, and its colours
        // may still be empty.
        index.value = to
        return part && line.run((task) => openPart(task, part))
      }),
    setColour(to: number) {
      const part = current.value
      // `part` is fixed at the tap; opening another part meanwhile doesn't redirect the colour.
      if (part) taps.tap('colour', to, () => line.run((task) => paint(task, part, to)))
    },
  })
}
