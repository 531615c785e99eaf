import { reactive } from 'vue'
import type { PriceListEntry } from '@/features/share/content'
import {
  type AppearanceProduct,
  type ColorCard,
  type LiverySeries,
  type PartType,
  PartTypeId,
  type ProductBrand,
} from './types'

/** A product on the car, with where it was chosen from. */
export interface AppliedProduct {
  type: PartType
  product: AppearanceProduct
  brand: ProductBrand | undefined
  /** Of a livery that is offered in series. */
  series?: LiverySeries | undefined
  /** The cards that it was offered in, and the one it has. */
  cards: ColorCard[]
  card: number
}

/** A colour as staff read it: that of a card, or a free one from the picker. */
export interface NamedColor {
  card?: ColorCard | undefined
  free?: string | false
}

/** They reach over the body, and lie aside while it is in parts. */
const ASIDE_IN_PARTS: readonly number[] = [PartTypeId.BodyKit, PartTypeId.RearWing]

/**
 * What the car wears, one product of each type, in the order in which the types were dressed first. Share record and
 * price list are read from here, so they can't tell of anything else than the car shows.
 */
export function useExteriorLook() {
  const look = reactive({
    applied: new Map<number, AppliedProduct>(),
    /** Colours are mixed: the body's parts have one each. */
    isInParts: false,
    /** The body's colour when it comes from the picker. */
    pickedColor: false as string | false,
    /** What shows on the car of a type. */
    shown(type: number): AppliedProduct | undefined {
      return look.isInParts && ASIDE_IN_PARTS.includes(type) ? undefined : look.applied.get(type)
    },
    apply(what: AppliedProduct) {
      look.applied.set(what.type.id, what)
    },
    takeOff(type: number) {
      look.applied.delete(type)
    },
  })
  return look
}
export type Look = ReturnType<typeof useExteriorLook>

export const appliedFilm = (look: Look) => look.applied.get(PartTypeId.WrapFilm)

export const priceEntries = (look: Look): PriceListEntry[] =>
  [...look.applied.keys()].flatMap((id) => {
    const shown = look.shown(id)
    if (!shown) return []
    const { type, product, brand, series, cards, card } = shown
    const isLivery = type.id === PartTypeId.Livery
    return {
      type_id: type.id,
      type_title: type.title,
      brand_title: brand?.title ?? '',
      plan_title: isLivery ? (series?.title ?? '') : product.title,
      color_title: isLivery ? product.title : (cards[card]?.title ?? ''),
      price: product.price ?? 0,
      product_id: product.id,
      color_id: (!isLivery && cards[card]?.id) || '',
    }
  })
