import type { PartChoice } from '@/features/share/content'

/*
 * Records of the server that all 2D editors use. They are never changed. Fields ending in `named` are slugs, in `title`
 * display names; paths are relative to the CDN base.
 */

/** A car, or a shape of its seats or steering wheel, with a photo for each original interior color. */
export interface Shape {
  id: number
  named: string
  title: string
  cover_path: string
  interior: OriginalColor[]
}
export interface OriginalColor {
  title: string
  cover_path: string
  product_id?: number
  /** Only the first view is shown. Steering wheels have no separate picture of the seats. */
  view: { image_path: string; image_seat_path?: string | null }[] | null
}

export interface Plan {
  id: number
  named: string
  title: string
  price: number | string | null
  cover_path: string
  /** Sketches of a wheel's parts: a path for the first part, or a list with one path for each part. */
  SketchMap?: { icons_path: string | string[] } | null
}
export interface Category {
  title: string
  plans: Plan[] | null
  /** The layout of the trunk mats in this category. Other products have no such field. */
  of?: Shape
}

/** A color scheme: pictures of all its parts together, and the option chosen for each part. */
export interface Scheme {
  title: string
  cover_path: string
  colorGroup?: SchemeChoice[] | null
  productColor?: { productColorImage: SchemeLayers[] }[] | null
}
export interface SchemeLayers {
  /** Back row of the seats, or the lower layer of a wheel. */
  image_path?: string | null
  image_seat_path?: string | null
  /** Top layer of the floor mats in a whole interior. Staff can hide it. */
  image_surface_path?: string | null
}
export interface SchemeChoice extends PartChoice {
  attr_id2: number
  attr_id3: number
  attr_id4: number
  attr_id5: number
  image_path: string | null
}
