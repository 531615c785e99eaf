/*
 * Checks the arithmetic of `fitPicture` by turning the returned offset and scale back into pixels,
 * or by comparing them with fixed numbers. Offsets count from the center of the stage, so a stage
 * 1280 wide runs from -640 to 640. The first test crosses stages, parts and greatest scales; the
 * others cover a tall picture, the fades and a missing part.
 */
import { expect, test } from 'vitest'
import { type Bounds, fitPicture } from './fitPicture'

const picture = { width: 1422, height: 800 }
const narrow = { stage: { width: 1024, height: 800 }, visibleArea: { centerX: 65, width: 560 } }
const usual = { stage: { width: 1280, height: 800 }, visibleArea: { centerX: 60, width: 790 } }
const withoutPanels = { stage: { width: 1280, height: 800 }, visibleArea: { centerX: 0, width: 1280 } }

const dashboard = { left: -0.85, right: 0.09, top: -0.41, bottom: 0.2 }
const seats = { left: -0.3, right: 0.8, top: -0.38, bottom: 0.37 }
const bench = { left: -0.27, right: 0.43, top: -0.45, bottom: 0.09 }
const wheel = { left: -0.41, right: -0.27, top: -0.13, bottom: 0.08 }

const cases = [narrow, usual, withoutPanels].flatMap((stageSize) =>
  [dashboard, seats, bench, wheel].flatMap((bounds) =>
    [1, 1.6].map((maxPartScale) => ({ ...stageSize, bounds, maxPartScale })),
  ),
)
test.each(cases)(
  'a part is completely visible and as large as the visible area allows: %j',
  ({ stage, visibleArea, bounds, maxPartScale }) => {
    const { x, y, scale } = fitPicture({ stage, picture, visibleArea, bounds, maxPartScale })
    // Bounds are fractions of the picture's height, horizontally too, so `picture.width` plays no
    // role here.
    const onStage = (edge: keyof Bounds, shift: number) => shift + bounds[edge] * picture.height * scale
    const [left, right] = [onStage('left', x), onStage('right', x)]
    const [top, bottom] = [onStage('top', y), onStage('bottom', y)]
    expect(left).toBeGreaterThan(visibleArea.centerX - visibleArea.width / 2)
    expect(right).toBeLessThan(visibleArea.centerX + visibleArea.width / 2)
    expect(top).toBeGreaterThan(-stage.height / 2)
    expect(bottom).toBeLessThan(stage.height / 2)
    // Both limits lie just below what `fitPicture` aims at: its margins leave 527 of 560 px in
    // `narrow`, or 94%, and its height limit is 0.82.
    const isFull = right - left > 0.9 * visibleArea.width || bottom - top > 0.8 * stage.height
    expect(scale === maxPartScale || isFull).toBe(true)
  },
)

test('a picture that fills a wide screen is scaled down for a part as tall as the screen', () => {
  const wide = { stage: { width: 1600, height: 800 }, visibleArea: { centerX: 80, width: 1100 } }
  const bounds = { left: -0.4, right: 0.4, top: -0.45, bottom: 0.45 }
  const { scale } = fitPicture({ ...wide, picture: { width: 1600, height: 900 }, bounds, maxPartScale: 1 })
  // The lower limit 800 / 900 = 0.89 wins over 0.82 * 800 / 810 = 0.81.
  expect(scale * 900).toBeCloseTo(800)
})

test('visible edges fade, but not over the part', () => {
  const fades = (bounds?: Bounds) => fitPicture({ ...usual, picture, bounds, maxPartScale: 1 }).fades
  expect(fades()).toEqual({ left: 0, right: 0, top: 0, bottom: 0 })
  // The part starts 0.039 from the picture's left edge, so the fade is held at its minimum: 0.04 /
  // 0.2 = 0.2.
  expect(fades(dashboard)).toEqual({ left: expect.closeTo(0.2), right: 0, top: 0, bottom: 0 })
})

test('a picture without a known part is centered in the visible area as far as its edges allow', () => {
  const fitAt = (centerX: number) =>
    fitPicture({ ...narrow, picture, visibleArea: { ...narrow.visibleArea, centerX }, maxPartScale: 1 })
  expect(fitAt(65)).toMatchObject({ x: 65, y: 0, scale: 1 })
  // Beyond 199 the picture's left edge would enter the stage.
  expect(fitAt(300)).toMatchObject({ x: (1422 - 1024) / 2, y: 0, scale: 1 })
})
