import { ATTR, type AttrLevel } from '@/net/attributeTypes'

/** The order of the levels in a layer's name. */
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

type Dressed = { [Level in AttrLevel as `attr_name${Level}`]?: string | null }
export const layerChoice = (item: Dressed): LayerChoice =>
  Object.fromEntries(
    // Most pictures know no angle, not even an empty one.
    LAYER_LEVELS.filter((level) => level !== ATTR.angle || item.attr_name8).map((level) => [
      level,
      item[`attr_name${level}`],
    ]),
  )

interface NameOptions {
  /** Levels travel URI-encoded; the slugs before them never do. */
  encode?: boolean
  /** Some files keep the place of a level that has no value. */
  dropEmpty?: boolean
  suffix?: string
}

/** The name under which the CDN keeps one layer: slugs of product, car and plan, then what was chosen. */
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
