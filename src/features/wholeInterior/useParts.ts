/*
 * Splits the interior into product lines and parts, and lets staff change the covering and colour
 * of one part at a time. The enter step turns the zones' colours into items, sorts and groups
 * them, loads the pictures and only then stores the result with the scheme it came from. Opening a
 * line leads on, within one task, to its first group, that group's first part, the part's options
 * and the colour systems of one option. A part's item and files change only in paint, once the new
 * pictures are loaded.
 */
import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import type { Task } from '@/editor/taskLine'
import type { EditorUi } from '@/editor/ui'
import type { Plans } from '@/features/covers/usePlans'
import { refuseMismatch } from '@/features/interior/desk'
import { dress, itemsOfColors, sortItems } from '@/features/interior/rules'
import type { AttrPart, ColorSystem, HueGroupItem } from '@/features/interior/types'
import type { PartGroup } from '@/features/share/content'
import { loadAll } from '@/features/stills/pictures'
import type { Dressed, PackageDesk } from './desk'
import { partFiles, partLayers } from './layers'
import type { LineName, PackageAttr, PackageCar, PackageLine, PackagePlan, PackageScheme } from './types'
import { colourOf, type Zones } from './useZones'

/**
 * Parts are shallowReactive, so a change is noticed only when a field is replaced, not when
 * something inside item, options or systems is altered.
 */
export interface DressedPart {
  /** What the part wears. */
  item: HueGroupItem
  /**
   * Derived from item by filesOf, so the two must be replaced together.
   */
  files: string[]
  /** Level of its coverings, once its line was opened. */
  level?: number
  /** What is on offer, and what is marked of it. */
  optionsTitle: string
  options: PackageAttr[]
  /**
   * Index into options, and -1 until openPart has loaded them.
   */
  option: number
  systems: ColorSystem[]
  /**
   * Index into systems, and -1 until choose has loaded them.
   */
  system: number
}
export interface DressedLine extends PackageLine {
  parts: DressedPart[]
  /** Where a line has many parts they are offered in groups. */
  groups: { title: string; parts: DressedPart[] }[]
}

/**
 * This order is also the order of the slots that linesOf returns.
 */
const LINES: LineName[] = ['zd', 'jd', 'bt', 'ybt', 'mb', 'wxd']
const PROGRESS = '正在加载DIY数据'

/** Dressing the interior part by part, over all its product lines. */
export function useParts(
  { ask, ui, taps, onLook }: PackageDesk & { ui: EditorUi },
  around: Dressed & { zones: Zones; isThreePiece(): boolean; lookInto(place: 'trunk' | 'cabin'): void },
) {
  // The task runner is renamed because line below means the product line that is open.
  const { car, plans, line: tasks, zones, isThreePiece, lookInto } = around
  /** Parts belong to the look that they were taken from: any other scheme on screen drops them. */
  const taken = shallowRef<{ from: Plans['worn']; lines: (DressedLine | string)[] }>()
  // Compares by identity, so putting on another scheme hides the old lines without any call to
  // drop.
  const slots = computed(() => (taken.value?.from === plans.worn ? taken.value?.lines : undefined))
  // Leaves out bare codes and lines without parts, while listed still reports both.
  const lines = computed(() =>
    slots.value?.filter((line): line is DressedLine => typeof line !== 'string' && line.parts.length > 0),
  )
  const line = shallowRef<DressedLine>()
  const group = ref(0)
  const current = shallowRef<DressedPart>()
  const isColumnOut = ref(true)

  /** In which order the car's parts are stacked, and from where they are photographed. */
  let known: { of: number; parts: AttrPart[]; view: number | undefined } | undefined
  // Remembers the answer for one car shape. A failed request leaves known empty, so the next call
  // asks again.
  async function learnCar(task: Task) {
    const of = car.shape!.id
    if (known?.of !== of) {
      const answer = task.take(await ask('getVrPartsAndOthers', { product_id: of }, task))
      known = answer && { of, parts: answer.parts ?? [], view: answer.views?.[0]?.view.id }
    }
    return known
  }

  /** True once the look is taken apart, ready to be drawn. */
  async function enter(task: Task): Promise<boolean> {
    // Parts already taken from this scheme keep their changes, and nothing is loaded again.
    if (slots.value) return true
    task.progress(PROGRESS)
    // Zones that are already open pass on their current colours, including recoloured ones.
    // Otherwise they are loaded in the scheme's colours, but not yet kept.
    const from = zones.list ?? (await zones.load(task))
    const order = from && (await learnCar(task))
    if (!order) return false
    const items = itemsOfColors(from, from.map(colourOf))
    // A string here is the message to show instead of a list of items.
    if (typeof items === 'string') {
      task.stop(items, 2000)
      return false
    }
    const sorted = sortItems(items, order.parts, { rows: true })
    if (!sorted) {
      refuseMismatch(task, ui)
      return false
    }
    const lines = linesOf(sorted)
    const parts = lines.flatMap((entry) => (typeof entry === 'string' ? [] : entry.parts))
    // The share of settled pictures is rounded: 3 of 8 is 37.5, shown as 38%.
    await loadAll(Object.values(partLayers(parts)).flat(), (ended, all) =>
      task.progress(`${PROGRESS} ${Math.round((ended / all) * 100)}%`),
    )
    // Another task may have taken over during the loading. The zones and lines on screen are still
    // untouched here, so giving up leaves them as they were.
    if (!task.isCurrent()) return false
    zones.keep(from)
    taken.value = { from: plans.worn, lines }
    // The open line and part are objects of the previous set and would no longer match the new
    // lines.
    line.value = current.value = undefined
    return true
  }

  /** One slot for each line that the plan dresses; what the scheme lacks stands as its bare code. */
  function linesOf(items: HueGroupItem[]): (DressedLine | string)[] {
    const { part } = plans.scheme as PackageScheme
    // A three-piece interior gets no slot for mb and ybt, not even a bare code.
    const dressed = LINES.filter((named) => !isThreePiece() || (named !== 'mb' && named !== 'ybt'))
    return dressed.map((named) => {
      const record = part.find((entry) => entry.named === named)
      // Only qp items become parts. A line with a record but no such items still gets a slot, with
      // an empty list.
      const own = items.filter((item) => item.type_named === named && item.attr_name2 === 'qp')
      return record ? { ...record, parts: own.map(partOf), groups: [] } : named
    })
  }
  const filesOf = (item: HueGroupItem) => partFiles(car.shape as PackageCar, plans.plan as PackagePlan, item)
  // Options and systems stay empty until the part is first opened. Being shallowReactive, the part
  // updates layers when paint replaces its files.
  const partOf = (item: HueGroupItem): DressedPart =>
    shallowReactive({
      item,
      files: filesOf(item),
      optionsTitle: '',
      options: [],
      option: -1,
      systems: [],
      system: -1,
    })

  const place = () => ({ product_id: car.shape?.id, plan_id: plans.plan?.id })

  async function openLine(task: Task, wanted: DressedLine) {
    task.busy('加载中')
    const answer = task.take(
      await ask(
        'getShopAttrs',
        {
          ...place(),
          need_attr_type: 3,
          type_id: wanted.id,
          view: known?.view,
          current_id: wanted.parts[0]?.item.attr_id2,
        },
        task,
      ),
    )
    if (!answer) return
    // Matches an answered attribute to a part by name and, as a side effect, stores the level that
    // openPart and paint rely on.
    const find = ({ named, next_attr_type_id }: PackageAttr) => {
      const part = wanted.parts.find(({ item }) => item.attr_name3 === named)
      if (part) part.level = next_attr_type_id
      return part
    }
    const groups = answer.group ?? []
    // Must be set before line.value, because the line is a plain object and a later change of its
    // groups would not update parts.
    wanted.groups =
      groups.length > 1
        ? groups.map(({ attr_group_title, child }) => {
            // Attributes without a matching part add undefined to the set, which does no harm.
            // Filtering wanted.parts keeps the parts in their sorted order.
            const own = new Set(child.map(find))
            return { title: attr_group_title, parts: wanted.parts.filter((part) => own.has(part)) }
          })
        : []
    // The flat list is read only when there are no several groups; this pass also sets the levels.
    // One unmatched name stops here, before the line is shown as open.
    const isUnknown = groups.length <= 1 && (answer.data as PackageAttr[]).map(find).includes(undefined)
    if (isUnknown) return task.stop('没有对应部位属性', 2000)
    line.value = wanted
    await openGroup(task, 0)
  }

  async function openGroup(task: Task, to: number) {
    group.value = to
    // Without groups the whole line counts as one group. If there are no parts, nothing is opened.
    const [first] = line.value!.groups[to]?.parts ?? line.value!.parts
    if (first) await openPart(task, first)
  }

  async function openPart(task: Task, part: DressedPart) {
    const { item } = part
    current.value = part
    isColumnOut.value = true
    lookInto(item.type_named === 'wxd' ? 'trunk' : 'cabin')
    // Systems are filled last, so having some means the part was loaded completely. After a failed
    // request they are empty and the part is asked for again.
    if (part.systems.length) return
    task.busy('加载中')
    const question = {
      ...place(),
      view: item.attr_id2,
      current_id: item.attr_id3,
      type_id: item.type_id,
      need_attr_type: part.level || 4,
      body: item.attr_id3,
      pattern: item.attr_id6,
      material: item.attr_id4,
      texture: item.attr_id7,
    }
    const answer = task.take(await ask('getShopAttrs', question, task))
    if (!answer) return
    const options = answer.data as PackageAttr[]
    if (options.length === 0) return task.stop('该部位暂无配色', 2000)
    // The level decides which id names the covering worn: attr_id7 at level 7, otherwise attr_id4.
    // If no option has that id, findIndex gives -1 and the first option is chosen.
    const own = part.level === 7 ? item.attr_id7 : item.attr_id4
    part.optionsTitle = answer.attr_type_title
    part.options = options
    await choose(
      task,
      part,
      Math.max(
        0,
        options.findIndex(({ id }) => id === own),
      ),
    )
  }

  /** Another covering keeps the part's colour where it comes in it; the picture follows with the next colour. */
  async function choose(task: Task, part: DressedPart, to: number) {
    const { item } = part
    part.option = to
    // Clears the colours of the previous option at once. If the request fails, openPart finds no
    // systems and loads the part anew.
    part.systems = []
    task.busy('加载中')
    const question = {
      ...place(),
      view: item.attr_id2,
      body: item.attr_id3,
      current_id: part.options[to]?.id,
      type_id: item.type_id,
      need_attr_type: 5,
      is_color_series: 1,
    }
    const answer = task.take(await ask('getShopAttrs', question, task))
    if (!answer) return
    const systems = answer.data as ColorSystem[]
    if (systems.length === 0) return task.stop('该部位暂无色系', 2000)
    // Looks for the worn colour by name. Found in the third system, own is 2 and the item stays as
    // it is; found in none, own is -1, the first system opens and its first colour is painted.
    const own = systems.findIndex(({ data }) => data.some(({ named }) => named === item.attr_name5))
    part.systems = systems
    part.system = Math.max(0, own)
    isColumnOut.value = true
    if (own < 0) await paint(task, part, 0)
  }

  async function paint(task: Task, part: DressedPart, to: number) {
    const colour = part.systems[part.system]?.data[to]
    const option = part.options[part.option]
    // An index outside the lists changes nothing.
    if (!colour || !option) return
    const item = dress(part.item, option, colour, part.level === 7 ? 7 : 4)
    const files = filesOf(item)
    task.busy('加载中')
    await loadAll(files)
    // A newer task may have started while the pictures loaded, and its look must not be
    // overwritten by this one.
    if (!task.isCurrent()) return
    part.item = item
    part.files = files
    onLook()
  }

  // Colours of the open system, or an empty list while no part or system is open.
  const colours = computed(() => current.value?.systems[current.value.system]?.data ?? [])
  return reactive({
    lines,
    /** The line whose parts are being dressed. */
    line,
    group,
    parts: computed(() => line.value?.groups[group.value]?.parts ?? line.value?.parts ?? []),
    current,
    colours,
    colour: computed(() => colours.value.findIndex(({ named }) => named === current.value?.item.attr_name5)),
    isColumnOut,
    layers: computed(() => partLayers(lines.value?.flatMap(({ parts }) => parts) ?? [])),
    /** The lines with what each part wears, as shares list them. */
    listed: (): (PartGroup | string)[] =>
      (slots.value ?? []).map((entry) => {
        if (typeof entry === 'string') return entry
        const { parts, groups: _, ...record } = entry
        // Copies the items, so later field changes in a shared list don't reach the parts.
        return { ...record, child: parts.map(({ item }) => ({ ...item })) }
      }),

    enter,
    /** The zones are recoloured from the scheme on: what was dressed part by part is gone. */
    drop: () => (taken.value = undefined),
    setLine(wanted: DressedLine) {
      taps.cancel()
      return tasks.run((task) => openLine(task, wanted))
    },
    /** Back to all lines. */
    leaveLine() {
      taps.cancel()
      // The dressed parts stay in taken, so opening the line again shows them as they were left.
      line.value = current.value = undefined
    },
    setGroup(to: number) {
      taps.cancel()
      return tasks.run((task) => openGroup(task, to))
    },
    setPart(part: DressedPart) {
      taps.cancel()
      return tasks.run((task) => openPart(task, part))
    },
    setOption(to: number) {
      // The part is fixed at the tap, so the choice still goes to it if another part is current
      // when the task runs.
      const part = current.value
      if (part) taps.tap('material', to, () => void tasks.run((task) => choose(task, part, to)), 500)
    },
    /** A further tap on the open system folds its colours away. */
    setSystem(to: number) {
      const part = current.value
      if (!part) return
      // Must run before part.system changes, or the comparison would always find them equal. With
      // system 1 open and its colours out, tapping 1 folds them, tapping 1 again brings them back,
      // and tapping 2 shows the colours of 2.
      isColumnOut.value = to !== part.system || !isColumnOut.value
      part.system = to
    },
    setColour(to: number) {
      const part = current.value
      if (part) taps.tap('colour', to, () => void tasks.run((task) => paint(task, part, to)))
    },
  })
}
export type Parts = ReturnType<typeof useParts>
