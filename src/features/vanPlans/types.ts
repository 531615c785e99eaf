import type { MpvPlan } from '@/features/catalogue/types'

/** A color of a plan. `color_hex1` is the color of the body. */
export interface MpvColorCard {
  id: number
  title?: string
  cover_path: string
  color_hex1: string
}

/** Node of the part tree. Its levels are tabs, parts, groups of options, and options. */
export interface MpvClassNode {
  title: string
  child?: MpvClassNode[] | null
  /** Only in groups: index of the selected option. */
  child_index?: number
}

/** The sides of a van, as the server numbers them. */
export const Side = { outside: 1, inside: 2 } as const
export type Side = (typeof Side)[keyof typeof Side]

export type SidePlan = Pick<MpvPlan, 'id' | 'title' | 'cover_path'>

declare module '@/net/apiTypes' {
  interface ApiData {
    getMpvColors: MpvColorCard[]
    getMpvClassTree: MpvClassNode[]
    getMpvAttrColorGroup: unknown
  }
  interface ApiParams {
    getMpvColors: Fields<'product_id' | 'plan_id'>
    getMpvClassTree: Fields<'product_id' | 'view_type'>
    getMpvAttrColorGroup: Fields<'product_color_id'>
  }
}
