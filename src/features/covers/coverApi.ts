/*
 * Gives the cover editor one interface for two kinds of product, seats and steering wheels.
 * `coverApis` binds `ask` and returns an entry for each kind, which maps the same four requests to
 * that kind's endpoints. Both entries build their parameters with `schemeParams` and
 * `colorParams`, so a change there affects seats and wheels alike.
 */
import type { Ask } from '@/net/ask'
import type { ApiResult } from '@/net/apiResult'
import type { EditedCoverPart } from './parts'
import type { PlanApi } from '@/features/editor2d/editorContext'
import type { Plan, Shape } from '@/features/editor2d/types'
import type { CoverColor } from './types'

/** Requests of the editor. Seats and steering wheels have different endpoints for them. */
export interface CoverApi extends PlanApi {
  /**
   * A successful answer can hold null instead of a list, so callers have to handle both.
   */
  colors(
    shape: Shape,
    plan: Plan,
    part: EditedCoverPart,
    options: { signal: AbortSignal },
  ): Promise<ApiResult<{ data: CoverColor[] | null }>>
}

const schemeParams = (shape: Shape, plan: Plan) => ({
  product_id: shape.id,
  product_named: shape.named,
  plan_id: plan.id,
  plan_named: plan.named,
})
/**
 * With a back part, `view` joins both ids: 7 and 9 become "7,9". Without one it is the plain id.
 */
const colorParams = (shape: Shape, plan: Plan, { choice, back }: EditedCoverPart) => ({
  plan_id: plan.id,
  product_id: shape.id,
  view: back ? `${choice.attr_id2},${back.choice.attr_id2}` : choice.attr_id2,
  body: choice.attr_id3,
  current_id: choice.attr_id4,
  material: choice.attr_id4,
})

export const coverApis = (ask: Ask) =>
  ({
    seat: {
      shapes: (options) => ask('getSeatData', undefined, options),
      categories: ({ id }, options) => ask('getSeatPlans', { product_id: id }, options),
      schemes: (shape, plan, options) => ask('getSeatColors', schemeParams(shape, plan), options),
      colors: (shape, plan, part, options) => ask('getSeatAttrs', colorParams(shape, plan, part), options),
    },
    wheel: {
      shapes: (options) => ask('getSteeringWheel', undefined, options),
      async categories({ id }, options) {
        // The wheel endpoint names the list `plan`, so it is renamed to `plans`. A failed answer
        // is passed on unchanged.
        const response = await ask('getSteeringWheelPlans2', { product_id: id }, options)
        return response.ok
          ? { ...response, data: response.data.map(({ title, plan }) => ({ title, plans: plan })) }
          : response
      },
      schemes: (shape, plan, options) => ask('getSteeringWheelColors', schemeParams(shape, plan), options),
      colors: (shape, plan, part, options) =>
        ask('getSteeringWheelAttrs', colorParams(shape, plan, part), options),
    },
  }) satisfies Record<string, CoverApi>
