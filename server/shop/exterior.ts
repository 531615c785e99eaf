/*
 * Builds the catalogue of exterior products from tables: films, wheels, calipers, body parts,
 * liveries and decals. Menus lead to product types, types to brands, and `productsOf` calls a
 * brand's function with the chosen car, so that paths can depend on its body or maker. Ids are
 * computed from positions: a product is `brand * 10 + n` and a color card `product * 100 + n`,
 * both counted from 1. Reordering a table therefore changes ids that `photosOf` and `formulaOf`
 * work with. Products are created anew on each request and share no mutable state.
 */
import type {
  AppearanceProduct,
  ColorCard,
  CustomMenu,
  LiverySeries,
  ProductBrand,
} from '../../src/features/exterior/types'
import { DECALS, LIVERIES } from '../model/liveries'
import { COLOR_SHIFT_EFFECTS } from '../model/colorShifts'
import type { Finish } from '../model/surfaces'
import { type Body, carOf, CARS, modelNameOf } from './cars'

/** Products for the exterior of the sample cars. Brands, films and accessories are invented. */
const models = 'uploads/models/'
const icon = (name: string) => `uploads/images/menu/${name}.png`

/**
 * The ids in `types` are the keys of `BRANDS` and the `type_id` of products, so both tables must
 * change together. The ids of the menus themselves are a separate numbering.
 */
export const MENUS: CustomMenu[] = [
  { id: 1, short_title: '改色', cover_path: icon('film'), types: [{ id: 9, title: '改色膜' }] },
  {
    id: 2,
    short_title: '轮毂',
    cover_path: icon('wheel'),
    types: [
      { id: 11, title: '轮毂' },
      { id: 18, title: '卡钳' },
    ],
  },
  {
    id: 3,
    short_title: '套件',
    cover_path: icon('kit'),
    types: [
      { id: 12, title: '包围' },
      { id: 17, title: '尾翼' },
      { id: 21, title: '后视镜' },
      { id: 22, title: '前唇' },
      { id: 23, title: '风刀' },
    ],
  },
  { id: 4, short_title: '悬挂', cover_path: icon('kit'), types: [] },
  { id: 5, short_title: '涂装', cover_path: icon('livery'), types: [{ id: 19, title: '涂装' }] },
  {
    id: 6,
    short_title: '拉花',
    cover_path: icon('decal'),
    types: [
      { id: 24, title: '拉花' },
      { id: 10, title: '贴纸' },
    ],
  },
]

/** A color card before it gets an id. */
type Swatch = readonly [title: string, hex: string, more?: Partial<ColorCard>]
/**
 * Order matters here. Films take slices of this list, the first color of a slice provides the
 * film's cover, and the position in the slice becomes part of the card id. Append new colors at
 * the end to keep existing ids and slices.
 */
const COLORS: Swatch[] = [
  ['雾屿灰', '#666d75'],
  ['松烟墨', '#17191c'],
  ['月岩白', '#e6e4de'],
  ['深海蓝', '#0c2747'],
  ['冰川蓝', '#7fa6bf'],
  ['赤陶红', '#a3271c'],
  ['玛瑙红', '#5e0f18'],
  ['柑橘橙', '#d8641a'],
  ['麦芒黄', '#d7a71f'],
  ['苔原绿', '#44523a'],
  ['祖母绿', '#0d4a38'],
  ['薄荷绿', '#8fc2ad'],
  ['暮山紫', '#4b3a66'],
  ['樱粉', '#d9a0a8'],
  ['香槟金', '#b79a6b'],
]
/**
 * The hex value is also the key into `COLOR_SHIFT_EFFECTS`, so changing it here without changing
 * it there loses the effect.
 */
const COLOR_SHIFTS: Swatch[] = [
  ['极光紫绿', '#2d2152'],
  ['落日金橙', '#7c3a0e'],
  ['星云蓝紫', '#102a5e'],
  ['孔雀蓝绿', '#0b3f4a'],
  ['镭射银', '#b9bec4'],
  ['镭射黑', '#1a1b1f'],
  // iOS devices show this color too dark, so they get a lighter one.
  ['流沙金', '#8d7443', { ios_color_hex: '#a1874f', ios_color_hex2: '' }],
]

/** Colors of mirror films. They are light, because they tint the reflections. */
const MIRRORS: Swatch[] = [
  ['镜银', '#d3d8dc'],
  ['冰川蓝', '#7fb6e0'],
  ['深海蓝', '#3563b4'],
  ['玛瑙红', '#c0333c'],
  ['香槟金', '#e0bd7a'],
  ['祖母绿', '#37a37f'],
  ['暮山紫', '#8d72c8'],
]

const CARBONS: Swatch[] = [
  ['碳黑', '#2a2c2f'],
  ['碳灰', '#626870'],
  ['碳蓝', '#16407a'],
  ['碳红', '#7a1519'],
]

/**
 * Later spreads win: color shift effects replace the defaults, and the swatch's own fields replace
 * both. A color without an effect spreads undefined, which adds nothing. The first card of product
 * 911 gets id 91101. A product can have up to 99 swatches before the last two digits stop giving
 * the position.
 */
const colorCards = (product: number, swatches: Swatch[], cover: (color: string) => string): ColorCard[] =>
  swatches.map(([title, color_hex, more], i) => ({
    id: product * 100 + i + 1,
    title,
    color_hex,
    color_hex2: '',
    is_laser: 0,
    product_part_count: 0,
    cover_path: `${models}covers/${cover(color_hex.slice(1))}.png`,
    ...COLOR_SHIFT_EFFECTS[color_hex],
    ...more,
  }))

/**
 * `surface` decides where the path of the material file goes: on the product, or on each of its
 * cards while the product's own path stays empty.
 */
type Film = [title: string, finish: Finish, price: number, swatches: Swatch[], surface?: 'product' | 'card']
/**
 * Needs at least one swatch for each film, because the cover is the picture of the first color.
 * The second film of brand 91 gets id 912.
 */
const films = (brand: number, list: Film[]): AppearanceProduct[] =>
  list.map(([title, finish, price, swatches, surface = 'product'], i) => {
    const id = brand * 10 + i + 1
    const path = `${models}films/${finish}.json`
    return {
      id,
      title,
      price,
      type_id: 9,
      cover_path: `${models}covers/films/${finish}/${swatches[0]![1].slice(1)}.png`,
      json_file: surface === 'product' ? path : '',
      productColors: colorCards(id, swatches, (color) => `films/${finish}/${color}`).map((card) =>
        surface === 'card' ? { ...card, json_file_path: path } : card,
      ),
    }
  })

const FINISHES: Swatch[] = [
  ['亮银', '#a9adb3'],
  ['锻造灰', '#3d4146'],
  ['曜黑', '#0d0e10'],
  ['古铜', '#6f5436'],
]
const CALIPERS: Swatch[] = [
  ['竞技红', '#b8141c'],
  ['柠黄', '#e0b416'],
  ['电光蓝', '#1450a8'],
  ['曜黑', '#0d0e10'],
]
const TRIMS: Swatch[] = [
  ['亮黑', '#060607'],
  ['竞技红', '#b8141c'],
]

/** The car that a product is for. `model` is the name of its 3D model, which depends on the maker. */
interface TargetCar {
  /**
   * Chooses the shape of parts that must fit the car, such as kits.
   */
  body: Body
  /**
   * Chooses pictures and panels that show the maker's own design.
   */
  model: string
}

interface Accessory {
  title: string
  price: number
  /**
   * Receives the body alone, so cars of different makers with the same body share the part's
   * model.
   */
  model: (body: Body) => string
  materialFile: string
  /**
   * Receives the whole target, so a cover can differ between makers.
   */
  cover: (car: TargetCar) => string
  /**
   * Comma-separated mesh names that take the chosen color. Without it the part isn't painted.
   */
  paintedMeshes?: string
  swatches: Swatch[]
}
/**
 * Works in two steps: the table is bound when `BRANDS` is created, and the car follows with each
 * request.
 */
const accessories = (type: number, brand: number, list: Accessory[]) => (car: TargetCar) =>
  list.map(
    ({ title, price, model, materialFile, paintedMeshes = '', swatches, ...more }, i): AppearanceProduct => {
      const id = brand * 10 + i + 1
      // `cover` stays in `more` when the entry is destructured, which leaves the name free for the
      // resulting path.
      const cover = more.cover(car)
      return {
        id,
        title,
        price,
        type_id: type,
        cover_path: `${models}covers/${cover}.png`,
        model_path: `${models}${model(car.body)}.glb`,
        json_file: `${models}${materialFile}.json`,
        change_mesh_name: paintedMeshes,
        productColors: colorCards(id, swatches, (color) => (paintedMeshes ? `${cover}/${color}` : cover)),
      }
    },
  )

/**
 * Example: design `star` as the first product of brand 111 has id 1111, and its first card has id
 * 111101 with the cover `uploads/models/covers/wheels/star/a9adb3.png`.
 */
const wheel = (design: string, title: string, price: number): Accessory => ({
  title,
  price,
  // Ignores the body, since one wheel model serves all cars.
  model: () => `wheels/${design}`,
  materialFile: 'wheels',
  cover: () => `wheels/${design}`,
  paintedMeshes: 'rim_01',
  swatches:
    design === 'web'
      ? // The rim and its inner side have different colors.
        [...FINISHES, ['红黑双色', '#0d0e10', { product_part_count: 2 }]]
      : FINISHES,
})
/**
 * The piston count selects both model and covers. Two brands offer four pistons and thus share
 * these files, while their ids, 1812 and 1821, differ.
 */
const caliper = (pistons: number, title: string, price: number): Accessory => ({
  title,
  price,
  model: () => `brakes/${pistons}`,
  materialFile: 'brakes',
  cover: () => `brakes/${pistons}`,
  paintedMeshes: 'caliper_01',
  swatches: CALIPERS,
})
/**
 * Without painted meshes a kit gets a single card for its original look, and that card reuses the
 * product's cover. With them it gets the two trims, each with a cover of its own.
 */
const kit = (name: string, title: string, price: number, paintedMeshes = ''): Accessory => ({
  title,
  price,
  model: (body) => `kits/${body}/${name}`,
  materialFile: 'kits',
  cover: (car) => `kits/${car.model}/${name}`,
  paintedMeshes,
  swatches: paintedMeshes ? TRIMS : [['原厂质感', '#17191c']],
})

/**
 * `Name` ties the chosen names to the keys of `list`, so a misspelled sticker fails to compile.
 * Stickers bring their own picture and therefore have no color cards.
 */
const stickers = <Name extends string>(
  type: number,
  brand: number,
  list: Record<Name, { title: string }>,
  names: Name[],
  more: (name: Name) => Partial<AppearanceProduct>,
) =>
  names.map((name, i): AppearanceProduct => ({
    id: brand * 10 + i + 1,
    title: list[name].title,
    type_id: type,
    productColors: [],
    ...more(name),
  }))
/**
 * `brand` serves only to compute ids here. A second series of the same brand passes another
 * number, as 192 does next to 191, because positions restart in each series and the ids would
 * otherwise repeat. The cover depends on the car, the sticker file doesn't.
 */
const liveries = (car: TargetCar, brand: number, names: (keyof typeof LIVERIES)[], price: number) =>
  stickers(19, brand, LIVERIES, names, (name) => ({
    price,
    cover_path: `${models}covers/liveries/${car.model}/${name}.png`,
    sticker_file: `${models}liveries/${name}.png`,
  }))
/**
 * One picture serves as cover, sticker and model path. These products have no price.
 */
const decals = (type: number, brand: number, names: (keyof typeof DECALS)[]) =>
  stickers(type, brand, DECALS, names, (name) => {
    const path = `${models}decals/${name}.png`
    return { cover_path: path, sticker_file: path, model_path: path }
  })

type ProductsForCar = (car: TargetCar) => AppearanceProduct[]
interface Brand {
  title: string
  products: ProductsForCar
  /**
   * If present, it must hold the same products as `products`, which `inSeries` ensures by deriving
   * one from the other.
   */
  series?: (car: TargetCar) => LiverySeries[]
}
/** A brand whose liveries are grouped in series. */
const inSeries = (title: string, series: (car: TargetCar) => LiverySeries[]) => ({
  title,
  series,
  // Flattens the series, so both forms contain the same products in the same order.
  products: (car: TargetCar) => series(car).flatMap(({ list }) => list),
})

/** Brands by id, for each product type. A maker of several types has one entry and id for each. */
const BRANDS: Record<number, Record<number, Brand>> = {
  9: {
    91: {
      title: '霓岚膜业',
      // The slices start at the first color, so a color has the same position in all films here
      // that use this list. For example, card 5 is 冰川蓝 in each of them.
      products: () =>
        films(91, [
          ['金属漆感', 'metallic', 6800, COLORS],
          ['水晶亮面', 'gloss', 5800, COLORS],
          ['幻彩珠光', 'pearl', 8800, COLOR_SHIFTS],
          ['缎面', 'satin', 7200, COLORS.slice(0, 12)],
          ['超哑', 'matt', 6200, COLORS.slice(0, 10)],
        ]),
    },
    92: {
      title: '曜石贴膜',
      products: () =>
        films(92, [
          ['镜面电镀', 'chrome', 12800, MIRRORS, 'card'],
          ['锻纹碳纤', 'carbon', 9800, CARBONS],
          ['星闪珠光', 'shimmer', 8600, COLORS],
        ]),
    },
    93: {
      title: '青屿车膜',
      // This film only changes the color and keeps the car's materials.
      products: () =>
        films(93, [['轻纱透彩', 'gloss', 4200, COLORS.slice(4, 14), 'card']]).map(withoutMaterials),
    },
  },
  11: {
    111: {
      title: '砺锋轮业',
      products: accessories(11, 111, [
        wheel('star', '星刃五辐', 9600),
        wheel('fine', '密骨十五辐', 11200),
        wheel('turbine', '涡流', 10400),
      ]),
    },
    112: {
      title: '环山锻造',
      products: accessories(11, 112, [wheel('web', '蛛网', 13600), wheel('twin', '双骨五辐', 8800)]),
    },
  },
  18: {
    181: {
      title: '止界制动',
      products: accessories(18, 181, [caliper(6, '六活塞卡钳', 12800), caliper(4, '四活塞卡钳', 8600)]),
    },
    182: { title: '砺锋轮业', products: accessories(18, 182, [caliper(4, '街道版卡钳', 7600)]) },
  },
  12: {
    121: { title: '风眠套件', products: accessories(12, 121, [kit('front_sport', '运动前包围', 5200)]) },
    122: { title: '棱镜空力', products: accessories(12, 122, [kit('front_upright', '直瀑前包围', 4800)]) },
  },
  17: {
    171: { title: '风眠套件', products: accessories(17, 171, [kit('wing', '双支架尾翼', 3600)]) },
    172: { title: '棱镜空力', products: accessories(17, 172, [kit('ducktail', '鸭尾', 1800)]) },
  },
  21: {
    211: {
      title: '风眠套件',
      products: accessories(21, 211, [
        kit('mirror_slim', '刀锋后视镜', 2600, 'caps,feet'),
        kit('mirror_painted', '同色后视镜', 2900, 'feet'),
      ]),
    },
    // A brand without products yet.
    212: { title: '棱镜空力', products: () => [] },
  },
  22: {
    221: {
      title: '风眠套件',
      products: accessories(22, 221, [kit('lip_blade', '刀刃前唇', 1600), kit('lip_wide', '宽体前唇', 1900)]),
    },
  },
  23: {
    231: { title: '风眠套件', products: accessories(23, 231, [kit('knives', '双刃风刀', 980, 'blades')]) },
  },
  19: {
    191: inSeries('山野涂装', (car) => [
      { id: 1, title: '赛道', list: liveries(car, 191, ['stripes', 'arrow'], 13800) },
      { id: 2, title: '双色', list: liveries(car, 192, ['two_tone'], 14800) },
    ]),
    193: inSeries('碎光工作室', (car) => [
      { id: 3, title: '碎影', list: liveries(car, 193, ['splinter'], 16800) },
    ]),
  },
  24: { 241: { title: '山野涂装', products: () => decals(24, 241, ['peaks', 'bolt', 'waves']) } },
  10: { 101: { title: '碎光工作室', products: () => decals(10, 101, ['target', 'flower', 'bolt']) } },
}

/**
 * `BRANDS` refers to this constant before it is defined. That works because the reference sits in
 * a function that first runs on a request, after the module has loaded.
 */
const withoutMaterials = (product: AppearanceProduct): AppearanceProduct => ({
  ...product,
  productColors: product.productColors!.map((card) => ({ ...card, json_file_path: '' })),
})

/**
 * Returns an empty list for an unknown type. Numeric keys are enumerated in ascending order, so
 * the brands are sorted by id wherever they stand in the table.
 */
export const brandsOf = (type: number): ProductBrand[] =>
  Object.entries(BRANDS[type] ?? {}).map(([id, { title }]) => ({ id: Number(id), title }))

/** Ids of cars that have no model with a divided body. */
const WITHOUT_COLOR_MIX = new Set([131])
function targetCar(id: number): TargetCar {
  // An unknown id falls back to the first car of the catalogue, so callers always get usable
  // paths.
  const { body, record } = carOf(id) ?? CARS[0]!
  return { body, model: modelNameOf(body, record.brand_named) }
}

export function productsOf(
  brand: number,
  carId: number,
  asSeries: boolean,
): AppearanceProduct[] | LiverySeries[] {
  // Searches all types, because the request names only the brand. Brand ids must therefore be
  // unique across types, otherwise the first match hides the others.
  const found = Object.values(BRANDS).flatMap((brands) => brands[brand] ?? [])[0]
  if (!found) return []
  const car = targetCar(carId)
  // Brands without series return their flat list even if series were requested.
  return (asSeries && found.series?.(car)) || found.products(car)
}

/** The record in the format that older pages expect. */
export const asOldProduct = ({ productColors, sticker_file, ...product }: AppearanceProduct) => ({
  ...product,
  productColor: productColors,
  ...(product.type_id === 19 && { productAttach: { sticker_file } }),
})

/**
 * The list is empty for a car without a divided model. Other cars get one mode, whose panels
 * depend on the maker as well as the body.
 */
export const colorMixModes = (carId: number) =>
  WITHOUT_COLOR_MIX.has(carId)
    ? []
    : [
        {
          title: '分块拼色',
          model_path: `${models}panels/${targetCar(carId).model}.glb`,
        },
      ]

/**
 * `file` names the model, the lighting and the background alike, so the three must lie in the same
 * folder. `more` comes last in order to replace the default distance.
 */
const scene = (title: string, folder: string, file: string, more: { max_distance?: number } = {}) => {
  const path = `modelMtls/scenes/${folder}/`
  return {
    title,
    cover_path: `${path}cover.jpg`,
    model_path: `${path}${file}.glb`,
    hdr_path: `${path}${file}.hdr`,
    bg_path: `${path}${file}.jpg`,
    max_distance: 680,
    min_distance: 240,
    max_polar_angle: 2,
    ...more,
  }
}
export const SCENES = [
  scene('影棚', 'outside', 'bg'),
  scene('室内', 'inside', 'bg', { max_distance: 480 }),
  scene('傍晚海岸', 'evening', 'bg', { max_distance: 720 }),
]

/** Photos of cars in a color. Some colors have two, some one and some none. */
export function photosOf(carId: number, cardId: number): string | string[] {
  // Only films are searched, so a card of a wheel or caliper finds no color and gets no photos.
  const all = Object.values(BRANDS[9]!).flatMap(({ products }) => products(targetCar(carId)))
  const hex = all.flatMap(({ productColors }) => productColors!).find(({ id }) => id === cardId)?.color_hex
  if (!hex) return []
  const photo = (scene: 'hall' | 'evening') =>
    `${models}photos/${scene}/${targetCar(carId).body}/${hex.slice(1)}.jpg`
  // The remainder picks the number of photos: 91101 gives 0 and two photos, 91102 gives 1 and a
  // plain string instead of a list, 91103 gives 2 and an empty list.
  return [[photo('evening'), photo('hall')], photo('evening'), []][cardId % 3]!
}

/** Table with the paint formula of a color. Returns null for the last colors of a film, which have none. */
export function formulaOf(cardId: number): string | null {
  // The last two digits are the card's position in its film, so 91113 has no formula. The id isn't
  // checked against existing cards.
  if (cardId % 100 > 12) return null
  const parts = ['树脂基料', '铝银浆', '色浆 A', '色浆 B', '哑光粉'].map((name, i) => {
    // Derived from the id, so a color shows the same formula each time. The four additives get 2
    // to 18 percent each. The base starts at 0 to keep it out of the sum below.
    const percent = i ? ((cardId * (i + 3)) % 17) + 2 : 0
    return { name, percent }
  })
  // The base fills up to 100 and can't fall below 28, as the additives reach 72 at most. For 91101
  // they are 11, 9, 7 and 5, which leaves 68.
  parts[0]!.percent = 100 - parts.reduce((sum, { percent }) => sum + percent, 0)
  const rows = parts.map(({ name, percent }) => `<tr><td>${name}</td><td>${percent} g</td></tr>`).join('')
  return `<table><tr><th>成分</th><th>每 100 g</th></tr>${rows}</table><p>搅拌 8 分钟，静置 15 分钟后喷涂。</p>`
}

/** Picture on the cars' number plates. */
export const PLATE_PATH = 'uploads/images/badge/plate.png'

/** Fields of a car's record that describe its exterior model. */
export const EXTERIOR_FIELDS = {
  mesh_names: 'wheelHub,wheelBrake,shadow',
  suspension_upper: 2,
  suspension_lower: -2,
  diy_part: 'lip,edge,bars',
}
