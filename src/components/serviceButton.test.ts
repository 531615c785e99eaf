import { expect, test } from 'vitest'
import { dragTo, gripAt } from './serviceButton'

const tablet = { widthPx: 1600, heightPx: 1000 }
const start = { left: 95, top: 5 }

test.each([
  ['stays under the finger', 800, 500, { left: 49.375, top: 48 }],
  ['stops at the right and lower edge', 1700, 1100, { left: 96, top: 93.6 }],
  ['stops at the left and upper edge', -5, -5, { left: 0, top: 0 }],
])('the service button %s', (_, x, y, place) => {
  const grip = gripAt(1530, 70, start, tablet)
  const moved = dragTo(x, y, grip, tablet)
  expect(moved.left).toBeCloseTo(place.left)
  expect(moved.top).toBeCloseTo(place.top)
})
