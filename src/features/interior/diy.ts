import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskLine } from '@/editor/taskLine'
import type { LayeredLook } from '@/engine/panorama/types'
import { type LayerChoice, layerChoice } from '@/features/stills/layerName'
import { typeIdToType } from '@/net/attributeTypes'
import { wordOf } from '@/net/reply'
import { type Desk, refuseMismatch } from './desk'
import type { Frame, Taps } from './frame'
import { useLastColor } from './lastColor'
import type { Look } from './look'
import { matchWheelFaces, offeredMaterials } from './materials'
import type { Panorama } from './panorama'
import { layerKey } from './paths'
import type { PlanTree } from './planTree'
import type { InteriorPrices } from './prices'
import { dress, isMaterialOf, isSamePiece, overBottom, presetOf, sortItems } from './rules'
import type {
  ColorSystem,
  DiyColor,
  DiyMaterial,
  DiyPart,
  DiyPartChild,
  DiyPartGroup,
  HueGroupItem,
  VrAttrs,
} from './types'
import type { Zones } from './zones'

/** A part while it is being dressed: what the server offers for it, and what staff have opened and touched. */
interface PartState {
  part: DiyPart
  /** The look holds something of it. */
  show: boolean
  group: DiyPartGroup[]
  group_index: number
  child: DiyPartChild[]
  child_index: number
  is_childClick: boolean
  is_thirdClick: boolean
  is_move: boolean
}
const untouched = (part: DiyPart): PartState => ({
  part,
  show: false,
  group: [],
  group_index: 0,
  child: [],
  child_index: -1,
  is_childClick: false,
  is_thirdClick: false,
  is_move: false,
})

/** Swatch of a colour that the look wears, offered when the look is saved. */
export interface SaveColorCard {
  id: string
  image_path: string
  named: string
}

const ATTR = { subPart: 3, color: 5 } as const
const PROGRESS = '正在切换DIY数据'
const NO_DATA = '该部位暂无数据'

interface Around {
  frame: Frame
  taps: Taps
  look: Look
  panorama: Panorama
  prices: InteriorPrices
  tree: PlanTree
  zones: Zones
  line: TaskLine
}

/** Dressing the interior part by part: part, sub-part, material, colour. */
export function useDiy(desk: Desk, around: Around) {
  const { engine, host, ui, edition, paths } = desk
  const { frame, taps, look, panorama, prices, tree, zones, line } = around
  const isDirect = edition.diy.flow !== 'guided'
  const isPlain = edition.diy.colors === 'plain'
  const parts = ref<PartState[]>([])
  const part_index = ref(0)
  const current = computed(() => parts.value[part_index.value])
  const subPart = computed(() => current.value?.child[current.value.child_index])

  const third = shallowRef<DiyMaterial[]>([])
  const third_index = ref(-1)
  const next_type_title = ref('')
  const material = computed(() => third.value[third_index.value])
  const colorSystem = shallowRef<ColorSystem[]>([])
  const colorSystem_index = ref(0)
  const diyColors = computed(() => colorSystem.value[colorSystem_index.value]?.data ?? [])
  const diyColors_index = ref(-1)
  const diyColorShow = ref(false)

  /** The first entry of each level on the way down to the colours, by the level's name. */
  let passedLevels: Record<string, number> = {}

  /** False while a sub-part's materials and colours load: parts and sub-parts then take no taps. */
  const clickAttr = ref(true)
  const is_move = ref(false)
  const lastColor = useLastColor(edition.diy.lastColor)
  /** Material of the last colour that was applied anywhere. */
  let lastMtlsId: number | undefined
  /** The steering wheel's B face was painted by hand and no longer follows its A face. */
  let bm_lock = false

  /** The look as its layers were first laid: what a repaint doesn't change comes from here. */
  let hueGroup: HueGroupItem[] = []
  /** The look as the engine shows it. */
  const layered = shallowRef<LayeredLook>({ layers: [] })
  const colors = computed(() => {
    const cards = new Map<string, SaveColorCard>()
    for (const { type_named, attr_name3, attr_name5: named, cover_path5: image_path = '' } of look.items)
      if (named && !cards.has(named))
        cards.set(named, { id: `${type_named}-${attr_name3}`, image_path, named })
    return [...cards.values()]
  })

  const isFirst = () => panorama.shown !== 'parts'
  const itemOf = (part: DiyPart, child: DiyPartChild, items = look.items) =>
    items.find(isSamePiece(part, child))

  async function enter(task: Task) {
    task.progress(`${PROGRESS} `)
    if (look.listArr.length === 0 && !(await zones.initHue(task))) return
    const items = isDirect ? zones.chosenItems(task) : look.listArr
    if (!items) return
    look.items = items
    parts.value = (tree.current?.parts.types ?? []).map(untouched)
    // Parts that the look leaves as they are don't stand in the column.
    const isWorn = ({ part }: PartState) => look.items.some(({ type_named }) => type_named === part.named)
    const keepsPart = isDirect && !!current.value && isWorn(current.value)
    await takeNoTaps(task, () =>
      openPart(task, keepsPart ? part_index.value : Math.max(0, parts.value.findIndex(isWorn))),
    )
  }

  async function offerOf<Entry>(
    task: Task,
    level: number,
    currentId: number,
    more: Record<string, number> = {},
  ) {
    const view = tree.current?.views[0]?.view.id
    const body = {
      product_id: host.productId(),
      plan_id: tree.current?.plan.id,
      need_attr_type: level,
      type_id: current.value?.part.id,
      view,
      current_id: currentId,
      ...(isPlain && { product_named: host.productNamed(), plan_named: tree.current?.plan.named }),
      ...more,
    }
    const answer = await desk.ask('getVrAttrs', body, task)
    const attrs = answer.ok ? (answer.data as VrAttrs<Entry> | null) : undefined
    return { attrs: attrs?.data?.length ? attrs : undefined, text: answer.ok ? '' : wordOf(answer) }
  }

  /** Every tap begins a walk of its own; what the one before still loads is dropped. */
  const walk = (step: (task: Task) => Promise<void>) =>
    void line.run(async (task) => {
      lastColor.isLastAction = false
      task.busy('加载中')
      await takeNoTaps(task, () => step(task))
      if (task.isCurrent()) lastColor.isLastAction = false
    })

  /** However a step ends, the panels take taps again. */
  async function takeNoTaps(task: Task, step: () => Promise<void>) {
    try {
      await step()
    } finally {
      if (task.isCurrent()) clickAttr.value = true
    }
  }

  async function openPart(task: Task, index: number) {
    part_index.value = index
    frame.showMenus = true
    third.value = []
    showColors([])
    const state = current.value
    if (!state) return firstLoad(task)
    const pose = presetOf(state.part, tree.current?.parts.product)
    if (pose) engine.pose(pose)

    const { attrs, text } = await offerOf<DiyPartChild>(task, ATTR.subPart, tree.current!.views[0]!.view.id)
    if (!task.isCurrent()) return
    if (!attrs) {
      ui.toast(text || '该分类暂无部位数据')
      return isFirst() ? firstLoad(task) : undefined
    }
    const groups = attrs.group ?? []
    state.group = groups.length > 1 ? groups : []
    state.group_index = 0
    await openChildren(task, state.group[0]?.child ?? attrs.data)
  }

  async function openChildren(task: Task, children: DiyPartChild[]) {
    const state = current.value!
    state.child = children
    state.child_index = -1
    showColors([])
    third.value = []
    if (isFirst()) {
      await firstLoad(task)
      if (!isDirect || isFirst() || !task.isCurrent()) return
    }
    if (isDirect || state.is_childClick) return openChild(task, 0)
    lastColor.hide()
  }

  async function openChild(task: Task, index: number) {
    const state = current.value
    if (!state?.child[index]) return
    task.busy(edition.diy.busyText)
    lastColor.offerFor(state.part)
    clickAttr.value = false
    showColors([])
    third.value = []
    state.child_index = index
    state.is_childClick = true
    await getPartThird(task)
  }

  /** Materials of the open sub-part. Levels between the two are passed through their first entry. */
  async function getPartThird(task: Task) {
    const { part, is_thirdClick } = current.value!
    const child = subPart.value!
    const level = child.next_attr_type_id
    if (!level) return task.stop('该部位未设置属性')
    const passed = new Set<number>()
    passedLevels = {}
    let id = child.id
    let offered: DiyMaterial[] | undefined
    while (!offered) {
      passed.add(id)
      const { attrs, text } = await offerOf<DiyMaterial>(task, level, id, passedLevels)
      if (!task.isCurrent()) return
      if (!attrs) return task.stop(text || NO_DATA)
      next_type_title.value = attrs.attr_type_title
      if (isPlain) passedLevels[typeIdToType(attrs.attr_type_id)!] = attrs.data[0]!.id
      if (attrs.attr_type_id === level || attrs.attr_type_id === ATTR.color) offered = attrs.data
      else id = attrs.data[0]!.id
      if (!offered && passed.has(id)) return task.stop(NO_DATA)
    }
    if (edition.diy.filter !== 'none') {
      const account = host.account()
      const accountId = account ? account.factory?.id : undefined
      offered = offeredMaterials(offered, { part, top: tree.current?.top, accountId }, edition.diy.filter)
    }
    if (offered.length === 0) return task.stop(NO_DATA)
    third.value = child.named === 'bm' ? matchWheelFaces(offered, look.items) : offered
    await prices.loadMaterials({ plan: tree.current!.plan, part, subPart: child }, third.value, task)
    if (!task.isCurrent()) return

    const item = itemOf(part, child)
    if (!item) return task.stop('暂无对应部位')
    nudge()
    const own = third.value.findIndex((entry) => isMaterialOf(item, entry))
    if (isDirect) return openMaterial(task, edition.diy.flow === 'open' ? 0 : Math.max(0, own))
    // A part that nobody has touched shows its materials without a choice.
    third_index.value = is_thirdClick ? own : -1
    if (third_index.value >= 0) return openMaterial(task, third_index.value)
    if (isFirst()) return firstLoad(task)
    const last = third.value.findIndex((entry) => entry.id === lastMtlsId)
    if (last >= 0) await openMaterial(task, last)
  }

  /** On a low screen the panel widens for a moment, once for each part. */
  function nudge() {
    const state = current.value!
    if (state.is_move) return
    is_move.value = state.is_move = true
    setTimeout(() => (is_move.value = false), 1000)
  }

  async function openMaterial(task: Task, index: number) {
    if (lastColor.isLastAction && third_index.value === index) return openLastSystem(task)
    showColors([])
    third_index.value = index
    current.value!.is_thirdClick = true
    notePrice()
    await getPartColor(task)
  }

  /** The shop's own price of a material, as the look's list keeps it. */
  function priceTag({ id }: DiyMaterial) {
    const price = prices.materials.of(id)
    return { factory_price: price?.price || undefined, price_id: price?.price ? price.id : undefined }
  }

  /** What the sub-part wears already has a price as soon as its material is opened. */
  function notePrice() {
    const item = subPart.value && itemOf(current.value!.part, subPart.value)
    const chosen = material.value
    if (!item || !chosen || !isMaterialOf(item, chosen) || !prices.materials.of(chosen.id)?.price) return
    look.items = look.items.map((entry) => (entry === item ? { ...entry, ...priceTag(chosen) } : entry))
  }

  async function getPartColor(task: Task) {
    const more = isPlain ? passedLevels : { body: subPart.value!.id, is_color_series: 1 }
    const { attrs, text } = await offerOf<ColorSystem | DiyColor>(task, ATTR.color, material.value!.id, more)
    if (!task.isCurrent()) return
    if (!attrs) return task.stop(text || '该部位暂无颜色数据')
    const systems = isPlain ? [{ data: attrs.data }] : attrs.data
    showColors(systems as ColorSystem[])
    if (lastColor.isLastAction) return openLastSystem(task)
    const own = colorSystem.value.findIndex((system) => system.data.some(isOwnColor))
    setColorSystem(Math.max(0, own))
    const item = itemOf(current.value!.part, subPart.value!)
    if (edition.diy.flow === 'direct' && item && !isMaterialOf(item, material.value!)) await paint(task, 0)
  }

  function showColors(systems: ColorSystem[]) {
    colorSystem.value = systems
    colorSystem_index.value = 0
    diyColors_index.value = -1
    diyColorShow.value = systems.length > 0
  }

  /** The colour that the open sub-part wears now. */
  function isOwnColor(color: DiyColor): boolean {
    const item = current.value && subPart.value && itemOf(current.value.part, subPart.value)
    return !!item && !!material.value && isMaterialOf(item, material.value) && color.named === item.attr_name5
  }

  function setColorSystem(index: number) {
    colorSystem_index.value = index
    diyColorShow.value = true
    diyColors_index.value = diyColors.value.findIndex(isOwnColor)
  }

  async function openLastSystem(task: Task) {
    const wanted = lastColor.lastArray
    const system = colorSystem.value.findIndex(({ id }) => id === wanted?.system_id)
    if (system < 0) return task.stop('当前部位没有对应色系')
    setColorSystem(system)
    const color = diyColors.value.findIndex(
      ({ id, named }) => id === wanted?.color_id && named === wanted.color_named,
    )
    if (color < 0) return task.stop('当前部位没有对应颜色')
    await paint(task, color)
  }

  async function paint(task: Task, index: number) {
    const { part } = current.value!
    const child = subPart.value
    const chosen = material.value
    const system = colorSystem.value[colorSystem_index.value]
    const color = diyColors.value[index]
    const base = child && itemOf(part, child, hueGroup)
    if (!child || !chosen || !system || !color || !base) return task.stop('暂无对应部位')
    frame.showMore = false
    const before = diyColors_index.value
    diyColors_index.value = index

    const choice: LayerChoice = {
      ...layerChoice(base),
      [chosen.attr_type_id]: chosen.named,
      [color.attr_type_id]: color.named,
    }
    const item = itemOf(part, child)
    const isNewMaterial = !!item && !isMaterialOf(item, chosen)
    const isFollowed = child.named === 'am' && (isNewMaterial || !bm_lock)
    const dressed =
      isFollowed && look.items.some(isSamePiece(part, { named: 'bm' })) ? ['am', 'bm'] : [child.named]
    if (!(await repaint(part, dressed, choice))) {
      if (task.isCurrent()) diyColors_index.value = before
      return
    }
    lastMtlsId = chosen.id
    if (child.named === 'bm') bm_lock = true
    else if (isFollowed) bm_lock = false

    const own = priceTag(chosen)
    look.items = look.items.map((entry) =>
      entry.type_named === part.named && dressed.includes(entry.attr_name3)
        ? { ...dress(entry, chosen, color, entry.attr_name3 === 'dc' ? edition.diy.bottomLevel : 4), ...own }
        : entry,
    )
    lastColor.remember(part, child, chosen, system, color)
  }

  /** All of these pieces or none. */
  async function repaint(part: DiyPart, subParts: string[], choice: LayerChoice) {
    const painted = subParts.map((subPart) => ({
      key: layerKey(part.named, subPart),
      ...paths.layer(edition.diy.repaintRoot, tree.current!.plan, part.named, { ...choice, 3: subPart }),
    }))
    if (!(await engine.swapLayers(painted))) return false
    const { base, layers } = layered.value
    layered.value = {
      base,
      layers: layers.map((layer) => painted.find(({ key }) => key === layer.key) ?? layer),
    }
    return true
  }

  /** Lays the whole look, part by part, over the unchanged interior. */
  async function firstLoad(task: Task) {
    const shown = tree.current
    if (!shown) return task.stop('该方案暂无DIY搭配')
    const sorted =
      edition.diy.stack === 'listed' ? overBottom(look.items) : sortItems(look.items, shown.parts.parts)
    if (!sorted) return refuseMismatch(task, ui)
    for (const state of parts.value) state.show = sorted.some((item) => item.type_named === state.part.named)
    if (sorted.length === 0) return task.stop('该方案暂无DIY搭配')

    look.items = hueGroup = sorted
    layered.value = {
      base: paths.bareInterior(shown.views[0]),
      layers: sorted.map((item) => ({
        key: layerKey(item.type_named, item.attr_name3),
        ...paths.layer(edition.diy.firstRoot, shown.plan, item.type_named, layerChoice(item)),
      })),
    }
    await panorama.showLayers(layered.value, 'parts', PROGRESS)
  }

  return reactive({
    parts,
    part_index,
    current,
    subPart,
    third,
    third_index,
    next_type_title,
    colorSystem: computed(() => (isPlain ? [] : colorSystem.value)),
    colorSystem_index,
    diyColors,
    diyColors_index,
    diyColorShow,
    colorTitle: computed(() => diyColors.value[diyColors_index.value]?.title),
    clickAttr,
    is_move,
    lastColor,
    layered,
    colors,

    enter,
    setPart(index: number) {
      taps.tap(
        'part',
        index,
        () => {
          if (clickAttr.value) walk((task) => openPart(task, index))
        },
        500,
      )
    },
    setPartGroup(index: number) {
      const group = current.value?.group[index]
      if (!clickAttr.value || !group) return
      taps.cancel()
      current.value!.group_index = index
      walk((task) => openChildren(task, group.child))
    },
    setPartChild(index: number) {
      if (!clickAttr.value) return
      taps.cancel()
      walk((task) => openChild(task, index))
    },
    setPartThird(index: number) {
      taps.tap('material', index, () => walk((task) => openMaterial(task, index)))
    },
    /** A tap on the open system opens or closes its colours. */
    setColorSystem(index: number) {
      if (index === colorSystem_index.value) diyColorShow.value = !diyColorShow.value
      else setColorSystem(index)
    },
    setPartColor(index: number) {
      taps.tap('color', index, () => {
        // A sub-part that was still loading starts over: its colours were not on offer yet.
        walk((task) => (clickAttr.value ? paint(task, index) : getPartThird(task)))
      })
    },
    /** Dresses the open sub-part in the colour on offer. */
    setLastColor() {
      const wanted = lastColor.lastArray
      const index = third.value.findIndex(
        ({ id, named }) => id === wanted?.third_id && named === wanted.third_named,
      )
      if (index < 0) {
        ui.toast('当前部位没有对应款式和颜色')
        return
      }
      taps.cancel()
      walk((task) => {
        lastColor.isLastAction = true
        return openMaterial(task, index)
      })
    },
    /** Back to the plans: what was opened and touched is forgotten. */
    leave() {
      parts.value = []
      if (!isDirect) part_index.value = 0
      third.value = []
      showColors([])
      clickAttr.value = true
      is_move.value = false
      lastColor.clear()
    },
  })
}
export type Diy = ReturnType<typeof useDiy>
