import { computed, reactive, ref, shallowReactive } from 'vue'
import type { Commit, Task, TaskRunner } from '@/editor/taskRunner'
import { loadImages, fileExists } from '@/features/editor2d/pictures'
import { NO_LAYER } from '@/features/editor2d/record'
import { useAppliedValue } from '@/features/editor2d/useAppliedValue'
import type { Car } from '@/features/editor2d/useCar'
import type { Plans } from '@/features/editor2d/usePlans'
import type { CoverContext } from './editorContext'
import { type EditedCoverPart, layersIn, partsOf } from './parts'

/** Dressing a scheme part by part, each in a colour of its own. */
export function useCoverParts(
  { product, server, ui, taps, onLook }: CoverContext,
  { car, plans, taskRunner }: { car: Car; plans: Plans; taskRunner: TaskRunner },
) {
  const list = useAppliedValue<EditedCoverPart[]>(plans)
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])
  /** The latest pick is on screen, under its name. */
  const isColorNamed = ref(false)

  async function loadParts(task: Task): Promise<Commit | undefined> {
    const parts = partsOf(product, car.shape!, plans.scheme!.colorGroup ?? []).map((part) =>
      shallowReactive(part),
    )
    if (parts.length === 0) return task.stop('该方案暂不支持DIY', product.missingMs)
    task.showLoading('0.01%')
    await loadImages(
      parts.flatMap(({ layer, back }) => (back ? [back.layer, layer] : [layer])),
      (ended, all) => {
        if (ended < all) task.showLoading(`${((ended / (all - 1)) * 100).toFixed(2)}%`)
      },
    )
    if (!task.isCurrent()) return
    const open = await openPart(task, parts[0]!)
    return () => {
      list.value = parts
      isColorNamed.value = false
      index.value = 0
      open?.()
    }
  }

  /** The colours that a part comes in; nothing new when they are at hand. */
  async function openPart(task: Task, part: EditedCoverPart): Promise<Commit | undefined> {
    if (part.colors.length > 0) return
    task.showLoading('加载中')
    const answer = task.dataOrStop(await server.colors(car.shape!, plans.plan!, part, task))
    if (!answer) return
    if (!answer.data?.length) return task.stop(product.texts.noParts, 2000)
    return () => {
      part.colors = answer.data
      part.color = answer.data.findIndex(({ id }) => id === part.choice.attr_id5)
    }
  }

  async function paint(task: Task, part: EditedCoverPart, to: number): Promise<Commit | undefined> {
    const color = part.colors[to]
    if (!color) return
    task.showLoading('加载中')
    const addresses = layersIn(product, car.shape!, plans.plan!, part, color)
    const answers = await Promise.all(addresses.map((address) => fileExists(address, task.signal)))
    if (answers.some((answer) => task.dataOrStop(answer) === undefined)) return
    const found = answers.map((answer) => answer.ok && answer.data)
    await loadImages(addresses.filter((_, row) => found[row]))
    return () => {
      const [front, back] = addresses.map((address, row) => (found[row] ? address : NO_LAYER))
      part.layer = front!
      if (part.back && back) part.back = { ...part.back, layer: back }
      part.color = to
      part.picked = color
      // The shop makes it all the same.
      isColorNamed.value = !found.includes(false)
      if (!isColorNamed.value) ui.toast('该颜色暂无效果图', product.missingMs)
      onLook()
    }
  }

  return reactive({
    list,
    index,
    current,
    isColorNamed,
    isChanged: computed(
      () => !!list.value?.some(({ picked, choice }) => picked && picked.id !== choice.attr_id5),
    ),
    isOffered: computed(
      () => !!plans.applied && (product.alwaysOffersParts || !!plans.scheme?.colorGroup?.length),
    ),
    sketchOf: ({ choice }: EditedCoverPart) =>
      plans.plan && product.sketchOf(choice.attr_name3 ?? '', plans.plan),

    /** False when there is nothing to dress, which staff have been told. */
    async enter() {
      if (!(await plans.isReady())) return false
      if (!list.value) await taskRunner.run(loadParts)
      return !!list.value
    },
    setPart: (to: number) =>
      taps.run('part', to, () => {
        const part = list.value?.[to]
        index.value = to
        return part && taskRunner.run((task) => openPart(task, part))
      }),
    setColor(to: number) {
      const part = current.value
      if (part) taps.tap('color', to, () => taskRunner.run((task) => paint(task, part, to)))
    },
  })
}
