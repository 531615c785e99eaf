/**
 * Aviation seats for business vans: models, materials and color schemes. The id of a plan is
 * `car * 1000 + 900 + seat * 10 + n`, of a scheme `plan * 100 + n`, of an interior `car * 100 + 90 + n`.
 */
import { CARS, type Car, COLOR_SET_TITLES, COLOR_SETS, type ColorSetName } from './cars'
import { COVER_PARTS, type CoverPart } from './covers'
import { schemeFinder } from './offers'
import type { PartMaterial } from './parts'

export const aviationCarOf = (id: unknown) =>
  CARS.find((car) => car.record.id === Number(id) && car.body === 'van')

/** Seat rows from front to back. The panorama can also show the last one alone. */
export const SEAT_ROWS = [
  { id: 421, named: 'ep', title: '二排座椅', letter: 'e' },
  { id: 422, named: 'sp', title: '三排座椅', letter: 's' },
] as const
export type SeatRow = (typeof SEAT_ROWS)[number]
/** Camera angles of the pictures of a row. */
export const SEAT_ANGLES = [
  { id: 431, named: 'zm', title: '正面' },
  { id: 432, named: 'cm', title: '侧面' },
  { id: 433, named: 'bm', title: '背面' },
] as const
export type SeatAngle = (typeof SEAT_ANGLES)[number]
export const SEAT_PARTS: CoverPart[] = COVER_PARTS.zd
export const SEAT_MATERIALS = ['mlnappa', 'nappa', 'chongkong', 'fanmaopi']

const INTERIORS: ColorSetName[] = ['sand', 'graphite', 'mist', 'cocoa']
export const aviationInteriors = (carId: number) =>
  INTERIORS.map((name, i) => ({
    id: carId * 100 + 91 + i,
    title: COLOR_SET_TITLES[name],
    originalColors: COLOR_SETS[name],
  }))

interface Version {
  named: string
  title: string
  /** Stitching pattern of the seat's middle section. */
  pattern?: string
}
const smooth = (named: string, title: string): Version => ({ named, title })
const quilted = (named: string, title: string): Version => ({ named, title, pattern: 'linggexian' })

interface Seat {
  id: number
  title: string
  series: string
  price?: { zd?: number; jd?: number; bt?: number }
  /** Materials of body and middle section. */
  materials: [body: string, middle: string]
  versions: Version[]
  /** Color schemes: colors of body, middle section and accents. */
  schemes: [title: string, body: string, middle: string, accent: string][]
  /** True if customers can't change single parts. */
  isFixed?: true
}
export const AVIATION_SEATS: Seat[] = [
  {
    id: 1,
    title: '云顶零重力',
    series: '头等舱',
    price: { zd: 26800, jd: 1280 },
    materials: ['mlnappa', 'chongkong'],
    versions: [smooth('yunding', '云顶标准版'), quilted('yundinglg', '云顶菱格版')],
    schemes: [
      ['象牙白 · 焦糖棕', 'xiangyabai', 'jiaotangzong', 'jiaotangzong'],
      ['曜石黑 · 落日橙', 'yaoshihei', 'yaoshihei', 'luoricheng'],
      ['午夜蓝 · 云雾白', 'wuyelan', 'yunwubai', 'yunwubai'],
      ['酒红 · 燕麦米', 'jiuhong', 'yanmaimi', 'yanmaimi'],
    ],
  },
  {
    id: 2,
    title: '星航电动腿托',
    series: '头等舱',
    price: { zd: 19800 },
    materials: ['nappa', 'nappa'],
    versions: [smooth('xinghang', '星航标准版'), quilted('xinghanglg', '星航菱格版')],
    schemes: [
      ['马鞍棕 · 摩卡棕', 'maanzong', 'mokazong', 'xiangyabai'],
      ['月影灰 · 石墨灰', 'yueyinghui', 'shimohui', 'yaoshihei'],
      ['松针绿 · 奶茶褐', 'songzhenlv', 'naichahe', 'naichahe'],
    ],
  },
  {
    id: 3,
    title: '商务通风按摩',
    series: '行政舱',
    price: { zd: 12800 },
    materials: ['nappa', 'chongkong'],
    versions: [smooth('shangwu', '商务标准版'), quilted('shangwulg', '商务菱格版')],
    schemes: [
      ['燕麦米 · 象牙白', 'yanmaimi', 'xiangyabai', 'maanzong'],
      ['石墨灰 · 酒红', 'shimohui', 'jiuhong', 'jiuhong'],
    ],
  },
  {
    id: 4,
    title: '轻奢麂皮限定',
    series: '行政舱',
    materials: ['fanmaopi', 'fanmaopi'],
    versions: [smooth('qingshe', '轻奢限定版')],
    schemes: [['雾霾蓝 · 月影灰', 'wumailan', 'yueyinghui', 'yunwubai']],
    isFixed: true,
  },
]

export interface AviationPlan extends Version {
  id: number
  car: Car
  seat: Seat
}
export interface AviationScheme {
  id: number
  title: string
  plan: AviationPlan
  partMaterials: Record<string, PartMaterial>
}

/** Plans of a seat for a car, one for each version. */
export const aviationPlans = (car: Car, seat: Seat) =>
  seat.versions.map((version, i): AviationPlan => ({
    ...version,
    id: car.record.id * 1000 + 900 + seat.id * 10 + i,
    car,
    seat,
  }))
/** Adds the version's pattern if the part is the middle section. */
export const partMaterialIn = (
  { pattern }: Version,
  part: string,
  partMaterial: PartMaterial,
): PartMaterial => (part === 'zk' && pattern ? { ...partMaterial, pattern } : partMaterial)

export function aviationSchemes(planId: unknown): AviationScheme[] {
  const id = Number(planId)
  const car = aviationCarOf(Math.floor(id / 1000))
  const plan =
    car && AVIATION_SEATS.flatMap((seat) => aviationPlans(car, seat)).find((entry) => entry.id === id)
  if (!plan) return []
  const [bodyMaterial, middleMaterial] = plan.seat.materials
  return plan.seat.schemes.map(([title, body, middle, accent], i) => ({
    id: id * 100 + i + 1,
    title,
    plan,
    partMaterials: {
      zt: { material: bodyMaterial, color: body },
      zk: partMaterialIn(plan, 'zk', { material: middleMaterial, color: middle }),
      ztiao: { material: bodyMaterial, color: accent },
      wb: { material: bodyMaterial, color: body },
      nb: { material: bodyMaterial, color: middle },
      yx: { material: bodyMaterial, color: accent },
    },
  }))
}
export const findAviationScheme = schemeFinder(aviationSchemes)

export const aviationPictures = {
  /** List picture of a plan, scheme, interior or seat. */
  listPicture: (name: number | string) => `uploads/images/cover/aviation/${name}.jpg`,
  /** Picture of a row in its original colors. The layers of a look have the same size and position. */
  seats: (car: Car, row: SeatRow, angle: SeatAngle) =>
    `uploads/images/product/${car.record.id}/aviation/${row.named}_${angle.named}.jpg`,
}
