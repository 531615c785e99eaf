/*
 * Checks that the applied plan, 1 of shape 7, keeps its shop price whichever list is open, and
 * that a lost price is requested again. `show` prepares a list and at once runs the returned
 * commit; `ask` supplies the server's answers.
 */
import { expect, test, vi } from 'vitest'

const { ask } = vi.hoisted(() => ({ ask: vi.fn() }))
vi.mock('@/app', () => ({ ask }))
vi.mock('@/app/listPictures', () => ({ useListPictures: () => ({ loadPictures: () => {} }) }))
// `harness` is read only when the composable runs, by which time it is initialized.
vi.mock('@/app/editorUi', () => ({ useEditorUi: () => harness.ui }))

import type { Task } from '@/editor/taskRunner'
import { noResponse, refusedResult } from '@/net/apiResult'
import { answered } from '../../../tests/editor2dHarness'
import { testUi } from '../../../tests/testUi'
import type { Plan, Shape } from './types'
import { usePlanTiles } from './usePlanTiles'

const harness = testUi()
const shape = (id: number) => ({ id }) as Shape
const plan = (id: number) => ({ id }) as Plan
const applied = { plan: plan(1), shape: shape(7) }
const open = () => usePlanTiles({ priceType: 2, applied: () => applied })
const show = async (planTiles: ReturnType<typeof open>, of: number, ...ids: number[]) =>
  (await planTiles.prepare(shape(of), ids.map(plan), {} as Task))()

test('the applied plan keeps its latest shop price while other plans are listed', async () => {
  const planTiles = open()
  ask.mockResolvedValue(answered([{ plan_id: 1, price: '100', id: 11 }]))
  await show(planTiles, 7, 1, 2)
  await show(planTiles, 8, 3)
  expect(planTiles.price()).toEqual({ price: '100', id: 11 })
  await show(planTiles, 7, 1, 2)
  // Answers both the save and the next list without any prices, so 150 can only come from the
  // saved entry, which keeps id 11.
  ask.mockResolvedValue(answered(null))
  await planTiles.prices.save(1, '150')
  await show(planTiles, 8, 3)
  expect(planTiles.price()).toEqual({ price: '150', id: 11 })
})

// A refusal counts as known, with null as the price; only a lost answer gives false and a toast.
test.each([
  ['loaded', answered([{ plan_id: 1, price: '100', id: 11 }]), true, { price: '100', id: 11 }],
  ['refused', refusedResult('无权'), true, null],
  ['lost again', noResponse(), false, null],
])('a price that could not be loaded is requested again: %s', async (_, answer, isKnown, price) => {
  const planTiles = open()
  harness.toasts.length = 0
  // The first answer goes to the list, the second to `isPriceLoaded`.
  ask.mockResolvedValueOnce(noResponse()).mockResolvedValueOnce(answer)
  await show(planTiles, 7, 1)
  expect([await planTiles.isPriceLoaded({}), planTiles.price()]).toEqual([isKnown, price])
  expect(harness.toasts.length > 0).toBe(!isKnown)
})
