import { ATTR, type AttrLevel } from '@/net/attributeTypes'

/** Attribute levels in the order in which they stand in a layer's file name. */
const LAYER_LEVELS = [
  ATTR.view,
  ATTR.angle,
  ATTR.part,
  ATTR.pattern,
  ATTR.material,
  ATTR.texture,
  ATTR.color,
] as const
export type LayerChoice = Partial<Record<AttrLevel, string | null>>

type AttrNames = { [Level in AttrLevel as `attr_name${Level}`]?: string | null }
export const layerChoice = (item: AttrNames): LayerChoice =>
  Object.fromEntries(
    // Most file names have no place for the angle, not even an empty one.
    LAYER_LEVELS.filter((level) => level !== ATTR.angle || item.attr_name8).map((level) => [
      level,
      item[`attr_name${level}`],
    ]),
  )

interface NameOptions {
  /** URI-encodes the levels, but not the slugs before them. */
  encode?: boolean
  /** Leaves out levels without a value. Otherwise they are empty strings between two hyphens. */
  dropEmpty?: boolean
  suffix?: string
}

/** File name of a layer on the CDN: slugs of product, car and plan, then the chosen attributes. */
export function layerName(
  slugs: readonly string[],
  choice: LayerChoice,
  { encode = false, dropEmpty = true, suffix = '' }: NameOptions = {},
): string {
  const chosen = LAYER_LEVELS.filter((level) => (dropEmpty ? choice[level] : level in choice))
    .map((level) => choice[level] ?? '')
    .map((value) => (encode ? encodeURIComponent(value) : value))
  return [...slugs, ...chosen].join('-') + suffix
}
