import { reactive } from 'vue'
import { cardsOf } from './products'
import type { Look } from './look'
import {
  type AppearanceProduct,
  type ColorCard,
  type CustomMenu,
  type LiverySeries,
  type PartType,
  PartTypeId,
  type ProductBrand,
} from './types'

interface Marks {
  productId: number | undefined
  card: number
  busyId?: number | undefined
  busyCard?: number
}

/** What is offered at the moment, and what of it is marked. */
export function useShelf(look: Look) {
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

    /** Marked product, by its id; its cards, and the marked one of them. */
    productId: undefined as number | undefined,
    cards: [] as ColorCard[],
    cardIndex: -1,
    /** Types whose tapped product is not on the car yet. */
    coming: new Set<number>(),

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
    /** Ticked are product and card on the car; until they are there, the tapped ones wait. */
    get marks(): Marks {
      const { isComing, type, productId, cardIndex } = shelf
      if (!isComing) return { productId, card: cardIndex }
      const worn = look.shown(type!.id)
      const isSame = worn?.product.id === productId
      return {
        productId: worn?.product.id,
        card: isSame && !isPicked(type!) ? worn!.card : -1,
        busyId: isSame ? undefined : productId,
        busyCard: isSame && worn?.card === cardIndex ? -1 : cardIndex,
      }
    },

    mark(product?: AppearanceProduct, cards: ColorCard[] = product ? cardsOf(product) : [], card = -1) {
      shelf.productId = product?.id
      shelf.cards = cards
      shelf.cardIndex = card
    },
    /** Marks what the car wears of this type, as far as it is on offer here. */
    markWorn(type: PartType) {
      if (shelf.type?.id !== type.id) return
      const worn = look.shown(type.id)
      const isHere = shelf.products.some(({ id }) => id === worn?.product.id)
      if (worn && isHere) shelf.mark(worn.product, worn.cards, isPicked(type) ? -1 : worn.card)
      else shelf.mark()
    },
  })
  return shelf
}
export type Shelf = ReturnType<typeof useShelf>
