import type { PartChoice } from '@/features/share/content'

/**
 * Seat covers and steering-wheel covers as the server sends them. The records are never written to. Fields ending in
 * `named` are slugs, in `title` display names; paths lie below the CDN base.
 */

/** A shape of seat or steering wheel, photographed in the car's own interior colours. */
export interface CoverShape {
  id: number
  named: string
  title: string
  cover_path: string
  interior: StockColour[]
}
export interface StockColour {
  title: string
  cover_path: string
  product_id?: number
  /** Only the first view is shown. Steering wheels have no picture of their own seats. */
  view: { image_path: string; image_seat_path?: string | null }[]
}

export interface CoverPlan {
  id: number
  named: string
  title: string
  price: number | string | null
  cover_path: string
  /** Sketches of a wheel's parts: the first one's alone, or one for each. */
  SketchMap?: { icons_path: string | string[] } | null
}
interface Category {
  title: string
}
/** The two endpoints name the same list differently. */
export type SeatCategory = Category & { plans: CoverPlan[] }
export type WheelCategory = Category & { plan: CoverPlan[] }
export interface CoverCategory extends Category {
  plans: CoverPlan[]
  /** The layout that its plans are made for, where each has some of its own. */
  of?: CoverShape
}

/** A colour scheme: its layers as whole pictures, and the choice made for every part. */
export interface CoverScheme {
  title: string
  cover_path: string
  colorGroup?: CoverChoice[] | null
  productColor?: { productColorImage: SchemeLayers[] }[] | null
}
export interface SchemeLayers {
  /** Back row of the seats, or the lower layer of a wheel. */
  image_path?: string | null
  image_seat_path?: string | null
  /** What can be taken off the floor of a whole interior. */
  image_surface_path?: string | null
}
export interface CoverChoice extends PartChoice {
  attr_id2: number
  attr_id3: number
  attr_id4: number
  attr_id5: number
  image_path: string
}
/** A colour on offer for one part. */
export interface CoverColour {
  id: number
  named: string
  title: string
  cover_path: string
}

declare module '@/net/answers' {
  interface Answers {
    getSeatData: CoverShape[]
    getSeatPlans: SeatCategory[]
    getSeatColors: CoverScheme[]
    getSeatAttrs: { data: CoverColour[] }
    getSteeringWheel: CoverShape[]
    getSteeringWheelPlans2: WheelCategory[]
    getSteeringWheelColors: CoverScheme[]
    getSteeringWheelAttrs: { data: CoverColour[] }
  }
  interface Requests {
    getSeatPlans: Fields<'product_id'>
    getSeatColors: Fields<'product_id' | 'product_named' | 'plan_id' | 'plan_named'>
    getSeatAttrs: Fields<'product_id' | 'plan_id' | 'view' | 'body' | 'current_id' | 'material'>
    getSteeringWheelPlans2: Fields<'product_id'>
    getSteeringWheelColors: Fields<'product_id' | 'product_named' | 'plan_id' | 'plan_named'>
    getSteeringWheelAttrs: Fields<'product_id' | 'plan_id' | 'view' | 'body' | 'current_id' | 'material'>
  }
}
