import { reactive } from 'vue'
import { useShopPrices } from '@/editor/prices'
import type { Commit } from '@/editor/taskRunner'
import type { AskOptions } from '@/net/ask'
import type { InteriorContext } from './editorContext'
import type { DiyMaterial, VrPlan } from './types'

/** What a plan's own price is made of, in the order in which it is stored. */
const PLAN_LINES = {
  threeParts: { zd: '座椅', jd: '脚垫', bt: '方向盘' },
  sevenParts: { zd: '座椅', jd: '脚垫', bt: '方向盘', mb: '门板', zk: '中控', ybt: '仪表台', yx: '压线' },
} as const
type Lines = Record<string, string>
/** A sub-part, as far as the prices of its materials go. */
type SubPartScope = Record<'plan' | 'part' | 'subPart', { id: number }>
/** The prices of a plan's parts. */
export type PlanPrice = Record<string, number>

export const totalOf = (price: PlanPrice) => Object.values(price).reduce((sum, part) => sum + part, 0)

/** The shop's own prices, where the edition has them. */
export function useInteriorPrices(
  editorContext: Pick<InteriorContext, 'ask' | 'ui'> &
    Pick<InteriorContext['host'], 'productId'> & {
      /** What has a price of its own. */
      priced: InteriorContext['edition']['prices']
    },
) {
  const { productId, priced } = editorContext
  const plans = useShopPrices('plan', editorContext)
  const materials = useShopPrices('material', editorContext)
  const kind = priced.plan
  const lines: Lines | undefined = kind === 'price' || kind === 'none' ? undefined : PLAN_LINES[kind]

  /** Every part of it, 0 where the shop set none. */
  function partsOf(planId: number): PlanPrice {
    const stored = readPrice(plans.get(planId)?.price)
    return Object.fromEntries(Object.keys(lines ?? {}).map((part) => [part, Number(stored[part]) || 0]))
  }

  const place = () => ({ product_id: productId(), category: 0 })
  const placeOf = ({ plan, part, subPart }: SubPartScope) => ({
    category: 2,
    type_id: part.id,
    product_id: productId(),
    plan_id: plan.id,
    part_id: subPart.id,
  })

  return reactive({
    plans,
    materials,
    /** Titles of the parts that have a price of their own; none where the catalogue's price counts. */
    lines,
    hasCatalogue: kind === 'price',
    partsOf,
    totalOf: (planId: number) => totalOf(partsOf(planId)),
    /** Nothing waits for it: plans show their prices as these arrive. In a list that lay open, only unknown ones are asked for. */
    loadPlans(list: VrPlan[], isOpened: boolean) {
      const ids = list.map(({ id }) => id).filter((id) => isOpened || !plans.get(id))
      if (lines && (isOpened || ids.length > 0)) void plans.load(place(), ids)
    },
    /** Whether it is known what a plan costs; false when no answer comes, which staff have been told. */
    isPlanKnown: async (planId: number, limits: AskOptions): Promise<boolean> =>
      !lines || plans.ensureLoaded(planId, place(), limits),
    /** Without a price when one of its fields holds something that isn't a number. */
    savePlan: (planId: number, price: PlanPrice | undefined) =>
      plans.save(planId, price && JSON.stringify(price)),
    /** Of materials that aren't on screen yet. */
    async prepareMaterials(
      piece: SubPartScope,
      list: DiyMaterial[],
      limits: { signal: AbortSignal },
    ): Promise<Commit | undefined> {
      const ids = list.map(({ id }) => id)
      return priced.materials === 'none' ? undefined : materials.prepare(placeOf(piece), ids, limits)
    },
    /** Also of a piece that doesn't lie open. */
    ofMaterial: (piece: SubPartScope, id: number) => materials.get(id, placeOf(piece)),
  })
}
export type InteriorPrices = ReturnType<typeof useInteriorPrices>

/** A text that can't be read leaves the plan without a price. */
function readPrice(text: string | undefined): Record<string, unknown> {
  try {
    const price = JSON.parse(text || '{}') as unknown
    return price && typeof price === 'object' ? (price as Record<string, unknown>) : {}
  } catch {
    return {}
  }
}
