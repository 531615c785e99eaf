import { computed, reactive, ref, shallowRef } from 'vue'
import { pathTo, selectedItem, resolveCascade, type Path, tappedPath, type Cascade } from '@/editor/cascade'
import type { Commit, Task, TaskRunner } from '@/editor/taskRunner'
import { ATTR, typeIdToType } from '@/net/attributeTypes'
import type { InteriorContext } from './editorContext'
import { type DiyLook, PROGRESS } from './diyLook'
import type { PageState, Taps } from './pageState'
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

/** The lists that lead to a color; each depends on the choice in the list before. */
interface Levels {
  subPart: DiyPartChild
  material: DiyMaterial
  system: ColorSystem
  color: DiyColor
}
/** The open part with its lists. */
interface OpenPart {
  part: DiyPart
  /** Groups of sub-parts. Empty unless the part has several. */
  groups: DiyPartGroup[]
  group: number
  path: Path<Levels>
  materialsTitle: string
  /** The ids chosen on the levels down to the materials. Editions with plain colors send them with each request. */
  passed: Record<string, number>
}

const NO_DATA = '该部位暂无数据'
const WIDENED_MS = 1000

interface InteriorPartsDeps {
  pageState: PageState
  taps: Taps
  look: Look
  prices: InteriorPrices
  tree: PlanTree
  zones: Zones
  diyLook: DiyLook
  taskRunner: TaskRunner
}

/** The parts menu: staff choose a part, then its sub-part, material, color system and color. */
export function useInteriorParts(editorContext: InteriorContext, deps: InteriorPartsDeps) {
  const { engine, host, edition } = editorContext
  const { pageState, taps, look, prices, tree, zones, diyLook, taskRunner } = deps
  const { flow } = edition.diy
  const isGuided = flow === 'guided'
  const isPlain = edition.diy.colors === 'plain'
  const lastColor = useLastColor(edition.diy.lastColor)

  /** The parts that the look contains. */
  const list = shallowRef<DiyPart[]>([])
  const open = shallowRef<OpenPart>()
  /** The parts whose sub-parts, materials or panel staff have seen since they opened the menu. */
  const visited = { subParts: new Set<DiyPart>(), materials: new Set<DiyPart>(), panels: new Set<DiyPart>() }
  /** Id of the material that was applied last, on any part. */
  let lastMaterial: number | undefined
  const isColumnOpen = ref(true)
  /** Widens the panel for a moment on low screens, so that staff notice further entries. Once for each part. */
  const isWidened = ref(false)

  async function enter(task: Task): Promise<void> {
    task.progress(`${PROGRESS} `)
    if (look.applied.length === 0 && !(await zones.applySchemeColors(task))) return
    const items = isGuided ? look.applied : zones.chosenItems(task)
    if (!items || !(await diyLook.showItems(task, items))) return
    const isInLook = ({ named }: DiyPart) => look.items.some(({ type_named }) => type_named === named)
    list.value = tree.current!.parts.types.filter(isInLook)
    const previousIndex = isGuided ? -1 : list.value.findIndex(({ id }) => id === open.value?.part.id)
    forget()
    const first = list.value[Math.max(0, previousIndex)]
    const show = first && (await openPart(task, first))
    if (task.isCurrent()) show?.()
  }

  function forget() {
    open.value = undefined
    for (const parts of Object.values(visited)) parts.clear()
  }

  /** Loads the entries of one level. Shows a message and returns undefined if there are none. */
  async function loadAttrs<Entry>(
    task: Task,
    part: DiyPart,
    params: { need_attr_type: number; current_id: number } & Record<string, number>,
    emptyMessage: string,
  ) {
    const { plan, views } = tree.current!
    const body = {
      product_id: host.productId(),
      plan_id: plan.id,
      type_id: part.id,
      view: views[0]!.view.id,
      ...(isPlain && { product_named: host.productNamed(), plan_named: plan.named }),
      ...params,
    }
    const answer = await editorContext.ask('getVrAttrs', body, task)
    const attrs = task.dataOrStop(answer, emptyMessage) as VrAttrs<Entry> | undefined
    return attrs && (attrs.data?.length ? attrs : task.stop(emptyMessage))
  }

  async function openPart(task: Task, part: DiyPart): Promise<Commit | undefined> {
    task.showLoading('加载中')
    const view = tree.current!.views[0]!.view.id
    const params = { need_attr_type: ATTR.part, current_id: view }
    const attrs = await loadAttrs<DiyPartChild>(task, part, params, '该分类暂无部位数据')
    if (!attrs) return
    const groups = (attrs.group?.length ?? 0) > 1 ? attrs.group! : []
    const show = await openGroup(task, { part, groups, group: 0 }, groups[0]?.child ?? attrs.data)
    return () => {
      pageState.isPanelOpen = true
      const pose = presetOf(part, tree.current?.parts.product)
      if (pose) void engine.pose(pose)
      show()
    }
  }

  /** Opens a group with its first sub-part. Guided editions choose none when a part is opened for the first time. */
  async function openGroup(
    task: Task,
    at: Pick<OpenPart, 'part' | 'groups' | 'group'>,
    children: DiyPartChild[] | null,
  ): Promise<Commit> {
    const items = children ?? []
    const next = { ...at, materialsTitle: '', passed: {}, path: { subPart: { items, index: -1 } } }
    const opensFirst = items.length > 0 && (!isGuided || visited.subParts.has(at.part))
    const show = opensFirst && (await resolveCascade(task, cascadeIn(next), { subPart: { items, index: 0 } }))
    return () => {
      open.value = next
      lastColor.hide()
      if (show) show()
    }
  }

  /** Loads the materials of a sub-part. On levels between the two it takes the first entry. */
  async function findMaterials(task: Task, part: DiyPart, { id, next_attr_type_id: level }: DiyPartChild) {
    if (!level) return task.stop('该部位未设置属性')
    const passed: Record<string, number> = {}
    const seen = new Set<number>()
    let current_id = id
    while (!seen.has(current_id)) {
      seen.add(current_id)
      const params = { need_attr_type: level, current_id, ...passed }
      const attrs = await loadAttrs<DiyMaterial>(task, part, params, NO_DATA)
      if (!attrs) return
      const { attr_type_id, attr_type_title: title, data } = attrs
      if (isPlain) passed[typeIdToType(attr_type_id)!] = data[0]!.id
      if (attr_type_id === level || attr_type_id === ATTR.color) return { title, passed, all: data }
      current_id = data[0]!.id
    }
    return task.stop(NO_DATA)
  }

  function filterMaterials(part: DiyPart, materials: DiyMaterial[]) {
    const { filter } = edition.diy
    if (filter === 'none') return materials
    const account = host.account()
    const firmId = account ? account.factory?.id : undefined
    return offeredMaterials(materials, { part, top: tree.current?.top, firmId }, filter)
  }

  /** Loads the lists below a choice. With `wanted`, it selects that color instead of the sub-part's current one. */
  function cascadeIn(at: OpenPart, wanted?: AppliedColor): Cascade<Levels> {
    const { part } = at
    const next = { ...at }
    let showPrices: Commit | undefined
    const subPartMaterial = ({ subPart, material }: Path<Levels>) => ({
      part,
      subPart: selectedItem(subPart)!,
      material: selectedItem(material)!,
    })

    function show(path: Path<Levels>) {
      showPrices?.()
      const { subPart } = subPartMaterial(path)
      if (subPart !== selectedItem(open.value?.path.subPart)) lastColor.onSubPartOpened(part)
      open.value = { ...next, path }
      isColumnOpen.value = true
      visited.subParts.add(part)
      widenBriefly(part)
      if (selectedItem(path.material)) visited.materials.add(part)
    }

    return {
      loadOptions: {
        async material(task, path) {
          task.showLoading(edition.diy.loadingText)
          const { subPart } = subPartMaterial(path)
          const found = await findMaterials(task, part, subPart)
          if (!found) return
          const offered = filterMaterials(part, found.all)
          if (offered.length === 0) return task.stop(NO_DATA)
          const items =
            subPart.named === 'bm'
              ? matchWheelFaces(offered, look.items, diyLook.keepsBackMaterial())
              : offered
          const { plan } = tree.current!
          showPrices = await prices.prepareMaterials({ plan, part, subPart }, items, task)
          Object.assign(next, { materialsTitle: found.title, passed: found.passed })

          const item = diyLook.itemOf(part, subPart)
          if (!item) {
            task.stop('暂无对应部位')
            return { items, index: -1 }
          }
          const currentIndex = items.findIndex((entry) => isMaterialOf(item, entry))
          if (!isGuided) return { items, index: flow === 'open' ? 0 : Math.max(0, currentIndex) }
          // On the first visit the part's own material isn't selected, but the one that was applied last is.
          const index = visited.materials.has(part) ? currentIndex : -1
          return { items, index: index < 0 ? items.findIndex(({ id }) => id === lastMaterial) : index }
        },
        async system(task, path) {
          const { subPart, material } = subPartMaterial(path)
          const more = isPlain ? next.passed : { body: subPart.id, is_color_series: 1 }
          const params = { need_attr_type: ATTR.color, current_id: material.id, ...more }
          const attrs = await loadAttrs<ColorSystem | DiyColor>(task, part, params, '该部位暂无颜色数据')
          if (!attrs) return
          const items = (isPlain ? [{ data: attrs.data }] : attrs.data) as ColorSystem[]
          const isWanted = ({ id, data }: ColorSystem) =>
            wanted
              ? id === wanted.system.id
              : data?.some((color) => diyLook.isApplied({ ...subPartMaterial(path), color }))
          const currentIndex = items.findIndex(isWanted)
          if (wanted && currentIndex < 0) task.stop('当前部位没有对应色系')
          return { items, index: Math.max(0, currentIndex) }
        },
        color(task, path) {
          const system = selectedItem(path.system)!
          const items = system.data ?? []
          if (wanted) {
            const index = items.findIndex(
              ({ id, named }) => id === wanted.color.id && named === wanted.color.named,
            )
            if (index < 0 && system.id === wanted.system.id) task.stop('当前部位没有对应颜色')
            return { items, index }
          }
          const currentIndex = items.findIndex((color) =>
            diyLook.isApplied({ ...subPartMaterial(path), color }),
          )
          // The "direct" flow applies a new material at once, in its first color.
          const appliesFirstColor =
            flow === 'direct' && items.length > 0 && !diyLook.hasMaterial(subPartMaterial(path))
          return { items, index: appliesFirstColor ? 0 : currentIndex }
        },
      },
      openLists: show,
      async prepare(task, path) {
        const [system, color] = [selectedItem(path.system)!, selectedItem(path.color)!]
        const partColor = { ...subPartMaterial(path), color }
        // The sub-part has this color already, so only show the lists.
        if (diyLook.isApplied(partColor)) return () => show(path)
        pageState.isTrayOpen = false
        task.showLoading('加载中')
        if (!(await diyLook.applyColor(task, partColor))) return task.stop('')
        lastMaterial = partColor.material.id
        lastColor.remember({ ...partColor, system })
        return () => show(path)
      },
    }
  }

  /**
   * Returns a function that looks the tapped entry up again when the tap is handled. It returns undefined if another
   * part is open by then, even if that part has an entry of the same name.
   */
  function tapped(name: keyof Levels, index: number) {
    const { part } = open.value!
    const find = tappedPath(() => (open.value?.part === part ? open.value.path : {}), name, index)
    return () => {
      const path = find()
      return path && { at: open.value!, path }
    }
  }
  function choose(name: keyof Levels, index: number) {
    const find = tapped(name, index)
    return () =>
      taskRunner.runCancellable((task) => {
        const found = find()
        if (!found) return
        task.showLoading('加载中')
        return resolveCascade(task, cascadeIn(found.at), found.path)
      })
  }

  function widenBriefly(part: DiyPart) {
    if (visited.panels.has(part)) return
    visited.panels.add(part)
    isWidened.value = true
    setTimeout(() => (isWidened.value = false), WIDENED_MS)
  }

  const colors = computed(() => open.value?.path.color?.items ?? [])
  const color = computed(() => {
    const { part, path } = open.value ?? {}
    const [subPart, material] = [selectedItem(path?.subPart), selectedItem(path?.material)]
    if (!part || !subPart || !material) return -1
    return colors.value.findIndex((entry) => diyLook.isApplied({ part, subPart, material, color: entry }))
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
    /** Index of the open sub-part's current color. */
    color,
    colorTitle: computed(() => colors.value[color.value]?.title),
    isColumnOpen,
    isWidened,
    lastColor,

    enter,
    choosePart(index: number) {
      const part = list.value[index]!
      taps.tap('part', index, () => taskRunner.runCancellable((task) => openPart(task, part)), 500)
    },
    chooseGroup(index: number) {
      const { part, groups } = open.value!
      const at = { part, groups, group: index }
      return taps.run('group', index, () =>
        taskRunner.runCancellable((task) =>
          open.value?.part === part ? openGroup(task, at, groups[index]!.child) : undefined,
        ),
      )
    },
    chooseSubPart: (index: number) => taps.run('subPart', index, choose('subPart', index)),
    chooseMaterial: (index: number) => taps.tap('material', index, choose('material', index)),
    /** Opens a color system. A tap on the open one shows or hides its colors. */
    chooseSystem(index: number) {
      const find = tapped('system', index)
      return taps.run('system', index, () => {
        const { at, path } = find() ?? {}
        if (!at) return
        const { system } = path!
        isColumnOpen.value = system!.index !== at.path.system?.index || !isColumnOpen.value
        open.value = {
          ...at,
          path: { ...path, color: { items: selectedItem(system)?.data ?? [], index: -1 } },
        }
      })
    },
    chooseColor: (index: number) => taps.tap('color', index, choose('color', index)),
    /** Applies the offered color to the open sub-part. */
    applyLastColor: () =>
      taskRunner.runCancellable((task) => {
        taps.cancel()
        const at = open.value!
        const wanted = lastColor.offered!
        const index =
          at.path.material?.items.findIndex(
            ({ id, named }) => id === wanted.material.id && named === wanted.material.named,
          ) ?? -1
        if (index < 0) return task.stop('当前部位没有对应款式和颜色')
        task.showLoading('加载中')
        return resolveCascade(task, cascadeIn(at, wanted), pathTo(at.path, 'material', index))
      }),
    /** Closes the menu. Guided editions also forget which parts were visited. */
    leave() {
      list.value = []
      if (isGuided) forget()
      isWidened.value = false
      lastColor.clear()
    },
  })
}
export type Parts = ReturnType<typeof useInteriorParts>
