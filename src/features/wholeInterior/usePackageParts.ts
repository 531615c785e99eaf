import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import { loadingIn, chosenOf, resolveCascade, type Path, tappedIn, type Cascade } from '@/editor/cascade'
import type { Commit, Task } from '@/editor/taskRunner'
import { refuseMismatch } from '@/features/interior/editorContext'
import { withMaterialAndColor, itemsOfColors, sortItems } from '@/features/interior/rules'
import type { AttrPart, ColorSystem, HueGroupItem } from '@/features/interior/types'
import type { PartGroup } from '@/features/share/content'
import { loadImages, fileExists } from '@/features/editor2d/pictures'
import { useAppliedValue } from '@/features/editor2d/useAppliedValue'
import type { Dressed } from '@/features/editor2d/useEditor2dBase'
import { ATTR } from '@/net/attributeTypes'
import type { PackageContext } from './editorContext'
import { partFiles, packagePartLayers } from './layers'
import type { LineName, PackageAttr, PackageCar, PackageLine, PackagePlan, PackageScheme } from './types'
import { colorOf, type Zones } from './usePackageZones'

/** What a part can be covered with, and the colours that this comes in. */
interface Levels {
  option: PackageAttr
  system: ColorSystem
  color: ColorSystem['data'][number]
}
export interface EditedPackagePart {
  /** What the part wears. */
  item: HueGroupItem
  files: string[]
  /** Level of its coverings, once its line was opened. */
  level?: number
  optionsTitle: string
  /** The lists that lie open. */
  path: Path<Levels>
}
export interface DressedLine extends PackageLine {
  parts: EditedPackagePart[]
  /** Where a line has many parts they are offered in groups. */
  groups: { title: string; parts: EditedPackagePart[] }[]
}

const LINES: LineName[] = ['zd', 'jd', 'bt', 'ybt', 'mb', 'wxd']
const PROGRESS = '正在加载DIY数据'

/** Dressing the interior part by part, over all its product lines. */
export function usePackageParts(
  { ask, ui, taps, onLook }: PackageContext,
  deps: Dressed & { zones: Zones; isThreePiece(): boolean; lookInto(place: 'trunk' | 'cabin'): void },
) {
  const { car, plans, taskRunner: tasks, zones, isThreePiece, lookInto } = deps
  const slots = useAppliedValue<(DressedLine | string)[]>(plans)
  const lines = computed(() =>
    slots.value?.filter((line): line is DressedLine => typeof line !== 'string' && line.parts.length > 0),
  )
  /** Something else than the scheme's own was put on. */
  const hasChanged = ref(false)
  const line = shallowRef<DressedLine>()
  const group = ref(0)
  const current = shallowRef<EditedPackagePart>()
  const isColumnOut = ref(true)

  /** In which order the car's parts are stacked, and from where they are photographed. */
  let known: { of: number; parts: AttrPart[]; view: number | undefined } | undefined
  async function learnCar(task: Task) {
    const of = car.shape!.id
    if (known?.of !== of) {
      const answer = task.dataOrStop(await ask('getVrPartsAndOthers', { product_id: of }, task))
      known = answer && { of, parts: answer.parts ?? [], view: answer.views?.[0]?.view.id }
    }
    return known
  }

  /** Takes the look apart, ready to be drawn. */
  async function enter(task: Task): Promise<Commit | undefined> {
    if (slots.value) return () => {}
    task.progress(PROGRESS)
    const from = zones.list ?? (await zones.load(task))
    const order = from && (await learnCar(task))
    if (!order) return
    const items = itemsOfColors(from, from.map(colorOf))
    if (typeof items === 'string') return task.stop(items, 2000)
    const sorted = sortItems(items, order.parts, { rows: true })
    if (!sorted) {
      refuseMismatch(task, ui)
      return
    }
    const lines = linesOf(sorted)
    const parts = lines.flatMap((entry) => (typeof entry === 'string' ? [] : entry.parts))
    await loadImages(Object.values(packagePartLayers(parts)).flat(), (ended, all) =>
      task.progress(`${PROGRESS} ${Math.round((ended / all) * 100)}%`),
    )
    return () => {
      zones.keep(from, zones.isRecolored)
      slots.value = lines
      line.value = current.value = undefined
      hasChanged.value = false
    }
  }

  /** One slot for each line that the plan dresses; what the scheme lacks stands as its bare code. */
  function linesOf(items: HueGroupItem[]): (DressedLine | string)[] {
    const { part } = plans.scheme as PackageScheme
    const dressed = LINES.filter((named) => !isThreePiece() || (named !== 'mb' && named !== 'ybt'))
    return dressed.map((named) => {
      const record = part.find((entry) => entry.named === named)
      const own = items.filter((item) => item.type_named === named && item.attr_name2 === 'qp')
      return record ? { ...record, parts: own.map(partOf), groups: [] } : named
    })
  }
  const filesOf = (item: HueGroupItem) => partFiles(car.shape as PackageCar, plans.plan as PackagePlan, item)
  const partOf = (item: HueGroupItem): EditedPackagePart =>
    shallowReactive({ item, files: filesOf(item), optionsTitle: '', path: {} })

  const place = () => ({ product_id: car.shape?.id, plan_id: plans.plan?.id })

  async function openLine(task: Task, wanted: DressedLine): Promise<Commit | undefined> {
    task.showLoading('加载中')
    const question = {
      ...place(),
      need_attr_type: ATTR.part,
      type_id: wanted.id,
      view: known?.view,
      current_id: wanted.parts[0]?.item.attr_id2,
    }
    const answer = task.dataOrStop(await ask('getShopAttrs', question, task))
    if (!answer) return
    const find = ({ named, next_attr_type_id }: PackageAttr) => {
      const part = wanted.parts.find(({ item }) => item.attr_name3 === named)
      if (part) part.level = next_attr_type_id
      return part
    }
    const groups = answer.group ?? []
    wanted.groups =
      groups.length > 1
        ? groups.map(({ attr_group_title, child }) => {
            const own = new Set(child.map(find))
            return { title: attr_group_title, parts: wanted.parts.filter((part) => own.has(part)) }
          })
        : []
    const isUnknown = groups.length <= 1 && (answer.data as PackageAttr[]).map(find).includes(undefined)
    if (isUnknown) return task.stop('没有对应部位属性', 2000)
    const open = await openGroup(task, wanted, 0)
    return () => {
      line.value = wanted
      open()
    }
  }

  async function openGroup(task: Task, of: DressedLine, to: number): Promise<Commit> {
    const [first] = of.groups[to]?.parts ?? of.parts
    const open = first && (await openPart(task, first))
    return () => {
      group.value = to
      open?.()
    }
  }

  /** Shows what a part can be covered with; the look stays as it is. */
  async function openPart(task: Task, part: EditedPackagePart): Promise<Commit> {
    const open = part.path.option ? undefined : await resolveCascade(task, createCascade(part, false), {})
    return () => {
      current.value = part
      isColumnOut.value = true
      lookInto(part.item.type_named === 'wxd' ? 'trunk' : 'cabin')
      open?.()
    }
  }

  const isOwn = ({ item, level }: EditedPackagePart, { id }: PackageAttr) =>
    id === (level === ATTR.texture ? item.attr_id7 : item.attr_id4)

  /** A covering that staff have tapped is put on at once, in the part's own colour or else in its first. */
  function createCascade(part: EditedPackagePart, isTapped: boolean): Cascade<Levels> {
    const { item } = part
    const asked = { ...place(), view: item.attr_id2, body: item.attr_id3, type_id: item.type_id }
    const isWorn = ({ named }: Levels['color']) => named === item.attr_name5
    const orFirst = (index: number) => (index < 0 && isTapped ? 0 : index)
    const openLists = (path: Path<Levels>) => {
      part.path = path
      isColumnOut.value = true
    }
    return {
      loadOptions: {
        async option(task) {
          task.showLoading('加载中')
          const question = {
            ...asked,
            current_id: item.attr_id3,
            need_attr_type: part.level || ATTR.material,
            pattern: item.attr_id6,
            material: item.attr_id4,
            texture: item.attr_id7,
          }
          const answer = task.dataOrStop(await ask('getShopAttrs', question, task))
          if (!answer) return
          const items = answer.data as PackageAttr[]
          if (items.length === 0) return task.stop('该部位暂无配色', 2000)
          part.optionsTitle = answer.attr_type_title
          return { items, index: items.findIndex((option) => isOwn(part, option)) }
        },
        async system(task, { option }) {
          task.showLoading('加载中')
          const question = {
            ...asked,
            current_id: chosenOf(option)?.id,
            need_attr_type: ATTR.color,
            is_color_series: 1,
          }
          const answer = task.dataOrStop(await ask('getShopAttrs', question, task))
          if (!answer) return
          const items = answer.data as ColorSystem[]
          if (items.length === 0) return task.stop('该部位暂无色系', 2000)
          return {
            items,
            index: Math.max(
              0,
              items.findIndex(({ data }) => data.some(isWorn)),
            ),
          }
        },
        color(_, { system }) {
          const items = chosenOf(system)?.data ?? []
          return { items, index: orFirst(items.findIndex(isWorn)) }
        },
      },
      openLists,
      async prepare(task, path) {
        const [option, color] = [chosenOf(path.option), chosenOf(path.color)]
        if (!option || !color) return
        // Merely opened.
        if (!isTapped) return () => openLists(path)
        const next = withMaterialAndColor(
          item,
          option,
          color,
          part.level === ATTR.texture ? ATTR.texture : ATTR.material,
        )
        const files = filesOf(next)
        task.showLoading('加载中')
        const answers = await Promise.all(files.map((file) => fileExists(file, task.signal)))
        if (answers.some((answer) => task.dataOrStop(answer) === undefined)) return
        const found = files.filter((_, row) => answers[row]!.ok && answers[row]!.data)
        // A part may well be unseen from the back row.
        if (found[0] !== files[0]) return task.stop('该颜色暂无效果图', 4000)
        await loadImages(found)
        return () => {
          openLists(path)
          part.item = next
          part.files = files
          hasChanged.value = true
          onLook()
        }
      },
    }
  }
  function choose(part: EditedPackagePart, at: keyof Levels, to: number) {
    const tapped = tappedIn(() => part.path, at, to)
    return () => tasks.run((task) => resolveCascade(task, createCascade(part, true), tapped()))
  }

  const option = computed(
    () => current.value?.path.option?.items.findIndex((o) => isOwn(current.value!, o)) ?? -1,
  )
  const colors = computed(() => current.value?.path.color?.items ?? [])
  return reactive({
    lines,
    isChanged: computed(() => !!slots.value && hasChanged.value),
    /** The line whose parts are being dressed. */
    line,
    group,
    parts: computed(() => line.value?.groups[group.value]?.parts ?? line.value?.parts ?? []),
    current,
    /** Of the open lists, what the part wears. */
    option,
    /** Tapped and on its way, or open though none of its colours could be put on. */
    busyOption: computed(() => {
      const open = current.value?.path.option
      return loadingIn(open, open && { ...open, index: option.value }, taps.pendingIndex('option'))
    }),
    colors,
    color: computed(() =>
      current.value?.path.option?.index === option.value
        ? colors.value.findIndex(({ named }) => named === current.value?.item.attr_name5)
        : -1,
    ),
    isColumnOut,
    layers: computed(() => packagePartLayers(lines.value?.flatMap(({ parts }) => parts) ?? [])),
    /** The lines with what each part wears, as shares list them. */
    listed: (): (PartGroup | string)[] =>
      (slots.value ?? []).map((entry) => {
        if (typeof entry === 'string') return entry
        const { parts, groups: _, ...record } = entry
        return { ...record, child: parts.map(({ item }) => ({ ...item })) }
      }),

    enter,
    /** The zones are recoloured from the scheme on: what was dressed part by part is gone. */
    drop: () => (slots.value = undefined),
    setLine: (wanted: DressedLine) =>
      taps.run('line', lines.value!.indexOf(wanted), () => tasks.run((task) => openLine(task, wanted))),
    /** Back to all lines. */
    async leaveLine() {
      await taps.flush()
      line.value = current.value = undefined
    },
    setGroup: (to: number) =>
      taps.run('group', to, () => tasks.run((task) => openGroup(task, line.value!, to))),
    setPart: (part: EditedPackagePart) =>
      taps.run('part', line.value!.parts.indexOf(part), () => tasks.run((task) => openPart(task, part))),
    setOption(to: number) {
      const part = current.value
      if (part) taps.tap('option', to, choose(part, 'option', to), 500)
    },
    /** A further tap on the open system folds its colours away. */
    setSystem(to: number) {
      const part = current.value
      if (!part) return
      const tapped = tappedIn(() => part.path, 'system', to)
      return taps.run('system', to, () => {
        const path = tapped()
        if (!path) return
        const system = path.system!
        isColumnOut.value = system.index !== part.path.system!.index || !isColumnOut.value
        part.path = { ...path, color: { items: chosenOf(system)!.data, index: -1 } }
      })
    },
    async setColor(to: number) {
      const [part, wanted] = [current.value, colors.value[to]]
      if (!part || !wanted) return
      // A covering that was tapped just before is put on first, then this colour of it.
      if (taps.pendingIndex('option') >= 0) await taps.flush()
      const index = colors.value.findIndex(({ named }) => named === wanted.named)
      if (part === current.value && index >= 0) taps.tap('color', index, choose(part, 'color', index))
    },
  })
}
export type Parts = ReturnType<typeof usePackageParts>
