/*
 * Translates the editor's questions about covers into server requests, with one object for seats
 * and one for wheels. Both offer the same four methods, so a caller can work with either. The
 * parameters come from two shared helpers, and `limits` is handed on unchanged to `ask`. Replies
 * pass through as they are, except the wheel's categories, which are reshaped.
 */
import type { Ask } from '@/net/ask'
import type { Reply } from '@/net/reply'
import type { DressedPart } from './parts'
import type { PlanServer } from '@/features/stills/desk'
import type { Plan, Shape } from '@/features/stills/types'
import type { CoverColour } from './types'

/** What the editor asks the server, whichever product it dresses. */
export interface CoverServer extends PlanServer {
  colours(
    shape: Shape,
    plan: Plan,
    part: DressedPart,
    limits: { signal: AbortSignal },
  ): Promise<Reply<{ data: CoverColour[] }>>
}

const schemesOf = (shape: Shape, plan: Plan) => ({
  product_id: shape.id,
  product_named: shape.named,
  plan_id: plan.id,
  plan_named: plan.named,
})
/**
 * For seats one request covers both rows: front view 5 and back view 6 are sent as "5,6". A part
 * without a back row sends its single id.
 */
const coloursOf = (shape: Shape, plan: Plan, { choice, back }: DressedPart) => ({
  plan_id: plan.id,
  product_id: shape.id,
  view: back ? `${choice.attr_id2},${back.choice.attr_id2}` : choice.attr_id2,
  body: choice.attr_id3,
  current_id: choice.attr_id4,
  material: choice.attr_id4,
})

export const coverServers = (ask: Ask) =>
  ({
    seat: {
      shapes: (limits) => ask('getSeatData', undefined, limits),
      categories: ({ id }, limits) => ask('getSeatPlans', { product_id: id }, limits),
      schemes: (shape, plan, limits) => ask('getSeatColors', schemesOf(shape, plan), limits),
      colours: (shape, plan, part, limits) => ask('getSeatAttrs', coloursOf(shape, plan, part), limits),
    },
    wheel: {
      shapes: (limits) => ask('getSteeringWheel', undefined, limits),
      // The wheel's records keep their plans under `plan`. They are renamed to `plans`, as in the
      // seat's categories; a failed reply is returned untouched.
      async categories({ id }, limits) {
        const reply = await ask('getSteeringWheelPlans2', { product_id: id }, limits)
        return reply.ok
          ? { ...reply, data: reply.data.map(({ title, plan }) => ({ title, plans: plan })) }
          : reply
      },
      schemes: (shape, plan, limits) => ask('getSteeringWheelColors', schemesOf(shape, plan), limits),
      colours: (shape, plan, part, limits) =>
        ask('getSteeringWheelAttrs', coloursOf(shape, plan, part), limits),
    },
  }) satisfies Record<string, CoverServer>
