/*
 * Checks the stacking order that `layersOf` builds for five kit types, and when `mergePictures`
 * gives up instead of leaving a layer out. `loadImage` and `fetch` are replaced, so each case
 * scripts how its layers fail. The merging cases all reject before a canvas is needed, because the
 * mocked picture module provides nothing but `loadImage`.
 */
import { expect, test, vi } from 'vitest'

const loadImage = vi.hoisted(() => vi.fn<(address: string) => Promise<HTMLImageElement>>())
vi.mock('@/app/files', () => ({ findLocal: async () => false }))
vi.mock('../app/pictures', () => ({ loadImage }))

import { type EditorShareContent, KitType } from '../content'
import { layersOf, mergePictures } from './mergedPicture'

const look = {
  detail_img: { front: 'seats', back: 'car' },
  back_img: ['back1', 'back2'],
  front_img: 'top',
  seat_img: ['rear', 'front'],
} as EditorShareContent

// `front` lies on top for wheels and below `front_img` for seats; the other three types leave it
// out.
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
  { when: 'the server fails to send a layer', errors: ['EncodingError'], status: 503, requested: ['car'] },
  {
    when: 'the second layer does not arrive, after a missing one was left out',
    errors: ['EncodingError', 'TimeoutError'],
    status: 404,
    requested: ['car', 'back1'],
  },
  {
    when: 'the second layer does not arrive, after a damaged one was left out',
    errors: ['EncodingError', 'EncodingError', 'TimeoutError'],
    status: 200,
    requested: ['car', 'blob', 'back1'],
  },
])('merging ends when $when', async ({ errors, status, requested }) => {
  vi.stubGlobal('fetch', async () => new Response('', { status }))
  loadImage.mockReset()
  // The errors are used up in call order. With status 200, 'car' fails by its address and again as
  // a blob, so the third error meets 'back1'.
  for (const name of errors) loadImage.mockRejectedValueOnce(new DOMException(name, name))
  const task = { setMessage: () => {}, signal: new AbortController().signal }
  await expect(mergePictures(look, KitType.seat, 'normal', task)).rejects.toThrow(
    status === 503 ? '503' : 'TimeoutError',
  )
  // A blob address ends in a generated part, so the comparison stops at the colon.
  expect(loadImage.mock.calls.map(([address]) => address.split(':')[0])).toEqual(requested)
})
