import type { Category, Plan, Scheme, Shape } from '@/features/stills/types'

/** Seat covers and steering-wheel covers as the server sends them. */

/** A colour on offer for one part. */
export interface CoverColour {
  id: number
  named: string
  title: string
  cover_path: string
}

declare module '@/net/answers' {
  interface Answers {
    getSeatData: Shape[]
    getSeatPlans: Category[]
    getSeatColors: Scheme[]
    getSeatAttrs: { data: CoverColour[] }
    getSteeringWheel: Shape[]
    getSteeringWheelPlans2: (Pick<Category, 'title'> & { plan: Plan[] })[]
    getSteeringWheelColors: Scheme[]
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
