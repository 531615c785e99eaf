import { type Camera, lookThrough, pixelSpread } from './camera'
import { SAMPLE, type Tracer } from './trace'
import { zone } from './zones'

export interface Area {
  x: number
  y: number
  width: number
  height: number
}
/** A traced area without colours. Any look can be painted from it. */
export interface Shot {
  width: number
  height: number
  samples: Uint16Array<ArrayBuffer>
  /** Pixels that hold an outline, in reading order, with four samples for each. */
  pixels: Uint32Array<ArrayBuffer>
  fine: Uint16Array<ArrayBuffer>
}
export interface Scan {
  eye: readonly [number, number, number]
  camera: Camera
  /** Of the whole picture. */
  width: number
  height: number
  /** The part that is wanted; it begins at even places. */
  area: Area
}

/** Rays of 8 x 8 pixels fly as one until they come near something. */
const BUNDLE = 8
/** Four places within a pixel, none above or beside another. */
const WITHIN = [
  [0.125, 0.375],
  [0.625, 0.125],
  [0.875, 0.625],
  [0.375, 0.875],
] as const
const OUTSIDE = zone('outside')
/** Fineness up to which a thread is wider than two pixels and can't slip between them. */
const FINE = 4

/**
 * Traces every second pixel of every second row. What lies between like neighbours is their mean; everything else is
 * traced too, and where neighbours differ, a pixel is looked at four times, so that outlines come out smooth.
 */
export function scan({ eye, camera, width, height, area }: Scan, tracer: Tracer): Shot {
  const look = lookThrough(camera)
  const spread = pixelSpread(camera, height)
  const aim = (x: number, y: number) => look((2 * x) / width - 1, (2 * y) / height - 1)

  // The neighbours around the area are looked at as well, beyond the picture's edge too: areas and faces meet unseen.
  const [left, top] = [area.x - 2, area.y - 2]
  const columns = area.width + 4
  const rows = area.height + 4
  const across = Math.ceil(columns / BUNDLE) + 1
  const starts = new Float32Array(across * (Math.ceil(rows / BUNDLE) + 1)).fill(-1)
  const startOf = (x: number, y: number) => {
    const [i, j] = [Math.floor(x / BUNDLE), Math.floor(y / BUNDLE)]
    const at = (j - Math.floor(top / BUNDLE)) * across + i - Math.floor(left / BUNDLE)
    if (starts[at]! < 0)
      starts[at] = tracer.reach(eye, aim((i + 0.5) * BUNDLE, (j + 0.5) * BUNDLE), spread * BUNDLE * 0.75)
    return starts[at]!
  }

  const all = new Uint16Array(columns * rows * SAMPLE)
  const down = columns * SAMPLE
  const trace = (column: number, row: number) => {
    const [x, y] = [left + column, top + row]
    tracer.trace(eye, aim(x + 0.5, y + 0.5), spread, all, row * down + column * SAMPLE, startOf(x, y))
  }
  const alike = (a: number, b: number) => {
    const head = all[a]!
    if ((head ^ all[b]!) & 511 || (((head >> 9) & 15) > FINE && head !== OUTSIDE)) return false
    for (let c = 1; c < SAMPLE; c++) {
      const [p, q] = [all[a + c]!, all[b + c]!]
      if (Math.abs(p - q) > (c < 3 ? 40 + 0.03 * (p + q) : 500)) return false
    }
    return true
  }
  const between = (a: number, b: number, to: number) => {
    all[to] = all[a]!
    for (let c = 1; c < SAMPLE; c++) all[to + c] = (all[a + c]! + all[b + c]!) >> 1
  }
  for (let row = 0; row < rows; row += 2)
    for (let column = 0; column < columns; column += 2) trace(column, row)
  for (let row = 0; row < rows; row++)
    for (let column = row & 1 ? 0 : 1; column < columns; column += row & 1 ? 1 : 2) {
      const at = row * down + column * SAMPLE
      const [dx, dy] = [column & 1 ? SAMPLE : 0, row & 1 ? down : 0]
      const isWithin = (!dx || column < columns - 1) && (!dy || row < rows - 1)
      const [a, b] = [at - dx - dy, at + dx + dy]
      const isBetween =
        isWithin &&
        alike(a, b) &&
        (!dx || !dy || (alike(at + dx - dy, at - dx + dy) && alike(a, at + dx - dy)))
      if (isBetween) between(a, b, at)
      else trace(column, row)
    }

  const differ = (a: number, b: number) => {
    if ((all[a]! ^ all[b]!) & 511) return true
    for (let c = 1; c < 3; c++) {
      const [p, q] = [all[a + c]!, all[b + c]!]
      if (Math.abs(p - q) > (c < 2 ? 260 : 100) + 0.14 * (p + q)) return true
    }
    return false
  }
  const samples = new Uint16Array(area.width * area.height * SAMPLE)
  const pixels: number[] = []
  for (let y = 0; y < area.height; y++) {
    const from = (y + 2) * down + 2 * SAMPLE
    samples.set(all.subarray(from, from + area.width * SAMPLE), y * area.width * SAMPLE)
    for (let x = 0; x < area.width; x++) {
      const at = from + x * SAMPLE
      if (
        differ(at, at - SAMPLE) ||
        differ(at, at + SAMPLE) ||
        differ(at, at - down) ||
        differ(at, at + down)
      )
        pixels.push(y * area.width + x)
    }
  }
  const fine = new Uint16Array(pixels.length * WITHIN.length * SAMPLE)
  pixels.forEach((pixel, i) => {
    const [x, y] = [area.x + (pixel % area.width), area.y + Math.floor(pixel / area.width)]
    WITHIN.forEach(([dx, dy], s) =>
      tracer.trace(
        eye,
        aim(x + dx, y + dy),
        spread / 2,
        fine,
        (i * WITHIN.length + s) * SAMPLE,
        startOf(x, y),
      ),
    )
  })
  return { width: area.width, height: area.height, samples, pixels: Uint32Array.from(pixels), fine }
}
