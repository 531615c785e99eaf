import { reactive } from 'vue'
import { PartTypeId } from '@/engine/model/partTypes'
import type { PriceListEntry } from '@/features/share/content'
import type { AppearanceProduct, ColorCard, LiverySeries, PartType, ProductBrand } from './types'

/** An applied product, with the type, brand and series under which it was chosen. */
export interface AppliedProduct {
  type: PartType
  product: AppearanceProduct
  brand: ProductBrand | undefined
  /** Only for liveries that are listed in series. */
  series?: LiverySeries | undefined
  /** Its color cards, and the index of the applied one. */
  cards: ColorCard[]
  card: number
}

/** A color that is shown to staff: a color card, or a hex value from the picker. */
export interface NamedColor {
  card?: ColorCard | undefined
  pickedColor?: string | false
}

/** Accessories that are hidden while the color-mix splits the body into parts. */
const HIDDEN_ON_SPLIT_BODY: readonly number[] = [PartTypeId.BodyKit, PartTypeId.RearWing]

/**
 * The products that are applied to the car, one of each type. Share content and price list are built from this state, so
 * they always match the car on screen.
 */
export function useExteriorLook() {
  const look = reactive({
    applied: new Map<number, AppliedProduct>(),
    /** True while the color-mix shows the body in parts with separate colors. */
    isBodySplit: false,
    /** The color of the body if it comes from the picker. */
    pickedColor: false as string | false,
    /** Returns the product of a type that is visible on the car. */
    visibleProduct(type: number): AppliedProduct | undefined {
      return look.isBodySplit && HIDDEN_ON_SPLIT_BODY.includes(type) ? undefined : look.applied.get(type)
    },
    apply(choice: AppliedProduct) {
      look.applied.set(choice.type.id, choice)
    },
    remove(type: number) {
      look.applied.delete(type)
    },
  })
  return look
}
export type Look = ReturnType<typeof useExteriorLook>

export const appliedFilm = (look: Look) => look.applied.get(PartTypeId.WrapFilm)

export const priceEntries = (look: Look): PriceListEntry[] =>
  [...look.applied.keys()].flatMap((id) => {
    const choice = look.visibleProduct(id)
    if (!choice) return []
    const { type, product, brand, series, cards, card } = choice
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
