import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskRunner } from '@/editor/taskRunner'
import type { LayeredLook } from '@/engine/panorama/types'
import { settings } from '@/settings'
import type { InteriorContext } from './editorContext'
import type { PageState, Taps } from './pageState'
import type { Look } from './look'
import { NO_PICTURE, type Panorama } from './panorama'
import { zoneKey } from './paths'
import type { PlanTree } from './planTree'
import {
  byType,
  otherRowsColor,
  hasPictures,
  itemsOfColor,
  itemsOfColors,
  OTHER_ROWS,
  SECOND_ROW,
  systemsOf,
  withoutSystems,
  zoneColors,
  zoneLook,
  type ZonePick,
} from './rules'
import type { HueColor, HueGroupItem, PlanHue } from './types'

interface ZonesDeps {
  pageState: PageState
  taps: Taps
  look: Look
  panorama: Panorama
  tree: PlanTree
  taskRunner: TaskRunner
}

/** The zones menu: staff change the colors of a scheme zone by zone. */
export function useZones({ ask, engine, host, ui, edition, paths }: InteriorContext, deps: ZonesDeps) {
  const { pageState, taps, look, panorama, tree, taskRunner } = deps
  const rules = edition.zones
  const isListed = (z: PlanHue) => rules.list !== 'withoutFollowers' || z.hue_type_id !== OTHER_ROWS
  function fixedPictureOf({ hue_type_id }: PlanHue): string | undefined {
    if (!rules.hasFixedPictures) return
    const top = tree.current?.top.id
    const covers = settings.zoneCovers.filter((cover) => cover.hue_type_id === hue_type_id)
    return (covers.find(({ plan_type }) => plan_type === top) ?? covers.at(-1))?.image_path
  }
  const list = shallowRef<PlanHue[]>([])
  /** The plan whose zones are in `list`. */
  let loadedFor: PlanTree['current']
  const picks = shallowRef(new Map<number, ZonePick>())
  /** The selection that was saved last. */
  const saved = shallowRef<Map<number, ZonePick>>()

  const index = ref(-1)
  const system = ref(0)
  const isColumnOpen = ref(false)
  const areSeatsHidden = ref(false)
  const zone = computed(() => list.value[index.value])
  const pick = computed(() => zone.value && picks.value.get(zone.value.hue_type_id))
  const colors = computed(() => (zone.value ? zoneColors(zone.value, system.value) : []))
  const color = computed(() => (pick.value?.system === system.value ? pick.value.color : -1))

  const pickedColor = (of: PlanHue): HueColor | undefined => {
    const at = picks.value.get(of.hue_type_id)
    return at && zoneColors(of, at.system)[at.color]
  }

  /** The chosen color of each zone that has one. */
  const chosenColors = computed(() => list.value.flatMap((z) => pickedColor(z) ?? []))

  /** Loads the plan's zones. Returns false if the request failed. A plan without zones is no failure. */
  async function load(task: Task): Promise<boolean> {
    const plan = tree.current
    if (!plan || loadedFor === plan) return !!plan
    const body = {
      product_id: host.productId(),
      plan_id: plan.plan.id,
      ...(rules.askSystems && { is_color_series: 1 }),
    }
    const data = task.dataOrStop<PlanHue[] | { list: PlanHue[] | null }>(await ask(rules.api, body, task))
    if (!data) return false
    const all = Array.isArray(data) ? data : (data.list ?? [])
    const zones = rules.systems ? all : all.map(withoutSystems)
    const listed = rules.list === 'firstTwo' ? zones.filter((z) => z.hue_type_id <= 2) : zones
    list.value = rules.list === 'byType' || rules.list === 'firstTwo' ? byType(listed) : zones
    loadedFor = plan
    return true
  }

  /**
   * Selects the current scheme's color in each zone, and puts the colors' items into the look. Returns the layers, or
   * undefined after an error message.
   */
  async function applySchemeColors(task: Task): Promise<LayeredLook | undefined> {
    if (!(await load(task))) return
    if (list.value.length === 0) return { layers: [] }
    const base = paths.originalInterior(tree.current?.views[0])
    const found = zoneLook(list.value, tree.scheme, base, paths, rules)
    if ('missing' in found) return task.stop(found.missing)
    picks.value = found.picks
    look.zoneItems = found.items
    return found.look
  }

  /** The items of each zone's chosen color. Shows a message and returns undefined if some are missing. */
  function chosenItems(task: Task): HueGroupItem[] | undefined {
    const items = itemsOfColors(list.value, list.value.map(pickedColor))
    return typeof items === 'string' ? task.stop(items) : items
  }

  async function enter(task: Task): Promise<void> {
    if (panorama.shown === 'zones') return
    const progress = '正在切换色区搭配数据'
    task.progress(`${progress} `)
    const found = await applySchemeColors(task)
    if (!found) return
    if (found.layers.length === 0) return task.stop('暂无区域搭配数据')
    if (!(await panorama.showLayers(found, 'zones', progress))) return
    areSeatsHidden.value = false
    choose(list.value.findIndex(isListed))
  }

  function choose(to: number) {
    index.value = to
    openSystem(pick.value?.system ?? 0)
  }

  function openSystem(to: number) {
    system.value = to
    isColumnOpen.value = true
  }

  /**
   * Colors several zones. Pictures, selection and items change together. Returns false if pictures are missing or the task was
   * aborted.
   */
  async function applyColors(
    { signal }: Task,
    chosen: { color: HueColor; pick: ZonePick }[],
  ): Promise<boolean> {
    const isOnlyZone = list.value.length === 1
    const layers = chosen.map(({ color }) => ({
      key: zoneKey(color.hue_type_id),
      ...paths.zone(color, isOnlyZone),
    }))
    if (!(await engine.swapLayers(layers, signal))) return false
    const next = new Map(picks.value)
    for (const { color, pick } of chosen) next.set(color.hue_type_id, pick)
    picks.value = next
    look.zoneItems = look.zoneItems.map((entry) => {
      const change = chosen.find(({ color }) => color.hue_type_id === entry.zone)
      return change ? { ...entry, items: itemsOfColor(change.color) } : entry
    })
    return true
  }

  return reactive({
    list,
    index,
    systems: computed(() => (zone.value ? systemsOf(zone.value) : [])),
    system,
    colors,
    color,
    isColumnOpen,
    /** Title of the chosen color, while its system is open. */
    colorTitle: computed(() => colors.value[color.value]?.title),
    chosenColors,
    /** Whether staff chose a color that isn't in the scheme, and haven't saved the look. */
    isUnsaved: computed(() => {
      const own = new Set(tree.scheme?.hue?.map(({ hue_id }) => hue_id))
      return picks.value !== saved.value && chosenColors.value.some(({ hue_id }) => !own.has(hue_id))
    }),
    markSaved: () => (saved.value = picks.value),
    /** The zones that staff can choose, each with its index in `list` and its picture. */
    tiles: computed(() =>
      list.value.flatMap((z, at) =>
        isListed(z)
          ? {
              index: at,
              title: z.title,
              image_path: fixedPictureOf(z) ?? pickedColor(z)?.image_path ?? z.image_path,
            }
          : [],
      ),
    ),
    hasRows: computed(() => list.value.some((z) => !isListed(z))),
    areSeatsHidden,

    applySchemeColors,
    chosenItems,
    enter,
    choose,
    /** Opens a color system. A tap on the open one shows or hides its colors. */
    chooseSystem(to: number) {
      if (to === system.value) isColumnOpen.value = !isColumnOpen.value
      else openSystem(to)
    },
    chooseColor(to: number) {
      const color = colors.value[to]
      if (!color) return
      const chosen = { color, pick: { system: system.value, color: to } }
      taps.tap('zoneColor', to, () =>
        taskRunner.runCancellable(async (task) => {
          if (!hasPictures(color)) return task.stop(NO_PICTURE)
          pageState.isTrayOpen = false
          task.showLoading('加载中')
          const others = otherRowsColor(list.value, color)
          // The other seats stay as they are if there are no pictures of that color, or if the scheme has no color for them.
          const isFollowed = others && hasPictures(others.color) && picks.value.has(OTHER_ROWS)
          if (!(await applyColors(task, isFollowed ? [chosen, others] : [chosen]))) return task.stop('')
          if (edition.views.colorTitle === 'toast') ui.toast(color.title)
        }),
      )
    },
    /** Hides the seats of the second row, so that staff can look behind them, or shows them again. */
    toggleSeats() {
      areSeatsHidden.value = !areSeatsHidden.value
      void engine.showLayer(zoneKey(SECOND_ROW), !areSeatsHidden.value)
    },
  })
}
export type Zones = ReturnType<typeof useZones>
