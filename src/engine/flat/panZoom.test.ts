/*
 * Repeats single pan and zoom steps and checks where the pose settles, because the limits only
 * show after many steps in a row.
 */
import { expect, test } from 'vitest'
import { panned, planeSize, zoomed, type FlatPose } from './panZoom'

const start: FlatPose = { x: 0, z: 0, scale: 1 }
const often = (times: number, step: (pose: FlatPose) => FlatPose, from = start) =>
  Array.from({ length: times }).reduce<FlatPose>(step, from)

test('zooming is limited to twice the size and the original size', () => {
  // From scale 1, 20 steps of 0.05 reach 2, so the 5 further calls must return the pose unchanged.
  const near = often(25, (pose) => zoomed(pose, true))
  expect(near.scale).toBe(2)
  expect(often(25, (pose) => zoomed(pose, false), near).scale).toBe(1)
})

test.each([
  ['a 16:9 view cannot be moved', { w: 1600, h: 900 }, 1, { dx: 9, dy: -9 }, { x: 0, z: 0 }],
  [
    'a wider view can be moved up to show the bottom of the picture',
    { w: 2520, h: 1080 },
    1,
    { dx: 0, dy: -9 },
    { x: 0, z: -150 },
  ],
  ['a wider view cannot be moved down', { w: 2520, h: 1080 }, 1, { dx: 0, dy: 9 }, { x: 0, z: 0 }],
  [
    'at twice the size the picture stops at its edges',
    { w: 1600, h: 900 },
    2,
    { dx: 9, dy: 9 },
    { x: 800, z: 450 },
  ],
  [
    'a horizontal drag moves the picture only horizontally',
    { w: 1600, h: 900 },
    2,
    { dx: 9, dy: 0 },
    { x: 800, z: 0 },
  ],
])('%s', (_, view, scale, finger, end) => {
  // 200 steps of 15 go past each limit. For 2520 x 1080 the plane is 1181.25 high and the limit
  // -140.625, so z passes from -135 to -150 and stays there.
  const pose = often(200, (now) => panned(now, finger, planeSize(view)), { ...start, scale })
  expect(pose).toEqual({ scale, ...end })
})
