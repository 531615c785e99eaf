import { expect, test } from 'vitest'
import type { Ask } from '@/net/ask'
import { noResponse, toApiResult } from '@/net/apiResult'
import { testUi } from '../../tests/testUi'
import { useShopPrices } from './prices'

const answered = (data: unknown) => toApiResult({ code: 1, msg: '', data })
const refused = toApiResult({ code: 0, msg: '没有权限', data: null })
const lost = noResponse()

/** Prices on an `ask` that gives the next of the answers. */
function opened(...answers: unknown[]) {
  const sent: unknown[] = []
  const { ui, toasts, covers } = testUi()
  const ask = ((name: string, question: object) => {
    sent.push([name, question])
    return Promise.resolve(answers.shift())
  }) as unknown as Ask
  const prices = useShopPrices('plan', { ask, ui })
  return { prices, sent, toasts, covers }
}
const seats = { product_id: 5, category: 1, type_id: 1 }

test('a plan has the price that the shop gave it, and a saved one replaces it', async () => {
  const { prices, sent, toasts } = opened(
    answered([{ plan_id: '7', price: 1200, id: 3 }, null]),
    answered(null),
  )
  await prices.load(seats, [7, 8])
  expect([prices.get(7), prices.get(8), prices.get(9)]).toEqual([
    { id: 3, price: '1200' },
    { price: '' },
    undefined,
  ])
  prices.edit(7)
  // Tapped twice.
  expect(await Promise.all([prices.save(7, '1500'), prices.save(7, '1500')])).toEqual([true, false])
  expect([prices.get(7), prices.editing, toasts]).toEqual([{ id: 3, price: '1500' }, undefined, ['设置成功']])
  expect(sent).toEqual([
    ['getPlansPrice', { ...seats, plan_ids: '7,8' }],
    ['setPlanPrice', { ...seats, plan_id: 7, price: '1500' }],
  ])
})

test.each([
  ['refused', refused, '没有权限'],
  ['lost', lost, '网络异常，请稍后再试'],
])('a %s save says so, keeps the old price and what is being typed', async (_, answer, word) => {
  const { prices, toasts } = opened(answered([{ plan_id: 7, price: '1200', id: 3 }]), answer)
  await prices.load(seats, [7])
  prices.edit(7)
  expect(await prices.save(7, '1500')).toBe(false)
  expect([prices.get(7)?.price, prices.editing, toasts]).toEqual(['1200', 7, [word]])
})

test.each([
  ['-1', '价格不能小于0'],
  ['-.5', '价格不能小于0'],
  ['{"zd":1200,"jd":-5}', '价格不能小于0'],
  [undefined, '请输入正确的价格'],
])('the price %s is sent to nobody', async (price, message) => {
  const { prices, sent, toasts } = opened()
  expect(await prices.save(7, price)).toBe(false)
  expect([sent, toasts]).toEqual([[], [message]])
})

test('another list adds its prices; one that never came stays unknown, and what was set meanwhile is kept', async () => {
  let release = (_: unknown) => {}
  const slow = new Promise((resolve) => (release = resolve))
  const { prices } = opened(answered([{ plan_id: 7, price: '1200', id: 3 }]), lost, slow, answered(null))
  await prices.load(seats, [7])
  await prices.load({ ...seats }, [8])
  expect([prices.get(7)?.price, prices.get(8)]).toEqual(['1200', undefined])
  const again = prices.load({ ...seats }, [7, 8])
  await prices.save(7, '1500')
  release(answered([{ plan_id: 7, price: '1200', id: 3 }]))
  await again
  expect([prices.get(7)?.price, prices.get(8)?.price]).toEqual(['1500', ''])
})

test('the prices of a list that was left never reach the next one', async () => {
  let release = (_: unknown) => {}
  const slow = new Promise((resolve) => (release = resolve))
  const { prices } = opened(slow, lost)
  const first = prices.load(seats, [7])
  await prices.load({ ...seats, type_id: 3 }, [7])
  release(answered([{ plan_id: 7, price: '1200', id: 3 }]))
  await first
  expect(prices.get(7)).toBeUndefined()
})

test('a price that never came is asked for before staff set another', async () => {
  const { prices, toasts, covers } = opened(lost, lost, answered([{ plan_id: 7, price: '1200', id: 3 }]))
  await prices.load(seats, [7])
  await prices.edit(7)
  expect([prices.editing, toasts]).toEqual([undefined, ['网络异常，请稍后再试']])
  await prices.edit(7)
  expect([prices.editing, prices.get(7)?.price, covers]).toEqual([7, '1200', []])
})
