/*
 * Round-trips the launch addresses: one parameterised test builds an address for each kind in
 * `LAUNCH`, parses it with `getPageOptions` and compares the keys and decoded values with the
 * source. Two more tests compare complete addresses as text, so they also notice a change in
 * escaping that the round trip would undo.
 */
import { expect, test } from 'vitest'
import { LAUNCH, launchAddress, type LaunchKind, type LaunchValues } from '@/net/launches'
import { decodeOption, getPageOptions } from './pageOptions'

const car = {
  product_id: 208,
  brand_named: 'beiyu',
  brand_title: '北屿 & 云栈 100%',
  product_named: 'beiyus7',
  car_named: 's7',
  car_title: '北屿 S7 = 新款？',
  year_named: '',
  brand_car_title: '北屿 S7',
  image_type: 2,
  isIos: 0,
  safe_left: '0.00upx',
  safe_bottom: '12.56upx',
  is8k: 1,
  is_factory: 0,
  mpvPlan_id: 7,
  seat_id: 9,
  bar_img: 'https://cdn.example/uploads/a.jpg',
  model_path: '/saved/1.glb',
  json_path: '/saved/2.json',
}

test.each(Object.keys(LAUNCH) as LaunchKind[])(
  'the launch address of %s contains every value unchanged',
  (kind) => {
    const address = launchAddress(kind, car as unknown as LaunchValues<typeof kind>)
    const { page, keys, ...row } = LAUNCH[kind]
    // `fixed` is spread last, so its values win over those of `car`. Keys such as `bar_type` exist
    // only there.
    const expected = { ...car, ...('fixed' in row ? row.fixed : {}) } as Record<string, unknown>
    const read = getPageOptions(`http://127.0.0.1${address}`)
    expect(address).toMatch(new RegExp(`^/static/${page}\\.html\\?`))
    // Comparing arrays also checks the order, because `Object.keys` lists these keys in the order
    // in which they were parsed.
    expect(Object.keys(read)).toEqual(keys)
    // The address holds only text, so the number 208 comes back as "208".
    for (const key of keys) expect(decodeOption(read[key]), key).toBe(String(expected[key]))
  },
)

test('the launch address of the interior editor has its keys in the right order', () => {
  const plain = { ...car, brand_title: '北屿', car_title: '北屿 S7', year_named: '' }
  expect(launchAddress('interior', plain)).toBe(
    '/static/VelnorVR_h5_v2.html?product_id=208&brand_named=beiyu&brand_title=北屿&product_named=beiyus7' +
      '&car_named=s7&car_title=北屿 S7&year_named=&image_type=2&isIos=0&safe_left=0.00upx' +
      '&safe_bottom=12.56upx&is_mpvPlan=0&is8k=1&is_factory=0',
  )
})

test('the launch address of the combined editor has its keys in the right order', () => {
  expect(launchAddress('combined', { ...car, brand_title: '北屿', car_title: 'S7' })).toBe(
    '/static/appearance_InToOut.html?product_id=208&brand_car_title=北屿 S7&brand_named=beiyu&brand_title=北屿' +
      '&car_named=s7&car_title=S7&year_named=&model_path=/saved/1.glb&json_path=/saved/2.json&isIos=0' +
      '&safe_left=0.00upx&safe_bottom=12.56upx&bar_img=https://cdn.example/uploads/a.jpg&bar_type=2',
  )
})
