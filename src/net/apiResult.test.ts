/*
 * Checks how toApiResult rewrites response data by field name: text becomes a number for ids and
 * flags, and null becomes [] for lists. Values are compared with their type, so '12' doesn't pass
 * for 12.
 */
import { expect, test } from 'vitest'
import { toApiResult } from './apiResult'

test('ids and flags that the server sends as text become numbers, other texts and very long ids stay', () => {
  const texts = { price: '12', phone: '13800000001', order_no: '202612250001', photos: '7', price_ids: '7' }
  // Three of these change on the way to a number and back: '' gives '0', '007' gives '7', and the
  // long id loses digits.
  const unclear = { share_id: '', attr_id: '007', device_id: '12345678901234567890', interior_id: null }
  const data = {
    list: [{ id: '12', is_cube: '0', colorGroup: [{ attr_id5: '51', attr_name5: '51' }], ...texts }],
    product_id: 3,
    lock: '1',
    sort: '0',
    ...unclear,
  }
  expect(toApiResult({ code: 1, msg: '', data })).toMatchObject({
    ok: true,
    data: {
      list: [{ id: 12, is_cube: 0, colorGroup: [{ attr_id5: 51, attr_name5: '51' }], ...texts }],
      product_id: 3,
      lock: 1,
      sort: 0,
      ...unclear,
    },
  })
})

test('null becomes an empty list where a list belongs, at every depth, and stays elsewhere', () => {
  const data = { banner: null, price: null, list: [{ hue: null, title: null, parts: [{ colors: null }] }] }
  expect(toApiResult({ code: 1, msg: '', data })).toMatchObject({
    data: { banner: [], price: null, list: [{ hue: [], title: null, parts: [{ colors: [] }] }] },
  })
})
