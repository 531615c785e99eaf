import type { Category, Plan, Scheme, Shape, OriginalColor } from '@/features/editor2d/types'
import type { ColorSystem, HueColor, PlanHue } from '@/features/interior/types'

/** Records of the server for whole interiors. They are never changed. */

/** A car with its original interior colors. The seats are a separate picture. */
export interface PackageCar extends Shape {
  interior: PackageOriginalColor[]
}
export interface PackageOriginalColor extends OriginalColor {
  view:
    | {
        image_path: string
        image_seat_path?: string | null
        /** Original doors and dashboard. With a three-piece plan, they lie over the picture of the plan. */
        image_cover_path?: string | null
      }[]
    | null
}
export interface PackageCategory extends Category {
  id: number
  plans: PackagePlan[] | null
}
export interface PackagePlan extends Plan {
  /** 1: has color zones. */
  is_hue: number
  /** 1: staff can change single parts. */
  is_diy: number
}

/** The first set of pictures shows the interior; the second one, where there is any, the trunk mat. */
export type PackagePictures = Partial<
  Record<'image_path' | 'image_surface_path' | 'image_seat_path', string | null>
>[]
export interface PackageScheme extends Scheme {
  id: number
  productColor?: { productColorImage: PackagePictures }[] | null
  /** The scheme's color in each color zone. */
  hue: { hue_type_id: number; hue_id: number }[]
  part: PackageLine[] | null
}
export type LineName = 'zd' | 'jd' | 'bt' | 'ybt' | 'mb' | 'wxd'
/** A product line of the package. */
export interface PackageLine {
  id: number
  named: string
  title: string
}
export type PackageZone = Omit<PlanHue, 'data'> & { data: HueColor[] }

/** A part of a line, or an option of a part. `next_attr_type_id` is the attribute level of a part's options. */
export interface PackageAttr {
  id: number
  named: string
  title: string
  next_attr_type_id?: number
  cover_path?: string
  price?: number | string | null
}
/** One level of the attribute tree: parts of a line, options of a part, or groups of colors of an option. */
export interface PackageAttrs {
  data: (PackageAttr | ColorSystem)[] | null
  group?: { attr_group_title: string; child: PackageAttr[] | null }[] | null
  attr_type_title: string
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getShopData: PackageCar[]
    getShopPlans: PackageCategory[]
    getShopColors: PackageScheme[]
    getShopAttrs: PackageAttrs
  }
  interface ApiParams {
    getShopPlans: Fields<'product_id'>
    getShopColors: Fields<'product_id' | 'product_named' | 'plan_id' | 'plan_named'>
    getShopAttrs: Fields<
      | 'product_id'
      | 'plan_id'
      | 'need_attr_type'
      | 'type_id'
      | 'view'
      | 'current_id'
      | 'body'
      | 'pattern'
      | 'material'
      | 'texture'
      | 'is_color_series'
    >
  }
}
