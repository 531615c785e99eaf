/** Mistakes that must not compile: the type check fails as soon as one of them does. Nothing here runs. */
import type { ask as webAsk } from '@/web/api'
import { defineEndpoints } from './endpoint'

declare const ask: typeof webAsk

export function mistakes(member: string) {
  // @ts-expect-error -- no such endpoint
  defineEndpoints<'getVrPlans'>({ getVrPlans: () => [] })
  // @ts-expect-error -- an answer of another kind
  defineEndpoints<'getVrPlan'>({ getVrPlan: () => 42 })
  // @ts-expect-error -- a member that the request doesn't have
  defineEndpoints<'getVrPlan'>({ getVrPlan: ({ body }) => (body.produkt_id ? [] : []) })
  // @ts-expect-error -- the same in a client's question
  void ask('getVrPlan', { produkt_id: 1 })
  // A member whose name is worked out stays possible.
  void ask('getVrPlan', { [member]: 1 })
}
