/*
 * Checks `sampleFace` and `partOf` with small panoramas computed from a formula, so the expected
 * colors are known without picture files. `panorama` turns a color function into a source image,
 * and `pixel` reads one RGBA value back from a cut face.
 */
import { expect, test } from 'vitest'
import { FACES, faceDirection, type Face } from '../panorama/faces'
import { partOf, sampleFace, type Interpolation, type PixelImage } from './sampleFace'

/**
 * `width` must be even. `color` returns four channel values, which the clamped array rounds.
 */
function panorama(width: number, color: (x: number, y: number) => number[]): PixelImage {
  const height = width / 2
  const data = new Uint8ClampedArray(4 * width * height)
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) data.set(color(x, y), 4 * (y * width + x))
  return { width, height, data }
}

const pixel = (image: PixelImage, x: number, y: number) => [
  ...image.data.subarray(4 * (y * image.width + x), 4 * (y * image.width + x) + 4),
]

test('each cut face matches the direction in which the viewer shows it', () => {
  // Encode the direction as a color: front (-z) is the panorama's center column, right (+x) a quarter further.
  const source = panorama(512, (x, y) => {
    const longitude = ((x + 0.5) / 512) * 2 * Math.PI
    const latitude = ((y + 0.5) / 256) * Math.PI
    const [dx, dy, dz] = [
      -Math.sin(longitude) * Math.sin(latitude),
      Math.cos(latitude),
      Math.cos(longitude) * Math.sin(latitude),
    ]
    // Maps -1 to 1 onto 0.5 to 254.5, so no component is clamped.
    return [127.5 + 127 * dx, 127.5 + 127 * dy, 127.5 + 127 * dz, 255]
  })
  for (const face of FACES) {
    const cut = sampleFace({ panorama: source, face, interpolation: 'lanczos' })
    expect(cut.width).toBe(128)
    // The two points off the center reveal a mirrored or turned face, which the center alone would
    // not.
    for (const [x, y] of [
      [64, 64],
      [20, 90],
      [110, 30],
    ] as const) {
      const direction = faceDirection(face, (2 * (x + 0.5)) / 128 - 1, (2 * (y + 0.5)) / 128 - 1)
      const length = Math.hypot(...direction)
      const seen = pixel(cut, x, y)
      direction.forEach((part, channel) =>
        expect(Math.abs(seen[channel]! - (127.5 + (127 * part) / length)), `face ${face}`).toBeLessThan(4),
      )
    }
  }
})

// `linear` and `nearest` take the alpha from the source in either case; `transparent` matters only
// for the other two.
test.each<[Interpolation, boolean, number]>([
  ['lanczos', false, 255],
  ['cubic', false, 255],
  ['linear', false, 0],
  ['lanczos', true, 0],
  ['cubic', true, 0],
  ['nearest', true, 0],
])(
  '%s with `transparent: %s` gives a transparent pixel the alpha value %i',
  (interpolation, transparent, alpha) => {
    const clear = panorama(64, () => [200, 100, 50, 0])
    expect(pixel(sampleFace({ panorama: clear, face: 0, interpolation, transparent }), 8, 8)[3]).toBe(alpha)
  },
)

test('lanczos clamps the overshoot at a hard edge and does not blend left and right edge of the panorama', () => {
  const edge = panorama(256, (x) => (x < 128 ? [0, 0, 0, 255] : [255, 255, 255, 255]))
  // The middle of face 2 is the seam: its left half comes from the white right end of the
  // panorama, its right half from the black left end. Columns 31 and 32 touch the seam and are not
  // checked.
  const behind = sampleFace({ panorama: edge, face: 2 as Face, interpolation: 'lanczos' })
  const row = Array.from({ length: behind.width }, (_, x) => pixel(behind, x, 32)[0]!)
  expect(new Set(row.slice(0, 31))).toEqual(new Set([255]))
  expect(new Set(row.slice(33))).toEqual(new Set([0]))
})

test.each(FACES)('face %i is identical whether cut from the whole panorama or from its part', (face) => {
  // 89 and 97 are odd, so red doesn't repeat within the 256 columns, nor green within the 128
  // rows. A part read at a wrong offset therefore shows.
  const whole = panorama(256, (x, y) => [(x * 89) % 256, (y * 97) % 256, (x * y) % 256, 255])
  const { left, top, width, height } = partOf(face, whole)
  const data = new Uint8ClampedArray(4 * width * height)
  for (let y = 0; y < height; y++) {
    const from = 4 * ((top + y) * whole.width + left)
    data.set(whole.data.subarray(from, from + 4 * width), 4 * y * width)
  }
  const cut = sampleFace({
    panorama: { width, height, data },
    part: { of: whole, left, top },
    face,
    interpolation: 'lanczos',
  })
  // This holds because the margin of 6 pixels around a part exceeds the 5 that the kernel reaches.
  expect(cut).toEqual(sampleFace({ panorama: whole, face, interpolation: 'lanczos' }))
})

test('the side length is a quarter of the panorama width, limited by maxSidePx', () => {
  const wide = panorama(600, () => [1, 2, 3, 255])
  // 600 / 4 = 150 is below the limit of 200; in the next case the limit of 90 wins.
  expect(sampleFace({ panorama: wide, face: 4, maxSidePx: 200 }).width).toBe(150)
  expect(sampleFace({ panorama: wide, face: 4, maxSidePx: 90 }).width).toBe(90)
})
