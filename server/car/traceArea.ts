import { type Camera, createRayCaster, pixelSpread } from './camera'
import { VALUES_PER_SAMPLE, type Tracer } from './trace'
import { surfaceId } from './surfaceIds'

export interface Area {
  x: number
  y: number
  width: number
  height: number
}
/** A traced area without colors. Any look can be rendered from it. */
export interface GBuffer {
  width: number
  height: number
  samples: Uint16Array<ArrayBuffer>
  /** Indexes of the pixels on an edge, in ascending order. `edgeSamples` has four samples for each. */
  edgePixels: Uint32Array<ArrayBuffer>
  edgeSamples: Uint16Array<ArrayBuffer>
}
export interface TraceArea {
  eye: readonly [number, number, number]
  camera: Camera
  /** Size of the whole picture. */
  width: number
  height: number
  /** The part of the picture to trace. Its x and y must be even. */
  area: Area
}

/** Side of a ray packet in pixels. Its rays share their first steps, until they come near a surface. */
const PACKET = 8
/** The four samples of an edge pixel. No two are in one row or column. */
const SUBPIXELS = [
  [0.125, 0.375],
  [0.625, 0.125],
  [0.875, 0.625],
  [0.375, 0.875],
] as const
const OUTSIDE = surfaceId('outside')
/** Up to this fineness, a thread is wider than two pixels, so interpolation can't skip it. */
const MAX_THREAD_FINENESS = 4

/**
 * Traces every second pixel of every second row. Pixels between similar neighbours are interpolated, all others are
 * traced as well. Pixels that differ from a neighbour get four samples, for smooth edges.
 */
export function traceArea({ eye, camera, width, height, area }: TraceArea, tracer: Tracer): GBuffer {
  const rayAt = createRayCaster(camera)
  const spread = pixelSpread(camera, height)
  const rayThrough = (x: number, y: number) => rayAt((2 * x) / width - 1, (2 * y) / height - 1)

  // Trace two more pixels on each side, even beyond the edge of the picture. Otherwise seams between areas or faces
  // would be visible.
  const [left, top] = [area.x - 2, area.y - 2]
  const columns = area.width + 4
  const rows = area.height + 4
  const across = Math.ceil(columns / PACKET) + 1
  const startDistances = new Float32Array(across * (Math.ceil(rows / PACKET) + 1)).fill(-1)
  const startDistance = (x: number, y: number) => {
    const [i, j] = [Math.floor(x / PACKET), Math.floor(y / PACKET)]
    const at = (j - Math.floor(top / PACKET)) * across + i - Math.floor(left / PACKET)
    if (startDistances[at]! < 0)
      startDistances[at] = tracer.safeDistance(
        eye,
        rayThrough((i + 0.5) * PACKET, (j + 0.5) * PACKET),
        spread * PACKET * 0.75,
      )
    return startDistances[at]!
  }

  const traced = new Uint16Array(columns * rows * VALUES_PER_SAMPLE)
  const down = columns * VALUES_PER_SAMPLE
  const trace = (column: number, row: number) => {
    const [x, y] = [left + column, top + row]
    tracer.trace(
      eye,
      rayThrough(x + 0.5, y + 0.5),
      spread,
      traced,
      row * down + column * VALUES_PER_SAMPLE,
      startDistance(x, y),
    )
  }
  const isSimilar = (a: number, b: number) => {
    const head = traced[a]!
    if ((head ^ traced[b]!) & 511 || (((head >> 9) & 15) > MAX_THREAD_FINENESS && head !== OUTSIDE))
      return false
    for (let c = 1; c < VALUES_PER_SAMPLE; c++) {
      const [p, q] = [traced[a + c]!, traced[b + c]!]
      if (Math.abs(p - q) > (c < 3 ? 40 + 0.03 * (p + q) : 500)) return false
    }
    return true
  }
  const interpolate = (a: number, b: number, to: number) => {
    traced[to] = traced[a]!
    for (let c = 1; c < VALUES_PER_SAMPLE; c++) traced[to + c] = (traced[a + c]! + traced[b + c]!) >> 1
  }
  for (let row = 0; row < rows; row += 2)
    for (let column = 0; column < columns; column += 2) trace(column, row)
  for (let row = 0; row < rows; row++)
    for (let column = row & 1 ? 0 : 1; column < columns; column += row & 1 ? 1 : 2) {
      const at = row * down + column * VALUES_PER_SAMPLE
      const [dx, dy] = [column & 1 ? VALUES_PER_SAMPLE : 0, row & 1 ? down : 0]
      const hasNeighbors = (!dx || column < columns - 1) && (!dy || row < rows - 1)
      const [a, b] = [at - dx - dy, at + dx + dy]
      const canInterpolate =
        hasNeighbors &&
        isSimilar(a, b) &&
        (!dx || !dy || (isSimilar(at + dx - dy, at - dx + dy) && isSimilar(a, at + dx - dy)))
      if (canInterpolate) interpolate(a, b, at)
      else trace(column, row)
    }

  const isEdge = (a: number, b: number) => {
    if ((traced[a]! ^ traced[b]!) & 511) return true
    for (let c = 1; c < 3; c++) {
      const [p, q] = [traced[a + c]!, traced[b + c]!]
      if (Math.abs(p - q) > (c < 2 ? 260 : 100) + 0.14 * (p + q)) return true
    }
    return false
  }
  const samples = new Uint16Array(area.width * area.height * VALUES_PER_SAMPLE)
  const pixels: number[] = []
  for (let y = 0; y < area.height; y++) {
    const from = (y + 2) * down + 2 * VALUES_PER_SAMPLE
    samples.set(
      traced.subarray(from, from + area.width * VALUES_PER_SAMPLE),
      y * area.width * VALUES_PER_SAMPLE,
    )
    for (let x = 0; x < area.width; x++) {
      const at = from + x * VALUES_PER_SAMPLE
      if (
        isEdge(at, at - VALUES_PER_SAMPLE) ||
        isEdge(at, at + VALUES_PER_SAMPLE) ||
        isEdge(at, at - down) ||
        isEdge(at, at + down)
      )
        pixels.push(y * area.width + x)
    }
  }
  const edgeSamples = new Uint16Array(pixels.length * SUBPIXELS.length * VALUES_PER_SAMPLE)
  pixels.forEach((pixel, i) => {
    const [x, y] = [area.x + (pixel % area.width), area.y + Math.floor(pixel / area.width)]
    SUBPIXELS.forEach(([dx, dy], s) =>
      tracer.trace(
        eye,
        rayThrough(x + dx, y + dy),
        spread / 2,
        edgeSamples,
        (i * SUBPIXELS.length + s) * VALUES_PER_SAMPLE,
        startDistance(x, y),
      ),
    )
  })
  return {
    width: area.width,
    height: area.height,
    samples,
    edgePixels: Uint32Array.from(pixels),
    edgeSamples,
  }
}
