import type { Commit, Task } from '@/editor/taskRunner'
import type { AskOptions } from '@/net/ask'
import { type ShopPrice, useShopPrices } from '@/editor/prices'
import { useListPictures } from '@/app/listPictures'
import { ask } from '@/app'
import { useEditorUi } from '@/app/editorUi'
import type { Plan, Shape } from './types'

interface Offer {
  /** The shop sets its own prices for these products; without a type the catalogue's prices count. */
  priceType?: number
  /** The plan on screen, and what it is made for. */
  applied(): { plan: Plan; shape: Shape } | undefined
  /** The shop has changed a price: what was shared before has the old one. */
  onPrice?(): void
}

/** Covers and prices of the plans on offer. */
export function usePlanTiles({ priceType, applied, onPrice }: Offer) {
  const ui = useEditorUi()
  const covers = useListPictures(1)
  const prices = useShopPrices('plan', { ask, ui, onSaved: onPrice })
  const placeOf = ({ id: product_id }: Shape) => ({ product_id, category: 1, type_id: priceType })
  /** Also while other plans are on offer. */
  function wornPrice() {
    const look = applied()
    return look && prices.get(look.plan.id, placeOf(look.shape))
  }

  return {
    covers,
    prices,
    hasShopPrices: priceType !== undefined,

    /** Asks for the prices of a list; what comes back shows them with it. */
    async prepare(shape: Shape, offered: Plan[], task: Task): Promise<Commit> {
      covers.cacheAll(offered.map(({ cover_path }) => cover_path))
      if (priceType === undefined) return () => {}
      const ids = offered.map(({ id }) => id)
      return prices.prepare(placeOf(shape), ids, task)
    },

    /** Whether it is known what the plan on screen costs; false when no answer comes, which staff have been told. */
    async isKnown(limits: AskOptions): Promise<boolean> {
      const look = applied()
      return (
        priceType === undefined || !look || prices.ensureLoaded(look.plan.id, placeOf(look.shape), limits)
      )
    },

    /** The shop's own price of the plan on screen, null without one; undefined where the catalogue's counts. */
    price: (): ShopPrice | null | undefined => (priceType === undefined ? undefined : (wornPrice() ?? null)),
  }
}
export type PlanTilesState = ReturnType<typeof usePlanTiles>
