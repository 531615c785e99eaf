import { expect, test, vi } from 'vitest'

const { ask } = vi.hoisted(() => ({ ask: vi.fn() }))
vi.mock('@/app', () => ({ ask }))
vi.mock('@/app/listPictures', () => ({ useListPictures: () => ({ cacheAll: () => {} }) }))
vi.mock('@/app/editorUi', () => ({ useEditorUi: () => words.ui }))

import type { Task } from '@/editor/taskRunner'
import { noResponse, refusedResult } from '@/net/apiResult'
import { answered } from '../../../tests/editor2dHarness'
import { testUi } from '../../../tests/testUi'
import type { Plan, Shape } from './types'
import { usePlanTiles } from './usePlanTiles'

const words = testUi()
const shape = (id: number) => ({ id }) as Shape
const plan = (id: number) => ({ id }) as Plan
const applied = { plan: plan(1), shape: shape(7) }
const open = () => usePlanTiles({ priceType: 2, applied: () => applied })
const show = async (planTiles: ReturnType<typeof open>, of: number, ...ids: number[]) =>
  (await planTiles.prepare(shape(of), ids.map(plan), {} as Task))()

test('the plan on screen costs what the shop last said, whichever plans are on offer', async () => {
  const planTiles = open()
  ask.mockResolvedValue(answered([{ plan_id: 1, price: '100', id: 11 }]))
  await show(planTiles, 7, 1, 2)
  await show(planTiles, 8, 3)
  expect(planTiles.price()).toEqual({ price: '100', id: 11 })
  await show(planTiles, 7, 1, 2)
  ask.mockResolvedValue(answered(null))
  await planTiles.prices.save(1, '150')
  await show(planTiles, 8, 3)
  expect(planTiles.price()).toEqual({ price: '150', id: 11 })
})

test.each([
  ['comes', answered([{ plan_id: 1, price: '100', id: 11 }]), true, { price: '100', id: 11 }],
  ['is refused', refusedResult('无权'), true, null],
  ['is lost again', noResponse(), false, null],
])('a price that never came is asked for once more, and %s', async (_, answer, isKnown, price) => {
  const planTiles = open()
  words.toasts.length = 0
  ask.mockResolvedValueOnce(noResponse()).mockResolvedValueOnce(answer)
  await show(planTiles, 7, 1)
  expect([await planTiles.isKnown({}), planTiles.price()]).toEqual([isKnown, price])
  expect(words.toasts.length > 0).toBe(!isKnown)
})
