/*
 * Describes what the server answers to the requests about plans, parts and products, and adds
 * these requests to the client's own types. The records come first; the module declaration then
 * merges answer types and parameter types, keyed by request name, into the interfaces of the API
 * module. A list marked as nullable needs a fallback before it is read.
 */
import type { PlanPrice } from '@/features/interior/prices'

/** Records of the micro-modification endpoints. Paths are relative to the CDN base. */
export interface BusyPlanSeries {
  id: number
  title: string
}
export interface BusyPlan {
  id: number
  title: string
  cover_path: string
  series: { id: number }
  series_id: number
  /** Part of the path to the pictures of accessories. */
  year_id: number
  factory_price?: PlanPrice | null
}
export interface BusyPlanColor {
  id: number
  title: string
  cover_path: string
}
export interface BusyPlanDetail {
  id: number
  colors: BusyPlanColor[]
  views: { id: number; interior_id?: number }[] | null
}
export interface BusyColorDetail {
  cube_zip: number | string
  is_cube: number
  /**
   * Layers are ordered by view_sort, lowest first, not by their place in this list.
   */
  productColors: { id: number; product: { part: { title: string; view_sort: number } } }[] | null
}

export interface BusyPlanPart {
  id: number
  title: string
}
export interface BusyProduct {
  id: number
  title: string
  cover_path: string
  /**
   * A product is offered when it carries the selected label of each level, so one without labels
   * drops out as soon as there is a level.
   */
  labels?: { id: number }[] | null
}
export interface BusyLabel {
  id: number
  title: string
  /**
   * Sent back as parent_group_id to get the next group of labels.
   */
  group_id: number
}
export interface BusyAccessory {
  id: number
  title: string
  named: string
}
/** A material (group 1) or a color of one accessory. */
export interface BusyColorAttr {
  accessory: BusyAccessory
  attr: { group_id: number; named: string }
}
export interface BusyProductColor {
  id: number
  title?: string
  cover_path: string
  attrs?: BusyColorAttr[] | null
}
export interface BusyAttr {
  title: string
  named: string
  group_id: number
  cover_path: string
}

/**
 * Interfaces with the same name merge, so requests declared elsewhere are kept.
 */
declare module '@/net/apiTypes' {
  interface ApiData {
    getPlansByCarId: { series: BusyPlanSeries[]; list: BusyPlan[] | null }
    getPlanDetail: { detail?: BusyPlanDetail | null }
    getPlanColorDetail: { detail?: BusyColorDetail | null }
    getPartsByPlanId: { list: BusyPlanPart[] | null }
    getProductsByPlanIdAndPartId: { list: BusyProduct[] | null }
    getLabelsByPlanIdAndPartId: { labels?: BusyLabel[] | null; group?: { title: string } | null }
    getProductDetail: { product?: { accessorys?: BusyAccessory[] | null } | null }
    getProductColors: { colors: BusyProductColor[] }
    getProductAccessoryAttr: { attrs: BusyAttr[]; attrGroup?: { title: string } | null }
  }
  interface ApiParams {
    getPlansByCarId: Fields<'car_id'>
    getPlanDetail: Fields<'plan_id'>
    getPlanColorDetail: Fields<'plan_id' | 'view_id' | 'color_id'>
    getPartsByPlanId: Fields<'plan_id'>
    getProductsByPlanIdAndPartId: Fields<'plan_id' | 'part_id'>
    getLabelsByPlanIdAndPartId: Fields<'plan_id' | 'part_id' | 'parent_group_id'>
    getProductColors: Fields<'plan_id' | 'product_id' | 'view_id'>
    /**
     * With parent_attr_group_id the answer holds the hues of a material, without it the materials.
     */
    getProductAccessoryAttr: Fields<'product_id' | 'accessory_id' | 'parent_attr_group_id'>
  }
}
