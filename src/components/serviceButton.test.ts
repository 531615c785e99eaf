/*
 * Checks the drag arithmetic of the floating button: `touchOffset` fixes where the button was
 * gripped, and `positionAfterDrag` uses that offset to move it and to stop it at the edges.
 */
import { expect, test } from 'vitest'
import { positionAfterDrag, touchOffset } from './serviceButton'

const tablet = { widthPx: 1600, heightPx: 1000 }
const start = { left: 95, top: 5 }

// The button is 4% wide, which is 64 px or 6.4% of the height here, so the largest position is 96
// and 93.6.
test.each([
  ['follows the touch point', 800, 500, { left: 49.375, top: 48 }],
  ['stops at the right and lower edge', 1700, 1100, { left: 96, top: 93.6 }],
  ['stops at the left and upper edge', -5, -5, { left: 0, top: 0 }],
])('the service button %s', (_, x, y, position) => {
  // The grip lies at 95.625% and 7%, which makes the offset 0.625 and 2. A touch at 800 and 500 px
  // is 50% each way, hence 49.375 and 48.
  const offset = touchOffset(1530, 70, start, tablet)
  const moved = positionAfterDrag(x, y, offset, tablet)
  expect(moved.left).toBeCloseTo(position.left)
  expect(moved.top).toBeCloseTo(position.top)
})
