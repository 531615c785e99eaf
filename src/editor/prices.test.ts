/*
 * Checks the shop prices of plans: loading them, opening the prompt for one and saving it.
 * `createPrices` gives the prices a fake `ask` that answers from a queue and records what was
 * sent, so the order of the results must match the order of the requests. Messages are read from
 * the fake user interface. Several tests answer a request late on purpose, to check that old
 * prices don't replace newer ones.
 */
import { expect, test } from 'vitest'
import type { Ask } from '@/net/ask'
import { noResponse, toApiResult } from '@/net/apiResult'
import { testUi } from '../../tests/testUi'
import { useShopPrices } from './prices'

const success = (data: unknown) => toApiResult({ code: 1, msg: '', data })
const refused = toApiResult({ code: 0, msg: '没有权限', data: null })
const lost = noResponse()

/** Creates plan prices whose requests receive these results, one after another. */
function createPrices(...results: unknown[]) {
  const sent: unknown[] = []
  const { ui, toasts, loadings } = testUi()
  // Takes the next result from the queue at the moment of the call. A result may itself be a
  // promise, which is how a test delays an answer. When the queue is empty the request resolves to
  // undefined.
  const ask = ((name: string, params: object) => {
    sent.push([name, params])
    return Promise.resolve(results.shift())
  }) as unknown as Ask
  const prices = useShopPrices('plan', { ask, ui })
  return { prices, sent, toasts, loadings }
}
const seats = { product_id: 5, category: 1, type_id: 1 }

test('the price of a plan is loaded, and a saved price replaces it', async () => {
  const { prices, sent, toasts } = createPrices(
    success([{ plan_id: '7', price: 1200, id: 3 }, null]),
    success(null),
  )
  await prices.load(seats, [7, 8])
  // Three cases in one: plan 7 matches although the server sends its id as text, and its price
  // becomes text. Plan 8 was requested but has no row, which counts as an empty price. Plan 9 was
  // never requested and stays undefined. The null row must be skipped.
  expect([prices.get(7), prices.get(8), prices.get(9)]).toEqual([
    { id: 3, price: '1200' },
    { price: '' },
    undefined,
  ])
  prices.edit(7)
  // A double tap on the save button.
  expect(await Promise.all([prices.save(7, '1500'), prices.save(7, '1500')])).toEqual([true, false])
  expect([prices.get(7), prices.editing, toasts]).toEqual([{ id: 3, price: '1500' }, undefined, ['设置成功']])
  // The two saves may send one request between them, so the list holds a single `setPlanPrice`.
  // The ids of a load travel as one text, "7,8".
  expect(sent).toEqual([
    ['getPlansPrice', { ...seats, plan_ids: '7,8' }],
    ['setPlanPrice', { ...seats, plan_id: 7, price: '1500' }],
  ])
})

test('the number 0 is loaded as an empty price, but the text "0" is kept', async () => {
  const { prices } = createPrices(
    success([
      { plan_id: 7, price: 0, id: 3 },
      { plan_id: 8, price: '0', id: 4 },
    ]),
  )
  await prices.load(seats, [7, 8])
  expect([prices.get(7)?.price, prices.get(8)?.price]).toEqual(['', '0'])
})

test.each([
  ['refused', refused, '没有权限'],
  ['lost', lost, '网络异常，请稍后再试'],
])('a %s save shows a message, and keeps the old price and the open prompt', async (_, result, message) => {
  // The first result answers the load, the second one the save. `editing` stays 7, so staff can
  // try again without opening the prompt anew.
  const { prices, toasts } = createPrices(success([{ plan_id: 7, price: '1200', id: 3 }]), result)
  await prices.load(seats, [7])
  prices.edit(7)
  expect(await prices.save(7, '1500')).toBe(false)
  expect([prices.get(7)?.price, prices.editing, toasts]).toEqual(['1200', 7, [message]])
})

// A minus sign counts also without a digit before the point, and one negative part is enough to
// reject a price that consists of several, such as the JSON text with -5.
test.each([
  ['-1', '价格不能小于0'],
  ['-.5', '价格不能小于0'],
  ['{"zd":1200,"jd":-5}', '价格不能小于0'],
  [undefined, '请输入正确的价格'],
])('saving the price %s shows a message and sends no request', async (price, message) => {
  const { prices, sent, toasts } = createPrices()
  expect(await prices.save(7, price)).toBe(false)
  expect([sent, toasts]).toEqual([[], [message]])
})

test('prices of several requests are kept, a failed one stays undefined, and a price saved during a request wins', async () => {
  let respond = (_: unknown) => {}
  const slowResponse = new Promise((resolve) => (respond = resolve))
  const { prices } = createPrices(
    success([{ plan_id: 7, price: '1200', id: 3 }]),
    lost,
    slowResponse,
    success(null),
  )
  await prices.load(seats, [7])
  // The copy has the same content but is another object. Plan 7 must survive this, so the list is
  // recognized by its values. The failed request leaves plan 8 undefined, which differs from the
  // empty text of a plan without a price.
  await prices.load({ ...seats }, [8])
  expect([prices.get(7)?.price, prices.get(8)]).toEqual(['1200', undefined])
  const again = prices.load({ ...seats }, [7, 8])
  // Saved while the load above is still waiting. Its answer brings the old 1200, which must not
  // replace 1500, while plan 8 still gets its empty price from the same answer.
  await prices.save(7, '1500')
  respond(success([{ plan_id: 7, price: '1200', id: 3 }]))
  await again
  expect([prices.get(7)?.price, prices.get(8)?.price]).toEqual(['1500', ''])
})

test('late prices of the previous list are not shown in the next one', async () => {
  let respond = (_: unknown) => {}
  const slowResponse = new Promise((resolve) => (respond = resolve))
  const { prices } = createPrices(slowResponse, lost)
  const first = prices.load(seats, [7])
  // Another `type_id` makes this a different list. Its own request is lost, so a price for plan 7
  // could only come from the late answer to the first list.
  await prices.load({ ...seats, type_id: 3 }, [7])
  respond(success([{ plan_id: 7, price: '1200', id: 3 }]))
  await first
  expect(prices.get(7)).toBeUndefined()
})

test('a missing price is loaded before its prompt opens', async () => {
  const { prices, toasts, loadings } = createPrices(
    lost,
    lost,
    success([{ plan_id: 7, price: '1200', id: 3 }]),
  )
  await prices.load(seats, [7])
  // The price is still missing after the failed load, so `edit` requests it again. That request is
  // lost too: the prompt stays closed, and the single message shows that the failed load itself
  // was silent.
  await prices.edit(7)
  expect([prices.editing, toasts]).toEqual([undefined, ['网络异常，请稍后再试']])
  await prices.edit(7)
  expect([prices.editing, prices.get(7)?.price, loadings]).toEqual([7, '1200', []])
})

test('the first price can be set although the server refuses the prices, but not after the session has ended', async () => {
  const ended = toApiResult({ code: -1, msg: '请先登录', data: null })
  // Code -1 keeps the prompt closed and shows its message. Code 0 opens the prompt without a
  // second message, so the number of toasts stays 1, and the saved price is kept although none was
  // ever loaded.
  const { prices, toasts } = createPrices(ended, refused, success(null))
  await prices.edit(7)
  expect([prices.editing, toasts]).toEqual([undefined, ['请先登录']])
  await prices.edit(7)
  expect([prices.editing, toasts.length]).toEqual([7, 1])
  await prices.save(7, '1500')
  expect(prices.get(7)?.price).toBe('1500')
})
