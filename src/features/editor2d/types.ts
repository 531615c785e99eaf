import type { PartChoice } from '@/features/share/content'

/*
 * What the server sends of everything that is dressed on still pictures. The records are never written to. Fields ending
 * in `named` are slugs, in `title` display names; paths lie below the CDN base.
 */

/** A shape of seat or steering wheel, photographed in the car's own interior colours. */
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
  /** Only the first view is shown. Steering wheels have no picture of their own seats. */
  view: { image_path: string; image_seat_path?: string | null }[]
}

export interface Plan {
  id: number
  named: string
  title: string
  price: number | string | null
  cover_path: string
  /** Sketches of a wheel's parts: the first one's alone, or one for each. */
  SketchMap?: { icons_path: string | string[] } | null
}
export interface Category {
  title: string
  plans: Plan[]
  /** The layout that its plans are made for, where each has some of its own. */
  of?: Shape
}

/** A colour scheme: its layers as whole pictures, and the choice made for every part. */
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
  /** What can be taken off the floor of a whole interior. */
  image_surface_path?: string | null
}
export interface SchemeChoice extends PartChoice {
  attr_id2: number
  attr_id3: number
  attr_id4: number
  attr_id5: number
  image_path: string
}
