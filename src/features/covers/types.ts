/*
 * Describes a cover color and adds the cover requests to the shared `ApiData` and `ApiParams`
 * interfaces by declaration merging. One maps a request's name to its answer, the other to the
 * fields it sends.
 */
import type { Category, Plan, Scheme, Shape } from '@/features/editor2d/types'

/** Records of the server for seat covers and steering-wheel covers. */

/** A color that can be chosen for a part. */
export interface CoverColor {
  id: number
  named: string
  title: string
  cover_path: string
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getSeatData: Shape[]
    getSeatPlans: Category[]
    getSeatColors: Scheme[]
    getSeatAttrs: { data: CoverColor[] | null }
    getSteeringWheel: Shape[]
    getSteeringWheelPlans2: (Pick<Category, 'title'> & { plan: Plan[] })[]
    getSteeringWheelColors: Scheme[]
    getSteeringWheelAttrs: { data: CoverColor[] | null }
  }
  interface ApiParams {
    /**
     * The two requests for shapes have no entry here, as they are asked without parameters.
     */
    getSeatPlans: Fields<'product_id'>
    getSeatColors: Fields<'product_id' | 'product_named' | 'plan_id' | 'plan_named'>
    getSeatAttrs: Fields<'product_id' | 'plan_id' | 'view' | 'body' | 'current_id' | 'material'>
    getSteeringWheelPlans2: Fields<'product_id'>
    getSteeringWheelColors: Fields<'product_id' | 'product_named' | 'plan_id' | 'plan_named'>
    getSteeringWheelAttrs: Fields<'product_id' | 'plan_id' | 'view' | 'body' | 'current_id' | 'material'>
  }
}
