import { reactive } from 'vue'
import { PartTypeId } from '@/engine/model/partTypes'
import { colorCardsOf } from './products'
import type { Look, AppliedProduct } from './look'
import {
  type AppearanceProduct,
  type ColorCard,
  type CustomMenu,
  isDecal,
  type LiverySeries,
  type PartType,
  type ProductBrand,
} from './types'

export interface Marks {
  /** Id of the applied product and index of its color card. They are shown as selected. */
  productId: number | undefined
  card: number
  /** Product and card that are loading, or that were opened without being applied. */
  loadingId?: number | undefined
  loadingCard?: number
}

/**
 * State of the product menu: open menu, lists, selected and pending entries. `getColorMixMarks` returns the marks of
 * the color-mix while that is open.
 */
export function useMenuState(look: Look, getColorMixMarks: () => Marks | undefined) {
  const isPicked = (type: PartType) => type.id === PartTypeId.WrapFilm && !!look.pickedColor
  const menuState = reactive({
    menus: [] as CustomMenu[],
    menuIndex: 0,
    /** Content of the panel beside the menu. */
    panel: 'products' as 'products' | 'suspension' | 'scenes',
    isFolded: false,

    typeIndex: 0,
    brands: [] as ProductBrand[],
    brandIndex: 0,
    series: [] as LiverySeries[],
    seriesIndex: 0,
    products: [] as AppearanceProduct[],
    /** True while lists are loading. `products` may still be those of the previous type or brand. */
    isLoading: false,
    /** True if the list failed to load. */
    hasFailed: false,
    /** The list that is open above the panel. */
    open: false as 'brands' | 'series' | 'search' | false,

    /** Id of the selected product, its color cards, and the index of the selected card. */
    productId: undefined as number | undefined,
    cards: [] as ColorCard[],
    cardIndex: -1,
    /** Tapped products that are still loading, by type. */
    pending: new Map<number, AppliedProduct>(),

    get menu(): CustomMenu | undefined {
      return menuState.menus[menuState.menuIndex]
    },
    get type(): PartType | undefined {
      return menuState.menu?.types[menuState.typeIndex]
    },
    get brand(): ProductBrand | undefined {
      return menuState.brands[menuState.brandIndex]
    },
    get product(): AppearanceProduct | undefined {
      return menuState.products.find(({ id }) => id === menuState.productId)
    },

    get card(): ColorCard | undefined {
      return menuState.cards[menuState.cardIndex]
    },

    get isPending(): boolean {
      return !!menuState.type && menuState.pending.has(menuState.type.id)
    },
    /** Returns the pending product of a type, or else the applied one. */
    pendingOrApplied: (type: number): AppliedProduct | undefined =>
      menuState.pending.get(type) ?? look.visibleProduct(type),
    get marks(): Marks {
      const { type, productId, cardIndex } = menuState
      const colorMixMarks = getColorMixMarks()
      if (colorMixMarks) return colorMixMarks
      // The car can have many decals, so mark the picture for the next one.
      if (!type || isDecal(type)) return { productId, card: cardIndex }
      const applied = look.visibleProduct(type.id)
      const isSame = applied?.product.id === productId
      const card = applied && isSame && !isPicked(type) ? applied.card : -1
      return {
        productId: applied?.product.id,
        card,
        loadingId: isSame ? undefined : productId,
        loadingCard: cardIndex === card ? -1 : cardIndex,
      }
    },

    select(
      product?: AppearanceProduct,
      cards: ColorCard[] = product ? colorCardsOf(product) : [],
      card = -1,
    ) {
      menuState.productId = product?.id
      menuState.cards = cards
      menuState.cardIndex = card
    },
    /** Selects the pending or applied product of a type, if the current list contains it. */
    selectCurrent(type: PartType) {
      if (menuState.type?.id !== type.id) return
      const current = menuState.pendingOrApplied(type.id)
      const isListed = menuState.products.some(({ id }) => id === current?.product.id)
      const hasPickedColor = isPicked(type) && !menuState.isPending
      if (current && isListed)
        menuState.select(current.product, current.cards, hasPickedColor ? -1 : current.card)
      else menuState.select()
    },
  })
  return menuState
}
export type MenuState = ReturnType<typeof useMenuState>
