/*
 * Lists the downloadable plans of a type and then returns the content of the chosen ones. The
 * client sends back the `plan_id` values of the list, joined by commas.
 */
import { defineEndpoints } from '../endpoint'
import { DOWNLOADS } from '../shop/downloads'

export default defineEndpoints<'getTypePlans' | 'downloadPlans'>({
  getTypePlans(request) {
    request.requireAccount()
    const plans = DOWNLOADS[Number(request.body.type_id)] ?? []
    // Plan 12 gets the entry id 700012. `downloadPlans` compares with `plan_id`, so this entry id
    // finds nothing there.
    return plans.map(({ plan_id, title, cover_path }) => ({
      // List entries have ids that differ from the plans' ids.
      id: 700_000 + plan_id,
      plan_id,
      plan_title: title,
      cover_path,
    }))
  },

  downloadPlans(request) {
    request.requireAccount()
    // "3,5" becomes "3" and "5", compared as text. Unknown ids are skipped, and the result follows
    // the order of `DOWNLOADS`. `productColor` is called only for plans that were asked for.
    const planIds = String(request.body.plan_ids ?? '').split(',')
    return Object.values(DOWNLOADS)
      .flatMap((plans) => plans ?? [])
      .filter(({ plan_id }) => planIds.includes(String(plan_id)))
      .map(({ plan_id, productColor }) => ({ id: plan_id, productColor: productColor() }))
  },
})
