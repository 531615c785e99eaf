import { defineAccounts, firmAccount } from '../account'

/** Firms with special rules for floor mats. */
export default defineAccounts({
  132: firmAccount(132, '平顺脚垫专营', '只做平面脚垫', { home: ['flatPriced'] }),
  133: firmAccount(133, '包边工坊', '脚垫包边可定制', {
    tables: ['matBinding'],
    home: ['foot', 'matDesignerPlain'],
  }),
})
