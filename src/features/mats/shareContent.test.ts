/*
 * Checks which price a shared floor or trunk mat carries, depending on the shop's own price and
 * the reference price of the parts.
 */
import { expect, test } from 'vitest'
import type { UserInfo } from '@/net/types'
import type { MatLook } from './look'
import { buildFloorShare, buildTrunkShare, type MatPrice } from './shareContent'

const plan = { id: 3, named: 'p', title: '方案', price: 1980, wholesale_price: 900, cover_path: '' }
const look: MatLook = {
  car: { id: 7, named: 's', title: '', cover_path: '', interior: [] },
  originalColor: { id: 70, title: '', cover_path: '', view: [{ image_path: 'floor.jpg' }] },
  mode: '360',
  plan,
  scheme: { id: 31, title: '黑', cover_path: '' },
  hasTop: false,
}

// An absent `shop` falls back to the parts or the plan, while null means no price. Likewise
// `parts: false` stays false, because `??` replaces only null and undefined, so the plan's 1980
// and 900 don't show up.
test.each<[string, MatPrice, object]>([
  ['the catalogue’s price', {}, { price: 1980, price_arr: 900 }],
  ['the price of its parts', { parts: { price: 2240 } }, { price: 2240, price_arr: { price: 2240 } }],
  ['no price if the price of its parts is refused', { parts: false }, { price: false, price_arr: false }],
  ['the shop’s own price', { shop: { price: '1500', id: 21 } }, { price: '1500', price_ids: '21' }],
  ['no price in a shop that never set one', { shop: null }, { price: false }],
  ['no price in a shop that cleared it', { shop: { price: '', id: 21 } }, { price: false }],
])('a mat is shared with %s', (_, price, expected) => {
  const record = buildFloorShare(look, { id: 1 } as UserInfo, price)
  // Comparing all keys that start with "price" also proves that `price_arr` is left out once
  // `shop` is given, and `price_ids` without a shop price.
  const prices = Object.entries(record).filter(([name]) => name.startsWith('price'))
  expect(Object.fromEntries(prices)).toEqual(expected)
})

test('a trunk mat is shared without a price in a shop that never set one', () => {
  const trunk = { boot: undefined, layout: look.car, plan, scheme: look.scheme }
  expect(buildTrunkShare(trunk, { id: 1 } as UserInfo, null, false).price).toBe(false)
})
