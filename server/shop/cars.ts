import { MAKER_DESIGNS } from '../model/makerDesigns'

/** The 3D body from which the pictures of a car are drawn. Several model years share one. */
export type Body = 'sedan' | 'suv' | 'van'

/** Colors of a car as built: its paint and the surfaces of its interior. */
export interface OriginalColors {
  paint: string
  seat: string
  insert: string
  upper: string
  lower: string
  trim: string
  floor: string
  roof: string
}

export interface CarRecord {
  id: number
  named: string
  title: string
  brand_named: string
  brand_title: string
  car_named: string
  car_title: string
  year_named: string
  /** 2: the panorama consists of cube tiles. */
  image_type: 1 | 2
  is8k: 0 | 1
  cover_path: string
  recommend_cover_path: string
  recommend_cover2_path: string
  mode: number
  is_diy: 0 | 1
  lock: 0 | 1
  hot: 0 | 1
  /** 3D model of the exterior, and the file with its materials. */
  model_path: string
  json_file_path: string
}
export interface Car {
  record: CarRecord
  body: Body
  originalColors: OriginalColors
}
export interface Brand {
  id: number
  letter: string
  named: string
  title: string
  /** Logo. */
  cover_path: string
  cars: CarRecord[]
}

export const COLOR_SETS = {
  graphite: {
    paint: '#3f4448',
    seat: '#2b2c2e',
    insert: '#37393c',
    upper: '#232426',
    lower: '#3a3c3f',
    trim: '#55585c',
    floor: '#1f2021',
    roof: '#a3a19c',
  },
  sand: {
    paint: '#c9c8c3',
    seat: '#9a8a74',
    insert: '#a4957f',
    upper: '#2e2b28',
    lower: '#8d7d68',
    trim: '#4f3b2c',
    floor: '#2a2725',
    roof: '#b9b2a5',
  },
  mist: {
    paint: '#566a7c',
    seat: '#74777b',
    insert: '#7f8387',
    upper: '#2a2c2f',
    lower: '#66696d',
    trim: '#8b8f93',
    floor: '#252628',
    roof: '#a9a9a6',
  },
  cocoa: {
    paint: '#5b1f22',
    seat: '#5a3f30',
    insert: '#644837',
    upper: '#241f1d',
    lower: '#4d372b',
    trim: '#3a2b21',
    floor: '#211d1b',
    roof: '#9c958a',
  },
} satisfies Record<string, OriginalColors>
export type ColorSetName = keyof typeof COLOR_SETS
export const COLOR_SET_TITLES: Record<ColorSetName, string> = {
  graphite: '石墨黑',
  sand: '沙丘米',
  mist: '晨雾灰',
  cocoa: '可可棕',
}
export interface Interior {
  title: string
  colorSet: ColorSetName
}
export const interiorsIn = (...colorSets: ColorSetName[]): Interior[] =>
  colorSets.map((colorSet) => ({ title: `${COLOR_SET_TITLES[colorSet]}内饰`, colorSet }))

/** Name of a car's 3D model. Each maker has its own front and rear design; models of the first maker have no suffix. */
export const modelNameOf = (body: Body, maker: string) =>
  maker in MAKER_DESIGNS && maker !== 'beiyu' ? `${body}-${maker}` : body

const cars: Car[] = []
const covers = 'uploads/images/cover/car/'

function car(
  id: number,
  [brand_named, brand_title]: [string, string],
  [car_named, car_title]: [string, string],
  year: string,
  body: Body,
  colorSet: ColorSetName,
  more: Partial<CarRecord> = {},
): CarRecord {
  const record: CarRecord = {
    id,
    named: `${car_named}${year}`,
    title: year ? `${car_title} ${year}款` : car_title,
    brand_named,
    brand_title,
    car_named,
    car_title,
    year_named: year,
    image_type: 2,
    is8k: 1,
    cover_path: `${covers}${id}.jpg`,
    recommend_cover_path: `${covers}${id}_wide.jpg`,
    recommend_cover2_path: `${covers}${id}_card.jpg`,
    mode: 2,
    is_diy: 1,
    lock: 0,
    hot: 0,
    model_path: `uploads/models/cars/${modelNameOf(body, brand_named)}.glb`,
    json_file_path: `uploads/models/cars/${COLOR_SETS[colorSet].paint.slice(1)}.json`,
    ...more,
  }
  cars.push({ record, body, originalColors: COLOR_SETS[colorSet] })
  return record
}

type Maker = [letter: string, named: string, title: string]
let brandId = 10
function brand([letter, named, title]: Maker, createCars: (maker: [string, string]) => CarRecord[]): Brand {
  return {
    id: ++brandId,
    letter,
    named,
    title,
    cover_path: `uploads/images/cover/brand/${named}.png`,
    cars: createCars([named, title]),
  }
}

/** Brands in the order of the catalogue: popular ones first, then two groups for internal use only. */
export const BRANDS: Brand[] = [
  brand(['B', 'beiyu', '北屿'], (maker) => [
    car(101, maker, ['beiyus7', 'S7'], '2026', 'sedan', 'graphite', { hot: 1 }),
    car(102, maker, ['beiyux6', 'X6'], '2025', 'suv', 'mist', { hot: 1 }),
    car(103, maker, ['beiyus5', 'S5'], '2024', 'sedan', 'cocoa', { is8k: 0 }),
  ]),
  brand(['Y', 'yunzhan', '云栈'], (maker) => [
    car(111, maker, ['yunzhanv9', 'V9'], '2026', 'van', 'sand', { hot: 1 }),
    car(112, maker, ['yunzhanv7', 'V7'], '2024', 'van', 'graphite'),
  ]),
  brand(['A', 'anlan', '岸澜'], (maker) => [
    car(121, maker, ['anlante', 'TE'], '2026', 'suv', 'sand', { hot: 1 }),
    car(122, maker, ['anlance', 'CE'], '2025', 'sedan', 'mist'),
  ]),
  brand(['H', 'hechuan', '鹤川'], (maker) => [
    car(131, maker, ['hechuan8', 'HC 8'], '2025', 'suv', 'cocoa', { hot: 1 }),
    car(132, maker, ['hechuan6', 'HC 6'], '', 'sedan', 'sand'),
    car(133, maker, ['hechuan9', 'HC 9'], '2027', 'suv', 'graphite', { lock: 1 }),
  ]),
  brand(['L', 'lingshuo', '凌朔'], (maker) => [
    car(141, maker, ['lingshuogt', 'GT'], '2026', 'sedan', 'cocoa', { hot: 1 }),
    car(142, maker, ['lingshuorx', 'RX'], '2025', 'suv', 'mist'),
  ]),
  brand(['Q', 'qingyan', '青砚'], (maker) => [
    car(151, maker, ['qingyanone', 'ONE'], '2026', 'suv', 'graphite', { hot: 1 }),
    car(152, maker, ['qingyanmini', 'LITE'], '2025', 'sedan', 'sand'),
  ]),
  brand(['S', 'shancheng', '山乘'], (maker) => [
    car(161, maker, ['shanchengt5', 'T5'], '2025', 'suv', 'sand'),
    car(162, maker, ['shanchengm8', 'M8'], '2026', 'van', 'mist', { hot: 1 }),
  ]),
  brand(['Z', 'zhouxing', '舟行'], (maker) => [
    car(171, maker, ['zhouxingp7', 'P7'], '2026', 'sedan', 'mist', { hot: 1 }),
    car(172, maker, ['zhouxingw6', 'W6'], '2024', 'van', 'cocoa'),
  ]),
  brand(['#', 'neibu', '内部车型'], (maker) => [
    car(191, maker, ['neibua', '试装车 A'], '2026', 'suv', 'graphite'),
  ]),
  brand(['a', 'daizhengli', '待整理'], (maker) => [
    car(192, maker, ['neibub', '试装车 B'], '2026', 'sedan', 'sand'),
  ]),
]
/** Groups the brands by letter, as the catalogues list them. `toRecord` can change the cars' records. */
export function brandsByLetter(toRecord = (car: CarRecord) => car): Record<string, Brand[]> {
  const letters: Record<string, Brand[]> = {}
  for (const brand of BRANDS)
    (letters[brand.letter] ??= []).push({ ...brand, cars: brand.cars.map(toRecord) })
  return letters
}

export const CARS: readonly Car[] = cars
const byId = new Map(cars.map((entry) => [entry.record.id, entry]))
export const carOf = (id: number | string) => byId.get(Number(id))

/** The car whose interior is a product of its own, which no catalogue lists. All other cars are a single product. */
export const SEPARATE_INTERIOR = { exterior: 101, interior: 104 } as const
const { record: exterior, ...drawn } = carOf(SEPARATE_INTERIOR.exterior)!
const interior = { ...exterior, id: SEPARATE_INTERIOR.interior, named: `${exterior.named}nei` }
byId.set(interior.id, { ...drawn, record: interior })

/** The product id of a car's interior. Returns undefined if there is no such car. */
export function interiorProductOf(carId: number): number | undefined {
  if (carId === SEPARATE_INTERIOR.exterior) return SEPARATE_INTERIOR.interior
  return CARS.find(({ record }) => record.id === carId)?.record.id
}

/** The car's record with pictures of its exterior instead of its interior. */
export function withExteriorPictures(car: CarRecord): CarRecord {
  const { body, originalColors } = carOf(car.id)!
  const cover = `uploads/models/covers/cars/${modelNameOf(body, car.brand_named)}/${originalColors.paint.slice(1)}.jpg`
  return { ...car, cover_path: cover, recommend_cover_path: cover, recommend_cover2_path: cover }
}

const records = (...ids: number[]) => ids.flatMap((id) => carOf(id)?.record ?? [])

/** Series that the catalogue shows before the brands. The first is the curated one; pages show nine of its cars at a time. */
export const HOT_SERIES: { id: number; title: string; list: CarRecord[] }[] = [
  { id: 1, title: '精选推荐', list: records(101, 111, 121, 131, 141, 151, 162, 171, 102, 122) },
  { id: 2, title: '热门轿车', list: records(101, 141, 171, 132) },
  { id: 3, title: '热门 SUV', list: records(121, 151, 131, 102) },
]

/** Business vans, which have additional plans. */
export const VAN_CARS = records(111, 162, 172)
