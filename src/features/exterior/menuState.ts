import { reactive } from 'vue'
import { cardsOf } from './products'
import type { Look, AppliedProduct } from './look'
import {
  type AppearanceProduct,
  type ColorCard,
  type CustomMenu,
  isDecal,
  type LiverySeries,
  type PartType,
  PartTypeId,
  type ProductBrand,
} from './types'

export interface Marks {
  /** Ticked: on the car. */
  productId: number | undefined
  card: number
  /** On its way, or only looked at. */
  loadingId?: number | undefined
  loadingCard?: number
}

/** What is offered at the moment, and what of it is marked. `partMarks` are those of the colour-mix, while it is shown. */
export function useMenuState(look: Look, partMarks: () => Marks | undefined) {
  const isPicked = (type: PartType) => type.id === PartTypeId.WrapFilm && !!look.pickedColor
  const menuState = reactive({
    menus: [] as CustomMenu[],
    menuIndex: 0,
    /** What the panel beside the menu shows. */
    panel: 'products' as 'products' | 'suspension' | 'scenes',
    isFolded: false,

    typeIndex: 0,
    brands: [] as ProductBrand[],
    brandIndex: 0,
    series: [] as LiverySeries[],
    seriesIndex: 0,
    products: [] as AppearanceProduct[],
    /** The products still belong to the choice before. */
    isLoading: false,
    /** No answer came, or a refusal. */
    hasFailed: false,
    /** A list that lies over the panel. */
    open: false as 'brands' | 'series' | 'search' | false,

    /** The product that lies open, by its id; its cards, and the tapped one of them. */
    productId: undefined as number | undefined,
    cards: [] as ColorCard[],
    cardIndex: -1,
    /** What was tapped and is not on the car yet, by its type. */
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
    /** What the car wears of a type, or soon will. */
    pendingOrApplied: (type: number): AppliedProduct | undefined =>
      menuState.pending.get(type) ?? look.shown(type),
    get marks(): Marks {
      const { type, productId, cardIndex } = menuState
      const inMix = partMarks()
      if (inMix) return inMix
      // The car may wear many decals: marked is the picture for the next one.
      if (!type || isDecal(type)) return { productId, card: cardIndex }
      const applied = look.shown(type.id)
      const isSame = applied?.product.id === productId
      const card = applied && isSame && !isPicked(type) ? applied.card : -1
      return {
        productId: applied?.product.id,
        card,
        loadingId: isSame ? undefined : productId,
        loadingCard: cardIndex === card ? -1 : cardIndex,
      }
    },

    mark(product?: AppearanceProduct, cards: ColorCard[] = product ? cardsOf(product) : [], card = -1) {
      menuState.productId = product?.id
      menuState.cards = cards
      menuState.cardIndex = card
    },
    /** Opens what the car wears of this type, or soon will, as far as it is on offer here. */
    selectCurrent(type: PartType) {
      if (menuState.type?.id !== type.id) return
      const wanted = menuState.pendingOrApplied(type.id)
      const isHere = menuState.products.some(({ id }) => id === wanted?.product.id)
      const isBare = isPicked(type) && !menuState.isPending
      if (wanted && isHere) menuState.mark(wanted.product, wanted.cards, isBare ? -1 : wanted.card)
      else menuState.mark()
    },
  })
  return menuState
}
export type MenuState = ReturnType<typeof useMenuState>
