import type { PutOn, Task } from '@/editor/taskLine'
import { useShopPrices } from '@/editor/prices'
import { useCovers } from '@/app/covers'
import { ask } from '@/app'
import { useEditorUi } from '@/app/editorUi'
import type { ShopPrice } from './record'
import type { Plan, Shape } from './types'

interface Offer {
  /** The shop sets its own prices for these products; without a type the catalogue's prices count. */
  priceType?: number
  /** The plan on screen. */
  worn(): Plan | undefined
  /** The shop has changed a price: what was shared before has the old one. */
  onPrice?(): void
}

/** Covers and prices of the plans on offer. */
export function usePlanOffer({ priceType, worn, onPrice }: Offer) {
  const ui = useEditorUi()
  const covers = useCovers(1)
  const prices = useShopPrices('plan', { ask, ui, onSaved: onPrice })
  /** Of the plan on screen, while the plans of another category are on offer. */
  let kept: { plan: number; price: ShopPrice | undefined } | undefined

  return {
    covers,
    prices,
    hasShopPrices: priceType !== undefined,

    /** Asks for the prices of a list; what comes back shows them with it. */
    async prepare({ id: product_id }: Shape, offered: Plan[], task: Task): Promise<PutOn> {
      covers.cacheAll(offered.map(({ cover_path }) => cover_path))
      if (priceType === undefined) return () => {}
      const ids = offered.map(({ id }) => id)
      const show = await prices.prepare({ product_id, category: 1, type_id: priceType }, ids, task)
      return () => {
        const plan = worn()
        if (plan && !ids.includes(plan.id) && kept?.plan !== plan.id)
          kept = { plan: plan.id, price: prices.of(plan.id) }
        show()
      }
    },

    /** The shop's own price, null without one; undefined where the catalogue's counts. */
    priceOf: ({ id }: Plan): ShopPrice | null | undefined =>
      priceType === undefined
        ? undefined
        : (prices.of(id) ?? (kept?.plan === id ? kept.price : undefined) ?? null),
  }
}
export type PlanOffer = ReturnType<typeof usePlanOffer>
