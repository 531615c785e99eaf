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
 * Floor mats and trunk mats as the server sends them: cars, plans and schemes as for covers, and what mats have of
 * their own. The records are never written to.
 */

/** A car that floor mats are cut for, or a layout of trunk mats. */
export interface MatCar extends Shape {
  carType?: { named: string }
  interior: MatOriginalColor[]
  /** The clips that hold the mats, as a layer and in the panorama. */
  buckle_image_path?: string | null
  buckle_vr_image_path?: string | null
  /** Filled where the car can be looked around in. */
  foot_vr?: unknown
}
export interface MatOriginalColor extends OriginalColor {
  id: number
  view: { image_path: string; image_seat_path?: string | null; vr_image_path?: string | null }[]
}

export interface MatPlan extends Plan {
  wholesale_price?: number | string | null
}
export interface MatSeries {
  title: string
  plans: MatPlan[]
}
/** Shaped mats come in series, flat ones in one list. */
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
        /** 0 while no panorama of the scheme was cut. */
        cube_zip?: number | string | null
        productColorImage: MatLayers[]
      }[]
    | null
}
export interface MatLayers extends SchemeLayers {
  vr_image_path?: string | null
  vr_image_seat_path?: string | null
}

/** What is chosen for one part, level by level. */
export type MatChoice = PartChoice &
  Partial<Record<`attr_id${AttrLevel}`, number>> & {
    attr_id3: number
    image_path?: string
    price_id?: number
  }

/** Something on offer for a part: a material, pattern, texture or colour. */
export interface MatOption {
  id: number
  named: string
  title: string
  cover_path: string
  price?: number | string | null
}
export interface MatOptions {
  data: MatOption[]
  attr_type_id: AttrLevel
  attr_type_title: string
}
/** A part of a plan's mat. */
export interface MatPartRecord {
  attr_id: number | string
  /** `dc` bottom, `mc` top, `pk` inlay, `bb` binding, `gb` high side, `cx` anything else. */
  named: string
  title: string
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getFootData: MatCar[]
    getFootPlans: MatTab[]
    getFootColors: MatScheme[]
    getFootPlanParts: MatPartRecord[]
    getFootAttrs: MatOptions
    /** 1 where the inlay goes with the top material, or the high side with the bottom texture. */
    showBlock: number
    showHighSide: number
    getTrunk: MatCar[]
    getTrunkPlans: MatPlan[]
    getTrunkColors: MatScheme[]
    priceType: { price: { price: number | string; wholesale_price?: number | string | null } }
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
