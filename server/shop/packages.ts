/**
 * Whole interiors: seats, mats, steering wheel, dashboard, doors and trunk mat in one plan. Customers change color zones or
 * single parts. The id of a zone's color is `plan * 10000 + zone type * 100 + n`.
 */
import { ATTR, type MaterialLevel } from '../../src/net/attributeTypes'
import { type Body, type Interior, interiorsIn } from './cars'
import {
  findOffer,
  offer,
  type Offer,
  type Plan,
  planFor,
  type Row,
  schemeFinder,
  schemesFor,
} from './offers'
import { type PartMaterial, PARTS } from './parts'

export interface PackageCar {
  id: number
  named: string
  title: string
  body: Body
  interiors: Interior[]
}
export const PACKAGE_CARS: PackageCar[] = [
  { id: 901, named: 'beiyus7', title: '北屿 S7', body: 'sedan', interiors: interiorsIn('graphite', 'sand') },
  { id: 902, named: 'anlante', title: '岸澜 TE', body: 'suv', interiors: interiorsIn('mist', 'cocoa') },
]
export const packageCarOf = (id: unknown) => PACKAGE_CARS.find((car) => car.id === Number(id))

export interface PackagePart {
  id: number
  named: string
  title: string
  level: MaterialLevel
  materials: string[]
}
export interface PackageLine {
  id: number
  named: 'zd' | 'jd' | 'bt' | 'ybt' | 'mb' | 'wxd'
  title: string
  parts: PackagePart[]
}
const productLine = (named: PackageLine['named'], title: string): PackageLine => {
  const part = PARTS.find((entry) => entry.named === named)!
  const parts = part.children.map(({ id, next_attr_type_id: level, ...child }) => ({
    id: part.id * 1000 + id,
    named: child.named,
    title: child.title,
    level,
    materials: child.materials,
  }))
  return { id: part.id, named, title, parts }
}
const LEATHERS = ['mlnappa', 'gqrong', 'nappa', 'chaoxian', 'fanmaopi', 'chongkong']
/** The six product lines. Seat parts apply to both rows. */
export const PACKAGE_LINES: PackageLine[] = [
  {
    id: 201,
    named: 'zd',
    title: '座椅',
    parts: [
      { id: 201401, named: 'zt', title: '主体', level: ATTR.material, materials: LEATHERS },
      { id: 201402, named: 'zk', title: '中块', level: ATTR.material, materials: ['lingwen', ...LEATHERS] },
    ],
  },
  productLine('jd', '脚垫'),
  productLine('bt', '方向盘'),
  productLine('ybt', '仪表台'),
  productLine('mb', '门板'),
  productLine('wxd', '尾箱垫'),
]

/** Names of product line and part, such as "ybt_sb". */
export type PackageKey = `${PackageLine['named']}_${string}`
export type PackageLook = Partial<Record<PackageKey, PartMaterial>>

export interface PackageZone {
  type: number
  title: string
  /** Material of each part in the zone. */
  materials: Partial<Record<PackageKey, string>>
  colors: string[]
}
/** Not sorted by type, like the responses of the real server: the page has to sort them. */
const ZONES: PackageZone[] = [
  {
    type: 3,
    title: '饰板',
    materials: { ybt_sp: 'tanxian', mb_sp: 'tanxian' },
    colors: ['lianghei', 'yinhui', 'anhong', 'hutaomu', 'heitanmu'],
  },
  {
    type: 1,
    title: '主色',
    materials: { zd_zt: 'mlnappa', ybt_xb: 'mlnappa', mb_xb: 'mlnappa', mb_fs: 'mlnappa', bt_bm: 'mlnappa' },
    colors: ['jiaotangzong', 'jiuhong', 'xiangyabai', 'luoricheng', 'songzhenlv', 'wumailan', 'yaoshihei'],
  },
  {
    type: 9,
    title: '脚垫与尾箱',
    materials: { jd_dc: 'lingwen', jd_mc: 'siquan', jd_bb: 'mlnappa', wxd_wd: 'nappa' },
    colors: ['yaoshihei', 'jiaotangzong', 'jiuhong', 'yanmaimi', 'shimohui'],
  },
  {
    type: 2,
    title: '辅色',
    materials: { zd_zk: 'lingwen', ybt_sb: 'mlnappa', mb_sb: 'mlnappa', bt_am: 'mlnappa' },
    colors: ['yaoshihei', 'jiaotangzong', 'jiuhong', 'xiangyabai', 'wuyelan', 'shimohui'],
  },
]
/** Carpet colors for the top layer of mats, by the color of the zone. */
const CARPET_COLORS: Record<string, string> = {
  yaoshihei: 'shenkonghei',
  jiaotangzong: 'tuose',
  jiuhong: 'meiguihong',
  yanmaimi: 'mise',
  shimohui: 'tanhui',
}

/** Colors of the zones with the types 1, 2, 3 and 9. */
type Colors = [main: string, second: string, trim: string, floor: string]
/** Whether a plan can be changed by color zones, and whether part by part. */
interface EditModes {
  is_hue: 0 | 1
  is_diy: 0 | 1
}
type PackageOffer = Offer<Colors> & EditModes
const packageOffer = (is_hue: 0 | 1, is_diy: 0 | 1, ...row: Row<Colors>): PackageOffer => ({
  ...offer(...row),
  is_hue,
  is_diy,
})

interface Category {
  id: number
  title: string
  isThreePiece?: boolean
  offers: PackageOffer[]
}
const CATEGORIES: Category[] = [
  {
    id: 91,
    title: '整车焕新',
    offers: [
      packageOffer(1, 1, 1, 'xingmu', '星幕整车', 26800, [
        ['焦糖棕 · 曜石黑', ['jiaotangzong', 'yaoshihei', 'hutaomu', 'yaoshihei']],
        ['酒红 · 曜石黑', ['jiuhong', 'yaoshihei', 'lianghei', 'jiuhong']],
        ['象牙白 · 午夜蓝', ['xiangyabai', 'wuyelan', 'yinhui', 'yanmaimi']],
        ['松针绿 · 新品预告', ['songzhenlv', 'yaoshihei', 'heitanmu', 'yaoshihei'], 'planned'],
      ]),
      packageOffer(0, 1, 2, 'jifeng', '疾风运动', 22800, [
        ['落日橙 · 石墨灰', ['luoricheng', 'shimohui', 'lianghei', 'shimohui']],
        ['雾霾蓝 · 曜石黑', ['wumailan', 'yaoshihei', 'yinhui', 'shimohui']],
      ]),
    ],
  },
  {
    id: 92,
    title: '三件套',
    isThreePiece: true,
    offers: [
      packageOffer(1, 1, 3, 'sanjian', '座椅 · 把套 · 脚垫', 6980, [
        ['焦糖棕', ['jiaotangzong', 'jiaotangzong', 'lianghei', 'jiaotangzong']],
        ['曜石黑 · 酒红', ['yaoshihei', 'jiuhong', 'lianghei', 'yaoshihei']],
      ]),
    ],
  },
  {
    // The page handles the category with this id in a special way.
    id: 96,
    title: '舒享三件',
    isThreePiece: true,
    offers: [
      packageOffer(0, 0, 4, 'shuxiang', '舒享绒面', 4980, [
        ['象牙白 · 石墨灰', ['xiangyabai', 'shimohui', 'yinhui', 'shimohui']],
      ]),
    ],
  },
  { id: 97, title: '商务定制', offers: [] },
]

export interface PackagePlan extends Plan, EditModes {
  car: PackageCar
  isThreePiece: boolean
}
export interface PackageScheme {
  id: number
  title: string
  plan: PackagePlan
  /** Id of the color in each zone. */
  hue: { hue_type_id: number; hue_id: number }[]
  look: PackageLook
  /** True if it is only announced and has no pictures yet. */
  isPlanned: boolean
}
const planIn = (car: PackageCar, { isThreePiece = false }: Category, row: PackageOffer): PackagePlan => ({
  ...planFor(car, row),
  is_hue: row.is_hue,
  is_diy: row.is_diy,
  car,
  isThreePiece,
})
export const packageCategories = (car: PackageCar) =>
  CATEGORIES.map((category) => ({
    id: category.id,
    title: category.title,
    plans: category.offers.map((row) => planIn(car, category, row)),
  }))

function offerOf(planId: unknown) {
  const found = findOffer(planId, packageCarOf, () => CATEGORIES.flatMap(({ offers }) => offers))
  if (!found) return undefined
  const category = CATEGORIES.find(({ offers }) => offers.includes(found.offer))!
  return { plan: planIn(found.car, category, found.offer), offer: found.offer }
}

/** Three-piece plans leave dashboard and doors as they are. */
const isIncluded = (plan: PackagePlan, key: string) => !plan.isThreePiece || !/^(ybt|mb)_/.test(key)
const lookIn = (plan: PackagePlan, zone: PackageZone, color: string) =>
  Object.fromEntries<PartMaterial>(
    (Object.entries(zone.materials) as [PackageKey, string][])
      .filter(([key]) => isIncluded(plan, key))
      .map(([key, material]) => [
        key,
        {
          material: /mu$/.test(color) ? 'muwen' : material,
          color: key === 'jd_mc' ? CARPET_COLORS[color]! : color,
        },
      ]),
  )

export interface PackageHue {
  id: number
  color: string
  look: PackageLook
}
/** Color zones of a plan, each with its colors. */
export function packageZones(planId: unknown): (Omit<PackageZone, 'colors'> & { colors: PackageHue[] })[] {
  const found = offerOf(planId)
  if (!found) return []
  return ZONES.map((zone) => ({
    ...zone,
    colors: zone.colors.map((color, i) => ({
      id: found.plan.id * 10000 + zone.type * 100 + i + 1,
      color,
      look: lookIn(found.plan, zone, color),
    })),
  }))
}
export const findPackageHue = (id: unknown) => {
  const planId = Math.floor(Number(id) / 10000)
  const hue = packageZones(planId)
    .flatMap(({ colors }) => colors)
    .find((entry) => entry.id === Number(id))
  return hue && { plan: offerOf(planId)!.plan, hue }
}

export function packageSchemes(planId: unknown): PackageScheme[] {
  const found = offerOf(planId)
  if (!found) return []
  const zones = packageZones(planId)
  return schemesFor(found.plan, found.offer).map(
    ({ id, title, spec: [main, second, trim, floor], state }) => {
      const colorByType: Record<number, string> = { 1: main, 2: second, 3: trim, 9: floor }
      const hues = zones.map(({ type, colors }) => ({
        type,
        hue: colors.find(({ color }) => color === colorByType[type])!,
      }))
      return {
        id,
        title,
        plan: found.plan,
        hue: hues.map(({ type, hue }) => ({ hue_type_id: type, hue_id: hue.id })),
        look: Object.assign({}, ...hues.map(({ hue }) => hue.look)) as PackageLook,
        isPlanned: state === 'planned',
      }
    },
  )
}
export const findPackageScheme = schemeFinder(packageSchemes)

/** Picture layers of a look: interior, top layer of the mats, front seats, trunk mat. */
export type PackageLayer = 'inside' | 'surface' | 'seats' | 'trunk'
const folder = (car: PackageCar) => `uploads/images/product/${car.id}`
/** Paths of the pictures. All pictures of one car have the same size and position, so that they can be stacked. */
export const packagePictures = {
  /**
   * The original interior without its front seats. `seats` shows the front seats, `cover` the dashboard and the doors,
   * which a three-piece plan doesn't change.
   */
  car: (car: PackageCar, interior: number) => `${folder(car)}/interior/${interior}/inside.jpg`,
  seats: (car: PackageCar, interior: number) => `${folder(car)}/interior/${interior}/seats.png`,
  cover: (car: PackageCar, interior: number) => `${folder(car)}/interior/${interior}/cover.png`,
  /** A layer of a scheme. "inside" shows the whole interior without the front seats. */
  scheme: ({ id, plan }: PackageScheme, layer: PackageLayer) =>
    `${folder(plan.car)}/${plan.id}/${id}/${layer}.${layer === 'inside' ? 'jpg' : 'png'}`,
  /** A layer with the parts of one zone in one color. See `packageLayers` for the layers that exist. */
  hue: (plan: PackagePlan, { id }: PackageHue, layer: PackageLayer) =>
    `${folder(plan.car)}/${plan.id}/hue/${id}/${layer}.png`,
  /** Background of the trunk mats, the same for every car. */
  trunk: 'appimg/trunk_back_path.jpg',
  /** List picture of a car, plan or scheme, by its id. */
  listPicture: (id: number) => `uploads/images/cover/package/${id}.jpg`,
  interior: (car: PackageCar, interior: number) => `uploads/images/cover/package/${car.id}_${interior}.jpg`,
}
/** Parts that each layer shows. Seat parts are in two layers: `seats` shows the front row, `inside` the other rows. */
export const PACKAGE_LAYERS: Record<PackageLayer, RegExp> = {
  inside: /^(?!wxd_|jd_mc|jd_bb)/,
  surface: /^jd_(mc|bb)/,
  seats: /^zd_/,
  trunk: /^wxd_/,
}
/** Layers that contain parts of a look. */
export const packageLayers = (look: PackageLook) =>
  (Object.keys(PACKAGE_LAYERS) as PackageLayer[]).filter((layer) =>
    Object.keys(look).some((key) => PACKAGE_LAYERS[layer].test(key)),
  )
