import { computed, reactive, ref, shallowReactive } from 'vue'
import { loadingIn, chosenOf, resolveCascade, indexIn, tappedIn } from '@/editor/cascade'
import type { Commit, Task } from '@/editor/taskRunner'
import { loadImages } from '@/features/editor2d/pictures'
import { useAppliedValue } from '@/features/editor2d/useAppliedValue'
import type { Dressed } from '@/features/editor2d/useEditor2dBase'
import type { MatContext } from './editorContext'
import { type LastNamed, ownLayer } from './layers'
import { isTop, type MatLevels, type MatLook, type MatPart } from './look'
import { isAsPlanned } from './picks'
import type { MatPartRecord } from './types'
import {
  loadReferencePrice,
  type MatWithParts,
  type MatUpdate,
  removedPart,
  createCascade,
} from './partCascade'

/** High side and inlay: only some schemes have them. */
const OPTIONAL_PARTS = [232, 209]
const NOT_DIVIDED = '该方案暂不支持DIY'

interface MatPartsDeps extends Pick<Dressed, 'plans' | 'taskRunner'> {
  /** The scheme on screen, or why there is none to dress. */
  appliedLook(): { ok: true; look: MatLook } | { ok: false; text: string; durationMs: number }
}

/** Dressing a mat part by part. Some parts go with some others only. */
export function useMatParts(editorContext: MatContext, { plans, taskRunner, appliedLook }: MatPartsDeps) {
  const { edition, ask, taps, ui, onLook } = editorContext
  const divided = useAppliedValue<MatWithParts>(plans)
  const list = computed(() => divided.value?.parts)
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])
  /** The picture shows the parts in place of the scheme. */
  const arePartsShown = ref(false)
  const isTopShown = ref(true)
  /** The latest pick is on screen, under its name. */
  const isColorNamed = ref(false)
  const price = ref<number>()
  const last: LastNamed = {}

  async function loadParts(task: Task): Promise<Commit | undefined> {
    const applied = appliedLook()
    if (!applied.ok) return task.stop(applied.text, applied.durationMs)
    const { look } = applied
    const group = look.scheme.colorGroup ?? []
    if (group.length === 0) return task.stop(NOT_DIVIDED, 3000)
    task.showLoading('0.01%')
    const records = task.dataOrStop(await ask('getFootPlanParts', { plan_id: look.plan.id }, task))
    if (!records) return
    if (records.length === 0) return task.stop(NOT_DIVIDED, 3000)
    const mat = { look, parts: records.map((record) => partOf(look, record)) }
    await loadImages(
      mat.parts.flatMap(({ layer }) => layer ?? []),
      (ended, all) => {
        if (ended < all) task.showLoading(`${((ended / (all - 1)) * 100).toFixed(2)}%`)
      },
    )
    if (!task.isCurrent()) return
    const open = await openPart(task, mat, mat.parts[0]!)
    return () => {
      divided.value = mat
      arePartsShown.value = edition.cuts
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
      layer: schemeChoice?.image_path ? ownLayer(look, schemeChoice.image_path) : undefined,
      isLifted: false,
      listEntry: schemeChoice && { ...schemeChoice },
      path: {},
      applied: {},
    })
  }

  /** Goes on where the part's lists end, unless the rest is left to staff. */
  async function openPart(task: Task, mat: MatWithParts, part: MatPart): Promise<Commit | undefined> {
    const { option, color } = part.path
    const levels = Object.values(part.path)
    // Prices are known for one part at a time.
    if (option && (color || (!part.hasFailed && levels.some(({ index }) => index < 0))))
      return editorContext.prepareOptionList(mat.look, part, option.items, task)
    // Everything is asked for in the view from which the bottom was photographed.
    const isAskable =
      mat.look.mode === 'pm'
        ? part.schemeChoice && !color
        : mat.parts.some(({ named, schemeChoice }) => named === 'dc' && schemeChoice)
    if (isAskable) return resolveCascade(task, cascadeOf(mat, part), part.path)
  }

  const cascadeOf = (mat: MatWithParts, part: MatPart) =>
    createCascade(editorContext, mat, part, last, applyUpdate)
  function applyUpdate({ changes, price: referencePrice, color, isFound }: MatUpdate) {
    for (const [part, change] of changes) {
      Object.assign(part, change)
      if (change.layer && isTop(part)) isTopShown.value = true
    }
    price.value = referencePrice
    if (!color || isFound) arePartsShown.value = true
    isColorNamed.value = !!isFound
    onLook()
    // The shop makes it all the same.
    if (color && !isFound) ui.toast('该颜色暂无效果图', 3000)
    else if (color && edition.tellsColors) ui.toast(color.title, 3000)
  }

  /** The parts as lists tell of them: what the shop asks for one may have come, or changed, since it was put on. */
  const partsWithPrices = (): MatPart[] | undefined =>
    list.value?.map((part) => {
      const option = chosenOf(part.applied.option)
      if (edition.generation === 1 || !part.listEntry || !option) return { ...part }
      const shopPrice = editorContext.shopPriceOf(divided.value!.look, part, option.id)
      const price = {
        price: shopPrice?.price || 0,
        price_id: shopPrice?.price ? shopPrice.id : undefined,
      }
      return { ...part, listEntry: { ...part.listEntry, ...price } }
    })

  function choose(part: MatPart, at: keyof MatLevels, to: number) {
    const mat = divided.value!
    const tapped = tappedIn(() => part.path, at, to)
    return () => taskRunner.run((task) => resolveCascade(task, cascadeOf(mat, part), tapped()))
  }
  const takeOut = (mat: MatWithParts, part: MatPart) =>
    taskRunner.run(async (task) => {
      const changes = new Map([[part, removedPart(part)]])
      const price = await loadReferencePrice(editorContext, mat, changes, task)
      return () => applyUpdate({ changes, price })
    })

  /** Of what lies open, what the current part wears and shows. */
  function markOf(level: keyof MatLevels): number {
    const part = current.value
    return !part || (part.isLifted && level === 'color') ? -1 : indexIn(part.path[level], part.applied[level])
  }

  return reactive({
    list,
    index,
    current,
    arePartsShown: computed(() => !!divided.value && arePartsShown.value),
    isChanged: computed(() => arePartsShown.value && !!list.value && !list.value.every(isAsPlanned)),
    isTopShown,
    isColorNamed,
    price,
    markOf,
    loadingAt: (level: keyof MatLevels) =>
      loadingIn(current.value?.path[level], current.value?.applied[level], taps.pendingIndex(level)),
    /** The rows of the look's list. */
    listed: () => partsWithPrices()?.flatMap((part) => part.listEntry ?? []) ?? [],
    partsWithPrices,

    /** False when there is nothing to dress, which staff have been told. */
    async enter() {
      if (!(await plans.isReady())) return false
      if (!list.value) await taskRunner.run(loadParts)
      return !!list.value
    },
    setPart: (to: number) =>
      taps.run('part', to, () => {
        const part = list.value?.[to]
        if (!part) return
        const mat = divided.value!
        const isMissing = part.hasFailed && !part.path.color
        const isAgain = to === index.value && mat.look.mode === '360' && !isMissing
        index.value = to
        if (isAgain && part.named === 'gb' && part.layer) return takeOut(mat, part)
        if (isAgain && part.named === 'pk' && part.layer) part.isLifted = true
        else return taskRunner.run((task) => openPart(task, mat, part))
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
