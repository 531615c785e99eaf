/*
 * Drives `useCar` through complete editors with faked server answers and pictures. The first test
 * follows one session in three products, where each step relies on the car and photo that the
 * previous one left behind; the second covers a car that only has a picture of its seats.
 */
import { beforeEach, expect, test, vi } from 'vitest'

vi.mock('./pictures', () => import('../../../tests/fakeImages'))

import { createCoverHarness } from '../../../tests/coverHarness'
import { cdn } from '../../../tests/fakeImages'
import { car as matCar, createMatHarness } from '../../../tests/matHarness'
import type { Shape } from './types'

beforeEach(() => void vi.useFakeTimers())

const NO_PHOTO = '该车型暂无效果图'
const shape = (id: number, image_path: string | null, image_seat_path: string | null = null) =>
  ({
    ...matCar,
    id,
    interior: [{ title: '黑', cover_path: '', view: [{ image_path, image_seat_path }] }],
  }) as Shape

test.each([
  ['seat covers', 'getSeatData', () => createCoverHarness('seat')],
  ['wheel covers', 'getSteeringWheel', () => createCoverHarness('wheel')],
  ['floor mats', 'getFootData', () => createMatHarness()],
])('%s: a car without a photo is not shown, but another one can be chosen', async (_, endpoint, open) => {
  const { editor, answers, toasts, tap } = open()
  const { car, plans } = editor
  // Null and empty paths both count as no photo, so only the shape at index 1 can be shown.
  answers[endpoint] = () => [shape(1, null), shape(2, 'photo.jpg'), shape(3, '', '')]
  await tap(car.start)
  // A plan couldn't be shown, either.
  expect(await tap(plans.open)).toBe(false)
  // Emptying `toasts` here lets the next check count only its own message.
  expect([car.hasNoPhoto, car.markedShape, toasts.splice(0)]).toEqual([true, -1, [NO_PHOTO, NO_PHOTO]])
  cdn.lost.add('photo')
  await tap(() => car.setShape(1))
  // A retry would load the photo of the first car.
  expect([car.hasFailed, toasts.splice(0).length]).toEqual([false, 1])
  cdn.lost.clear()
  await tap(() => car.setShape(1))
  toasts.length = 0
  // A refused shape stops before anything is committed, so the car from index 1 and its layer stay
  // on the screen.
  for (const index of [0, 2]) await tap(() => car.setShape(index))
  expect([car.markedShape, toasts]).toEqual([1, [NO_PHOTO, NO_PHOTO]])
  expect(editor.layers.map(({ src }) => src)).toEqual(['photo.jpg'])
})

test('seat covers only need the picture of the seats', async () => {
  const { editor, answers, tap } = createCoverHarness('seat')
  answers.getSeatData = () => [shape(1, null, 'seats.png')]
  await tap(editor.car.start)
  expect(editor.layers.map(({ src }) => src)).toEqual(['seats.png'])
})
