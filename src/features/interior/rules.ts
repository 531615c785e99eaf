import type { Faces } from '@/engine/panorama/faces'
import type { CameraPose } from '@/engine/core/view'
import type { LayeredLook } from '@/engine/panorama/types'
import type { PartGroup } from '@/features/share/content'
import { ATTR, type MaterialLevel } from '@/net/attributeTypes'
import type { InteriorEdition } from './editions'
import { type CarPaths, zoneKey } from './paths'
import type {
  AttrPart,
  BestColor,
  DiyColor,
  DiyMaterial,
  DiyPart,
  HueColor,
  HueColorSystem,
  HueGroupItem,
  MyPlan,
  PlanHue,
  ProductColor,
  VrProduct,
  VrPlanTop,
} from './types'

// Plans and schemes

export const offeredTops = (tops: VrPlanTop[]) => tops.filter((top) => top.show || top.child?.length)

export interface PlanPosition {
  top: number
  series: number
  plan: number
}
/** Finds the plan of a business van. If two tabs contain it, the later one counts. */
export function findPlan(tops: VrPlanTop[], planId: string): PlanPosition | undefined {
  for (let top = tops.length - 1; top >= 0; top--) {
    for (const [series, { plans }] of (tops[top]!.child ?? []).entries()) {
      const plan = plans?.findIndex(({ id }) => String(id) === planId) ?? -1
      if (plan >= 0) return { top, series, plan }
    }
  }
}

const isZero = (value: unknown) => !value || value === '0'
/** Whether the server has pictures of a scheme or of a zone's color. */
export const hasPictures = (color: Pick<HueColor, 'cube_zip' | 'is_cube'> | undefined) =>
  !!color && (!isZero(color.cube_zip) || !isZero(color.is_cube))

const COUNTED_VIEWS: Record<number, string[]> = {
  1: ['主驾'],
  2: ['主驾', '后排'],
  3: ['主驾', '二排', '后排'],
}
/**
 * Titles of the viewpoints on screen. "rename" calls the front passenger's view the second row, and also the rear
 * view if there are three. "byCount" has fixed titles for one, two and three viewpoints.
 */
export function viewTitles(
  views: ProductColor['productColorImage'],
  rule: 'rename' | 'byCount' = 'rename',
): string[] {
  const counted = rule === 'byCount' && COUNTED_VIEWS[views.length]
  if (counted) return counted
  const titles = views.map((view) => view.view_title)
  const rename = (title: string) => {
    const at = titles.indexOf(title)
    if (at >= 0) titles[at] = '二排'
  }
  rename('副驾')
  if (titles.length === 3) rename('后排')
  return titles
}

/** The wanted viewpoint, or the first one if the scheme doesn't have it. */
export const viewOrFirst = (view: number | undefined, count: number) => (view && view < count ? view : 0)

/** Viewpoint for the next scheme: the same index if the title there matches, else the first one with this title. */
export function keepView(
  titles: string[],
  shown: { title: string | undefined; index: number },
  rule: 'title' | 'index' = 'title',
): number {
  if (rule === 'index') return shown.index < titles.length ? shown.index : 0
  if (shown.title === undefined) return 0
  if (titles[shown.index] === shown.title) return shown.index
  return Math.max(0, titles.indexOf(shown.title))
}

// Color zones

/** A zone's chosen color: index of the color system (0 in zones without systems) and of the color in it. */
export interface ZonePick {
  system: number
  color: number
}
const isInSystems = (zone: PlanHue) => !!zone.data?.some((entry) => 'data' in entry)
export const systemsOf = (zone: PlanHue) => (isInSystems(zone) ? (zone.data as HueColorSystem[]) : [])
/** The zone with the colors of all its systems in one list. */
export const withoutSystems = (zone: PlanHue): PlanHue =>
  isInSystems(zone) ? { ...zone, data: systemsOf(zone).flatMap(({ data }) => data ?? []) } : zone
/** Moves the zones of the leading types to the front. The others keep their order. */
export const byType = <Zone extends Pick<PlanHue, 'hue_type_id'>>(zones: Zone[], leading = [1, 2]) => [
  ...leading.flatMap((type) => zones.filter(({ hue_type_id }) => hue_type_id === type)),
  ...zones.filter(({ hue_type_id }) => !leading.includes(hue_type_id)),
]
/** The items of a zone's color. Those that belong to no part are left out, because they can't be shown or listed. */
export const itemsOfColor = ({ hueGroup }: HueColor): HueGroupItem[] =>
  (hueGroup ?? []).filter(({ type_named }) => type_named)
/** The items of each zone's chosen color, or an error message if some are missing. */
export function itemsOfColors(
  zones: Pick<PlanHue, 'data'>[],
  colors: (HueColor | undefined)[],
): HueGroupItem[] | string {
  if (zones.some(({ data }) => !data?.length)) return '暂无区域搭配数据'
  if (!colors.every((color) => color?.hueGroup?.length)) return '暂无搭配数据'
  return colors.flatMap((color) => itemsOfColor(color!))
}
/** Colors of one color system. For zones without systems, all colors. */
export const zoneColors = (zone: PlanHue, system: number): HueColor[] =>
  isInSystems(zone) ? (systemsOf(zone)[system]?.data ?? []) : ((zone.data ?? []) as HueColor[])

function findColor(zone: PlanHue, isWanted: (color: HueColor) => boolean): ZonePick | undefined {
  const systems = isInSystems(zone) ? systemsOf(zone).length : 1
  for (let system = 0; system < systems; system++) {
    const color = zoneColors(zone, system).findIndex(isWanted)
    if (color >= 0) return { system, color }
  }
}

/** The items that a look has in one zone. */
export interface ZoneItems {
  zone: number
  items: HueGroupItem[]
}
export const itemsOfZones = (zones: ZoneItems[]): HueGroupItem[] => zones.flatMap(({ items }) => items)

interface ZoneLook {
  picks: Map<number, ZonePick>
  items: ZoneItems[]
  look: LayeredLook
}

/** Chooses a scheme's color in each zone. Returns an error message in `missing` if a zone or color doesn't exist. */
export function zoneLook(
  zones: PlanHue[],
  scheme: BestColor | undefined,
  base: string,
  paths: Pick<CarPaths, 'zone'>,
  { missing, stack }: Pick<InteriorEdition['zones'], 'missing' | 'stack'>,
): ZoneLook | { missing: string } {
  const picks = new Map<number, ZonePick>()
  const items: ZoneItems[] = []
  const layers: { key: string; faces: Faces; level: number }[] = []
  for (const { hue_type_id, hue_id } of scheme?.hue ?? []) {
    const zone = zones.find((z) => z.hue_type_id === hue_type_id)
    if (!zone && missing !== 'stop') continue
    if (!zone) return { missing: `缺少区域，id为：${hue_type_id}` }
    const pick = findColor(zone, (color) => color.hue_id === hue_id)
    const color = pick && zoneColors(zone, pick.system)[pick.color]
    if (!color && missing === 'skip') continue
    if (!color) return { missing: `${zone.title ?? ''}中没有对应的颜色` }
    picks.set(hue_type_id, pick)
    items.push({ zone: hue_type_id, items: itemsOfColor(color) })
    layers.push({
      key: zoneKey(hue_type_id),
      faces: paths.zone(color, zones.length === 1),
      level: stack === 'level' ? -Number(zone.level) : hue_type_id,
    })
  }
  layers.sort((a, b) => a.level - b.level)
  return {
    picks,
    items,
    look: { base, layers: layers.map(({ key, faces }) => ({ key, ...faces })) },
  }
}

/** Zones of the seats (`hue_type_id`). */
export const SECOND_ROW = 9
export const OTHER_ROWS = 8

/**
 * Returns the color that the other seat rows get together with a color of the second row: the one of the same name in the
 * same color system. Returns undefined if there is none.
 */
export function otherRowsColor(zones: PlanHue[], color: HueColor) {
  const zone = zones.find((z) => z.hue_type_id === OTHER_ROWS)
  if (color.hue_type_id !== SECOND_ROW || !zone) return undefined
  const system = systemsOf(zone).findIndex(({ id }) => id === color.color_series_id)
  const colors = systemsOf(zone)[system]?.data ?? []
  const at = colors.findIndex(({ title }) => title === color.title)
  return at < 0 ? undefined : { pick: { system, color: at }, color: colors[at]! }
}

// Parts

/** Camera position for a part. Returns undefined if there is none, or if it can't be parsed. */
export function presetOf(part: DiyPart, product: VrProduct | undefined): CameraPose | undefined {
  const preset = product?.productCoord?.find((coord) => coord.type_id === part.id)
  try {
    const pose = preset && (JSON.parse(preset.coord) as Partial<CameraPose> | null)
    return pose?.position && pose.fov ? (pose as CameraPose) : undefined
  } catch {
    return undefined
  }
}

export const isSameSubPart = (part: { named: string }, subPart: { named: string }) => (item: HueGroupItem) =>
  item.type_named === part.named && item.attr_name3 === subPart.named

/** Whether an item has this material. The bottom of a floor mat (`dc`) may have it at the texture level. */
export const isMaterialOf = (item: HueGroupItem, { id, named }: Pick<DiyMaterial, 'id' | 'named'>) =>
  (item.attr_name4 === named && item.attr_id4 === id) ||
  (item.attr_name3 === 'dc' && item.attr_name7 === named)

/** The attribute level that contains an item's material. */
export const materialLevel = (
  { attr_name3 }: Pick<HueGroupItem, 'attr_name3'>,
  { bottomLevel }: Pick<InteriorEdition['diy'], 'bottomLevel'>,
) => (attr_name3 === 'dc' ? bottomLevel : ATTR.material)

export function withMaterialAndColor(
  item: HueGroupItem,
  material: Pick<DiyMaterial, 'id' | 'named' | 'title'>,
  color: DiyColor,
  level: MaterialLevel = ATTR.material,
): HueGroupItem {
  return {
    ...item,
    [`attr_id${level}`]: material.id,
    [`attr_name${level}`]: material.named,
    [`attr_title${level}`]: material.title,
    attr_id5: color.id,
    attr_name5: color.named,
    attr_title5: color.title,
    cover_path5: color.cover_path,
  }
}

/**
 * Sorts items in the order of their layers. Returns false if they don't match the product's sub-parts one to one,
 * because such a look can't be drawn. Several parts can share one sub-part attribute. With `rows`, seat items exist
 * twice: the front row's comes first, the back row's follows.
 */
export function sortItems(
  items: HueGroupItem[],
  order: Pick<AttrPart, 'id'>[],
  { rows = false } = {},
): HueGroupItem[] | false {
  const sorted = order.flatMap(({ id }) => {
    const same = items.filter((item) => item.attr_id3 === id)
    const first = rows ? same.find((item) => item.attr_name2 === 'qp') : same[0]
    if (!first) return []
    const twin =
      rows && first.type_named === 'zd'
        ? items.find((item) => item.attr_name3 === first.attr_name3 && item.attr_name2 === 'hp')
        : undefined
    const others = same.filter((item) => item.type_named !== first.type_named)
    return [first, ...(twin ? [twin] : []), ...others]
  })
  return sorted.length === items.length && sorted
}

/** Moves the floor mat's bottom to the front, because its layer lies below all others. */
export const bottomFirst = (items: HueGroupItem[]) => {
  const isBottom = isSameSubPart({ named: 'jd' }, { named: 'dc' })
  return [...items.filter(isBottom), ...items.filter((item) => !isBottom(item))]
}

/** The parts with their items, as a share's list contains them. */
export const groupItemsByPart = (
  parts: DiyPart[],
  items: HueGroupItem[],
  prices?: Record<string, number>,
): PartGroup[] =>
  items.length === 0
    ? []
    : parts.map((part) => {
        const child = items.filter((item) => item.type_named === part.named).map((item) => ({ ...item }))
        return {
          ...part,
          show: child.length > 0,
          child,
          ...(prices && { price: prices[part.named] || false }),
        }
      })

// Saved plans

export interface MyPlanGroup {
  id: number
  title: string
  plans: MyPlan[]
}
/** Groups saved plans by the tab that they were made from. Plans of unknown origin go to the first tab. */
export const groupMyPlans = (plans: MyPlan[], tops: VrPlanTop[]): MyPlanGroup[] =>
  tops
    .map(({ id, title }, i) => ({
      id,
      title,
      plans: plans.filter((plan) => {
        const parent = plan.planSeries?.parent
        return parent ? parent.id === id : i === 0
      }),
    }))
    .filter((group) => group.plans.length > 0)
