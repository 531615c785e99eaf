import { expect, test, vi } from 'vitest'

const loadImage = vi.hoisted(() => vi.fn())
vi.mock('@/app/files', () => ({ findLocal: async () => false }))
vi.mock('../app/pictures', () => ({ loadImage }))
vi.mock('@/features/editor2d/pictures', () => import('../../../../tests/fakeImages'))

import { cdn } from '../../../../tests/fakeImages'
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
  ['no more data arrives', 'TimeoutError'],
  ['the server does not respond', 'EncodingError'],
])('when %s, merging ends at the first layer instead of leaving it out', async (_, name) => {
  cdn.lost.add('car')
  loadImage.mockReset().mockRejectedValue(new DOMException('', name))
  const task = { setMessage: () => {}, signal: new AbortController().signal }
  await expect(mergePictures(look, KitType.seat, 'normal', task)).rejects.toThrow()
  expect(loadImage).toHaveBeenCalledOnce()
})
