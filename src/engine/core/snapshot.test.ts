/*
 * Checks that `coverCrop` fills the area and centers what sticks out.
 */
import { expect, test } from 'vitest'
import { coverCrop } from './snapshot'

// Sizes are rounded but offsets aren't: in the last row 337.5 becomes 338, and (323 - 338) / 2 is
// -7.5.
test.each([
  [2560, 1600, 1600, 900, { x: 0, y: -50, width: 1600, height: 1000 }],
  [2560, 1600, 600, 323, { x: 0, y: -26, width: 600, height: 375 }],
  [2400, 1080, 1600, 900, { x: -200, y: 0, width: 2000, height: 900 }],
  [1920, 1080, 1600, 900, { x: 0, y: 0, width: 1600, height: 900 }],
  [1920, 1080, 600, 323, { x: 0, y: -7.5, width: 600, height: 338 }],
])('a canvas of %i x %i fills a picture of %i x %i', (w, h, W, H, place) => {
  expect(coverCrop(w, h, W, H)).toEqual(place)
})
