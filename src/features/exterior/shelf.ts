import { reactive } from 'vue'
import { cardsOf } from './products'
import type { Look, Worn } from './look'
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
  busyId?: number | undefined
  busyCard?: number
}

/** What is offered at the moment, and what of it is marked. `partMarks` are those of the colour-mix, while it is shown. */
export function useShelf(look: Look, partMarks: () => Marks | undefined) {
  const isPicked = (type: PartType) => type.id === PartTypeId.WrapFilm && !!look.pickedColor
  const shelf = reactive({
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
    isLost: false,
    /** A list that lies over the panel. */
    open: false as 'brands' | 'series' | 'search' | false,

    /** The product that lies open, by its id; its cards, and the tapped one of them. */
    productId: undefined as number | undefined,
    cards: [] as ColorCard[],
    cardIndex: -1,
    /** What was tapped and is not on the car yet, by its type. */
    coming: new Map<number, Worn>(),

    get menu(): CustomMenu | undefined {
      return shelf.menus[shelf.menuIndex]
    },
    get type(): PartType | undefined {
      return shelf.menu?.types[shelf.typeIndex]
    },
    get brand(): ProductBrand | undefined {
      return shelf.brands[shelf.brandIndex]
    },
    get product(): AppearanceProduct | undefined {
      return shelf.products.find(({ id }) => id === shelf.productId)
    },

    get card(): ColorCard | undefined {
      return shelf.cards[shelf.cardIndex]
    },

    get isComing(): boolean {
      return !!shelf.type && shelf.coming.has(shelf.type.id)
    },
    /** What the car wears of a type, or soon will. */
    wanted: (type: number): Worn | undefined => shelf.coming.get(type) ?? look.shown(type),
    get marks(): Marks {
      const { type, productId, cardIndex } = shelf
      const inMix = partMarks()
      if (inMix) return inMix
      // The car may wear many decals: marked is the picture for the next one.
      if (!type || isDecal(type)) return { productId, card: cardIndex }
      const worn = look.shown(type.id)
      const isSame = worn?.product.id === productId
      const card = worn && isSame && !isPicked(type) ? worn.card : -1
      return {
        productId: worn?.product.id,
        card,
        busyId: isSame ? undefined : productId,
        busyCard: cardIndex === card ? -1 : cardIndex,
      }
    },

    mark(product?: AppearanceProduct, cards: ColorCard[] = product ? cardsOf(product) : [], card = -1) {
      shelf.productId = product?.id
      shelf.cards = cards
      shelf.cardIndex = card
    },
    /** Opens what the car wears of this type, or soon will, as far as it is on offer here. */
    markWanted(type: PartType) {
      if (shelf.type?.id !== type.id) return
      const wanted = shelf.wanted(type.id)
      const isHere = shelf.products.some(({ id }) => id === wanted?.product.id)
      const isBare = isPicked(type) && !shelf.isComing
      if (wanted && isHere) shelf.mark(wanted.product, wanted.cards, isBare ? -1 : wanted.card)
      else shelf.mark()
    },
  })
  return shelf
}
export type Shelf = ReturnType<typeof useShelf>
