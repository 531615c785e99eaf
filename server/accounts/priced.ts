import { defineAccounts, firmAccount } from '../account'

/** A firm that sets its own prices in the editors. */
export default defineAccounts({
  131: firmAccount(131, '云帆车饰连锁', '自定价格', {
    home: ['vr', 'seatPriced', 'wheelPriced', 'footPriced', 'trunkPriced'],
  }),
})
