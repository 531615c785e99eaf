/** Levels of a layer's name, in this order: view, angle, part, pattern, material, texture, colour. */
const LAYER_LEVELS = [2, 8, 3, 6, 4, 7, 5] as const
type LayerLevel = (typeof LAYER_LEVELS)[number]
export type LayerChoice = Partial<Record<LayerLevel, string | null>>

type Dressed = { [Level in LayerLevel as `attr_name${Level}`]?: string | null }
export const layerChoice = (item: Dressed): LayerChoice =>
  Object.fromEntries(
    // Most pictures know no angle, not even an empty one.
    LAYER_LEVELS.filter((level) => level !== 8 || item.attr_name8).map((level) => [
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
