/**
 * Whole interiors: seats, mats, wheel, dashboard, doors and trunk mat dressed together, in colour zones or part by part.
 * A zone's colour is `plan * 10000 + zone type * 100 + n`.
 */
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
  /** Level of the attribute that holds its coverings: 4 material, 7 texture. */
  level: 4 | 7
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
const HIDES = ['mlnappa', 'gqrong', 'nappa', 'chaoxian', 'fanmaopi', 'chongkong']
/** The six lines. Seat parts are there for both rows, under the same names. */
export const PACKAGE_LINES: PackageLine[] = [
  {
    id: 201,
    named: 'zd',
    title: '座椅',
    parts: [
      { id: 201401, named: 'zt', title: '主体', level: 4, materials: HIDES },
      { id: 201402, named: 'zk', title: '中块', level: 4, materials: ['lingwen', ...HIDES] },
    ],
  },
  productLine('jd', '脚垫'),
  productLine('bt', '方向盘'),
  productLine('ybt', '仪表台'),
  productLine('mb', '门板'),
  productLine('wxd', '尾箱垫'),
]

/** "line_part", as in "ybt_sb". */
export type PackageKey = `${PackageLine['named']}_${string}`
export type PackageLook = Partial<Record<PackageKey, PartMaterial>>

export interface PackageZone {
  type: number
  title: string
  /** What it covers, and with which material. */
  materials: Partial<Record<PackageKey, string>>
  colours: string[]
}
/** As the server answers them: the page sorts them by type. */
const ZONES: PackageZone[] = [
  {
    type: 3,
    title: '饰板',
    materials: { ybt_sp: 'tanxian', mb_sp: 'tanxian' },
    colours: ['lianghei', 'yinhui', 'anhong', 'hutaomu', 'heitanmu'],
  },
  {
    type: 1,
    title: '主色',
    materials: { zd_zt: 'mlnappa', ybt_xb: 'mlnappa', mb_xb: 'mlnappa', mb_fs: 'mlnappa', bt_bm: 'mlnappa' },
    colours: ['jiaotangzong', 'jiuhong', 'xiangyabai', 'luoricheng', 'songzhenlv', 'wumailan', 'yaoshihei'],
  },
  {
    type: 9,
    title: '脚垫与尾箱',
    materials: { jd_dc: 'lingwen', jd_mc: 'siquan', jd_bb: 'mlnappa', wxd_wd: 'nappa' },
    colours: ['yaoshihei', 'jiaotangzong', 'jiuhong', 'yanmaimi', 'shimohui'],
  },
  {
    type: 2,
    title: '辅色',
    materials: { zd_zk: 'lingwen', ybt_sb: 'mlnappa', mb_sb: 'mlnappa', bt_am: 'mlnappa' },
    colours: ['yaoshihei', 'jiaotangzong', 'jiuhong', 'xiangyabai', 'wuyelan', 'shimohui'],
  },
]
/** A top layer is made of carpet, whose colours are its own. */
const CARPETS: Record<string, string> = {
  yaoshihei: 'shenkonghei',
  jiaotangzong: 'tuose',
  jiuhong: 'meiguihong',
  yanmaimi: 'mise',
  shimohui: 'tanhui',
}

/** Colours of the zones 1, 2, 3 and 9. */
type Colours = [main: string, second: string, trim: string, floor: string]
/** Which ways of changing a plan has. */
interface EditModes {
  is_hue: 0 | 1
  is_diy: 0 | 1
}
type PackageOffer = Offer<Colours> & EditModes
const packageOffer = (is_hue: 0 | 1, is_diy: 0 | 1, ...row: Row<Colours>): PackageOffer => ({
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
    // Known to the page by its id.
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
  /** The colour of each zone. */
  hue: { hue_type_id: number; hue_id: number }[]
  look: PackageLook
  /** Announced, not photographed yet. */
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

const isIncluded = (plan: PackagePlan, key: string) => !plan.isThreePiece || !/^(ybt|mb)_/.test(key)
const lookIn = (plan: PackagePlan, zone: PackageZone, colour: string) =>
  Object.fromEntries<PartMaterial>(
    (Object.entries(zone.materials) as [PackageKey, string][])
      .filter(([key]) => isIncluded(plan, key))
      .map(([key, material]) => [
        key,
        {
          material: /mu$/.test(colour) ? 'muwen' : material,
          colour: key === 'jd_mc' ? CARPETS[colour]! : colour,
        },
      ]),
  )

export interface PackageHue {
  id: number
  colour: string
  look: PackageLook
}
/** A plan's zones with the colours they can take. */
export function packageZones(planId: unknown): (Omit<PackageZone, 'colours'> & { colours: PackageHue[] })[] {
  const found = offerOf(planId)
  if (!found) return []
  return ZONES.map((zone) => ({
    ...zone,
    colours: zone.colours.map((colour, i) => ({
      id: found.plan.id * 10000 + zone.type * 100 + i + 1,
      colour,
      look: lookIn(found.plan, zone, colour),
    })),
  }))
}
export const findPackageHue = (id: unknown) => {
  const planId = Math.floor(Number(id) / 10000)
  const hue = packageZones(planId)
    .flatMap(({ colours }) => colours)
    .find((entry) => entry.id === Number(id))
  return hue && { plan: offerOf(planId)!.plan, hue }
}

export function packageSchemes(planId: unknown): PackageScheme[] {
  const found = offerOf(planId)
  if (!found) return []
  const zones = packageZones(planId)
  return schemesFor(found.plan, found.offer).map(
    ({ id, title, spec: [main, second, trim, floor], state }) => {
      const wanted: Record<number, string> = { 1: main, 2: second, 3: trim, 9: floor }
      const hues = zones.map(({ type, colours }) => ({
        type,
        hue: colours.find(({ colour }) => colour === wanted[type])!,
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

/** What one look is stacked from: the interior, the mats' top layer, the front seats, the trunk mat. */
export type PackageLayer = 'inside' | 'surface' | 'seats' | 'trunk'
const folder = (car: PackageCar) => `uploads/images/product/${car.id}`
/** Where the sample CDN keeps the photographs. All of one car lie on each other to the pixel. */
export const packagePictures = {
  /** The car as built, without its front seats; these; what a three-piece plan leaves as built. */
  car: (car: PackageCar, interior: number) => `${folder(car)}/interior/${interior}/inside.jpg`,
  seats: (car: PackageCar, interior: number) => `${folder(car)}/interior/${interior}/seats.png`,
  cover: (car: PackageCar, interior: number) => `${folder(car)}/interior/${interior}/cover.png`,
  /** A scheme's "inside" is the whole car without the front seats. */
  scheme: ({ id, plan }: PackageScheme, layer: PackageLayer) =>
    `${folder(plan.car)}/${plan.id}/${id}/${layer}.${layer === 'inside' ? 'jpg' : 'png'}`,
  /** A zone's colour: only what it covers. Zones without seats, mats or trunk have no such layer. */
  hue: (plan: PackagePlan, { id }: PackageHue, layer: PackageLayer) =>
    `${folder(plan.car)}/${plan.id}/hue/${id}/${layer}.png`,
  /** The same background for every car. */
  trunk: 'appimg/trunk_back_path.jpg',
  /** Tiles of cars, plans and schemes, by their ids, and of a car's interiors. */
  tile: (id: number) => `uploads/images/cover/package/${id}.jpg`,
  interior: (car: PackageCar, interior: number) => `uploads/images/cover/package/${car.id}_${interior}.jpg`,
}
/** The parts that each layer shows. Seats stand in two: the front row can be hidden, the others belong to the interior. */
export const PACKAGE_LAYERS: Record<PackageLayer, RegExp> = {
  inside: /^(?!wxd_|jd_mc|jd_bb)/,
  surface: /^jd_(mc|bb)/,
  seats: /^zd_/,
  trunk: /^wxd_/,
}
/** The layers that a look has. */
export const packageLayers = (look: PackageLook) =>
  (Object.keys(PACKAGE_LAYERS) as PackageLayer[]).filter((layer) =>
    Object.keys(look).some((key) => PACKAGE_LAYERS[layer].test(key)),
  )
