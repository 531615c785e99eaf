/**
 * Interior plans of each car: groups, series, color schemes, color zones and plan lists. All ids contain the car's id, so
 * that a picture's path is enough to draw it. The id of a zone's color is `plan * 10000 + zone * 100 + n`.
 */
import { EXTERIOR_FIELDS, PLATE_PATH } from './exterior'
import {
  hasThirdRow,
  type HueGroupItem,
  interiorId,
  itemsOf,
  partsOf,
  subPartsOf,
  type View,
  VIEWS,
  viewsOf,
} from './attributes'
import { type CarRecord, carOf, interiorProductOf, VAN_CARS } from './cars'
import { findOffer, planFor, schemesFor } from './offers'
import { allSystems, type ColorSystem, type PartMaterial, type Look, type SubPartKey } from './parts'
import { GROUPS, type PlanOffer, VAN_GROUP, type Zone } from './planTable'

/** Stitching pattern of the seat inserts. */
const SEAT_PATTERN = 'linggexian'

const isVan = (productId: number) => VAN_CARS.some((car) => car.id === productId)
const groupsOf = (productId: number) => (isVan(productId) ? [...GROUPS, VAN_GROUP] : GROUPS)

/** Car for internal use. Only this one has schemes without pictures. */
const TRIAL_CAR = 191
const schemesIn = ({ car, offer, plan }: Found) =>
  schemesFor(plan, offer).filter(({ state }) => state !== 'planned' || car.id === TRIAL_CAR)

export interface PlanRecord {
  id: number
  named: string
  title: string
  cover_path: string
  price: number
  is_hue: 0 | 1
  is_diy: 0 | 1
  plan_series_id: number
}
export interface PlanGroup {
  id: number
  title: string
  show: boolean
  child: { id: number; title: string; plans: PlanRecord[] }[]
}

/** Groups, series and plans of a car. */
export function planTree(productId: number): PlanGroup[] {
  const car = carOf(productId)?.record
  if (!car) return []
  return groupsOf(productId).map(({ id, title, series }) => ({
    id,
    title,
    show: true,
    child: series.map((s, i) => {
      const seriesId = id * 10 + i
      return {
        id: seriesId,
        title: s.title,
        plans: s.offers.map((offer) => planRecord(car, offer, seriesId)),
      }
    }),
  }))
}
function planRecord(car: CarRecord, offer: PlanOffer, plan_series_id: number): PlanRecord {
  const plan = planFor(car, offer)
  const hasZones = offer.zones ? 1 : 0
  return {
    ...plan,
    cover_path: `uploads/images/cover/plan/${plan.id}.jpg`,
    is_hue: hasZones,
    is_diy: hasZones,
    plan_series_id,
  }
}

export const findPlan = (id: number | string) =>
  findOffer(
    id,
    (car) => carOf(car)?.record,
    (car) => groupsOf(car.id).flatMap(({ series }) => series.flatMap(({ offers }) => offers)),
  )
type Found = NonNullable<ReturnType<typeof findPlan>>
/** Returns a plan's record with its group and series, or undefined for an unknown id. */
export function planOf(id: number | string) {
  const found = findPlan(id)
  if (!found) return undefined
  for (const group of planTree(found.car.id))
    for (const series of group.child) {
      const plan = series.plans.find((p) => p.id === Number(id))
      if (plan) return { plan, series, group }
    }
  return undefined
}

/** Zones of a plan, without the sub-parts that this car doesn't have. */
function zonesOf({ car, offer }: Found): Zone[] {
  const has = new Set(subPartsOf(car).map(({ key }) => key))
  return (offer.zones ?? []).map((zone) => ({
    ...zone,
    materials: Object.fromEntries(
      Object.entries(zone.materials).filter(([key]) => has.has(key as SubPartKey)),
    ),
  }))
}
const systemsOf = (zone: Zone): ColorSystem[] =>
  zone.systems.flatMap((id) => allSystems.find((system) => system.id === id) ?? [])
const zoneColors = (zone: Zone) =>
  systemsOf(zone).flatMap((s) => s.colors.map((color) => ({ system: s.id, color })))

/** Leather color that is nearest to each carpet color, for the leather parts of the mats. */
const LEATHER_FOR: Record<string, string> = {
  shenkonghei: 'yaoshihei',
  tanhui: 'shimohui',
  kekezong: 'mokazong',
  tuose: 'naichahe',
  mise: 'yanmaimi',
  meiguihong: 'jiuhong',
}

function zoneLook(zone: Zone, color: string): Look {
  const isFloor = zone.systems.includes(51)
  return Object.fromEntries(
    Object.entries(zone.materials).map(([key, material]): [string, PartMaterial] => [
      key,
      {
        material: material === 'tanxian' && isWood(color) ? 'muwen' : material!,
        color: isFloor && material !== 'siquan' ? (LEATHER_FOR[color] ?? color) : color,
        ...(/^zd_.x$/.test(key) && { pattern: SEAT_PATTERN }),
      },
    ]),
  )
}
const isWood = (color: string) => allSystems.find((s) => s.id === 42)!.colors.some((c) => c.named === color)

const hueId = (plan: number, zone: Zone, index: number) => plan * 10000 + zone.type * 100 + index + 1

/** Type of the zone with the second seat row. The app can hide this row. */
const SECOND_ROW = 9

/** Finds a zone's color by its id. Returns its look, or undefined for an unknown id. */
export function findHue(id: number | string) {
  const plan = Math.floor(Number(id) / 10000)
  const found = findPlan(plan)
  if (!found) return undefined
  const zones = zonesOf(found)
  const zone = zones.find((z) => z.type === Math.floor((Number(id) % 10000) / 100))
  const entry = zone && zoneColors(zone)[(Number(id) % 100) - 1]
  if (!entry) return undefined
  const isLowest = zones.every(({ level }) => level <= zone.level)
  return {
    car: found.car,
    plan,
    look: zoneLook(zone, entry.color.named),
    isOnly: zones.length === 1,
    shows: zone.type === SECOND_ROW ? 'secondRow' : isLowest ? 'lowest' : 'other',
  } as const
}

/** Finds a color scheme by its id. Returns its whole look, or undefined for an unknown id. */
export function findScheme(id: number | string) {
  const found = findPlan(Math.floor(Number(id) / 100))
  const scheme = found && schemesIn(found).find((entry) => entry.id === Number(id))
  if (!found || !scheme) return undefined
  const { title, spec, state } = scheme
  const look: Look =
    typeof spec === 'string'
      ? Object.assign({}, ...zonesOf(found).map((zone, i) => zoneLook(zone, spec.split(' ')[i]!)))
      : spec
  return {
    car: found.car,
    plan: found.plan.id,
    look,
    title,
    hasTiles: state !== 'planned',
  }
}

/** Color schemes of a plan, for `getVrColors`. `withUploadedTiles` are ids of schemes whose panorama was uploaded later. */
export function schemesOf(plan: number, withUploadedTiles: number[] = []) {
  const found = findPlan(plan)
  if (!found) return []
  const zones = zonesOf(found)
  return schemesIn(found).map(({ id, title, spec, state }) => {
    const colors = typeof spec === 'string' ? spec.split(' ') : []
    const folder = `uploads/images/product/${found.car.id}/${plan}/${id}/`
    const hasTiles = state !== 'planned' || withUploadedTiles.includes(id)
    return {
      id,
      title,
      cover_path: `uploads/images/cover/scheme/${id}.jpg`,
      hue: zones.map((zone, z) => ({
        hue_type_id: zone.type,
        hue_id: hueId(
          plan,
          zone,
          zoneColors(zone).findIndex(({ color }) => color.named === colors[z]),
        ),
      })),
      colorGroup: itemsOf(findScheme(id)!.look),
      productColor: [
        {
          product_id: found.car.id,
          cube_zip: hasTiles ? 1 : 0,
          is_cube: hasTiles ? 1 : 0,
          list_image_path: `uploads/images/cover/scene/${id}_seats_800x500.jpg`,
          productColorImage: viewsOf(found.car.id).map((view, v) => ({
            view_title: VIEWS[view].title,
            image: `${id}_${v}`,
            image_path: `${folder}view_${v}.jpg`,
            image_seat_path: '',
            vr_image_path: `${folder}vr_${v}.png`,
            vr_image_seat_path: `${folder}vr_seat_${v}.png`,
          })),
        },
      ],
    }
  })
}

export interface HueColor {
  hue_id: number
  plan_id: number
  hue_type_id: number
  title: string
  image_path: string
  cube_zip: number | string
  is_cube: 0 | 1
  color_series_id: number
  hueGroup: (HueGroupItem | typeof ITEM_WITHOUT_PART)[]
}

/** Colors also have attributes that belong to no part of the car. */
const ITEM_WITHOUT_PART = { type_named: '', attr_id3: 0, attr_name3: '', attr_title3: '' }

/**
 * Color zones of a plan, for `getPlanHue2`. The colors of some zones are grouped by color system. `isGrouped` groups all
 * or none.
 */
export function planHues(plan: number, isGrouped?: boolean) {
  const found = findPlan(plan)
  if (!found) return []
  return zonesOf(found).map((zone) => {
    const colors: HueColor[] = zoneColors(zone).map(({ system, color }, i) => {
      const items = itemsOf(zoneLook(zone, color.named))
      return {
        hue_id: hueId(plan, zone, i),
        plan_id: plan,
        hue_type_id: zone.type,
        title: color.title,
        image_path: items[0]!.cover_path5,
        cube_zip: 0,
        is_cube: 1,
        color_series_id: system,
        hueGroup: [...items, ITEM_WITHOUT_PART],
      }
    })
    const hasSystems = isGrouped ?? zone.isGrouped
    return {
      hue_type_id: zone.type,
      title: zone.title,
      image_path: colors[0]!.image_path,
      level: zone.level,
      is_color_series: hasSystems ? 1 : 0,
      data: hasSystems
        ? systemsOf(zone).map(({ id, title }) => ({
            id,
            title,
            data: colors.filter((color) => color.color_series_id === id),
          }))
        : colors,
    }
  })
}

/** Titles of the seat zones on pages where they are colored separately, for cars with two and three rows. */
const SEAT_ZONES: Record<'two' | 'three', Record<number, string>> = {
  two: { 8: '前排座椅', 9: '后排座椅' },
  three: { 8: '前后排座椅', 9: '二排座椅' },
}
/** Color zones of a plan, for `getPlanHue`. On its pages the second row doesn't change the color of the other seats. */
export function separateHues(plan: number, isGrouped: boolean) {
  const car = findPlan(plan)?.car
  const titles = SEAT_ZONES[car && hasThirdRow(car) ? 'three' : 'two']
  return planHues(plan, isGrouped).map((zone) => ({
    ...zone,
    title: titles[zone.hue_type_id] ?? zone.title,
  }))
}

/** Camera position as JSON: at distance 1 from the target (1, -1, 0). Angles in degrees, to the right and down. */
function pose(right: number, down: number, fov: number): string {
  const [a, b] = [(right * Math.PI) / 180, (down * Math.PI) / 180]
  const direction = [Math.sin(a) * Math.cos(b), -Math.sin(b), -Math.cos(a) * Math.cos(b)] as const
  const coordinate = (target: number, offset: number) => Number((target - offset).toFixed(5))
  return JSON.stringify({
    position: {
      x: coordinate(1, direction[0]),
      y: coordinate(-1, direction[1]),
      z: coordinate(0, direction[2]),
    },
    fov,
  })
}
const POSES: Record<string, string> = {
  zd: pose(106, 25, 102),
  jd: pose(180, 67, 52),
  bt: pose(-35, 25, 60),
  ybt: pose(0, 18, 80),
  mb: pose(75, 25, 80),
  zk: pose(0, 60, 70),
}

/** Parts, attributes, viewpoints and car record, for `getVrPartsAndOthers`. */
export function partsAndOthers(productId: number, plan: number) {
  const car = carOf(productId)?.record
  if (!car) return undefined
  // Parts are changed from the viewpoint of the driver, who can't see the trunk mat.
  const isDiy = !!findPlan(plan)?.offer.zones
  const parts = partsOf(car).filter(({ named }) => !isDiy || named !== 'wxd')
  const views: { view: View; interior_id: number }[] = viewsOf(car.id).map((name, i) => ({
    view: VIEWS[name],
    interior_id: interiorId(car.id, i),
  }))
  const attributes = new Map(
    subPartsOf(car).map(({ subPart: { id, named, title } }) => [id, { id, named, title }]),
  )
  return {
    types: parts.map(({ id, named, title }) => ({ id, named, title })),
    parts: [...attributes.values()],
    views,
    appearance_logo_path: PLATE_PATH,
    product: {
      ...car,
      ...EXTERIOR_FIELDS,
      origin_mask_path: isVan(car.id) ? `uploads/images/product/${car.id}/mask/` : '',
      productCoord: parts.flatMap(({ id, named }) =>
        POSES[named] ? { type_id: id, coord: POSES[named] } : [],
      ),
    },
  }
}

/** HTML table of a plan list. Each row has a part, its material or equipment, and the quantity. */
export const planListMarkup = (secondColumn: string, rows: readonly (readonly string[])[], note: string) =>
  `<table><thead><tr><th>部位</th><th>${secondColumn}</th><th>数量</th></tr></thead><tbody>${rows
    .map((row) => `<tr>${row.map((cell) => `<td>${cell}</td>`).join('')}</tr>`)
    .join('')}</tbody></table><p>${note}</p>`

/**
 * Plan lists of a plan without color zones, for `getPlanList`. `carId` is a car of the catalogues: the plan belongs to it or
 * to its interior.
 */
export function planListsOf(
  carId: number,
  plan: number,
  scheme: number,
): { title: string; content: string }[] {
  const found = findPlan(plan)
  const interiorId = interiorProductOf(carId)
  if (!found || !interiorId || ![carId, interiorId].includes(found.car.id)) return []
  const color = findScheme(scheme)?.title ?? ''
  return (found.offer.planLists ?? []).map(({ title, rows }) => ({
    title,
    content: planListMarkup('配置', rows, `配色：${color}。施工约 1 个工作日，质保 3 年。`),
  }))
}

/** Additional plans of a business van, for `getMpvPlans`. */
export const vanPlans = (productId: number) =>
  isVan(productId)
    ? planTree(productId)
        .at(-1)!
        .child[0]!.plans.map(({ id, named, title, cover_path }) => ({ id, named, title, cover_path }))
    : []
