import { reactive } from 'vue'
import { useShopPrices } from '@/editor/prices'
import type { Commit } from '@/editor/taskRunner'
import type { AskOptions } from '@/net/ask'
import { sumPrices } from '@/net/price'
import type { InteriorContext } from './editorContext'
import type { DiyMaterial, VrPlan } from './types'

/** The parts whose prices add up to a plan's price, in the order in which they are stored. */
const PLAN_PARTS = {
  threeParts: { zd: '座椅', jd: '脚垫', bt: '方向盘' },
  sevenParts: { zd: '座椅', jd: '脚垫', bt: '方向盘', mb: '门板', zk: '中控', ybt: '仪表台', yx: '压线' },
} as const
type PartTitles = Record<string, string>
/** Ids of the sub-part that a material's price belongs to. */
type SubPartScope = Record<'plan' | 'part' | 'subPart', { id: number }>
/** The price of each part of a plan. */
export type PlanPrice = Record<string, number>

export const totalOf = (price: PlanPrice) => sumPrices(Object.values(price))

/** The shop's own prices of plans and materials, if the edition shows them. */
export function useInteriorPrices(
  editorContext: Pick<InteriorContext, 'ask' | 'ui'> &
    Pick<InteriorContext['host'], 'productId'> & {
      /** Which prices the edition shows. */
      editionPrices: InteriorContext['edition']['prices']
    },
) {
  const { productId, editionPrices } = editorContext
  const plans = useShopPrices('plan', editorContext)
  const materials = useShopPrices('material', editorContext)
  const kind = editionPrices.plan
  const partTitles: PartTitles | undefined =
    kind === 'price' || kind === 'none' ? undefined : PLAN_PARTS[kind]

  /** The price of each part of a plan; 0 if the shop has set none. */
  function partsOf(planId: number): PlanPrice {
    const stored = readPrice(plans.get(planId)?.price)
    return Object.fromEntries(Object.keys(partTitles ?? {}).map((part) => [part, Number(stored[part]) || 0]))
  }

  const priceScope = () => ({ product_id: productId(), category: 0 })
  const priceScopeOf = ({ plan, part, subPart }: SubPartScope) => ({
    category: 2,
    type_id: part.id,
    product_id: productId(),
    plan_id: plan.id,
    part_id: subPart.id,
  })

  return reactive({
    plans,
    materials,
    /** Titles of the parts that have their own price. Undefined if the edition doesn't show the shop's prices. */
    partTitles,
    hasCatalogue: kind === 'price',
    partsOf,
    totalOf: (planId: number) => totalOf(partsOf(planId)),
    /** Loads prices in the background. If the list was open already, loads only the missing ones. */
    loadPlans(list: VrPlan[], isOpened: boolean) {
      const ids = list.map(({ id }) => id).filter((id) => isOpened || !plans.get(id))
      if (partTitles && (isOpened || ids.length > 0)) void plans.load(priceScope(), ids)
    },
    /** Loads a plan's price if it is missing. Returns false if that failed; an error message has been shown then. */
    ensurePlanPrice: async (planId: number, limits: AskOptions): Promise<boolean> =>
      !partTitles || plans.ensureLoaded(planId, priceScope(), limits),
    /** `price` is undefined if one of the input fields doesn't contain a number. */
    savePlan: (planId: number, price: PlanPrice | undefined) =>
      plans.save(planId, price && JSON.stringify(price)),
    /** Loads the prices of materials that aren't on screen yet. Returns the function that shows them. */
    async prepareMaterials(
      scope: SubPartScope,
      list: DiyMaterial[],
      limits: { signal: AbortSignal },
    ): Promise<Commit | undefined> {
      const ids = list.map(({ id }) => id)
      return editionPrices.materials === 'none'
        ? undefined
        : materials.prepare(priceScopeOf(scope), ids, limits)
    },
    /** The price of a material. Its sub-part needn't be open. */
    ofMaterial: (scope: SubPartScope, id: number) => materials.get(id, priceScopeOf(scope)),
  })
}
export type InteriorPrices = ReturnType<typeof useInteriorPrices>

/** Parses a stored price. Returns an empty object if the text is invalid. */
function readPrice(text: string | undefined): Record<string, unknown> {
  try {
    const price = JSON.parse(text || '{}') as unknown
    return price && typeof price === 'object' ? (price as Record<string, unknown>) : {}
  } catch {
    return {}
  }
}
