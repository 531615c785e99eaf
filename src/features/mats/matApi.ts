import type { Ask } from '@/net/ask'
import type { PlanApi } from '@/features/editor2d/editorContext'
import type { Category, Plan } from '@/features/editor2d/types'
import { refusedResult, type ApiResult, requireData } from '@/net/apiResult'
import { settings } from '@/settings'
import type { MatEdition, MatKind } from './editions'
import type { MatCar, MatPlan } from './types'

/** Flat mats have a single category with all plans. */
export interface MatCategory extends Category {
  plans: Plan[]
  isFlat?: boolean
}

/** Cars that have flat mats: those that the settings list for the firm, or else the default product. */
function flatCars(cars: MatCar[], { flatCarsByFirm }: MatEdition, firmId: number | undefined): MatCar[] {
  const { product, firms } = settings.flatMats
  const productIds = flatCarsByFirm && firmId ? firms[firmId] : undefined
  if (productIds) return cars.filter(({ id }) => productIds.includes(Number(id)))
  const first = flatCarsByFirm ? cars.find(({ id }) => Number(id) === product) : cars[0]
  return first && Number(first.id) === product ? [first] : []
}

interface FloorApiOptions {
  edition: MatEdition
  kind: MatKind
  /** Returns the id of the signed-in account's firm. */
  firmId(): number | undefined
  /** Id of a plan that is moved to the start of its series. */
  firstPlan?: string
}

export function floorApi(ask: Ask, { edition, kind, firmId, firstPlan }: FloorApiOptions): PlanApi {
  const isFlatPage = kind === 'pmjd'
  return {
    async shapes(options) {
      const response = requireData(await ask('getFootData', undefined, options))
      if (!response.ok) return response
      const cars = isFlatPage ? flatCars(response.data, edition, firmId()) : response.data
      if (cars.length) return { ...response, data: cars }
      return refusedResult(isFlatPage ? edition.texts.noCars : '暂无授权车型数据')
    },
    async categories({ id }, options): Promise<ApiResult<MatCategory[]>> {
      const response = await ask('getFootPlans', { product_id: id }, options)
      if (!response.ok) return response
      const tab = response.data[isFlatPage ? 1 : 0]
      if (!tab) return { ...response, data: [] }
      const ordered = (plans: MatPlan[]) => [
        ...plans.filter(({ id }) => String(id) === firstPlan),
        ...plans.filter(({ id }) => String(id) !== firstPlan),
      ]
      if (tab.child?.length)
        return {
          ...response,
          data: tab.child.map(({ title, plans }) => ({ title, plans: ordered(plans ?? []) })),
        }
      if (tab.plans?.length)
        return { ...response, data: [{ title: tab.title, plans: ordered(tab.plans), isFlat: true }] }
      return refusedResult('该分类暂无方案')
    },
    schemes: (car, plan, options) =>
      ask(
        'getFootColors',
        { product_id: car.id, product_named: car.named, plan_id: plan.id, plan_named: plan.named },
        options,
      ),
  }
}

/** Each layout of trunk mats is a category with plans. The photo of the trunk is always that of the first layout. */
export const trunkApi = (ask: Ask): PlanApi => {
  let layouts: MatCar[] = []
  return {
    async shapes(options) {
      const response = await ask('getTrunk', undefined, options)
      if (response.ok) layouts = response.data
      return response
    },
    categories: async () => ({
      ok: true,
      data: layouts.map((layout) => ({ title: layout.title, plans: [], of: layout })),
      msg: '',
    }),
    plans: ({ of }, options) => ask('getTrunkPlans', { product_id: of?.id }, options),
    schemes: (layout, plan, options) =>
      ask(
        'getTrunkColors',
        { product_id: layout.id, product_named: layout.named, plan_id: plan.id, plan_named: plan.named },
        options,
      ),
  }
}
