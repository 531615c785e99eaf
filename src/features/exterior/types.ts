import { PartTypeId } from '@/engine/model/partTypes'

/** Types of decals, which staff place anywhere on the body. Current shops use `Garland`, older ones `Sticker`. */
const DECALS: readonly number[] = [PartTypeId.Garland, PartTypeId.Sticker]
export const isDecal = (type: PartType | undefined) => !!type && DECALS.includes(type.id)

export const MenuId = { ColorChangeMenu: 1, SuspensionMenu: 4, LiveryMenu: 5 } as const

/** The car as the server describes it. Shares store the whole record. Paths are relative to the CDN. */
export interface ExteriorCarProduct {
  model_path?: string
  json_file_path?: string
  /** In bytes. */
  model_size?: number
  /** Names of further meshes that the color-mix can color, separated by commas. */
  diy_part?: string | null
  /** Names of the meshes that keep their height when the car is lowered, separated by commas. */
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
  /** Main color, and a second color that depends on the viewing angle. */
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
  /** Material file of the color, if its product has none. */
  json_file_path?: string | null
  /** If above 0, each part of the accessory has its own color. */
  product_part_count?: number
}

/**
 * A film, an accessory, a livery or a decal. Old and new records have different fields for the colors and the picture.
 */
export interface AppearanceProduct {
  id: number
  title: string
  cover_path?: string | null
  price?: number | string
  type_id?: number
  json_file?: string | null
  model_path?: string | null
  sticker_file?: string | null
  /** Names of the meshes that get the color of the card, separated by commas. */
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

/** A model of the body that is split into parts with separate colors. */
export interface ColorMixMode {
  title: string
  model_path: string
}

export interface ExteriorScene {
  title: string
  cover_path: string
  model_path: string | null
  hdr_path: string | null
  bg_path: string | null
  max_distance: number
  min_distance?: number
  /** The angle limits are 180° divided by these numbers. */
  max_polar_angle?: number | string | null
  min_polar_angle?: number | string | null
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getMenuTypes: { list: CustomMenu[] | null }
    getBrands: { list: ProductBrand[] | null }
    /** Products in the old record format. Without a brand it returns all cars on sale. */
    getProducts: { list: AppearanceProduct[] | null }
    getProductsV2: { list: AppearanceProduct[] | LiverySeries[] | null }
    productParts: { list: ProductPartColor[] | null }
    getScenes: { list: ExteriorScene[] | null }
    colorMix: { list: ColorMixMode[] | null }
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
