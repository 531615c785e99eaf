import type {
  SchemeChoice,
  Plan,
  Scheme,
  Shape,
  SchemeLayers,
  OriginalColor,
} from '@/features/editor2d/types'
import type { PartChoice } from '@/features/share/content'
import type { AttrLevel } from '@/net/attributeTypes'

/**
 * Records of the server for floor mats and trunk mats. Cars, plans and schemes are those of the other 2D editors with
 * additional fields. The records are never changed.
 */

/** A car that has floor mats, or a layout of trunk mats. */
export interface MatCar extends Shape {
  carType?: { named: string }
  interior: MatOriginalColor[]
  /** Pictures of the clips that hold the mats: a layer, and one for the panorama. */
  buckle_image_path?: string | null
  buckle_vr_image_path?: string | null
  /** Has a value if the car has a panorama. */
  foot_vr?: unknown
}
export interface MatOriginalColor extends OriginalColor {
  id: number
  view: { image_path: string; image_seat_path?: string | null; vr_image_path?: string | null }[] | null
}

export interface MatPlan extends Plan {
  wholesale_price?: number | string | null
}
export interface MatSeries {
  title: string
  plans: MatPlan[] | null
}
/** Shaped mats have series in `child`, flat ones a single list in `plans`. */
export interface MatTab {
  title: string
  child?: MatSeries[] | null
  plans?: MatPlan[] | null
}

export interface MatScheme extends Scheme {
  id: number
  colorGroup?: (SchemeChoice & MatChoice)[] | null
  productColor?:
    | {
        product_id: number
        /** 0 if no panorama of the scheme has been cut. */
        cube_zip?: number | string | null
        productColorImage: MatLayers[]
      }[]
    | null
}
export interface MatLayers extends SchemeLayers {
  vr_image_path?: string | null
  vr_image_seat_path?: string | null
}

/** The chosen attributes of a part. */
export type MatChoice = PartChoice &
  Partial<Record<`attr_id${AttrLevel}`, number>> & {
    attr_id3: number
    image_path?: string
    price_id?: number
  }

/** A material, pattern, texture or color that can be chosen for a part. */
export interface MatOption {
  id: number
  named: string
  title: string
  cover_path: string
  price?: number | string | null
}
export interface MatOptions {
  data: MatOption[] | null
  attr_type_id: AttrLevel
  attr_type_title: string
}
/** A part of a plan's mat. */
export interface MatPartRecord {
  attr_id: number | string
  /** `dc` bottom, `mc` top, `pk` inlay, `bb` binding, `gb` high side, `cx` other parts. */
  named: string
  title: string
}
/** The price of several parts together. */
export type ReferencePrice = {
  price: number | string
  wholesale_price?: number | string | null
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getFootData: MatCar[]
    getFootPlans: MatTab[]
    getFootColors: MatScheme[]
    getFootPlanParts: MatPartRecord[]
    getFootAttrs: MatOptions
    /** 1 if the inlay can be combined with the top material, or the high side with the bottom texture. */
    showBlock: number
    showHighSide: number
    getTrunk: MatCar[]
    getTrunkPlans: MatPlan[]
    getTrunkColors: Scheme[]
    /** Null if the shop has no price for these parts. */
    priceType: { price: ReferencePrice | null } | null
  }
  interface ApiParams {
    getFootPlans: Fields<'product_id'>
    getFootColors: Fields<'product_id' | 'product_named' | 'plan_id' | 'plan_named'>
    getFootPlanParts: Fields<'plan_id'>
    getFootAttrs: Fields<
      | 'plan_id'
      | 'product_id'
      | 'view'
      | 'body'
      | 'current_id'
      | 'need_attr_type'
      | 'pattern'
      | 'style'
      | 'material'
      | 'texture'
    >
    showBlock: Fields<'material'>
    showHighSide: Fields<'texture'>
    getTrunkPlans: Fields<'product_id'>
    getTrunkColors: Fields<'product_id' | 'product_named' | 'plan_id' | 'plan_named'>
    priceType: Fields<'category' | 'type_id' | 'attrs'>
  }
}
