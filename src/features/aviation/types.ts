/** A color of the car's original interior. */
export interface AviationInterior {
  id: number
  title: string
  cover_path: string
}

/** The original seats of one row, with a picture for each angle. */
export interface AviationSeatBase {
  named: string
  angles: { image_seat_path: string | null }[]
}
export interface AviationInteriorDetail {
  view: { interior_id: number }[]
  seats?: AviationSeatBase[] | null
}

export interface AviationPlan {
  id: number
  named: string
  title: string
  cover_path: string
  factory_price?: { zd?: number | string; jd?: number | string; bt?: number | string } | null
}
export interface AviationPlanSeries {
  title: string
  plans: AviationPlan[] | null
}

/** Material and color of one part of a seat row, for one angle. The numbers are the levels of `ATTR`. */
export interface SeatChoice {
  attr_name2: string
  attr_title2?: string
  attr_name8: string
  attr_name3: string
  attr_title3?: string
  attr_id4: number
  attr_name4: string
  attr_title4: string
  attr_id5: number
  attr_name5: string
  attr_title5: string
}
export interface AviationColorScheme {
  id: number
  title: string
  cover_path: string
  colorGroup?: SeatChoice[] | null
}

/** A seat row, an angle, a part, a material or a color. */
export interface AviationAttr {
  id: number
  named: string
  title: string
  cover_path?: string
  next_attr_type_id?: number
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getAviationInteriors: { views: AviationInterior[] }
    getAviationInterior: { data: AviationInteriorDetail }
    getAviationPlans: AviationPlanSeries[]
    getAviationColors: AviationColorScheme[]
    getAviationAttrs: { data: AviationAttr[] }
  }
  interface ApiParams {
    getAviationInteriors: Fields<'product_id'>
    getAviationInterior: Fields<'id'>
    getAviationPlans: Fields<'product_id' | 'commodity_id'>
    getAviationColors: Fields<'plan_id' | 'plan_named' | 'product_id' | 'product_named'>
    getAviationAttrs: Fields<
      'product_id' | 'plan_id' | 'current_id' | 'view' | 'angle' | 'body' | 'material' | 'need_attr_type'
    >
  }
}
