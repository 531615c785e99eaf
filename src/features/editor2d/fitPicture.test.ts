import { expect, test } from 'vitest'
import { type Bounds, fitPicture } from './fitPicture'

const picture = { width: 1422, height: 800 }
const narrow = { stage: { width: 1024, height: 800 }, visibleArea: { middle: 65, width: 560 } }
const usual = { stage: { width: 1280, height: 800 }, visibleArea: { middle: 60, width: 790 } }
const bare = { stage: { width: 1280, height: 800 }, visibleArea: { middle: 0, width: 1280 } }

const dashboard = { left: -0.85, right: 0.09, top: -0.41, bottom: 0.2 }
const seats = { left: -0.3, right: 0.8, top: -0.38, bottom: 0.37 }
const bench = { left: -0.27, right: 0.43, top: -0.45, bottom: 0.09 }
const wheel = { left: -0.41, right: -0.27, top: -0.13, bottom: 0.08 }

const cases = [narrow, usual, bare].flatMap((place) =>
  [dashboard, seats, bench, wheel].flatMap((area) =>
    [1, 1.6].map((maxPartScale) => ({ ...place, area, maxPartScale })),
  ),
)
test.each(cases)(
  'a part is whole, as large as the room allows: %j',
  ({ stage, visibleArea, area, maxPartScale }) => {
    const { x, y, scale } = fitPicture({ stage, picture, visibleArea, area, maxPartScale })
    const onStage = (edge: keyof Bounds, shift: number) => shift + area[edge] * picture.height * scale
    const [left, right] = [onStage('left', x), onStage('right', x)]
    const [top, bottom] = [onStage('top', y), onStage('bottom', y)]
    expect(left).toBeGreaterThan(visibleArea.middle - visibleArea.width / 2)
    expect(right).toBeLessThan(visibleArea.middle + visibleArea.width / 2)
    expect(top).toBeGreaterThan(-stage.height / 2)
    expect(bottom).toBeLessThan(stage.height / 2)
    const isFull = right - left > 0.9 * visibleArea.width || bottom - top > 0.8 * stage.height
    expect(scale === maxPartScale || isFull).toBe(true)
  },
)

test('a picture that fills a wide screen shrinks for a part as tall as the screen', () => {
  const wide = { stage: { width: 1600, height: 800 }, visibleArea: { middle: 80, width: 1100 } }
  const area = { left: -0.4, right: 0.4, top: -0.45, bottom: 0.45 }
  const { scale } = fitPicture({ ...wide, picture: { width: 1600, height: 900 }, area, maxPartScale: 1 })
  expect(scale * 900).toBeCloseTo(800)
})

test('edges fade where they are seen, and never over the part', () => {
  const fades = (area?: Bounds) => fitPicture({ ...usual, picture, area, maxPartScale: 1 }).fades
  expect(fades()).toEqual({ left: 0, right: 0, top: 0, bottom: 0 })
  expect(fades(dashboard)).toEqual({ left: expect.closeTo(0.2), right: 0, top: 0, bottom: 0 })
})

test('a picture without a known part stands as near to the middle of the room as its edges allow', () => {
  const place = (middle: number) =>
    fitPicture({ ...narrow, picture, visibleArea: { ...narrow.visibleArea, middle }, maxPartScale: 1 })
  expect(place(65)).toMatchObject({ x: 65, y: 0, scale: 1 })
  expect(place(300)).toMatchObject({ x: (1422 - 1024) / 2, y: 0, scale: 1 })
})
