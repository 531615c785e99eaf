import { computed, reactive, ref, shallowReactive } from 'vue'
import { loadingIndexIn, resolveCascade, appliedIndexIn, tappedPath } from '@/editor/cascade'
import type { Commit, Task } from '@/editor/taskRunner'
import { loadLayers } from '@/features/editor2d/loadLayers'
import { markWhileLoading } from '@/features/editor2d/markWhileLoading'
import { useAppliedValue } from '@/features/editor2d/useAppliedValue'
import type { Editor2dState } from '@/features/editor2d/useEditor2dBase'
import type { MatContext } from './editorContext'
import { type LastLevels, schemeLayerAddress } from './layers'
import { isTop, type MatLevels, type MatLook, type MatPart } from './look'
import { matchesScheme, pricedOptionId } from './partChoices'
import type { MatPartRecord } from './types'
import {
  loadReferencePrice,
  type MatWithParts,
  type MatUpdate,
  removedPart,
  createCascade,
} from './partCascade'

/** Ids of the high side and the inlay. Only some schemes have them. */
const OPTIONAL_PARTS = [232, 209]
const NO_PARTS = '该方案暂不支持DIY'

interface MatPartsDeps extends Pick<Editor2dState, 'plans' | 'taskRunner'> {
  /** Returns the look of the applied scheme, or the message that says why there is none. */
  appliedLook(): { ok: true; look: MatLook } | { ok: false; text: string; durationMs: number }
}

/** Lets staff change each part of a mat. Some parts can't be combined with every option of another part. */
export function useMatParts(editorContext: MatContext, { plans, taskRunner, appliedLook }: MatPartsDeps) {
  const { edition, ask, taps, ui, onLookChange } = editorContext
  const loadedParts = useAppliedValue<MatWithParts>(plans)
  const list = computed(() => loadedParts.value?.parts)
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])
  /** Shows the pictures of the parts in place of those of the scheme. */
  const arePartsShown = ref(false)
  const isTopShown = ref(true)
  /** True if the last chosen color has a picture. Only then its name is shown. */
  const isColorNamed = ref(false)
  const price = ref<number>()
  const last: LastLevels = {}

  async function loadParts(task: Task): Promise<Commit | undefined> {
    const applied = appliedLook()
    if (!applied.ok) return task.stop(applied.text, applied.durationMs)
    const { look } = applied
    const group = look.scheme.colorGroup ?? []
    if (group.length === 0) return task.stop(NO_PARTS, 3000)
    task.showLoading('0.01%')
    const records = task.dataOrStop(await ask('getFootPlanParts', { plan_id: look.plan.id }, task))
    if (!records) return
    if (records.length === 0) return task.stop(NO_PARTS, 3000)
    const mat = { look, parts: records.map((record) => partOf(look, record)) }
    const isLoaded = await loadLayers(
      task,
      mat.parts.flatMap(({ layer }) => layer ?? []),
      (settled, all) => {
        if (settled < all) task.showLoading(`${((settled / (all - 1)) * 100).toFixed(2)}%`)
      },
    )
    if (!isLoaded || !task.isCurrent()) return
    const open = await openPart(task, mat, mat.parts[0]!)
    return () => {
      loadedParts.value = mat
      arePartsShown.value = edition.canCut
      isTopShown.value = true
      isColorNamed.value = false
      price.value = undefined
      index.value = 0
      open?.()
    }
  }

  function partOf(look: MatLook, record: MatPartRecord): MatPart {
    const id = Number(record.attr_id)
    const schemeChoice = look.scheme.colorGroup?.find(({ attr_id3 }) => Number(attr_id3) === id)
    return shallowReactive({
      ...record,
      schemeChoice,
      isOffered: look.mode === 'pm' || !!schemeChoice || !OPTIONAL_PARTS.includes(id),
      layer: schemeChoice?.image_path ? schemeLayerAddress(look, schemeChoice.image_path) : undefined,
      isHidden: false,
      listEntry: schemeChoice && { ...schemeChoice },
      path: {},
      applied: {},
    })
  }

  /** Opens a part and loads its missing lists. Lists in which staff have to choose first are not loaded. */
  async function openPart(task: Task, mat: MatWithParts, part: MatPart): Promise<Commit | undefined> {
    const { option, color } = part.path
    const levels = Object.values(part.path)
    // Only the prices of one part are kept, so load them again.
    if (option && (color || (!part.hasFailed && levels.some(({ index }) => index < 0))))
      return editorContext.prepareOptionList(mat.look, part, option.items, task)
    // The requests need the view of the bottom's photo, so shaped mats without a bottom have no options.
    const hasOptions =
      mat.look.mode === 'pm'
        ? part.schemeChoice && !color
        : mat.parts.some(({ named, schemeChoice }) => named === 'dc' && schemeChoice)
    if (hasOptions) return resolveCascade(task, cascadeOf(mat, part, true), part.path)
  }

  const cascadeOf = (mat: MatWithParts, part: MatPart, isOpening = false) =>
    createCascade(editorContext, mat, part, last, applyUpdate, isOpening)
  function applyUpdate({ changes, price: referencePrice, color, isFound }: MatUpdate) {
    for (const [part, change] of changes) {
      Object.assign(part, change)
      if (change.layer && isTop(part)) isTopShown.value = true
    }
    price.value = referencePrice
    if (!color || isFound) arePartsShown.value = true
    if (color) isColorNamed.value = !!isFound
    onLookChange()
    // The color is applied even without a picture, because the shop can supply it.
    if (color && !isFound) ui.toast('该颜色暂无效果图', 3000)
    else if (color && edition.showsColorToasts) ui.toast(color.title, 3000)
  }

  /** The parts with the shop's current prices, which may have changed since an option was applied. */
  const partsWithPrices = (): MatPart[] | undefined =>
    list.value?.map((part) => {
      const { look } = loadedParts.value!
      const option = pricedOptionId(edition, look, part)
      if (edition.generation === 1 || !part.listEntry || !option) return { ...part }
      const shopPrice = editorContext.shopPriceOf(look, part, option)
      const price = {
        price: shopPrice?.price || 0,
        price_id: shopPrice?.price ? shopPrice.id : undefined,
      }
      return { ...part, listEntry: { ...part.listEntry, ...price } }
    })

  function choose(part: MatPart, at: keyof MatLevels, to: number) {
    const mat = loadedParts.value!
    const tapped = tappedPath(() => part.path, at, to)
    return () => taskRunner.run((task) => resolveCascade(task, cascadeOf(mat, part), tapped()))
  }
  const removePart = (mat: MatWithParts, part: MatPart) =>
    taskRunner.run(async (task) => {
      const changes = new Map([[part, removedPart(part)]])
      const price = await loadReferencePrice(editorContext, mat, changes, task)
      return () => applyUpdate({ changes, price })
    })

  /** Index of the entry that is marked in an open list of the current part, or -1. */
  function markOf(level: keyof MatLevels): number {
    const part = current.value
    return !part || (part.isHidden && level === 'color')
      ? -1
      : appliedIndexIn(part.path[level], part.applied[level])
  }

  return reactive({
    list,
    index,
    current,
    arePartsShown: computed(() => !!loadedParts.value && arePartsShown.value),
    isChanged: computed(() => arePartsShown.value && !!list.value && !list.value.every(matchesScheme)),
    isTopShown,
    isColorNamed,
    price,
    markOf,
    loadingAt: (level: keyof MatLevels) =>
      loadingIndexIn(current.value?.path[level], current.value?.applied[level], taps.pendingIndex(level)),
    /** All parts, with the shop's current prices. */
    partsWithPrices,

    /**
     * Returns false if there are no parts to show, for example because loading failed. An error message has been shown
     * then.
     */
    async enter() {
      if (!(await plans.isReady())) return false
      if (!list.value) await taskRunner.run(loadParts)
      return !!list.value
    },
    setPart: (to: number) =>
      taps.run('part', to, () => {
        const part = list.value?.[to]
        if (!part) return
        const mat = loadedParts.value!
        const isMissing = part.hasFailed && !part.path.color
        const isAgain = to === index.value && mat.look.mode === '360' && !isMissing
        if (isAgain && part.named === 'gb' && part.layer) return removePart(mat, part)
        if (isAgain && part.named === 'pk' && part.layer) part.isHidden = true
        else return markWhileLoading(index, to, taskRunner, (task) => openPart(task, mat, part))
      }),
    setLevel(level: 'option' | 'texture', to: number) {
      const part = current.value
      if (part) return taps.run(level, to, choose(part, level, to))
    },
    setColor(to: number) {
      const part = current.value
      if (part) taps.tap('color', to, choose(part, 'color', to))
    },
  })
}
export type MatParts = ReturnType<typeof useMatParts>
