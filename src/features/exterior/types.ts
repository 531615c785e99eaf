/** Kinds of things that a car's outside can be dressed with. */
export const PartTypeId = {
  WrapFilm: 9,
  Sticker: 10,
  WheelHub: 11,
  BodyKit: 12,
  RearWing: 17,
  BrakeCaliper: 18,
  Livery: 19,
  Mirror: 21,
  FrontLip: 22,
  AirKnife: 23,
  Garland: 24,
} as const

/** Pictures that staff stick on the body where they like: of today's shops, and of earlier ones. */
const DECALS: readonly number[] = [PartTypeId.Garland, PartTypeId.Sticker]
export const isDecal = (type: PartType | undefined) => !!type && DECALS.includes(type.id)

export const MenuId = { ColorChangeMenu: 1, SuspensionMenu: 4, LiveryMenu: 5 } as const

/** The car as the server describes it; shares store it whole. Paths lie under the CDN base. */
export interface ExteriorCarProduct {
  model_path?: string
  json_file_path?: string
  /** Bytes. */
  model_size?: number
  /** Meshes that join colour-mix, parted by commas. */
  diy_part?: string | null
  /** Meshes that keep their height when the car is lowered, parted by commas. */
  mesh_names?: string | null
  suspension_upper?: number | string | null
  suspension_lower?: number | string | null
}

export interface CustomMenu {
  id: number
  short_title: string
  title?: string
  cover_path: string
  types: PartType[]
}
export interface PartType {
  id: number
  title: string
}
export interface ProductBrand {
  id: number
  title: string
}

export interface ColorCard {
  id: number
  title: string
  cover_path: string
  cover2_path?: string | null
  /** Main colour and the colour that its rims turn to. */
  color_hex: string
  color_hex2?: string | null
  ios_color_hex?: string | null
  ios_color_hex2?: string | null
  deputy_color_ratio?: number | string
  rim_bias?: number | string
  rim_distance?: number | string
  rim_opacity?: number | string
  is_laser?: number
  laser_ratio?: number | string
  /** Surface of the card, where its product has none. */
  json_file_path?: string | null
  /** Above 0 the parts of an accessory have a colour each. */
  product_part_count?: number
}

/** A film, an accessory, a livery or a decal. Two generations of records: the older one names its cards and its picture otherwise. */
export interface AppearanceProduct {
  id: number
  title: string
  cover_path?: string | null
  price?: number | string
  type_id?: number
  json_file?: string | null
  model_path?: string | null
  sticker_file?: string | null
  /** Meshes that take the card's colour, parted by commas. */
  change_mesh_name?: string | null
  productColors?: ColorCard[] | null
  productColor?: ColorCard[] | null
  productAttach?: { sticker_file?: string | null } | null
}

export interface LiverySeries {
  id: number
  title: string
  list: AppearanceProduct[]
}

export interface ProductPartColor {
  mesh_name: string
  color_hex: string
}

/** A way of cutting the body into parts that are coloured alone. */
export interface ColorMixMode {
  title: string
  model_path: string
}

export interface ExteriorScene {
  title: string
  cover_path: string
  model_path: string
  hdr_path: string
  bg_path: string
  max_distance: number
  min_distance?: number
  /** Divisors of half a turn. */
  max_polar_angle?: number | string | null
  min_polar_angle?: number | string | null
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getMenuTypes: { list: CustomMenu[] }
    getBrands: { list: ProductBrand[] }
    /** Of the older generation; without a brand every car that is on sale. */
    getProducts: { list: AppearanceProduct[] }
    getProductsV2: { list: AppearanceProduct[] | LiverySeries[] }
    productParts: { list: ProductPartColor[] }
    getScenes: { list: ExteriorScene[] }
    colorMix: { list: ColorMixMode[] }
    realPhotos: { photos: string | string[] }
    getFormula: { formula: string | null }
    priceAppearance: { price: { price: number | string } }
  }
  interface ApiParams {
    getMenuTypes: Fields<'product_car_id'>
    getBrands: Fields<'type_id'>
    getProducts: Fields<'brand_id' | 'product_car_id' | 'is_diy' | 'is_series'>
    getProductsV2: Fields<'brand_id' | 'product_car_id' | 'is_diy' | 'is_series'>
    productParts: Fields<'product_id' | 'product_color_id'>
    colorMix: Fields<'product_car_id'>
    realPhotos: Fields<'product_car_id' | 'product_color_id'>
    getFormula: Fields<'password' | 'color_id'>
    priceAppearance: Fields<'products'>
  }
}
