/*
 * Splits the applied scheme into parts and lets each of them take another color. Requests and
 * changes are kept apart: loadParts, openPart and applyColor do their loading inside a task and
 * return a commit, and none of them writes to the list, the index or a part before that commit
 * runs. The layers and colors on screen therefore stay consistent while something loads. enter has
 * to fill the list first, because setPart and setColor do nothing without a part.
 */
import { computed, reactive, ref, shallowReactive } from 'vue'
import type { Commit, Task, TaskRunner } from '@/editor/taskRunner'
import { loadExistingLayers, loadLayers } from '@/features/editor2d/loadLayers'
import { markWhileLoading } from '@/features/editor2d/markWhileLoading'
import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import { useAppliedValue } from '@/features/editor2d/useAppliedValue'
import type { Car } from '@/features/editor2d/useCar'
import type { Plans } from '@/features/editor2d/usePlans'
import type { CoverContext } from './editorContext'
import { type EditedCoverPart, layersInColor, createParts } from './parts'

/** Lets staff change the color of each part of a scheme. */
export function useCoverParts(
  { product, api, ui, taps, onLookChange }: CoverContext,
  { car, plans, taskRunner }: { car: Car; plans: Plans; taskRunner: TaskRunner },
) {
  const list = useAppliedValue<EditedCoverPart[]>(plans)
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])
  /** True if the last chosen color has pictures. Only then its name is shown. */
  const isColorNamed = ref(false)

  async function loadParts(task: Task): Promise<Commit | undefined> {
    // Shallow tracking covers only a part's own properties. That is why applyColor replaces `back`
    // with a new object instead of writing to back.layer.
    const parts = createParts(product, car.shape!, plans.scheme!.colorGroup ?? []).map((part) =>
      shallowReactive(part),
    )
    if (parts.length === 0) return task.stop('该方案暂不支持DIY', product.missingMessageMs)
    task.showLoading('0.01%')
    const isLoaded = await loadLayers(
      task,
      parts
        .flatMap(({ layer, back }) => (back ? [back.layer, layer] : [layer]))
        .filter((layer) => layer !== NO_LAYER),
      (settled, all) => {
        // Dividing by all - 1 lets the count reach 100 one layer early: with 5 layers, the first
        // settled one shows 25.00% and the fourth 100.00%. The fifth changes nothing.
        if (settled < all) task.showLoading(`${((settled / (all - 1)) * 100).toFixed(2)}%`)
      },
    )
    if (!isLoaded || !task.isCurrent()) return
    // The first part's colors are fetched before the list is shown. If openPart gives no commit,
    // the parts are still listed and the first one keeps its empty colors.
    const open = await openPart(task, parts[0]!)
    return () => {
      list.value = parts
      isColorNamed.value = false
      index.value = 0
      open?.()
    }
  }

  /** Loads the colors of a part. Returns undefined if they are loaded already, or if that failed. */
  async function openPart(task: Task, part: EditedCoverPart): Promise<Commit | undefined> {
    if (part.colors.length > 0) return
    task.showLoading('加载中')
    const response = task.dataOrStop(await api.colors(car.shape!, plans.plan!, part, task))
    if (!response) return
    const { data: colors } = response
    if (!colors?.length) return task.stop(product.texts.noParts, 2000)
    return () => {
      part.colors = colors
      // Gives -1 if the scheme's own color isn't among those on offer, so no color is marked then.
      part.color = colors.findIndex(({ id }) => id === part.choice.attr_id5)
    }
  }

  async function applyColor(task: Task, part: EditedCoverPart, to: number): Promise<Commit | undefined> {
    const color = part.colors[to]
    if (!color) return
    task.showLoading('加载中')
    const addresses = layersInColor(product, car.shape!, plans.plan!, part, color)
    const found = await loadExistingLayers(task, addresses)
    if (!found) return
    return () => {
      // Row 0 is the front and row 1 the back, in `addresses` as in `found`. With found = [true,
      // false], the front gets its new address, the back becomes NO_LAYER, and the color isn't
      // named.
      const [front, back] = addresses.map((address, row) => (found[row] ? address : NO_LAYER))
      part.layer = front!
      if (part.back && back) part.back = { ...part.back, layer: back }
      part.color = to
      part.picked = color
      // The color is applied even without a picture, because the shop can supply it.
      isColorNamed.value = !found.includes(false)
      if (!isColorNamed.value) ui.toast('该颜色暂无效果图', product.missingMessageMs)
      onLookChange()
    }
  }

  // isChanged compares ids with the scheme's own choice, so picking another color and then the
  // original one again counts as unchanged.
  return reactive({
    list,
    index,
    current,
    isColorNamed,
    isChanged: computed(
      () => !!list.value?.some(({ picked, choice }) => picked && picked.id !== choice.attr_id5),
    ),
    /** The colors of the open part could not be loaded. */
    hasNoColors: computed(() => current.value?.colors.length === 0 && taps.pendingIndex('part') < 0),
    isOffered: computed(
      () => !!plans.applied && (product.alwaysOffersParts || !!plans.scheme?.colorGroup?.length),
    ),
    sketchOf: ({ choice }: EditedCoverPart) =>
      plans.plan && product.sketchOf(choice.attr_name3 ?? '', plans.plan),

    /**
     * Returns false if there are no parts to show, for example because loading failed. An error message has been shown
     * then.
     */
    async enter() {
      if (!(await plans.isReady())) return false
      const part = current.value
      // With a part already open, only its colors are asked for, and openPart returns at once if
      // it has them. This makes entering again a retry after a failed color request.
      await taskRunner.run(part ? (task) => openPart(task, part) : loadParts)
      return !!list.value
    },
    setPart: (to: number) =>
      taps.run('part', to, () => {
        const part = list.value?.[to]
        return part && markWhileLoading(index, to, taskRunner, (task) => openPart(task, part))
      }),
    setColor(to: number) {
      const part = current.value
      // The part is captured at the tap, so the color goes to that part even if another one is
      // opened before the task runs.
      if (part) taps.tap('color', to, () => taskRunner.run((task) => applyColor(task, part, to)))
    },
  })
}
