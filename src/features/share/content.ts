import type { UserInfo } from '@/net/types'

/**
 * What a share holds: the look as one JSON record. It is stored whole and read by pages outside this app too, so
 * every field travels as it was written and keys keep the order in which they are listed here. A choice that was not
 * made is `false`, 0 or an empty list; readers test a field before they use it.
 */
export type ShareContent = EditorShareContent | VrShareContent | ExteriorShareContent | PlanListContent

/** Which product line a look belongs to, as the share components are told. */
export const KitType = { seat: 0, floor: 1, wheel: 2, wholeInterior: 3, interiorVr: 4, trunk: 5 } as const
export type KitType = (typeof KitType)[keyof typeof KitType]

type Text = string | false
type Price = number | string | false

/**
 * One chosen combination of a part. The numbers are the levels of `ATTR`: `attr_id` is the level's id, `attr_name` its
 * slug, `attr_title` what people read.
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

/** A part with the choices made for it: one block of a configuration list. */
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

/** A look of the still-picture editors (seats, mats, steering wheels, whole interiors), built anew for every share. */
export interface EditorShareContent {
  detail_img?: { front: Text; back: string }
  back_img?: string | string[]
  front_img?: Text | string[]
  seat_img?: string | string[]
  /** Parts that a package lacks stand as their bare code, such as "wxd". */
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
  /** Folder of the look's panorama tiles, ending with "/"; an empty list until a look was shown. */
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
  /** The plan's colour, where single products lie on it. */
  color_title?: string
  planColor?: string
  /** Inventory markup, URI-encoded once while it travels. */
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

/** A product of the exterior editor, stored whole. */
export interface ShareProduct {
  title?: string
  /** Of the older generation, and of the newer one. */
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
  /** Empty for a livery, which has no colours. */
  color_id: number | ''
}

export type ExteriorPart = 'hub' | 'callipers' | 'anterior' | 'frontLip' | 'airKnife' | 'mirror' | 'tail'

/** A look of the car's outside, and of the pages that join it with the interior. */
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
  /** Only on pages that show the outside alone. */
  scenes?: object
  scenes_index: number
  diy_color: Text
  is_diyMode: boolean
  /** Parts of the body that have a colour of their own. */
  diyMode_arr: { name: string; diyModeData: { title: string; colorHex: string } }[]
  diyMode_model_path: Text
  /** Older pages list the ids alone. */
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

/** The record of a page without prices lacks their fields. */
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

/** What a package contains, as the combined editors hand it over. */
export interface PlanListContent {
  merge_img: Text
  brand_car_title: Text
  type: 'planList'
  /** 1 a list to share, 2 an order. */
  shareType: 1 | 2 | false
  price: Price
  /** Inventory markup, URI-encoded once while it travels. */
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

/** A shop signs its posters with its name, without the legal form that follows. */
export const shopName = (company: string) => company.split('有限公司', 1)[0] ?? ''

/** Inventory markup as it is shown and stored again. It travels URI-encoded, and is decoded once, on arrival. */
export function decodedPlanList(planList: string | false | undefined): string {
  try {
    return decodeURIComponent(planList || '')
  } catch {
    return planList || ''
  }
}

/** A look as an editor hands it over. One that can't be read is an empty look, so that the page stays usable. */
export function parseLook<T extends ShareContent>(json: string | undefined): Partial<T> {
  try {
    return (JSON.parse(json || '{}') as Partial<T> | null) ?? {}
  } catch {
    return {}
  }
}

/** Where a customer's phone downloads a picture. That page reads the picture's address raw, up to the end. */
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
    /** A case has a kind in place of product and plan. */
    createShare: Fields<'product_id' | 'plan_id' | 'is_diy' | 'content' | 'product_type'>
    editShare: Fields<'id' | 'content' | 'is_save'>
    shareQrcode: Fields<'id' | 'env'>
  }
}
