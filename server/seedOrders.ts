/*
 * Fills an empty order collection with sample orders of several states and ages. A row of the
 * table becomes a share, which holds the look and its price as JSON, and an order that refers to
 * it. The share is inserted first, because the order needs its id.
 */
import { randomBytes } from 'node:crypto'
import type { ShopRequest } from './endpoint'
import { type OrderState, orders } from './endpoints/orders'
import { shares } from './endpoints/share'
import { accountsOf } from './sessions'
import { findPlan, findScheme } from './shop/plans'

const randomKey = () => randomBytes(9).toString('base64url')
const DAY_MS = 24 * 60 * 60_000

/** Account, color scheme, state and age in days of each sample order. */
const SAMPLE_ORDERS: [account: number, scheme: number, state: OrderState, ageDays: number][] = [
  [101, 1010102, 2, 0.2],
  [101, 1110601, 2, 1.1],
  [101, 1010301, 3, 2.3],
  [101, 1110103, 6, 6],
  [101, 1010101, 6, 9.2],
  [101, 1110102, 8, 24],
  [101, 1010201, -5, 12.4],
  [101, 1010101, -1, 31],
  [113, 1110102, 2, 0.4],
]

/** Inserts sample orders with their shares, if there are no orders yet. */
export function seedOrders({ collection }: Pick<ShopRequest, 'collection'>) {
  if (orders({ collection }).all().length) return
  for (const [account, scheme, state, ageDays] of SAMPLE_ORDERS) {
    const found = findScheme(scheme)
    const owner = accountsOf(collection).get(account)
    // Leaves out a row whose scheme or account doesn't exist, for instance after the account was
    // removed.
    if (!found || !owner) continue
    // An age of 0.2 days puts the order 17,280,000 ms, or 4.8 hours, before now.
    const created = Date.now() - Math.round(ageDays * DAY_MS)
    const content = {
      merge_img: `/uploads/images/cover/scene/${scheme}_seats_800x500.jpg`,
      columnAuth: 'vr',
      type: 'bestColor',
      plan_title: `${found.car.title} ${found.title}`,
      price: findPlan(found.plan)!.plan.price,
      list_arr: [],
      userInfo: { company: owner.info.company, phone: owner.info.phone },
    }
    const share = shares({ collection }).insert({
      user_id: account,
      product_id: found.car.id,
      plan_id: found.plan,
      is_diy: 0,
      content: JSON.stringify(content),
      key: randomKey(),
    })
    // The order number is the creation time followed by 100 plus the share's id, so share 7 gives
    // the ending 107. Orders created in the same millisecond still get different numbers.
    orders({ collection }).insert({
      order_no: `${created}${100 + share.id}`,
      user_id: account,
      share_id: share.id,
      remark: '',
      status: 1,
      way: 3,
      key: randomKey(),
      state,
      created,
    })
  }
}
