/*
 * Maps the requests of the shared 2D editor to the shop's endpoints: cars serve as shapes, a car's
 * plans as categories, package colors as schemes.
 */
import type { Ask } from '@/net/ask'
import type { PlanContext } from '@/features/editor2d/editorContext'

export const packageApi = (ask: Ask): PlanContext['api'] => ({
  shapes: (options) => ask('getShopData', undefined, options),
  categories: ({ id }, options) => ask('getShopPlans', { product_id: id }, options),
  schemes: (car, plan, options) =>
    ask(
      'getShopColors',
      { product_id: car.id, product_named: car.named, plan_id: plan.id, plan_named: plan.named },
      options,
    ),
})
