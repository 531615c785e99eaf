import type { UserInfo } from '@/net/types'

/**
 * The content of a share: the look as one JSON record. Pages outside this app read it, too, so keep all field names,
 * values and the order of the keys. A missing choice is `false`, 0 or an empty list.
 */
export type ShareContent = EditorShareContent | VrShareContent | ExteriorShareContent | PlanListContent

/** The product line of a look. */
export const KitType = { seat: 0, floor: 1, wheel: 2, wholeInterior: 3, interiorVr: 4, trunk: 5 } as const
export type KitType = (typeof KitType)[keyof typeof KitType]

type Text = string | false
type Price = number | string | false

/**
 * The chosen options of one part. The number in a field's name is a level of `ATTR`; `attr_name` is the slug of the
 * option, `attr_title` the text on screen.
 */
export interface PartChoice {
  type_named?: string
  attr_name2?: string
  attr_name3?: string
  attr_title3?: string
  attr_name4?: string
  attr_title4?: string
  attr_name5?: string
  attr_title5?: string
  attr_name6?: string
  attr_title6?: string
  attr_name7?: string
  attr_title7?: string
  price?: number | string | null
  [more: string]: unknown
}

/** A part with its chosen options: one block of a configuration list. */
export interface PartGroup {
  id?: number
  named: string
  title: string
  /** The interior's lists leave out a part that isn't `true` here. */
  show?: boolean
  child?: PartChoice[]
  price?: number | string | null | false
  [more: string]: unknown
}

/** A look of the 2D editors: seats, mats, steering wheels, whole interiors. */
export interface EditorShareContent {
  detail_img?: { front: Text; back: string }
  back_img?: string | string[]
  front_img?: Text | string[]
  seat_img?: string | string[]
  /** Parts that a package doesn't contain are listed as their code alone, such as "wxd". */
  list_arr: (PartChoice | PartGroup | string)[]
  plan_title: string
  plan_id?: number
  color_title?: string
  bx_title?: string
  wxd_type?: string
  car_title?: string
  price: Price
  price_arr?: Record<string, unknown> | Price
  price_ids?: string
  type: 'plan' | 'diy' | 'hue'
  columnAuth: 'zd' | 'jd' | 'wxd' | 'bt' | 'yx'
  userInfo: UserInfo
  product_id: number
  /** Flat floor mats. */
  pm?: boolean
  planList?: string
  merge_img?: string
  list_path?: string
  share_id?: number
  share_img?: string
  listShow?: boolean
  is_list?: boolean
  listHide?: boolean
  listTrun?: boolean
}

/** A look of the interior panorama. */
export interface VrShareContent {
  /** Folder of the look's panorama tiles, ending with "/". An empty list if no look was shown yet. */
  image_path: string | never[]
  merge_img: Text
  list_arr: PartGroup[]
  type: 'bestColor' | 'hueColor' | 'diyColor' | 'mycolor' | 'planList' | false
  cube_zip: 0 | string
  columnAuth: 'vr'
  plan_title: Text
  price: Price
  userInfo: UserInfo | false
  brand_car_title?: string
  /** The plan's color, if the look combines a plan with single products. */
  color_title?: string
  planColor?: string
  /** HTML of the plan list. URI-encoded when an editor passes it to a share page. */
  planList?: string
  list_path?: string
}

export const vrShareContent = (): VrShareContent => ({
  image_path: [],
  merge_img: false,
  list_arr: [],
  type: false,
  cube_zip: 0,
  columnAuth: 'vr',
  plan_title: false,
  price: false,
  userInfo: false,
})

/** A product of the exterior editor. A share contains the server's whole record. */
export interface ShareProduct {
  title?: string
  /** Older products have `productColor`, newer ones `productColors`. */
  productColor?: { title: string }[] | null
  productColors?: { title: string }[] | null
}

export interface PriceListEntry {
  type_id: number
  type_title: string
  brand_title: string
  plan_title: string
  color_title: string
  price: number | string
  product_id: number
  /** Empty for a livery, which has no colors. */
  color_id: number | ''
}

export type ExteriorPart = 'hub' | 'callipers' | 'anterior' | 'frontLip' | 'airKnife' | 'mirror' | 'tail'

/** A look of the exterior editor or of the combined editor, which adds the interior. */
export interface ExteriorShareContent
  extends
    Partial<Record<ExteriorPart, ShareProduct | false>>,
    Partial<Record<`${ExteriorPart}_color_index`, number>> {
  product: object | false
  merge_img: Text
  columnAuth: '3d' | '3dVR'
  brand_car_title: Text
  logo?: Text
  plan_title: Text
  share_planColor_arr: { title: string }[]
  share_planColor_index: number
  painting: ShareProduct | false
  userInfo: UserInfo | false
  plan_json_path: Text
  /** Only on pages without the interior. */
  scenes?: object
  scenes_index: number
  diy_color: Text
  is_diyMode: boolean
  /** Parts of the body that have a color of their own. */
  diyMode_arr: { name: string; diyModeData: { title: string; colorHex: string } }[]
  diyMode_model_path: Text
  /** Older pages only list the ids. */
  list_arr?: (PriceListEntry | Pick<PriceListEntry, 'product_id' | 'color_id'>)[]
  list_path?: Text
  list_title?: PriceListEntry[]
  totalPrice?: number | string
  is_tz?: boolean
  list_cover?: { interior_path: Text; appearance_path: Text }
  interior_plan_title?: string
  interior_color_title?: string
  list_image_path?: string
  hasInterior?: boolean
  is_shuoling?: boolean
  content_interior?: Partial<VrShareContent>
}

/** An empty record. Pages without prices pass `priceList: false` to leave out the price fields. */
export const exteriorShareContent = (
  columnAuth: ExteriorShareContent['columnAuth'],
  { scenes = false, priceList = true } = {},
): ExteriorShareContent => ({
  product: false,
  merge_img: false,
  columnAuth,
  brand_car_title: false,
  plan_title: false,
  share_planColor_arr: [],
  share_planColor_index: 0,
  painting: false,
  hub: false,
  hub_color_index: 0,
  callipers: false,
  callipers_color_index: 0,
  anterior: false,
  frontLip: false,
  airKnife: false,
  mirror: false,
  tail: false,
  userInfo: false,
  plan_json_path: false,
  ...(scenes && { scenes: [] }),
  scenes_index: 0,
  diy_color: false,
  is_diyMode: false,
  diyMode_arr: [],
  diyMode_model_path: false,
  ...(priceList && { list_arr: [], list_path: false, list_title: [], totalPrice: 0 }),
})

/** The list of a plan, as the combined editors pass it to a share page. */
export interface PlanListContent {
  merge_img: Text
  brand_car_title: Text
  type: 'planList'
  /** 1: share the list; 2: order it. */
  shareType: 1 | 2 | false
  price: Price
  /** HTML of the plan list. URI-encoded when an editor passes it to a share page. */
  planList: Text
  planColor: Text
  planTitle: Text
  product_id?: number
  plan_id?: number
}

export const planListContent = (): PlanListContent => ({
  merge_img: false,
  brand_car_title: false,
  type: 'planList',
  shareType: false,
  price: false,
  planList: false,
  planColor: false,
  planTitle: false,
})

/** The name of a company without its legal form, for posters. */
export const shopName = (company: string) => company.split('有限公司', 1)[0] ?? ''

/** Decodes the HTML of a plan list, which editors pass URI-encoded. Returns text that can't be decoded unchanged. */
export function decodedPlanList(planList: string | false | undefined): string {
  try {
    return decodeURIComponent(planList || '')
  } catch {
    return planList || ''
  }
}

/** Parses the look that an editor has passed. Returns an empty object if the JSON is invalid. */
export function parseLook<T extends ShareContent>(json: string | undefined): Partial<T> {
  try {
    return (JSON.parse(json || '{}') as Partial<T> | null) ?? {}
  } catch {
    return {}
  }
}

/** The page on which a customer's phone downloads a picture. It doesn't decode `img_path`, so don't encode it. */
export const downloadAddress = (shareHost: string, picture: string) =>
  `${shareHost.replace(/\/*$/, '/')}share_web/downloadImg.html?img_path=${picture}`

declare module '@/net/apiTypes' {
  interface ApiData {
    createShare: { id: number }
    editShare: null
    /** The scan code as an image data URL. */
    shareQrcode: { qrcode: string }
  }
  interface ApiParams {
    /** Shares of cases send `product_type` instead of `product_id` and `plan_id`. */
    createShare: Fields<'product_id' | 'plan_id' | 'is_diy' | 'content' | 'product_type'>
    editShare: Fields<'id' | 'content' | 'is_save'>
    shareQrcode: Fields<'id' | 'env'>
  }
}
