/*
 * Tests the pictures of the covers in two ways. The first test renders real pictures at a small
 * scale and compares a scheme's layers with the same layers put together from single parts. The
 * others only look paths up, without rendering: those that the shop builds must be found, and
 * invalid ones must not.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { drawPicture, findPicture } from '../car'
import {
  COVER_PARTS,
  coverCategories,
  coverPictures,
  coverSchemes,
  SHAPES,
  viewsOfKind,
} from '../shop/covers'

/**
 * `cacheDir` is filled in before the tests run, so the object has to be passed on as it is rather
 * than copied here.
 */
const options = { cacheDir: '', scale: 1 / 8 }
vi.setConfig({ testTimeout: 300_000 })
beforeAll(async () => {
  options.cacheDir = await mkdtemp(join(tmpdir(), 'stills-'))
})
afterAll(() => rm(options.cacheDir, { recursive: true, force: true, maxRetries: 9 }))

/**
 * The first shape must be a seat and own plan 50101, as the test below combines its car with that
 * plan's scheme.
 */
const [seat] = SHAPES
const scheme = coverSchemes(50101)[0]!
const bodyOf = async (path: string) => (await drawPicture(path, options))!.body

test('covers drawn part by part give the same picture as the whole scheme', async () => {
  const [car, frontSeats] = await Promise.all([
    bodyOf(coverPictures.car(seat!, 0)),
    bodyOf(coverPictures.frontSeats(seat!, 0)),
  ])
  // Stacks the pictures as an app would: car, rear layers, front seats, front layers. The empty
  // path marks the place of the front seats, which are already loaded.
  const stack = async (back: string[], front: string[]) => {
    const { width } = await sharp(car).metadata()
    const layers = await Promise.all(
      [...back, '', ...front].map((path) => (path ? bodyOf(path) : frontSeats)),
    )
    // Layers of covers are 240 pixels wide at this scale and centered on the car. The front seats
    // are as wide as the car and start at 0.
    const placed = layers.map((input) => ({
      input,
      left: input === frontSeats ? 0 : Math.round((width - 240) / 2),
      top: 0,
    }))
    return sharp(car).composite(placed).removeAlpha().raw().toBuffer()
  }
  const parts = COVER_PARTS.zd.map(({ named }) => named)
  const whole = await stack([coverPictures.scheme(scheme, 'hp')], [coverPictures.scheme(scheme, 'qp')])
  const sewn = await stack(
    parts.map((part) => coverPictures.part(scheme, 'hp', part)),
    parts.map((part) => coverPictures.part(scheme, 'qp', part)),
  )
  const bare = await stack([], [])
  // Share of color values that differ by more than 24 of 255, which tolerates small differences
  // from compression and blending.
  const far = (a: Buffer, b: Buffer) => a.filter((value, i) => Math.abs(value - b[i]!) > 24).length / a.length
  // Proves that the scheme is visible at all. Otherwise two empty stacks would pass the comparison
  // below.
  expect(far(whole, bare)).toBeGreaterThan(0.1)
  expect(far(whole, sewn)).toBeLessThan(0.002)
})

test('every picture of the shapes, plans and schemes can be drawn, except for announced schemes', () => {
  const missing: string[] = []
  // Collects the missing paths, so that a failure lists all of them instead of just the first.
  const find = (path: string) => findPicture(path) ?? missing.push(path)
  for (const shape of SHAPES) {
    find(coverPictures.listPicture(shape.id))
    shape.interiors.forEach((_, i) => {
      find(coverPictures.car(shape, i))
      find(coverPictures.interior(shape, i))
    })
    for (const { named } of COVER_PARTS[shape.kind]) find(coverPictures.sketch(shape.kind, named))
    for (const plan of coverCategories(shape).flatMap(({ plans }) => plans))
      for (const each of coverSchemes(plan.id)) {
        find(coverPictures.listPicture(each.id))
        for (const view of viewsOfKind[shape.kind]) {
          // A planned scheme has no layers of its own, yet its list picture and its single parts
          // must be found.
          expect(!!findPicture(coverPictures.scheme(each, view))).toBe(!each.isPlanned)
          for (const part of Object.keys(each.partMaterials)) find(coverPictures.part(each, view, part))
        }
      }
  }
  expect(missing).toEqual([])
})

// The first four differ from `zd-beiyus7-xingmu-qp-zk-mlnappa-jiuhong` in one field each: color,
// view, shape and kind.
test.each([
  'uploads/images/product/501/zd-beiyus7-xingmu-qp-zk-mlnappa-queshi.png',
  'uploads/images/product/501/zd-beiyus7-xingmu-zj-zk-mlnappa-jiuhong.png',
  'uploads/images/product/501/zd-anlante-xingmu-qp-zk-mlnappa-jiuhong.png',
  'uploads/images/product/501/bt-beiyus7-xingmu-qp-zk-mlnappa-jiuhong.png',
  'uploads/images/product/502/50101/5010101/qp.png',
  'uploads/images/product/501/interior/9/car.jpg',
])('there is no picture for %s', (path) => {
  expect(findPicture(path)).toBeUndefined()
})
