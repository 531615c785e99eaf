import { expect, test, vi } from 'vitest'

const loadImage = vi.hoisted(() => vi.fn())
vi.mock('@/app/files', () => ({ findLocal: async () => false }))
vi.mock('../app/pictures', () => ({ loadImage }))
vi.mock('@/features/editor2d/pictures', () => import('../../../../tests/fakeImages'))

import { cdn, resetCdn } from '../../../../tests/fakeImages'
import { type EditorShareContent, KitType } from '../content'
import { layersOf, mergePictures } from './mergedPicture'

const look = {
  detail_img: { front: 'seats', back: 'car' },
  back_img: ['back1', 'back2'],
  front_img: 'top',
  seat_img: ['rear', 'front'],
} as EditorShareContent

test.each([
  [KitType.seat, 'car back1 back2 seats top'],
  [KitType.wheel, 'car back1 back2 top seats'],
  [KitType.floor, 'car back1 back2 top'],
  [KitType.trunk, 'car back1 back2 top'],
  [KitType.wholeInterior, 'back1 back2 top rear front'],
])('the layers of kit type %i are drawn in this order: %s', (type, expected) => {
  expect(
    layersOf(look, type)
      .map(({ src }) => src)
      .join(' '),
  ).toBe(expected)
})

test.each([
  { when: 'no more data arrives', errors: ['TimeoutError'], requested: ['car'] },
  { when: 'the server does not respond', errors: ['EncodingError'], isLost: true, requested: ['car'] },
  {
    when: 'no more data arrives for a picture that the server has',
    errors: ['EncodingError', 'TimeoutError'],
    requested: ['car', 'car'],
  },
  {
    when: 'the second layer does not arrive, after a damaged one was left out',
    errors: ['EncodingError', 'EncodingError', 'TimeoutError'],
    requested: ['car', 'car', 'back1'],
  },
])('merging ends when $when', async ({ errors, isLost, requested }) => {
  resetCdn(async (exists) => exists())
  if (isLost) cdn.lost.add('car')
  loadImage.mockReset()
  for (const name of errors) loadImage.mockRejectedValueOnce(new DOMException(name, name))
  const task = { setMessage: () => {}, signal: new AbortController().signal }
  await expect(mergePictures(look, KitType.seat, 'normal', task)).rejects.toThrow(
    isLost ? '' : 'TimeoutError',
  )
  expect(loadImage.mock.calls.flat()).toEqual(requested)
})
