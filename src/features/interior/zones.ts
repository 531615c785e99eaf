import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task, TaskLine } from '@/editor/taskLine'
import type { LayeredLook } from '@/engine/panorama/types'
import { settings } from '@/settings'
import type { Desk } from './desk'
import type { Frame, Taps } from './frame'
import type { Look } from './look'
import { NO_PICTURE, type Panorama } from './panorama'
import { zoneKey } from './paths'
import type { PlanTree } from './planTree'
import {
  byType,
  followSecondRow,
  hasPictures,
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

interface Around {
  frame: Frame
  taps: Taps
  look: Look
  panorama: Panorama
  tree: PlanTree
  line: TaskLine
}

/** The plan's colour zones: what a scheme is made of, and a menu in which staff change one zone at a time. */
export function useZones({ ask, engine, host, edition, paths }: Desk, around: Around) {
  const { frame, taps, look, panorama, tree, line } = around
  const rules = edition.zones
  const isListed = (z: PlanHue) => rules.list !== 'withoutFollowers' || z.hue_type_id !== OTHER_ROWS
  function ownCover({ hue_type_id }: PlanHue): string | undefined {
    if (!rules.ownCovers) return
    const top = tree.plansTop[tree.plansTop_index]?.id
    const covers = settings.zoneCovers.filter((cover) => cover.hue_type_id === hue_type_id)
    return (covers.find(({ plan_type }) => plan_type === top) ?? covers.at(-1))?.image_path
  }
  const planHue = shallowRef<PlanHue[]>([])
  /** The plan that they belong to. */
  let loadedFor: PlanTree['current']
  const picks = shallowRef(new Map<number, ZonePick>())

  const planHue_index = ref(-1)
  const planHueSystem_index = ref(0)
  const hueColorShow = ref(false)
  const is_hide_seat = ref(false)
  const zone = computed(() => planHue.value[planHue_index.value])
  const pick = computed(() => zone.value && picks.value.get(zone.value.hue_type_id))
  const planHueColor = computed(() => (zone.value ? zoneColors(zone.value, planHueSystem_index.value) : []))
  const planHueColor_index = computed(() =>
    pick.value?.system === planHueSystem_index.value ? pick.value.color : -1,
  )

  const pickedColor = (of: PlanHue): HueColor | undefined => {
    const at = picks.value.get(of.hue_type_id)
    return at && zoneColors(of, at.system)[at.color]
  }

  /** False when the server refused them; a plan may well have none. */
  async function getPlanHue(task: Task): Promise<boolean> {
    const plan = tree.current
    if (!plan || loadedFor === plan) return !!plan
    const body = {
      product_id: host.productId(),
      plan_id: plan.plan.id,
      ...(rules.askSystems && { is_color_series: 1 }),
    }
    const data = task.take<PlanHue[] | { list: PlanHue[] }>(await ask(rules.api, body, task))
    if (!data) return false
    const list = Array.isArray(data) ? data : data.list
    const zones = rules.systems ? list : list.map(withoutSystems)
    const listed = rules.list === 'firstTwo' ? zones.filter((z) => z.hue_type_id <= 2) : zones
    planHue.value = rules.list === 'byType' || rules.list === 'firstTwo' ? byType(listed) : zones
    loadedFor = plan
    return true
  }

  /** Lays the current scheme's colours over the zones and fills the look's list from them. */
  async function initHue(task: Task): Promise<LayeredLook | undefined> {
    if (!(await getPlanHue(task))) return
    if (planHue.value.length === 0) return { layers: [] }
    const base = paths.bareInterior(tree.current?.views[0])
    const found = zoneLook(planHue.value, tree.scheme, base, paths, rules)
    if ('missing' in found) return task.stop(found.missing)
    picks.value = found.picks
    look.zoneItems = found.items
    return found.look
  }

  /** The items of every zone's chosen colour; without one for each zone there is nothing to take apart. */
  function chosenItems(task: Task): HueGroupItem[] | undefined {
    const items = itemsOfColors(planHue.value, planHue.value.map(pickedColor))
    return typeof items === 'string' ? task.stop(items) : items
  }

  async function enter(task: Task) {
    if (panorama.shown === 'zones') return
    const progress = '正在切换色区搭配数据'
    task.progress(`${progress} `)
    const found = await initHue(task)
    if (!found) return
    if (found.layers.length === 0) return task.stop('暂无区域搭配数据')
    if (!(await panorama.showLayers(found, 'zones', progress))) return
    is_hide_seat.value = false
    setPlanHue(planHue.value.findIndex(isListed))
  }

  function setPlanHue(index: number) {
    planHue_index.value = index
    setPlanHueSystem(pick.value?.system ?? 0)
  }

  function setPlanHueSystem(index: number) {
    planHueSystem_index.value = index
    hueColorShow.value = true
  }

  /** Colours of several zones: their pictures come all together, and the list with them. */
  async function paint(colors: { color: HueColor; pick: ZonePick }[]): Promise<boolean> {
    const isOnlyZone = planHue.value.length === 1
    const isPainted = await engine.swapLayers(
      colors.map(({ color }) => ({ key: zoneKey(color.hue_type_id), ...paths.zone(color, isOnlyZone) })),
    )
    if (!isPainted) return false
    const chosen = new Map(colors.map(({ color, pick }) => [color.hue_type_id, { color, pick }]))
    picks.value = new Map([...picks.value, ...[...chosen].map(([zone, { pick }]) => [zone, pick] as const)])
    look.zoneItems = look.zoneItems.map((entry) => {
      const color = chosen.get(entry.zone)?.color
      return color ? { ...entry, items: color.hueGroup } : entry
    })
    return true
  }

  return reactive({
    planHue,
    planHue_index,
    zone,
    planHueSystem: computed(() => (zone.value ? systemsOf(zone.value) : [])),
    planHueSystem_index,
    planHueColor,
    planHueColor_index,
    hueColorShow,
    /** Title of the chosen colour, while its system is open. */
    colorTitle: computed(() => planHueColor.value[planHueColor_index.value]?.title),
    /** The chosen colour of each zone that has one. */
    chosenColors: computed(() => planHue.value.flatMap((z) => pickedColor(z) ?? [])),
    /** The zones on offer, each with its place and the picture of its colour. */
    tiles: computed(() =>
      planHue.value.flatMap((z, index) =>
        isListed(z)
          ? {
              index,
              title: z.title,
              image_path: ownCover(z) ?? pickedColor(z)?.image_path ?? z.image_path,
            }
          : [],
      ),
    ),
    second_seat_show: computed(() => planHue.value.some((z) => !isListed(z))),
    is_hide_seat,

    initHue,
    chosenItems,
    enter,
    setPlanHue,
    /** A tap on the open system opens or closes its colours. */
    setPlanHueSystem(index: number) {
      if (index === planHueSystem_index.value) hueColorShow.value = !hueColorShow.value
      else setPlanHueSystem(index)
    },
    setPlanHueColor(index: number) {
      taps.tap('zoneColor', index, () => {
        const color = planHueColor.value[index]
        if (!color) return
        void line.run(async (task) => {
          if (!hasPictures(color)) return task.stop(NO_PICTURE)
          frame.showMore = false
          task.busy('加载中')
          const chosen = { color, pick: { system: planHueSystem_index.value, color: index } }
          const follower = followSecondRow(planHue.value, color)
          const isPainted = await paint(follower ? [chosen, follower] : [chosen])
          if (isPainted && edition.views.colorTitle === 'toast') task.stop(color.title)
        })
      })
    },
    setHideSeat() {
      is_hide_seat.value = !is_hide_seat.value
      engine.showLayer(zoneKey(SECOND_ROW), !is_hide_seat.value)
    },
  })
}
export type Zones = ReturnType<typeof useZones>
