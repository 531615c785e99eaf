import { defineAccounts, firmAccount } from '../account'

/** A firm whose editors show the prices that it sets itself. */
export default defineAccounts({
  131: firmAccount(131, '云帆车饰连锁', '自定价格', {
    home: ['vr', 'seatPriced', 'wheelPriced', 'footPriced', 'trunkPriced'],
  }),
})
