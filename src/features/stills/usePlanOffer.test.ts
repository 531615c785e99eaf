/*
 * Runs the price offer against a scripted `ask`, with plan 1 of shape 7 fixed as the one on
 * screen. Lists of plans are prepared and put on in turn, then the price of that plan is read
 * back.
 */
import { expect, test, vi } from 'vitest'

const { ask } = vi.hoisted(() => ({ ask: vi.fn() }))
vi.mock('@/app', () => ({ ask }))
vi.mock('@/app/covers', () => ({ useCovers: () => ({ cacheAll: () => {} }) }))
// `words` is assigned further down, so it may only be read inside the inner function, which runs
// once a test opens an offer.
vi.mock('@/app/editorUi', () => ({ useEditorUi: () => words.ui }))

import type { Task } from '@/editor/taskLine'
import { noReply, refusal } from '@/net/reply'
import { answered } from '../../../tests/stillDesk'
import { testUi } from '../../../tests/testUi'
import type { Plan, Shape } from './types'
import { usePlanOffer } from './usePlanOffer'

const words = testUi()
const shape = (id: number) => ({ id }) as Shape
const plan = (id: number) => ({ id }) as Plan
const worn = { plan: plan(1), shape: shape(7) }
const open = () => usePlanOffer({ priceType: 2, worn: () => worn })
const show = async (offer: ReturnType<typeof open>, of: number, ...ids: number[]) =>
  (await offer.prepare(shape(of), ids.map(plan), {} as Task))()

test('the plan on screen costs what the shop last said, whichever plans are on offer', async () => {
  const offer = open()
  ask.mockResolvedValue(answered([{ plan_id: 1, price: '100', id: 11 }]))
  await show(offer, 7, 1, 2)
  await show(offer, 8, 3)
  expect(offer.price()).toEqual({ price: '100', id: 11 })
  await show(offer, 7, 1, 2)
  // This reply carries no id, so the 11 expected below has to survive from the price loaded
  // before.
  ask.mockResolvedValue(answered(null))
  await offer.prices.save(1, '150')
  await show(offer, 8, 3)
  expect(offer.price()).toEqual({ price: '150', id: 11 })
})

// Refused and lost both give a null price; only `isKnown` and the toast tell them apart.
test.each([
  ['comes', answered([{ plan_id: 1, price: '100', id: 11 }]), true, { price: '100', id: 11 }],
  ['is refused', refusal('无权'), true, null],
  ['is lost again', noReply(), false, null],
])('a price that never came is asked for once more, and %s', async (_, answer, isKnown, price) => {
  const offer = open()
  words.toasts.length = 0
  // The list's request uses up the lost reply, leaving `answer` for the repeat.
  ask.mockResolvedValueOnce(noReply()).mockResolvedValueOnce(answer)
  await show(offer, 7, 1)
  expect([await offer.isKnown({}), offer.price()]).toEqual([isKnown, price])
  expect(words.toasts.length > 0).toBe(!isKnown)
})
