import type { Ask } from '@/net/ask'
import type { PlanApi } from '@/features/editor2d/editorContext'
import type { Category } from '@/features/editor2d/types'
import { refusedResult, type ApiResult, requireData } from '@/net/apiResult'
import { settings } from '@/settings'
import type { MatEdition, MatKind } from './editions'
import type { MatCar, MatPlan } from './types'

/** Flat mats come in one list, without series. */
export interface MatCategory extends Category {
  isFlat?: boolean
}

/** The cars that flat mats are cut for: each firm's own products, or the one for everybody. */
function flatCars(cars: MatCar[], { flatCarsByAccount }: MatEdition, firm: number | undefined): MatCar[] {
  const { product, firms } = settings.flatMats
  const schemeChoice = flatCarsByAccount && firm ? firms[firm] : undefined
  if (schemeChoice) return cars.filter(({ id }) => schemeChoice.includes(Number(id)))
  const first = flatCarsByAccount ? cars.find(({ id }) => Number(id) === product) : cars[0]
  return first && Number(first.id) === product ? [first] : []
}

interface Asking {
  edition: MatEdition
  kind: MatKind
  /** Of the account that has signed in. */
  firm(): number | undefined
  /** A plan that stands first in its series. */
  first?(): string | undefined
}

export function floorApi(server: Ask, { edition, kind, firm, first }: Asking): PlanApi {
  const isFlatPage = kind === 'pmjd'
  return {
    async shapes(limits) {
      const reply = requireData(await server('getFootData', undefined, limits))
      if (!reply.ok) return reply
      const cars = isFlatPage ? flatCars(reply.data, edition, firm()) : reply.data
      if (cars.length) return { ...reply, data: cars }
      return refusedResult(isFlatPage ? edition.texts.noCars : '暂无授权车型数据')
    },
    async categories({ id }, limits): Promise<ApiResult<MatCategory[]>> {
      const reply = await server('getFootPlans', { product_id: id }, limits)
      if (!reply.ok) return reply
      const tab = reply.data[isFlatPage ? 1 : 0]
      if (!tab) return { ...reply, data: [] }
      const wanted = first?.()
      const ordered = (plans: MatPlan[]) => [
        ...plans.filter(({ id }) => String(id) === wanted),
        ...plans.filter(({ id }) => String(id) !== wanted),
      ]
      if (tab.child?.length)
        return { ...reply, data: tab.child.map(({ title, plans }) => ({ title, plans: ordered(plans) })) }
      if (tab.plans?.length)
        return { ...reply, data: [{ title: tab.title, plans: ordered(tab.plans), isFlat: true }] }
      return refusedResult('该分类暂无方案')
    },
    schemes: (car, plan, limits) =>
      server(
        'getFootColors',
        { product_id: car.id, product_named: car.named, plan_id: plan.id, plan_named: plan.named },
        limits,
      ),
  }
}

/** Trunk mats come in layouts, each with styles of its own; all lie in the boot of the first one. */
export const trunkApi = (server: Ask): PlanApi => {
  let layouts: MatCar[] = []
  return {
    async shapes(limits) {
      const reply = await server('getTrunk', undefined, limits)
      if (reply.ok) layouts = reply.data
      return reply
    },
    categories: async () => ({
      ok: true,
      data: layouts.map((layout) => ({ title: layout.title, plans: [], of: layout })),
      msg: '',
    }),
    plans: ({ of }, limits) => server('getTrunkPlans', { product_id: of?.id }, limits),
    schemes: (layout, plan, limits) =>
      server(
        'getTrunkColors',
        { product_id: layout.id, product_named: layout.named, plan_id: plan.id, plan_named: plan.named },
        limits,
      ),
  }
}
