import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import { latest } from '@/base/latest'
import type { Task, TaskLine } from '@/editor/taskLine'
import { NO_LAYER } from '@/features/covers/parts'
import type { Plans } from '@/features/covers/usePlans'
import { loadAll, probe } from '@/features/stills/pictures'
import type { MatDesk } from './desk'
import { type LastNamed, layerAddress, layerLevels, ownLayer } from './layers'
import { isTop, type MatLook, type MatPart } from './look'
import { isNothing, listedPick, ownFirst, priceFields, priceQuestion } from './picks'
import { colourQuestion, flatColourQuestion, optionQuestion, textureQuestion } from './requests'
import type { MatOption, MatOptions, MatPartRecord } from './types'

/** High side and inlay: only some schemes have them. */
const OPTIONAL_PARTS = [232, 209]
const NOT_DIVIDED = '该方案暂不支持DIY'

interface Around {
  plans: Plans
  line: TaskLine
  /** The scheme on screen, or why there is none to dress. */
  wornLook(): { ok: true; look: MatLook } | { ok: false; text: string; durationMs: number }
}

/** Dressing a mat part by part: material, pattern or texture, then colour. Some parts go with some others only. */
export function useMatParts(desk: MatDesk, { plans, line, wornLook }: Around) {
  const { edition, ask, taps, ui, onLook } = desk
  /** Parts belong to the look that they were taken from: any other scheme on screen drops them. */
  const taken = shallowRef<{ from: Plans['worn']; look: MatLook; parts: MatPart[] }>()
  const isTaken = computed(() => !!taken.value && taken.value.from === plans.worn)
  const list = computed(() => (isTaken.value ? taken.value!.parts : undefined))
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])
  /** The picture shows the parts in place of the scheme. */
  const isSeen = ref(false)
  const isTopShown = ref(true)
  /** The latest pick is on screen, under its name. */
  const isColourNamed = ref(false)
  const price = ref<number>()
  const priceChoice = latest()
  const last: LastNamed = {}

  const around = () => ({ ...taken.value!.look, edition, parts: taken.value!.parts })

  async function takeApart(task: Task) {
    const worn = wornLook()
    if (!worn.ok) return task.stop(worn.text, worn.durationMs)
    const { look } = worn
    const group = look.scheme.colorGroup ?? []
    if (group.length === 0) return task.stop(NOT_DIVIDED, 3000)
    task.busy('0.01%')
    const records = task.take(await ask('getFootPlanParts', { plan_id: look.plan.id }, task))
    if (!records) return
    if (records.length === 0) return task.stop(NOT_DIVIDED, 3000)
    const parts = records.map((record) => partOf(look, record))
    await loadAll(
      parts.flatMap(({ layer }) => layer ?? []),
      (ended, all) => {
        if (ended < all) task.busy(`${((ended / (all - 1)) * 100).toFixed(2)}%`)
      },
    )
    if (!task.isCurrent()) return
    taken.value = { from: plans.worn, look, parts }
    isSeen.value = edition.cuts
    isTopShown.value = true
    isColourNamed.value = false
    price.value = undefined
    await open(task, 0)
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
      option: -1,
      texture: -1,
      colours: [],
      colour: -1,
    })
  }

  /** Goes on where the part's lists end. */
  async function open(task: Task, to: number) {
    index.value = to
    const part = current.value
    if (!part) return
    // Prices are known for one part at a time.
    if (part.options) await desk.beforeOptions(taken.value!.look, part, task)
    if (!task.isCurrent() || part.colours.length > 0) return
    if (taken.value!.look.mode === 'pm') return openFlat(task, part)
    // Everything is asked for in the view from which the bottom was photographed.
    if (!taken.value!.parts.some(({ named, own }) => named === 'dc' && own)) return
    if (part.options) return part.option < 0 ? undefined : choose(task, part, part.option)

    const offer = await offered(task, await askFor(task, optionQuestion(around(), part)))
    if (!offer) return
    const wanted = part.named === 'pk' ? 'attr_id6' : offer.attr_type_id === 7 ? 'attr_id7' : 'attr_id4'
    const { list, hasOwn } = ownFirst(offer.data, part.own?.[wanted])
    part.level = offer.attr_type_id
    part.options = list
    await desk.beforeOptions(taken.value!.look, part, task)
    if (task.isCurrent() && (hasOwn || edition.firstOption === 'put on')) await choose(task, part, 0)
  }

  async function openFlat(task: Task, part: MatPart) {
    if (!part.own) return
    const offer = task.take(await askFor(task, flatColourQuestion(around(), part)))
    if (!offer) return
    const { list, hasOwn } = ownFirst(offer.data, part.own.attr_id5)
    part.colours = list
    if (hasOwn) await paint(task, part, 0)
  }

  const askFor = (task: Task, question: ReturnType<typeof optionQuestion>) => {
    task.busy('加载中')
    return ask('getFootAttrs', question, task)
  }
  function offered(task: Task, answer: Awaited<ReturnType<typeof askFor>>): MatOptions | undefined {
    const offer = task.take(answer)
    return offer && offer.data.length === 0 ? task.stop(edition.texts.noOptions, 3000) : offer
  }

  async function choose(task: Task, part: MatPart, to: number) {
    if (to !== part.option) part.colour = -1
    part.option = to
    if (part.named === 'dc' && edition.bottom !== 'texture') {
      const offer = offered(task, await askFor(task, textureQuestion(around(), part)))
      if (!offer) return
      // Another material keeps the texture, where it has it.
      const { list, hasOwn } = ownFirst(offer.data, part.listed?.attr_id7)
      part.textures = list
      part.texture = hasOwn ? 0 : -1
      if (hasOwn) await chooseTexture(task, part, 0)
      return
    }
    const chosen = part.options?.[to]
    if (isNothing(part, chosen)) {
      part.colours = []
      return takeOut(part)
    }
    if (part.named === 'dc' && !(await followHighSide(task, chosen))) return
    if (part.named === 'mc' && !(await followInlay(task, chosen))) return
    await loadColours(task, part)
  }

  async function chooseTexture(task: Task, part: MatPart, to: number) {
    if (to !== part.texture) part.colour = -1
    part.texture = to
    if (await followHighSide(task, part.textures?.[to])) await loadColours(task, part)
  }

  /** Whether a part goes with what was chosen for another one. False once staff have gone on. */
  async function followHighSide(task: Task, texture: MatOption | undefined) {
    const answer = await ask('showHighSide', { texture: texture?.id }, task)
    return task.isCurrent() && follow('gb', answer.ok && Number(answer.data) === 1)
  }
  async function followInlay(task: Task, material: MatOption | undefined) {
    const answer = await ask('showBlock', { material: material?.id }, task)
    return task.isCurrent() && follow('pk', answer.ok && Number(answer.data) === 1)
  }
  function follow(named: string, goesWithIt: boolean): true {
    const part = list.value?.find((part) => part.named === named)
    if (!part) return true
    part.isOffered = goesWithIt
    if (named === 'pk' && edition.renewsInlays) {
      part.options = undefined
      part.colours = []
    }
    if (!goesWithIt) {
      part.option = -1
      part.colours = []
      takeOut(part)
    }
    return true
  }

  /** The part leaves picture, list and price until it is given a colour again. */
  function takeOut(part: MatPart) {
    part.colour = -1
    if (!part.layer && !part.listed) return
    part.layer = part.listed = undefined
    isSeen.value = true
    onLook()
    void countPrice()
  }

  async function loadColours(task: Task, part: MatPart) {
    const offer = task.take(await askFor(task, colourQuestion(around(), part)))
    // Another option's colours aren't on offer for this one, whatever came.
    part.colours = []
    if (!offer) return
    if (offer.data.length === 0) return task.stop(edition.texts.noColours, 3000)
    const { list, hasOwn } = ownFirst(offer.data, part.own?.attr_id5)
    part.colours = list
    const kept = part.own ? -1 : part.colour
    const first = hasOwn || edition.firstColour === 'put on' ? 0 : -1
    const wanted = list[kept] ? kept : first
    if (wanted >= 0) await paint(task, part, wanted)
  }

  async function paint(task: Task, part: MatPart, to: number) {
    const colour = part.colours[to]
    if (!colour) return
    task.busy('加载中')
    const { look } = taken.value!
    const levels = layerLevels(around(), part, colour, last)
    if (part.named === 'dc' || part.named === 'mc') last[part.named] = levels
    const address = layerAddress(look, levels)
    const isFound = await probe(address, task.signal)
    if (isFound) await loadAll([address])
    if (!task.isCurrent()) return
    const shopPrice = desk.shopPriceOf(part.options?.[part.option]?.id ?? -1)
    part.listed = listedPick({ edition, mode: look.mode }, part, colour, shopPrice)
    part.layer = isFound ? address : NO_LAYER
    part.isLifted = false
    part.colour = to
    if (isTop(part)) isTopShown.value = true
    isColourNamed.value = isFound
    if (isFound) isSeen.value = true
    onLook()
    void countPrice()
    if (!isFound) task.stop('该颜色暂无效果图', 3000)
    else if (edition.tellsColours) ui.toast(colour.title, 3000)
  }

  const listed = () => list.value?.flatMap((part) => part.listed ?? []) ?? []
  /** The reference price of what is listed, on pages that show it all the time. */
  async function countPrice() {
    if (!edition.hasPriceEntry || taken.value?.look.mode === 'pm') return
    const { signal, isCurrent } = priceChoice.next()
    const answer = await ask('priceType', priceQuestion(listed()), { signal })
    if (isCurrent()) price.value = answer.ok ? Number(answer.data.price.price) : undefined
  }

  return reactive({
    list,
    index,
    current,
    isSeen: computed(() => isTaken.value && isSeen.value),
    isTopShown,
    isColourNamed,
    price,
    /** The rows of the look's list. */
    listed,

    /** False when there is nothing to dress, which staff have been told. */
    async enter() {
      if (taps.marked('scheme', -1) >= 0 || !list.value) await plans.goOn(takeApart)
      return !!list.value
    },
    setPart(to: number) {
      taps.cancel()
      const part = list.value?.[to]
      if (!part) return
      const isAgain = to === index.value && taken.value!.look.mode === '360'
      if (isAgain && part.named === 'pk' && part.layer) {
        part.isLifted = true
        part.colour = -1
      } else if (isAgain && part.named === 'gb' && part.layer) takeOut(part)
      else return line.run((task) => open(task, to))
    },
    setOption(to: number) {
      taps.cancel()
      const part = current.value
      return part && line.run((task) => choose(task, part, to))
    },
    setTexture(to: number) {
      taps.cancel()
      const part = current.value
      return part && line.run((task) => chooseTexture(task, part, to))
    },
    setColour(to: number) {
      const part = current.value
      if (part) taps.tap('colour', to, () => void line.run((task) => paint(task, part, to)))
    },
    /** The shop has priced an option: the part that wears it is listed with that. */
    reprice(option: number) {
      const part = current.value
      if (part?.listed?.[`attr_id${part.level as 4 | 6 | 7}`] !== option) return
      part.listed = { ...part.listed, ...priceFields(desk.shopPriceOf(option)) }
      onLook()
    },
    end: priceChoice.end,
  })
}
export type MatParts = ReturnType<typeof useMatParts>
