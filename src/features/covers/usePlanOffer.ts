import type { Task } from '@/editor/taskLine'
import { useShopPrices } from '@/editor/prices'
import { useCovers } from '@/features/catalogue/covers'
import { ask } from '@/plugins'
import { editorUi as ui } from '@/plugins/editorUi'
import type { ShopPrice } from './record'
import type { CoverPlan, CoverShape } from './types'

interface Offer {
  /** The shop sets its own prices for these products; without a type the catalogue's prices count. */
  priceType?: number
  /** The plan on screen. */
  worn(): CoverPlan | undefined
  /** The shop has changed a price: what was shared before has the old one. */
  onPrice?(): void
}

/** Covers and prices of the plans on offer. */
export function usePlanOffer({ priceType, worn, onPrice }: Offer) {
  const covers = useCovers(1)
  const prices = useShopPrices('plan', { ask, ui, onSaved: onPrice })
  /** Of the plan on screen, while the plans of another category are on offer. */
  let kept: { plan: number; price: ShopPrice | undefined } | undefined

  return {
    covers,
    prices,
    hasShopPrices: priceType !== undefined,

    /** Runs before the first plan of a list is opened. */
    async load({ id: product_id }: CoverShape, offered: CoverPlan[], task: Task) {
      if (priceType !== undefined) {
        const ids = offered.map(({ id }) => id)
        const plan = worn()
        if (plan && !ids.includes(plan.id) && kept?.plan !== plan.id)
          kept = { plan: plan.id, price: prices.of(plan.id) }
        await prices.load({ product_id, category: 1, type_id: priceType }, ids, task)
      }
      covers.cacheAll(offered.map(({ cover_path }) => cover_path))
    },

    /** The shop's own price, null without one; undefined where the catalogue's counts. */
    priceOf: ({ id }: CoverPlan): ShopPrice | null | undefined =>
      priceType === undefined
        ? undefined
        : (prices.of(id) ?? (kept?.plan === id ? kept.price : undefined) ?? null),
  }
}
export type PlanOffer = ReturnType<typeof usePlanOffer>
