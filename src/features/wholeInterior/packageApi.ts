import type { Ask } from '@/net/ask'
import type { PlanContext } from '@/features/editor2d/editorContext'

export const packageApi = (server: Ask): PlanContext['server'] => ({
  shapes: (limits) => server('getShopData', undefined, limits),
  categories: ({ id }, limits) => server('getShopPlans', { product_id: id }, limits),
  schemes: (car, plan, limits) =>
    server(
      'getShopColors',
      { product_id: car.id, product_named: car.named, plan_id: plan.id, plan_named: plan.named },
      limits,
    ),
})
