import type { FilmEffect } from '@/engine/model/types'
import type { ExteriorEdition } from './editions'
import type { AppearanceProduct, ColorCard } from './types'

interface ProductWithColors<Card> {
  productColors?: Card[] | null
  productColor?: Card[] | null
}

/**
 * Returns the color cards of a product in the old or the new record format. Some records have both lists, one of them
 * empty. Records are never changed, because shares store them.
 */
export const colorCardsOf = <Card>({ productColors, productColor }: ProductWithColors<Card>): Card[] =>
  productColors?.length ? productColors : (productColor ?? [])

export const stickerOf = ({ sticker_file, productAttach }: AppearanceProduct) =>
  sticker_file || productAttach?.sticker_file || ''

/** Returns the material file of a product in a color, or '' if it has none. */
export const materialFileOf = (
  { products }: Pick<ExteriorEdition, 'products'>,
  product: AppearanceProduct,
  card?: ColorCard,
) => product.json_file || (products.cardsHaveMaterials && card?.json_file_path) || ''

/**
 * Returns the color and the film effect of a card. If it has colors for iOS, both of these are used there, even if
 * the second is empty.
 */
export function paintOf(
  card: ColorCard,
  { isIos, hasLaser }: { isIos: boolean; hasLaser: boolean },
): { color: string; film: FilmEffect | false } {
  const [color, rim] =
    isIos && card.ios_color_hex
      ? [card.ios_color_hex, card.ios_color_hex2]
      : [card.color_hex, card.color_hex2]
  const isLaser = hasLaser && Number(card.is_laser) === 1
  if (!rim && !isLaser) return { color, film: false }
  return {
    color,
    film: {
      color2: rim ?? '',
      num: card.deputy_color_ratio ?? 0,
      rim_bias: card.rim_bias ?? 0,
      rim_distance: card.rim_distance ?? 0,
      rim_opacity: card.rim_opacity ?? 0,
      ...(hasLaser && { is_laser: card.is_laser, original: card.laser_ratio }),
    },
  }
}
