import type { Ask } from '@/net/ask'
import type { ApiResult } from '@/net/apiResult'
import type { EditedCoverPart } from './parts'
import type { PlanApi } from '@/features/editor2d/editorContext'
import type { Plan, Shape } from '@/features/editor2d/types'
import type { CoverColor } from './types'

/** What the editor asks the server, whichever product it dresses. */
export interface CoverApi extends PlanApi {
  colors(
    shape: Shape,
    plan: Plan,
    part: EditedCoverPart,
    limits: { signal: AbortSignal },
  ): Promise<ApiResult<{ data: CoverColor[] }>>
}

const schemesOf = (shape: Shape, plan: Plan) => ({
  product_id: shape.id,
  product_named: shape.named,
  plan_id: plan.id,
  plan_named: plan.named,
})
const colorsOf = (shape: Shape, plan: Plan, { choice, back }: EditedCoverPart) => ({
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
      shapes: (limits) => ask('getSeatData', undefined, limits),
      categories: ({ id }, limits) => ask('getSeatPlans', { product_id: id }, limits),
      schemes: (shape, plan, limits) => ask('getSeatColors', schemesOf(shape, plan), limits),
      colors: (shape, plan, part, limits) => ask('getSeatAttrs', colorsOf(shape, plan, part), limits),
    },
    wheel: {
      shapes: (limits) => ask('getSteeringWheel', undefined, limits),
      async categories({ id }, limits) {
        const reply = await ask('getSteeringWheelPlans2', { product_id: id }, limits)
        return reply.ok
          ? { ...reply, data: reply.data.map(({ title, plan }) => ({ title, plans: plan })) }
          : reply
      },
      schemes: (shape, plan, limits) => ask('getSteeringWheelColors', schemesOf(shape, plan), limits),
      colors: (shape, plan, part, limits) =>
        ask('getSteeringWheelAttrs', colorsOf(shape, plan, part), limits),
    },
  }) satisfies Record<string, CoverApi>
