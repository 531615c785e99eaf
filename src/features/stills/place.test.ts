/*
 * Checks where placePicture puts a picture, how large it makes it and how its edges fade.
 * Positions count from the middle of the stage, and areas are in heights of the picture from its
 * own middle, so the tests convert areas to stage pixels before comparing them with the room. The
 * parts run through each combination of three rooms, four areas and two values of `closest`.
 */
import { expect, test } from 'vitest'
import { type Area, placePicture } from './place'

const picture = { width: 1422, height: 800 }
const narrow = { stage: { width: 1024, height: 800 }, room: { middle: 65, width: 560 } }
const usual = { stage: { width: 1280, height: 800 }, room: { middle: 60, width: 790 } }
const bare = { stage: { width: 1280, height: 800 }, room: { middle: 0, width: 1280 } }

const dashboard = { left: -0.85, right: 0.09, top: -0.41, bottom: 0.2 }
const seats = { left: -0.3, right: 0.8, top: -0.38, bottom: 0.37 }
const bench = { left: -0.27, right: 0.43, top: -0.45, bottom: 0.09 }
const wheel = { left: -0.41, right: -0.27, top: -0.13, bottom: 0.08 }

const cases = [narrow, usual, bare].flatMap((place) =>
  [dashboard, seats, bench, wheel].flatMap((area) =>
    [1, 1.6].map((closest) => ({ ...place, area, closest })),
  ),
)
test.each(cases)('a part is whole, as large as the room allows: %j', ({ stage, room, area, closest }) => {
  const { x, y, scale } = placePicture({ stage, picture, room, area, closest })
  // Horizontal edges are multiplied by the height too, since areas use that unit on both axes: at
  // scale 1 and no shift, 0.09 lies 72 px right of the middle.
  const onStage = (edge: keyof Area, shift: number) => shift + area[edge] * picture.height * scale
  const [left, right] = [onStage('left', x), onStage('right', x)]
  const [top, bottom] = [onStage('top', y), onStage('bottom', y)]
  expect(left).toBeGreaterThan(room.middle - room.width / 2)
  expect(right).toBeLessThan(room.middle + room.width / 2)
  expect(top).toBeGreaterThan(-stage.height / 2)
  expect(bottom).toBeLessThan(stage.height / 2)
  // Both limits lie just below what placement permits: side margins of 0.016 of the stage leave
  // about 0.94 of the narrow room, and height may reach 0.82 of the stage.
  const isFull = right - left > 0.9 * room.width || bottom - top > 0.8 * stage.height
  expect(scale === closest || isFull).toBe(true)
})

test('a picture that fills a wide screen shrinks for a part as tall as the screen', () => {
  const wide = { stage: { width: 1600, height: 800 }, room: { middle: 80, width: 1100 } }
  const area = { left: -0.4, right: 0.4, top: -0.45, bottom: 0.45 }
  const { scale } = placePicture({ ...wide, picture: { width: 1600, height: 900 }, area, closest: 1 })
  expect(scale * 900).toBeCloseTo(800)
})

test('edges fade where they are seen, and never over the part', () => {
  const fades = (area?: Area) => placePicture({ ...usual, picture, area, closest: 1 }).fades
  expect(fades()).toEqual({ left: 0, right: 0, top: 0, bottom: 0 })
  // The picture moves 364 px right, which bares its left edge. Only 0.039 of a height lies between
  // that edge and the part, so the least fade of 0.04 applies, and 0.04 / 0.2 gives 0.2.
  expect(fades(dashboard)).toEqual({ left: expect.closeTo(0.2), right: 0, top: 0, bottom: 0 })
})

test('a picture without a known part stands as near to the middle of the room as its edges allow', () => {
  const place = (middle: number) =>
    placePicture({ ...narrow, picture, room: { ...narrow.room, middle }, closest: 1 })
  expect(place(65)).toMatchObject({ x: 65, y: 0, scale: 1 })
  // The picture is 199 px wider than the stage on each side. A shift of 300 stops there, or its
  // left edge would come into view.
  expect(place(300)).toMatchObject({ x: (1422 - 1024) / 2, y: 0, scale: 1 })
})
