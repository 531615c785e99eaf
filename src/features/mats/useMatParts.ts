import { computed, reactive, ref, shallowReactive } from 'vue'
import { busyIn, chosenOf, goDown, placeIn, tappedIn } from '@/editor/choices'
import type { PutOn, Task } from '@/editor/taskLine'
import { loadAll } from '@/features/stills/pictures'
import { useAppliedValue } from '@/features/stills/useAppliedValue'
import type { Dressed } from '@/features/stills/useStills'
import type { MatDesk } from './desk'
import { type LastNamed, ownLayer } from './layers'
import { isTop, type MatLevels, type MatLook, type MatPart } from './look'
import { isAsPlanned } from './picks'
import type { MatPartRecord } from './types'
import { countPrice, type DividedMat, type Dressing, gone, wayDown } from './way'

/** High side and inlay: only some schemes have them. */
const OPTIONAL_PARTS = [232, 209]
const NOT_DIVIDED = '该方案暂不支持DIY'

interface Around extends Pick<Dressed, 'plans' | 'line'> {
  /** The scheme on screen, or why there is none to dress. */
  wornLook(): { ok: true; look: MatLook } | { ok: false; text: string; durationMs: number }
}

/** Dressing a mat part by part. Some parts go with some others only. */
export function useMatParts(desk: MatDesk, { plans, line, wornLook }: Around) {
  const { edition, ask, taps, ui, onLook } = desk
  const divided = useAppliedValue<DividedMat>(plans)
  const list = computed(() => divided.value?.parts)
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])
  /** The picture shows the parts in place of the scheme. */
  const isSeen = ref(false)
  const isTopShown = ref(true)
  /** The latest pick is on screen, under its name. */
  const isColourNamed = ref(false)
  const price = ref<number>()
  const last: LastNamed = {}

  async function takeApart(task: Task): Promise<PutOn | undefined> {
    const worn = wornLook()
    if (!worn.ok) return task.stop(worn.text, worn.durationMs)
    const { look } = worn
    const group = look.scheme.colorGroup ?? []
    if (group.length === 0) return task.stop(NOT_DIVIDED, 3000)
    task.busy('0.01%')
    const records = task.take(await ask('getFootPlanParts', { plan_id: look.plan.id }, task))
    if (!records) return
    if (records.length === 0) return task.stop(NOT_DIVIDED, 3000)
    const mat = { look, parts: records.map((record) => partOf(look, record)) }
    await loadAll(
      mat.parts.flatMap(({ layer }) => layer ?? []),
      (ended, all) => {
        if (ended < all) task.busy(`${((ended / (all - 1)) * 100).toFixed(2)}%`)
      },
    )
    if (!task.isCurrent()) return
    const open = await openPart(task, mat, mat.parts[0]!)
    return () => {
      divided.value = mat
      isSeen.value = edition.cuts
      isTopShown.value = true
      isColourNamed.value = false
      price.value = undefined
      index.value = 0
      open?.()
    }
  }

  function partOf(look: MatLook, record: MatPartRecord): MatPart {
    const id = Number(record.attr_id)
    const own = look.scheme.colorGroup?.find(({ attr_id3 }) => Number(attr_id3) === id)
    return shallowReactive({
      ...record,
      own,
      isOffered: look.mode === 'pm' || !!own || !OPTIONAL_PARTS.includes(id),
      layer: own?.image_path ? ownLayer(look, own.image_path) : undefined,
      isLifted: false,
      listed: own && { ...own },
      path: {},
      worn: {},
    })
  }

  /** Goes on where the part's lists end, unless the rest is left to staff. */
  async function openPart(task: Task, mat: DividedMat, part: MatPart): Promise<PutOn | undefined> {
    const { option, colour } = part.path
    const levels = Object.values(part.path)
    // Prices are known for one part at a time.
    if (option && (colour || (!part.isLost && levels.some(({ index }) => index < 0))))
      return desk.beforeOptions(mat.look, part, option.items, task)
    // Everything is asked for in the view from which the bottom was photographed.
    const isAskable =
      mat.look.mode === 'pm' ? part.own && !colour : mat.parts.some(({ named, own }) => named === 'dc' && own)
    if (isAskable) return goDown(task, wayOf(mat, part), part.path)
  }

  const wayOf = (mat: DividedMat, part: MatPart) => wayDown(desk, mat, part, last, put)
  function put({ changes, price: counted, colour, isFound }: Dressing) {
    for (const [part, change] of changes) {
      Object.assign(part, change)
      if (change.layer && isTop(part)) isTopShown.value = true
    }
    price.value = counted
    if (!colour || isFound) isSeen.value = true
    isColourNamed.value = !!isFound
    onLook()
    // The shop makes it all the same.
    if (colour && !isFound) ui.toast('该颜色暂无效果图', 3000)
    else if (colour && edition.tellsColours) ui.toast(colour.title, 3000)
  }

  /** The parts as lists tell of them: what the shop asks for one may have come, or changed, since it was put on. */
  const asListed = (): MatPart[] | undefined =>
    list.value?.map((part) => {
      const option = chosenOf(part.worn.option)
      if (edition.generation === 1 || !part.listed || !option) return { ...part }
      const own = desk.shopPriceOf(divided.value!.look, part, option.id)
      const price = { price: own?.price || 0, price_id: own?.price ? own.id : undefined }
      return { ...part, listed: { ...part.listed, ...price } }
    })

  function choose(part: MatPart, at: keyof MatLevels, to: number) {
    const mat = divided.value!
    const tapped = tappedIn(() => part.path, at, to)
    return () => line.run((task) => goDown(task, wayOf(mat, part), tapped()))
  }
  const takeOut = (mat: DividedMat, part: MatPart) =>
    line.run(async (task) => {
      const changes = new Map([[part, gone(part)]])
      const price = await countPrice(desk, mat, changes, task)
      return () => put({ changes, price })
    })

  /** Of what lies open, what the current part wears and shows. */
  function markOf(level: keyof MatLevels): number {
    const part = current.value
    return !part || (part.isLifted && level === 'colour') ? -1 : placeIn(part.path[level], part.worn[level])
  }

  return reactive({
    list,
    index,
    current,
    isSeen: computed(() => !!divided.value && isSeen.value),
    isChanged: computed(() => isSeen.value && !!list.value && !list.value.every(isAsPlanned)),
    isTopShown,
    isColourNamed,
    price,
    markOf,
    busyAt: (level: keyof MatLevels) =>
      busyIn(current.value?.path[level], current.value?.worn[level], taps.underWay(level)),
    /** The rows of the look's list. */
    listed: () => asListed()?.flatMap((part) => part.listed ?? []) ?? [],
    asListed,

    /** False when there is nothing to dress, which staff have been told. */
    async enter() {
      if (!(await plans.isReady())) return false
      if (!list.value) await line.run(takeApart)
      return !!list.value
    },
    setPart: (to: number) =>
      taps.run('part', to, () => {
        const part = list.value?.[to]
        if (!part) return
        const mat = divided.value!
        const isMissing = part.isLost && !part.path.colour
        const isAgain = to === index.value && mat.look.mode === '360' && !isMissing
        index.value = to
        if (isAgain && part.named === 'gb' && part.layer) return takeOut(mat, part)
        if (isAgain && part.named === 'pk' && part.layer) part.isLifted = true
        else return line.run((task) => openPart(task, mat, part))
      }),
    setLevel(level: 'option' | 'texture', to: number) {
      const part = current.value
      if (part) return taps.run(level, to, choose(part, level, to))
    },
    setColour(to: number) {
      const part = current.value
      if (part) taps.tap('colour', to, choose(part, 'colour', to))
    },
  })
}
export type MatParts = ReturnType<typeof useMatParts>
