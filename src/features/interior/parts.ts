import { computed, reactive, ref, shallowRef } from 'vue'
import { chooseIn, chosenOf, resolveCascade, type Path, tappedIn, type Cascade } from '@/editor/cascade'
import type { Commit, Task, TaskRunner } from '@/editor/taskRunner'
import { ATTR, typeIdToType } from '@/net/attributeTypes'
import { errorMessage } from '@/net/apiResult'
import type { InteriorContext } from './editorContext'
import { type DiyLook, PROGRESS } from './diyLook'
import type { Frame, Taps } from './pageState'
import { type AppliedColor, useLastColor } from './lastColor'
import type { Look } from './look'
import { matchWheelFaces, offeredMaterials } from './materials'
import type { PlanTree } from './planTree'
import type { InteriorPrices } from './prices'
import { isMaterialOf, presetOf } from './rules'
import type {
  ColorSystem,
  DiyColor,
  DiyMaterial,
  DiyPart,
  DiyPartChild,
  DiyPartGroup,
  VrAttrs,
} from './types'
import type { Zones } from './zones'

/** The way down to a colour. */
interface Levels {
  subPart: DiyPartChild
  material: DiyMaterial
  system: ColorSystem
  color: DiyColor
}
/** The part that lies open, with the lists that staff have opened in it. */
interface OpenPart {
  part: DiyPart
  /** Where a part has many sub-parts they are offered in groups. */
  groups: DiyPartGroup[]
  group: number
  path: Path<Levels>
  materialsTitle: string
  /** The levels that lead to the materials, for servers that want to hear them all. */
  passed: Record<string, number>
}

const NO_DATA = '该部位暂无数据'
const NUDGE_MS = 1000

interface InteriorPartsDeps {
  frame: Frame
  taps: Taps
  look: Look
  prices: InteriorPrices
  tree: PlanTree
  zones: Zones
  dressing: DiyLook
  taskRunner: TaskRunner
}

/** The walk through a part's levels: sub-part, material, colour system, colour. */
export function useInteriorParts(editorContext: InteriorContext, deps: InteriorPartsDeps) {
  const { engine, host, edition } = editorContext
  const { frame, taps, look, prices, tree, zones, dressing, taskRunner } = deps
  const { flow } = edition.diy
  const isGuided = flow === 'guided'
  const isPlain = edition.diy.colors === 'plain'
  const lastColor = useLastColor(edition.diy.lastColor)

  /** Those that the look dresses. */
  const list = shallowRef<DiyPart[]>([])
  const open = shallowRef<OpenPart>()
  /** What staff have been in since they came here. */
  const visited = { subParts: new Set<DiyPart>(), materials: new Set<DiyPart>(), panels: new Set<DiyPart>() }
  /** Of the last colour that was put on anywhere. */
  let lastMaterial: number | undefined
  const isColumnOpen = ref(true)
  /** On a low screen the panel widens for a moment, once for each part, so that staff see there is more. */
  const isNudged = ref(false)

  async function enter(task: Task): Promise<void> {
    task.progress(`${PROGRESS} `)
    if (look.applied.length === 0 && !(await zones.takeScheme(task))) return
    const items = isGuided ? look.applied : zones.chosenItems(task)
    if (!items || !(await dressing.showItems(task, items))) return
    const isDressed = ({ named }: DiyPart) => look.items.some(({ type_named }) => type_named === named)
    list.value = tree.current!.parts.types.filter(isDressed)
    const before = isGuided ? -1 : list.value.findIndex(({ id }) => id === open.value?.part.id)
    forget()
    const first = list.value[Math.max(0, before)]
    const show = first && (await openPart(task, first))
    if (task.isCurrent()) show?.()
  }

  function forget() {
    open.value = undefined
    for (const parts of Object.values(visited)) parts.clear()
  }

  /** What the server offers on a level; nothing, with a word to staff, when that can't be had. */
  async function offerOf<Entry>(
    task: Task,
    part: DiyPart,
    question: { need_attr_type: number; current_id: number } & Record<string, number>,
    nothing: string,
  ) {
    const { plan, views } = tree.current!
    const body = {
      product_id: host.productId(),
      plan_id: plan.id,
      type_id: part.id,
      view: views[0]!.view.id,
      ...(isPlain && { product_named: host.productNamed(), plan_named: plan.named }),
      ...question,
    }
    const answer = await editorContext.ask('getVrAttrs', body, task)
    const attrs = answer.ok ? (answer.data as VrAttrs<Entry> | null) : undefined
    return attrs?.data?.length ? attrs : task.stop((!answer.ok && errorMessage(answer)) || nothing)
  }

  async function openPart(task: Task, part: DiyPart): Promise<Commit | undefined> {
    task.showLoading('加载中')
    const view = tree.current!.views[0]!.view.id
    const question = { need_attr_type: ATTR.part, current_id: view }
    const offer = await offerOf<DiyPartChild>(task, part, question, '该分类暂无部位数据')
    if (!offer) return
    const groups = (offer.group?.length ?? 0) > 1 ? offer.group! : []
    const show = await openGroup(task, { part, groups, group: 0 }, groups[0]?.child ?? offer.data)
    return () => {
      frame.isPanelOpen = true
      const pose = presetOf(part, tree.current?.parts.product)
      if (pose) void engine.pose(pose)
      show()
    }
  }

  /** A part that nobody has touched waits for a tap. */
  async function openGroup(
    task: Task,
    at: Pick<OpenPart, 'part' | 'groups' | 'group'>,
    items: DiyPartChild[],
  ): Promise<Commit> {
    const next = { ...at, materialsTitle: '', passed: {}, path: { subPart: { items, index: -1 } } }
    const goesOn = !isGuided || visited.subParts.has(at.part)
    const show = goesOn && (await resolveCascade(task, cascadeIn(next), { subPart: { items, index: 0 } }))
    return () => {
      open.value = next
      lastColor.hide()
      if (show) show()
    }
  }

  /** Materials of a sub-part. Levels between the two are passed through their first entry. */
  async function findMaterials(task: Task, part: DiyPart, { id, next_attr_type_id: level }: DiyPartChild) {
    if (!level) return task.stop('该部位未设置属性')
    const passed: Record<string, number> = {}
    const seen = new Set<number>()
    let current_id = id
    while (!seen.has(current_id)) {
      seen.add(current_id)
      const question = { need_attr_type: level, current_id, ...passed }
      const offer = await offerOf<DiyMaterial>(task, part, question, NO_DATA)
      if (!offer) return
      const { attr_type_id, attr_type_title: title, data } = offer
      if (isPlain) passed[typeIdToType(attr_type_id)!] = data[0]!.id
      if (attr_type_id === level || attr_type_id === ATTR.color) return { title, passed, all: data }
      current_id = data[0]!.id
    }
    return task.stop(NO_DATA)
  }

  function mayOffer(part: DiyPart, materials: DiyMaterial[]) {
    const { filter } = edition.diy
    if (filter === 'none') return materials
    const account = host.account()
    const accountId = account ? account.factory?.id : undefined
    return offeredMaterials(materials, { part, top: tree.current?.top, accountId }, filter)
  }

  /** With a colour that is `wanted`, that one is looked for in place of the piece's own. */
  function cascadeIn(at: OpenPart, wanted?: AppliedColor): Cascade<Levels> {
    const { part } = at
    const next = { ...at }
    let showPrices: Commit | undefined
    const piece = ({ subPart, material }: Path<Levels>) => ({
      part,
      subPart: chosenOf(subPart)!,
      material: chosenOf(material)!,
    })

    function show(path: Path<Levels>) {
      showPrices?.()
      const { subPart } = piece(path)
      if (subPart !== chosenOf(open.value?.path.subPart)) lastColor.offerFor(part)
      open.value = { ...next, path }
      isColumnOpen.value = true
      visited.subParts.add(part)
      nudge(part)
      if (chosenOf(path.material)) visited.materials.add(part)
    }

    return {
      loadOptions: {
        async material(task, path) {
          task.showLoading(edition.diy.busyText)
          const { subPart } = piece(path)
          const found = await findMaterials(task, part, subPart)
          if (!found) return
          const offered = mayOffer(part, found.all)
          if (offered.length === 0) return task.stop(NO_DATA)
          const items = subPart.named === 'bm' ? matchWheelFaces(offered, look.items) : offered
          const { plan } = tree.current!
          showPrices = await prices.prepareMaterials({ plan, part, subPart }, items, task)
          Object.assign(next, { materialsTitle: found.title, passed: found.passed })

          const item = dressing.itemOf(part, subPart)
          if (!item) {
            task.stop('暂无对应部位')
            return { items, index: -1 }
          }
          const own = items.findIndex((entry) => isMaterialOf(item, entry))
          if (!isGuided) return { items, index: flow === 'open' ? 0 : Math.max(0, own) }
          // A part that nobody has touched shows them without a choice, unless one was used elsewhere just before.
          const index = visited.materials.has(part) ? own : -1
          return { items, index: index < 0 ? items.findIndex(({ id }) => id === lastMaterial) : index }
        },
        async system(task, path) {
          const { subPart, material } = piece(path)
          const more = isPlain ? next.passed : { body: subPart.id, is_color_series: 1 }
          const question = { need_attr_type: ATTR.color, current_id: material.id, ...more }
          const offer = await offerOf<ColorSystem | DiyColor>(task, part, question, '该部位暂无颜色数据')
          if (!offer) return
          const items = (isPlain ? [{ data: offer.data }] : offer.data) as ColorSystem[]
          const isOwn = ({ id, data }: ColorSystem) =>
            wanted ? id === wanted.system.id : data.some((color) => dressing.wears({ ...piece(path), color }))
          const own = items.findIndex(isOwn)
          if (wanted && own < 0) task.stop('当前部位没有对应色系')
          return { items, index: Math.max(0, own) }
        },
        color(task, path) {
          const system = chosenOf(path.system)!
          const items = system.data
          if (wanted) {
            const index = items.findIndex(
              ({ id, named }) => id === wanted.color.id && named === wanted.color.named,
            )
            if (index < 0 && system.id === wanted.system.id) task.stop('当前部位没有对应颜色')
            return { items, index }
          }
          const own = items.findIndex((color) => dressing.wears({ ...piece(path), color }))
          // Some editions put a material on at once, in its first colour.
          const isTaken = flow === 'direct' && !dressing.isMadeOf(piece(path))
          return { items, index: isTaken ? 0 : own }
        },
      },
      openLists: show,
      async prepare(task, path) {
        const [system, color] = [chosenOf(path.system)!, chosenOf(path.color)!]
        const covering = { ...piece(path), color }
        // Merely opened.
        if (dressing.wears(covering)) return () => show(path)
        frame.isTrayOpen = false
        task.showLoading('加载中')
        if (!(await dressing.applyColor(covering))) return task.stop('')
        lastMaterial = covering.material.id
        lastColor.remember({ ...covering, system })
        return () => show(path)
      },
    }
  }

  /** What was tapped. In another part it isn't meant, though that may have a sub-part of the same name. */
  function tapped(name: keyof Levels, index: number) {
    const { part } = open.value!
    const find = tappedIn(() => (open.value?.part === part ? open.value.path : {}), name, index)
    return () => {
      const path = find()
      return path && { at: open.value!, path }
    }
  }
  function choose(name: keyof Levels, index: number) {
    const find = tapped(name, index)
    return () =>
      taskRunner.run((task) => {
        const found = find()
        if (!found) return
        task.showLoading('加载中')
        return resolveCascade(task, cascadeIn(found.at), found.path)
      })
  }

  function nudge(part: DiyPart) {
    if (visited.panels.has(part)) return
    visited.panels.add(part)
    isNudged.value = true
    setTimeout(() => (isNudged.value = false), NUDGE_MS)
  }

  const colors = computed(() => open.value?.path.color?.items ?? [])
  const color = computed(() => {
    const { part, path } = open.value ?? {}
    const [subPart, material] = [chosenOf(path?.subPart), chosenOf(path?.material)]
    if (!part || !subPart || !material) return -1
    return colors.value.findIndex((entry) => dressing.wears({ part, subPart, material, color: entry }))
  })
  return reactive({
    list,
    open,
    part: computed(() => list.value.findIndex(({ id }) => id === open.value?.part.id)),
    subParts: computed(() => open.value?.path.subPart ?? { items: [], index: -1 }),
    materials: computed(() => open.value?.path.material ?? { items: [], index: -1 }),
    systems: computed(() => (isPlain ? [] : (open.value?.path.system?.items ?? []))),
    system: computed(() => open.value?.path.system?.index ?? 0),
    colors,
    /** The one that the open sub-part wears. */
    color,
    colorTitle: computed(() => colors.value[color.value]?.title),
    isColumnOpen,
    isNudged,
    lastColor,

    enter,
    choosePart(index: number) {
      const part = list.value[index]!
      taps.tap('part', index, () => taskRunner.run((task) => openPart(task, part)), 500)
    },
    chooseGroup(index: number) {
      const { part, groups } = open.value!
      const at = { part, groups, group: index }
      return taps.run('group', index, () =>
        taskRunner.run((task) =>
          open.value?.part === part ? openGroup(task, at, groups[index]!.child) : undefined,
        ),
      )
    },
    chooseSubPart: (index: number) => taps.run('subPart', index, choose('subPart', index)),
    chooseMaterial: (index: number) => taps.tap('material', index, choose('material', index)),
    /** A tap on the open system opens or closes its colours. */
    chooseSystem(index: number) {
      const find = tapped('system', index)
      return taps.run('system', index, () => {
        const { at, path } = find() ?? {}
        if (!at) return
        const { system } = path!
        isColumnOpen.value = system!.index !== at.path.system?.index || !isColumnOpen.value
        open.value = { ...at, path: { ...path, color: { items: chosenOf(system)?.data ?? [], index: -1 } } }
      })
    },
    chooseColor: (index: number) => taps.tap('color', index, choose('color', index)),
    /** Dresses the open sub-part in the colour on offer. */
    useLastColor: () =>
      taskRunner.run((task) => {
        taps.cancel()
        const at = open.value!
        const wanted = lastColor.offer!
        const index =
          at.path.material?.items.findIndex(
            ({ id, named }) => id === wanted.material.id && named === wanted.material.named,
          ) ?? -1
        if (index < 0) return task.stop('当前部位没有对应款式和颜色')
        task.showLoading('加载中')
        return resolveCascade(task, cascadeIn(at, wanted), chooseIn(at.path, 'material', index))
      }),
    /** Back to the plans: what was opened is forgotten. */
    leave() {
      list.value = []
      if (isGuided) forget()
      isNudged.value = false
      lastColor.clear()
    },
  })
}
export type Parts = ReturnType<typeof useInteriorParts>
