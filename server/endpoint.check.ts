/** Type tests: each line under `@ts-expect-error` must fail to compile, otherwise the type check fails. Nothing here runs. */
import type { ask as webAsk } from '@/web/api'
import { defineEndpoints } from './endpoint'

declare const ask: typeof webAsk

export function mistakes(field: string) {
  // @ts-expect-error -- there is no such endpoint
  defineEndpoints<'getVrPlans'>({ getVrPlans: () => [] })
  // @ts-expect-error -- the response has the wrong type
  defineEndpoints<'getVrPlan'>({ getVrPlan: () => 42 })
  // @ts-expect-error -- the request has no such field
  defineEndpoints<'getVrPlan'>({ getVrPlan: ({ body }) => (body.produkt_id ? [] : []) })
  // @ts-expect-error -- a client's request has no such field
  void ask('getVrPlan', { produkt_id: 1 })
  // A computed field name compiles.
  void ask('getVrPlan', { [field]: 1 })
}
