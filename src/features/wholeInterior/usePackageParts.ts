import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import {
  loadingIndexIn,
  selectedItem,
  resolveCascade,
  type Path,
  tappedPath,
  type Cascade,
} from '@/editor/cascade'
import type { Commit, Task } from '@/editor/taskRunner'
import { stopForMismatch } from '@/features/interior/editorContext'
import { withMaterialAndColor, itemsOfColors, sortItems } from '@/features/interior/rules'
import type { AttrPart, ColorSystem, DiyColor, HueGroupItem } from '@/features/interior/types'
import type { PartGroup } from '@/features/share/content'
import { loadExistingLayers, loadLayers } from '@/features/editor2d/loadLayers'
import { useAppliedValue } from '@/features/editor2d/useAppliedValue'
import type { Editor2dState } from '@/features/editor2d/useEditor2dBase'
import { ATTR } from '@/net/attributeTypes'
import type { PackageContext } from './editorContext'
import { partFiles, packagePartLayers } from './layers'
import type { LineName, PackageAttr, PackageCar, PackageLine, PackagePlan, PackageScheme } from './types'
import { colorOf, type PackageZones } from './usePackageZones'

/** The lists of a part: its materials or textures, then the colors of the chosen one, in groups. */
interface Levels {
  option: PackageAttr
  system: ColorSystem
  color: DiyColor
}
export interface EditedPackagePart {
  /** The applied material and color. */
  item: HueGroupItem
  files: string[]
  /** Attribute level of the part's options. Known once its line was opened. */
  level?: number
  optionsTitle: string
  /** The open lists. */
  path: Path<Levels>
}
export interface EditedLine extends PackageLine {
  parts: EditedPackagePart[]
  /** Groups of parts, for lines with many parts. */
  groups: { title: string; parts: EditedPackagePart[] }[]
}

const LINES: LineName[] = ['zd', 'jd', 'bt', 'ybt', 'mb', 'wxd']
const PROGRESS = '正在加载DIY数据'

/** Lets staff change the material and color of each part, in all product lines of the package. */
export function usePackageParts(
  { ask, ui, taps, onLookChange }: PackageContext,
  deps: Editor2dState & {
    zones: PackageZones
    isThreePiece(): boolean
    showPlace(place: 'trunk' | 'cabin'): void
  },
) {
  const { car, plans, taskRunner, zones, isThreePiece, showPlace } = deps
  const lineSlots = useAppliedValue<(EditedLine | string)[]>(plans)
  const lines = computed(() =>
    lineSlots.value?.filter((line): line is EditedLine => typeof line !== 'string' && line.parts.length > 0),
  )
  /** Staff have applied an option to one of the parts. */
  const hasChanged = ref(false)
  const line = shallowRef<EditedLine>()
  const group = ref(0)
  const current = shallowRef<EditedPackagePart>()
  const areColorsOpen = ref(true)

  /** The car's parts in the order of their layers, and the id of the view that its photos show. */
  let carParts: { carId: number; parts: AttrPart[]; view: number | undefined } | undefined
  async function loadCarParts(task: Task) {
    const carId = car.shape!.id
    if (carParts?.carId !== carId) {
      const response = task.dataOrStop(await ask('getVrPartsAndOthers', { product_id: carId }, task))
      carParts = response && { carId, parts: response.parts ?? [], view: response.views?.[0]?.view.id }
    }
    return carParts
  }

  /** Splits the look into parts and loads their images. */
  async function enter(task: Task): Promise<Commit | undefined> {
    if (lineSlots.value) return () => {}
    task.progress(PROGRESS)
    const zoneList = zones.list ?? (await zones.loadZones(task))
    const carOrder = zoneList && (await loadCarParts(task))
    if (!carOrder) return
    const items = itemsOfColors(zoneList, zoneList.map(colorOf))
    if (typeof items === 'string') return task.stop(items, 2000)
    const sorted = sortItems(items, carOrder.parts, { rows: true })
    if (!sorted) {
      stopForMismatch(task, ui)
      return
    }
    const lines = linesOf(sorted)
    const parts = lines.flatMap((entry) => (typeof entry === 'string' ? [] : entry.parts))
    const isLoaded = await loadLayers(task, Object.values(packagePartLayers(parts)).flat(), (settled, all) =>
      task.progress(`${PROGRESS} ${Math.round((settled / all) * 100)}%`),
    )
    if (!isLoaded) return
    return () => {
      zones.setEditedZones(zoneList, zones.isRecolored)
      lineSlots.value = lines
      line.value = current.value = undefined
      hasChanged.value = false
    }
  }

  /**
   * One entry for each product line of the plan. A line that the scheme doesn't have is only its code, such as "zd".
   */
  function linesOf(items: HueGroupItem[]): (EditedLine | string)[] {
    const { part } = plans.scheme as PackageScheme
    const lineNames = LINES.filter((named) => !isThreePiece() || (named !== 'mb' && named !== 'ybt'))
    return lineNames.map((named) => {
      const record = part?.find((entry) => entry.named === named)
      const lineItems = items.filter((item) => item.type_named === named && item.attr_name2 === 'qp')
      return record ? { ...record, parts: lineItems.map(partOf), groups: [] } : named
    })
  }
  const filesOf = (item: HueGroupItem) => partFiles(car.shape as PackageCar, plans.plan as PackagePlan, item)
  const partOf = (item: HueGroupItem): EditedPackagePart =>
    shallowReactive({ item, files: filesOf(item), optionsTitle: '', path: {} })

  const planParams = () => ({ product_id: car.shape?.id, plan_id: plans.plan?.id })

  async function openLine(task: Task, wanted: EditedLine): Promise<Commit | undefined> {
    task.showLoading('加载中')
    const params = {
      ...planParams(),
      need_attr_type: ATTR.part,
      type_id: wanted.id,
      view: carParts?.view,
      current_id: wanted.parts[0]?.item.attr_id2,
    }
    const response = task.dataOrStop(await ask('getShopAttrs', params, task))
    if (!response) return
    const find = ({ named, next_attr_type_id }: PackageAttr) => {
      const part = wanted.parts.find(({ item }) => item.attr_name3 === named)
      if (part) part.level = next_attr_type_id
      return part
    }
    const groups = response.group ?? []
    wanted.groups =
      groups.length > 1
        ? groups.map(({ attr_group_title, child }) => {
            const members = new Set(child?.map(find))
            return { title: attr_group_title, parts: wanted.parts.filter((part) => members.has(part)) }
          })
        : []
    const isUnknown =
      groups.length <= 1 && ((response.data ?? []) as PackageAttr[]).map(find).includes(undefined)
    if (isUnknown) return task.stop('没有对应部位属性', 2000)
    const open = await openGroup(task, wanted, 0)
    return () => {
      line.value = wanted
      open()
    }
  }

  async function openGroup(task: Task, of: EditedLine, to: number): Promise<Commit> {
    const [first] = of.groups[to]?.parts ?? of.parts
    const open = first && (await openPart(task, first))
    return () => {
      group.value = to
      open?.()
    }
  }

  /** Opens the options of a part and loads its missing lists. The look doesn't change. */
  async function openPart(task: Task, part: EditedPackagePart): Promise<Commit> {
    const { option, color } = part.path
    const applied = option && { ...option, index: appliedOption(part) }
    // Without an applied option, staff have to choose one before colors can be loaded.
    const isComplete = !!color || (!!applied && applied.index < 0)
    const open = isComplete
      ? undefined
      : await resolveCascade(task, createCascade(part, false), applied ? { option: applied } : {})
    return () => {
      current.value = part
      areColorsOpen.value = true
      showPlace(part.item.type_named === 'wxd' ? 'trunk' : 'cabin')
      open?.()
    }
  }

  const isApplied = ({ item, level }: EditedPackagePart, { id }: PackageAttr) =>
    id === (level === ATTR.texture ? item.attr_id7 : item.attr_id4)
  /** Index of the applied option in the open list of a part, or -1. */
  const appliedOption = (part: EditedPackagePart) =>
    part.path.option?.items.findIndex((option) => isApplied(part, option)) ?? -1

  /**
   * With `isTapped`, a chosen option is applied at once, in the part's current color or else in the option's first
   * one.
   */
  function createCascade(part: EditedPackagePart, isTapped: boolean): Cascade<Levels> {
    const { item } = part
    const commonParams = { ...planParams(), view: item.attr_id2, body: item.attr_id3, type_id: item.type_id }
    const isAppliedColor = ({ named }: Levels['color']) => named === item.attr_name5
    const orFirst = (index: number) => (index < 0 && isTapped ? 0 : index)
    const openLists = (path: Path<Levels>) => {
      part.path = path
      areColorsOpen.value = true
    }
    return {
      loadOptions: {
        async option(task) {
          task.showLoading('加载中')
          const params = {
            ...commonParams,
            current_id: item.attr_id3,
            need_attr_type: part.level || ATTR.material,
            pattern: item.attr_id6,
            material: item.attr_id4,
            texture: item.attr_id7,
          }
          const response = task.dataOrStop(await ask('getShopAttrs', params, task))
          if (!response) return
          const items = (response.data ?? []) as PackageAttr[]
          if (items.length === 0) return task.stop('该部位暂无配色', 2000)
          part.optionsTitle = response.attr_type_title
          return { items, index: items.findIndex((option) => isApplied(part, option)) }
        },
        async system(task, { option }) {
          task.showLoading('加载中')
          const params = {
            ...commonParams,
            current_id: selectedItem(option)?.id,
            need_attr_type: ATTR.color,
            is_color_series: 1,
          }
          const response = task.dataOrStop(await ask('getShopAttrs', params, task))
          if (!response) return
          const items = (response.data ?? []) as ColorSystem[]
          if (items.length === 0) return task.stop('该部位暂无色系', 2000)
          return {
            items,
            index: Math.max(
              0,
              items.findIndex(({ data }) => data?.some(isAppliedColor)),
            ),
          }
        },
        color(_, { system }) {
          const items = selectedItem(system)?.data ?? []
          return { items, index: orFirst(items.findIndex(isAppliedColor)) }
        },
      },
      openLists,
      async prepare(task, path) {
        const [option, color] = [selectedItem(path.option), selectedItem(path.color)]
        if (!option || !color) return
        // The part was only opened, so don't change the look.
        if (!isTapped) return () => openLists(path)
        const next = withMaterialAndColor(
          item,
          option,
          color,
          part.level === ATTR.texture ? ATTR.texture : ATTR.material,
        )
        const files = filesOf(next)
        task.showLoading('加载中')
        const found = await loadExistingLayers(task, files)
        if (!found) return
        // The first file shows the front row. The file of the back row may be missing, because a part can be hidden
        // there.
        if (!found[0]) return task.stop('该颜色暂无效果图', 4000)
        const isSame = isApplied(part, option) && isAppliedColor(color)
        return () => {
          openLists(path)
          if (isSame) return
          part.item = next
          part.files = files
          hasChanged.value = true
          onLookChange()
        }
      },
    }
  }
  function choose(part: EditedPackagePart, at: keyof Levels, to: number) {
    const tapped = tappedPath(() => part.path, at, to)
    return () => taskRunner.run((task) => resolveCascade(task, createCascade(part, true), tapped()))
  }

  const option = computed(() => (current.value ? appliedOption(current.value) : -1))
  const colors = computed(() => current.value?.path.color?.items ?? [])
  return reactive({
    lines,
    isChanged: computed(() => !!lineSlots.value && hasChanged.value),
    /** The open line. */
    line,
    group,
    parts: computed(() => line.value?.groups[group.value]?.parts ?? line.value?.parts ?? []),
    current,
    /** Index of the applied option in the open list, or -1. */
    option,
    /**
     * Index of the option that is shown as loading: it was tapped, or it is open and none of its colors is applied.
     */
    loadingOption: computed(() => {
      const open = current.value?.path.option
      return loadingIndexIn(open, open && { ...open, index: option.value }, taps.pendingIndex('option'))
    }),
    colors,
    color: computed(() =>
      current.value?.path.option?.index === option.value
        ? colors.value.findIndex(({ named }) => named === current.value?.item.attr_name5)
        : -1,
    ),
    areColorsOpen,
    layers: computed(() => packagePartLayers(lines.value?.flatMap(({ parts }) => parts) ?? [])),
    /** The lines with the applied option of each part, as shares contain them. */
    shareList: (): (PartGroup | string)[] =>
      (lineSlots.value ?? []).map((entry) => {
        if (typeof entry === 'string') return entry
        const { parts, groups: _, ...record } = entry
        return { ...record, child: parts.map(({ item }) => ({ ...item })) }
      }),

    enter,
    /** Discards the changed parts, because the zones start from the scheme again. */
    clear: () => (lineSlots.value = undefined),
    setLine: (wanted: EditedLine) =>
      taps.run('line', lines.value!.indexOf(wanted), () => taskRunner.run((task) => openLine(task, wanted))),
    /** Shows the list of all lines again. */
    async leaveLine() {
      await taps.flush()
      line.value = current.value = undefined
    },
    setGroup: (to: number) =>
      taps.run('group', to, () => taskRunner.run((task) => openGroup(task, line.value!, to))),
    setPart: (part: EditedPackagePart) =>
      taps.run('part', line.value!.parts.indexOf(part), () => taskRunner.run((task) => openPart(task, part))),
    setOption(to: number) {
      const part = current.value
      if (part) taps.tap('option', to, choose(part, 'option', to), 500)
    },
    /** Opens a group of colors. A tap on the open group shows or hides its colors. */
    setSystem(to: number) {
      const part = current.value
      if (!part) return
      const tapped = tappedPath(() => part.path, 'system', to)
      return taps.run('system', to, () => {
        const path = tapped()
        if (!path) return
        const system = path.system!
        areColorsOpen.value = system.index !== part.path.system!.index || !areColorsOpen.value
        part.path = { ...path, color: { items: selectedItem(system)!.data ?? [], index: -1 } }
      })
    },
    async setColor(to: number) {
      const [part, wanted] = [current.value, colors.value[to]]
      if (!part || !wanted) return
      // If another option was tapped just before, apply it first. The color belongs to that option.
      if (taps.pendingIndex('option') >= 0) await taps.flush()
      const index = colors.value.findIndex(({ named }) => named === wanted.named)
      if (part === current.value && index >= 0) taps.tap('color', index, choose(part, 'color', index))
    },
  })
}
export type PackageParts = ReturnType<typeof usePackageParts>
