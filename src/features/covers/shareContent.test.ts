/*
 * Checks the share record built from one fixed look, for both products and different shop prices.
 * Each case compares the fields that depend on product or price exactly, and the remaining fields
 * are taken out first and checked separately.
 */
import { expect, test } from 'vitest'
import type { UserInfo } from '@/net/types'
import { products } from './products'
import { type CoverLook, buildCoverShare } from './shareContent'
import type { ShopPrice } from '@/editor/prices'

const plan = { id: 3, named: 'p', title: '方案', price: 500, cover_path: '' }
const category = { title: '皮', plans: [plan] }
const look: CoverLook = {
  shape: { id: 7, named: 's', title: '', cover_path: '', interior: [] },
  originalColor: { title: '', cover_path: '', product_id: 9, view: [{ image_path: 'car.jpg' }] },
  categories: [category],
  category,
  plan,
  scheme: { title: '黑', cover_path: '', productColor: [{ productColorImage: [{ image_path: 'a.png' }] }] },
}
const shopPrice: ShopPrice = { price: '480', id: 21 }

// An undefined shop price falls back to the plan's 500, while null gives the product's `noPrice`:
// 0 for seats, false for wheels. An empty price string counts as no price, so its id 21 isn't
// shared either. Seats take product 9 from the original color, wheels take 7 from the shape.
test.each([
  [
    'seat',
    undefined,
    { price: 500, price_arr: false, product_id: 9, plan_title: '皮 方案', color_title: '黑' },
  ],
  [
    'seat',
    shopPrice,
    { price: '480', price_ids: '21', product_id: 9, plan_title: '皮 方案', color_title: '黑' },
  ],
  ['seat', null, { price: 0, product_id: 9, plan_title: '皮 方案', color_title: '黑' }],
  ['wheel', undefined, { price: 500, product_id: 7, plan_title: '方案' }],
  ['wheel', null, { price: false, product_id: 7, plan_title: '方案' }],
  ['wheel', { price: '', id: 21 }, { price: false, product_id: 7, plan_title: '方案' }],
] as const)(
  'the share of a %s with the shop price %o contains its price and product',
  (of, price, expected) => {
    const record = buildCoverShare(products[of], look, { id: 1 } as UserInfo, price)
    const { detail_img, back_img, front_img, list_arr, plan_id, type, columnAuth, userInfo, ...rest } = record
    expect(rest).toEqual(expected)
    // The look has no `image_seat_path` and no `colorGroup`, which leaves the front pictures and
    // the list empty.
    expect([detail_img!.front, [back_img].flat().length, front_img, list_arr]).toEqual([false, 1, [], []])
    expect([plan_id, type, columnAuth, userInfo.id]).toEqual([3, 'plan', products[of].line, 1])
  },
)
