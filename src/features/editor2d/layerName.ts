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
/** Slugs of the chosen options by attribute level. A layer's file name ends with them. */
export type LayerNameParts = Partial<Record<AttrLevel, string | null>>

type AttrNames = { [Level in AttrLevel as `attr_name${Level}`]?: string | null }
/** Without the angle: only the file names of aviation seats contain it, but a server can send it with each item. */
export const layerNameParts = (item: AttrNames): LayerNameParts =>
  Object.fromEntries(
    LAYER_LEVELS.filter((level) => level !== ATTR.angle).map((level) => [level, item[`attr_name${level}`]]),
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
  parts: LayerNameParts,
  { encode = false, dropEmpty = true, suffix = '' }: NameOptions = {},
): string {
  const chosen = LAYER_LEVELS.filter((level) => (dropEmpty ? parts[level] : level in parts))
    .map((level) => parts[level] ?? '')
    .map((value) => (encode ? encodeURIComponent(value) : value))
  return [...slugs, ...chosen].join('-') + suffix
}
