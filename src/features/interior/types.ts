/**
 * The interior editor's records as the server sends them. They are never changed: what staff select is kept in
 * separate state. Fields ending in `named` are slugs, fields ending in `title` are display names. Paths are relative
 * to the CDN base.
 */
import type { ExteriorCarProduct } from '../exterior/types'

/** A tab of the plan panel. */
export interface VrPlanTop {
  id: number
  title: string
  /** Show the tab even if it has no series. */
  show?: boolean
  child: VrPlanSeries[] | null
}
export interface VrPlanSeries {
  id?: number
  title: string
  plans: VrPlan[] | null
}
export interface VrPlan {
  id: number
  title: string
  named: string
  cover_path: string
  price: number | string | null
  /** 1: has color zones. */
  is_hue: number
  /** 1: staff can choose material and color of each part. */
  is_diy: number
  plan_series_id: number
}

/** A color scheme of a plan: one whole panorama for each viewpoint. */
export interface BestColor {
  id: number
  title: string
  cover_path: string
  /** The scheme's color in each color zone. */
  hue: { hue_type_id: number; hue_id: number }[]
  /** Only the first entry is read; a scheme without one is not offered. */
  productColor?: ProductColor[] | null
}
export interface ProductColor {
  product_id?: number
  cube_zip: number | string
  is_cube: number
  /** Picture of the scheme for a shared list. */
  list_image_path?: string | null
  /** One entry for each viewpoint. Its index is the number of the tile folder. */
  productColorImage: {
    view_title: string
    /** The unrolled panorama that the tiles are cut from, and the folder that holds it in slices. */
    image_path?: string
    image?: string
  }[]
}

/** Response of `getVrPartsAndOthers`. */
export interface VrParts {
  types: DiyPart[]
  /** Sub-part attributes in the order in which their layers are stacked. */
  parts: AttrPart[]
  views?: VrView[] | null
  product: VrProduct
  /** The maker's badge for the number plates. */
  appearance_logo_path?: string | null
}
export interface DiyPart {
  id: number
  named: string
  title: string
}
export interface AttrPart {
  id: number
  named: string
}
export interface VrView {
  view: { id: number; title: string; named: string }
  /** Names the pictures of the unchanged interior. */
  interior_id?: number
}
export interface VrProduct extends ExteriorCarProduct {
  id: number
  /** Slug, which names the folders of its layers. */
  named?: string
  title?: string
  origin_mask_path?: string | null
  productCoord?: ProductCoord[] | null
}
/** The camera position that shows a part. */
interface ProductCoord {
  type_id: number
  /** JSON text of a `CameraPose`. */
  coord: string
}

export interface PlanHue {
  hue_type_id: number
  title: string
  image_path: string
  /** Layer order: the zone with the highest level is the lowest layer. */
  level: number
  /** 1: the colors are grouped in systems. */
  is_color_series: number
  data: HueColor[] | HueColorSystem[] | null
}
export interface HueColorSystem {
  id: number
  title: string
  data: HueColor[] | null
}
export interface HueColor {
  hue_id: number
  plan_id: number
  hue_type_id: number
  title: string
  image_path: string
  cube_zip: number | string
  is_cube: number
  color_series_id?: number
  /** Read it with `itemsOfColor`, which leaves out items that belong to no part. */
  hueGroup: HueGroupItem[] | null
  /** Images of the parts in this color. The second entry shows the trunk mat. */
  productHueImage?: Partial<Record<'image_path' | 'image_surface_path' | 'image_seat_path', string | null>>[]
}

/** Material and color of one sub-part. The numbers in the names are the levels of `ATTR`. */
export interface HueGroupItem {
  type_named: string
  /** Id of the part that `type_named` names. */
  type_id?: number
  attr_id2?: number
  attr_name2?: string
  attr_id3: number
  attr_name3: string
  attr_title3: string
  attr_id4?: number | ''
  attr_name4?: string
  attr_title4?: string
  attr_id5?: number | ''
  attr_name5?: string
  attr_title5?: string
  attr_id6?: number | ''
  attr_name6?: string
  attr_id7?: number | ''
  attr_name7?: string
  attr_title7?: string
  /** Swatch of the color. */
  cover_path5?: string
  /** The shop's own price of the material, and the record that holds it. */
  factory_price?: string
  price_id?: number
}

/** Response of `getVrAttrs`: the entries of one level below the current choice. */
export interface VrAttrs<Entry = DiyPartChild | DiyMaterial | ColorSystem> {
  data: Entry[]
  group?: DiyPartGroup[] | null
  attr_type_id: number
  attr_type_title: string
}
export interface DiyPartGroup {
  attr_group_title: string
  child: DiyPartChild[] | null
}
export interface DiyPartChild {
  id: number
  named: string
  title: string
  /** Level of its materials, 0 for none. */
  next_attr_type_id: number
}
export interface DiyMaterial {
  id: number
  named: string
  title: string
  cover_path: string
  attr_type_id: number
}
export interface ColorSystem {
  id: number
  title: string
  cover_path: string
  data: DiyColor[] | null
}
export interface DiyColor {
  id: number
  named: string
  title: string
  cover_path: string
  attr_type_id: number
  color_series_id: number
}

/** A plan that the account has saved. */
export interface MyPlan {
  id: number
  title: string
  image_path: string
  /** 0 when not pinned. */
  sort: number
  planSeries?: { parent?: { id: number } | null } | null
}
/** A saved look of a saved plan. */
export interface MyColor {
  id: number
  title: string
  /** JSON text: paths of one or two color cards. */
  imgs: string
  /** Null if saving the look was not completed. */
  share_id: number | null
  /** `content` is the share's record as JSON text. */
  shareInfo?: { content: string } | null
}

/** One of the shop's lists of what a plan contains. `content` is markup. */
export interface PlanListEntry {
  title: string
  content: string
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getVrPlan: VrPlanTop[]
    getVrColors: BestColor[]
    getVrPartsAndOthers: VrParts
    getVrAttrs: VrAttrs
    /** An empty list when the plan has no zones. */
    getPlanHue2: { list: PlanHue[] | null } | never[]
    getPlanHue: PlanHue[]
    getUserPlans: MyPlan[]
    getUserPlanColors: MyColor[]
    createUserPlan: { id: number }
    createUserPlanColor: { id: number }
    editUserPlanColor: null
    deleteUserPlan: null
    deleteUserPlanColor: null
    setTopUserPlan: null
    /** The stored picture's path. With `database: 1` the created record. */
    base64ToImage: string | { id: number; path: string }
    getPlanList: { list: PlanListEntry[] | null }
  }
  interface ApiParams {
    getVrPlan: Fields<'product_id'>
    getVrColors: Fields<'product_id' | 'product_named' | 'plan_id' | 'plan_named'>
    getVrPartsAndOthers: Fields<'product_id' | 'plan_id'>
    getVrAttrs: Fields<
      | 'product_id'
      | 'product_named'
      | 'plan_id'
      | 'plan_named'
      | 'need_attr_type'
      | 'type_id'
      | 'view'
      | 'current_id'
      | 'body'
      | 'material'
    >
    getPlanHue2: Fields<'product_id' | 'plan_id'>
    getPlanHue: Fields<'product_id' | 'plan_id' | 'is_color_series'>
    getUserPlans: Fields<'product_id'>
    getUserPlanColors: Fields<'plan_id'>
    createUserPlan: Fields<'product_id' | 'title' | 'image' | 'plan_series_id'>
    createUserPlanColor: Fields<'plan_id' | 'title' | 'imgs'>
    editUserPlanColor: Fields<'id' | 'share_id'>
    deleteUserPlan: Fields<'ids'>
    deleteUserPlanColor: Fields<'ids'>
    setTopUserPlan: Fields<'user_plan_id' | 'top'>
    base64ToImage: Fields<'image' | 'database'>
    getPlanList: Fields<'plan_id' | 'color_id' | 'product_car_id'>
  }
}
