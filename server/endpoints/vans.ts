/*
 * Answers van catalogue requests of accounts: ids from the body become numbers for the shop's
 * lookups, and the color groups are an empty list.
 */
import { defineEndpoints } from '../endpoint'
import { classTree, planColors } from '../shop/vans'

export default defineEndpoints<'getMpvColors' | 'getMpvClassTree' | 'getMpvAttrColorGroup'>({
  getMpvColors(request) {
    request.requireAccount()
    return planColors(Number(request.body.plan_id))
  },

  getMpvClassTree(request) {
    request.requireAccount()
    return classTree(Number(request.body.view_type))
  },

  getMpvAttrColorGroup(request) {
    request.requireAccount()
    return []
  },
})
