import type { Commit, Task } from '@/editor/taskRunner'
import type { AskOptions } from '@/net/ask'
import { type ShopPrice, useShopPrices } from '@/editor/prices'
import { useListPictures } from '@/app/listPictures'
import { ask } from '@/app'
import { useEditorUi } from '@/app/editorUi'
import type { Plan, Shape } from './types'

interface PlanTilesOptions {
  /** Type id of the shop's own prices. Without it the catalogue's prices are shown. */
  priceType?: number
  /** Returns the applied plan, and the shape that it is made for. */
  applied(): { plan: Plan; shape: Shape } | undefined
  /** Called when the shop has changed a price. Earlier shares still contain the old one. */
  onPrice?(): void
}

/** Pictures and prices of the plans in the list. */
export function usePlanTiles({ priceType, applied, onPrice }: PlanTilesOptions) {
  const ui = useEditorUi()
  const listPictures = useListPictures(1)
  const prices = useShopPrices('plan', { ask, ui, onSaved: onPrice })
  const priceScopeOf = ({ id: product_id }: Shape) => ({ product_id, category: 1, type_id: priceType })
  /** Price of the applied plan, which the open list doesn't have to contain. */
  function appliedPrice() {
    const look = applied()
    return look && prices.get(look.plan.id, priceScopeOf(look.shape))
  }

  return {
    listPictures,
    prices,
    hasShopPrices: priceType !== undefined,

    /** Loads the prices of a list. Returns the function that shows them. */
    async prepare(shape: Shape, plans: Plan[], task: Task): Promise<Commit> {
      listPictures.loadPictures(plans.map(({ cover_path }) => cover_path))
      if (priceType === undefined) return () => {}
      const ids = plans.map(({ id }) => id)
      return prices.prepare(priceScopeOf(shape), ids, task)
    },

    /**
     * Loads the price of the applied plan if it is missing. Returns false if that failed; an error message has been
     * shown then.
     */
    async isPriceLoaded(options: AskOptions): Promise<boolean> {
      const look = applied()
      return (
        priceType === undefined ||
        !look ||
        prices.ensureLoaded(look.plan.id, priceScopeOf(look.shape), options)
      )
    },

    /** The shop's own price of the applied plan, or null if it has none. Undefined if the catalogue's price is used. */
    price: (): ShopPrice | null | undefined =>
      priceType === undefined ? undefined : (appliedPrice() ?? null),
  }
}
export type PlanTilesState = ReturnType<typeof usePlanTiles>
