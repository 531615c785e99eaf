import { type Palette, shadeSample, toScreen } from './materials'
import type { Area, GBuffer } from './traceArea'
import { VALUES_PER_SAMPLE } from './trace'

export const fullArea = ({ width, height }: GBuffer): Area => ({ x: 0, y: 0, width, height })

const rowSpans = new WeakMap<GBuffer, Map<number, [top: number, bottom: number]>>()
/**
 * The rows of the picture that show some surfaces. Returns undefined if there are none. Most parts fill only a small
 * area of a few faces, so this saves time.
 */
export function visibleRows(gBuffer: GBuffer, surfaceIds: ReadonlySet<number>): Area | undefined {
  let found = rowSpans.get(gBuffer)
  if (!found) {
    found = new Map()
    const extendSpan = (head: number, row: number) => {
      const span = found!.get(head & 255)
      if (!span) found!.set(head & 255, [row, row])
      else if (row < span[0]) span[0] = row
      else if (row > span[1]) span[1] = row
    }
    const { samples, edgePixels, edgeSamples, width } = gBuffer
    for (let at = 0; at < samples.length; at += VALUES_PER_SAMPLE)
      extendSpan(samples[at]!, Math.floor(at / VALUES_PER_SAMPLE / width))
    for (let at = 0; at < edgeSamples.length; at += VALUES_PER_SAMPLE)
      extendSpan(edgeSamples[at]!, Math.floor(edgePixels[Math.floor(at / VALUES_PER_SAMPLE / 4)]! / width))
    rowSpans.set(gBuffer, found)
  }
  const visible = [...surfaceIds].flatMap((number) => found.get(number) ?? [])
  if (!visible.length) return undefined
  const top = Math.min(...visible)
  return { x: 0, y: top, width: gBuffer.width, height: Math.max(...visible) - top + 1 }
}

const light = new Float32Array(3)

/** Binary search for the index of the first edge pixel that isn't before `pixel`. */
function lowerBound(edgePixels: Uint32Array, pixel: number): number {
  let low = 0
  let high = edgePixels.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (edgePixels[middle]! < pixel) low = middle + 1
    else high = middle
  }
  return low
}

/** Calls `visit` for each pixel of an area. `edge` is the pixel's index in `edgePixels`, or -1. */
function forEachPixel(
  gBuffer: GBuffer,
  area: Area,
  visit: (pixel: number, to: number, edge: number) => void,
) {
  for (let row = 0, to = 0; row < area.height; row++) {
    const start = (area.y + row) * gBuffer.width + area.x
    let next = lowerBound(gBuffer.edgePixels, start)
    for (let column = 0; column < area.width; column++, to++) {
      const isOutline = gBuffer.edgePixels[next] === start + column
      visit(start + column, to, isOutline ? next++ : -1)
    }
  }
}

/** Renders an area with a palette, as opaque RGB pixels. */
export function renderOpaque(gBuffer: GBuffer, colors: Palette, area: Area = fullArea(gBuffer)): Buffer {
  const rgb = Buffer.alloc(area.width * area.height * 3)
  forEachPixel(gBuffer, area, (pixel, to, edge) => {
    if (edge < 0) {
      shadeSample(gBuffer.samples, pixel * VALUES_PER_SAMPLE, colors, light)
      for (let c = 0; c < 3; c++) rgb[to * 3 + c] = toScreen(light[c]!)
      return
    }
    let [r, g, b] = [0, 0, 0]
    for (let s = 0; s < 4; s++) {
      shadeSample(gBuffer.edgeSamples, (edge * 4 + s) * VALUES_PER_SAMPLE, colors, light)
      r += toScreen(light[0]!)
      g += toScreen(light[1]!)
      b += toScreen(light[2]!)
    }
    rgb[to * 3] = (r + 2) >> 2
    rgb[to * 3 + 1] = (g + 2) >> 2
    rgb[to * 3 + 2] = (b + 2) >> 2
  })
  return rgb
}

/**
 * Renders some surfaces as a transparent RGBA layer. Below the layer's edge pixels, the original interior already
 * contains some of the part's original color. The layer's color corrects this, so that layers over the original
 * interior give the same picture as rendering the whole look.
 */
export function renderLayer(
  gBuffer: GBuffer,
  colors: Palette,
  originalPalette: Palette,
  surfaceIds: ReadonlySet<number>,
  frame: Area = fullArea(gBuffer),
): Buffer {
  const rgba = Buffer.alloc(frame.width * frame.height * 4)
  const rows = visibleRows(gBuffer, surfaceIds)
  if (!rows) return rgba
  const top = Math.max(rows.y, frame.y)
  const height = Math.min(rows.y + rows.height, frame.y + frame.height) - top
  const area = { ...frame, y: top, height }
  const start = (top - frame.y) * frame.width
  const [newSum, originalSum, otherSum] = [new Float32Array(3), new Float32Array(3), new Float32Array(3)]
  const add = (sum: Float32Array, from: Uint16Array, at: number, palette: Palette) => {
    shadeSample(from, at, palette, light)
    for (let c = 0; c < 3; c++) sum[c]! += toScreen(light[c]!)
  }
  forEachPixel(gBuffer, area, (pixel, place, edge) => {
    const to = (start + place) * 4
    if (edge < 0) {
      if (!surfaceIds.has(gBuffer.samples[pixel * VALUES_PER_SAMPLE]! & 255)) return
      shadeSample(gBuffer.samples, pixel * VALUES_PER_SAMPLE, colors, light)
      for (let c = 0; c < 3; c++) rgba[to + c] = toScreen(light[c]!)
      rgba[to + 3] = 255
      return
    }
    let count = 0
    newSum.fill(0)
    originalSum.fill(0)
    otherSum.fill(0)
    for (let s = 0; s < 4; s++) {
      const at = (edge * 4 + s) * VALUES_PER_SAMPLE
      if (surfaceIds.has(gBuffer.edgeSamples[at]! & 255)) {
        count++
        add(newSum, gBuffer.edgeSamples, at, colors)
        add(originalSum, gBuffer.edgeSamples, at, originalPalette)
      } else add(otherSum, gBuffer.edgeSamples, at, originalPalette)
    }
    if (!count) return
    const fraction = count / 4
    for (let c = 0; c < 3; c++) {
      const correction =
        count < 4 ? (1 - fraction) * (otherSum[c]! / (4 - count) - originalSum[c]! / count) : 0
      rgba[to + c] = Math.max(0, Math.min(255, Math.round(newSum[c]! / count + correction)))
    }
    rgba[to + 3] = Math.round(fraction * 255)
  })
  return rgba
}

/** Returns a function that reads the surface id of a pixel, or of one of its four samples if it is an edge pixel. */
function surfaceIdReader({ samples, edgeSamples, edgePixels }: GBuffer) {
  let next = 0
  /** Must be called for the pixels in ascending order. */
  return (pixel: number, place: number) => {
    while (edgePixels[next]! < pixel) next++
    return (
      (edgePixels[next] === pixel
        ? edgeSamples[(next * 4 + place) * VALUES_PER_SAMPLE]!
        : samples[pixel * VALUES_PER_SAMPLE]!) & 255
    )
  }
}

/**
 * Renders what is in the way in one G-buffer and missing in the other, such as seats, together with its shadow. The
 * result is a transparent RGBA layer. Over the picture of the second G-buffer, or over covers in it, this layer gives
 * the picture of the first. It contains only the surfaces in `surfaceIds`, or everything if these are missing.
 */
export function renderWithShadow(
  gBuffer: GBuffer,
  emptyGBuffer: GBuffer,
  colors: Palette,
  surfaceIds?: ReadonlySet<number>,
): Buffer {
  const rgba = Buffer.alloc(gBuffer.width * gBuffer.height * 4)
  const sum = new Float32Array(3)
  const behind = surfaceIdReader(emptyGBuffer)
  forEachPixel(gBuffer, fullArea(gBuffer), (pixel, to, edge) => {
    let count = 0
    sum.fill(0)
    const [from, places] = edge < 0 ? [gBuffer.samples, 1] : [gBuffer.edgeSamples, 4]
    for (let s = 0; s < places; s++) {
      const at = (edge < 0 ? pixel : edge * 4 + s) * VALUES_PER_SAMPLE
      const id = from[at]! & 255
      if (!(surfaceIds ? surfaceIds.has(id) : id !== behind(pixel, s))) continue
      count++
      shadeSample(from, at, colors, light)
      for (let c = 0; c < 3; c++) sum[c]! += toScreen(light[c]!)
    }
    const fraction = count / places
    const [lit, free] = [
      gBuffer.samples[pixel * VALUES_PER_SAMPLE + 1]!,
      emptyGBuffer.samples[pixel * VALUES_PER_SAMPLE + 1]!,
    ]
    const isSame =
      ((gBuffer.samples[pixel * VALUES_PER_SAMPLE]! ^ emptyGBuffer.samples[pixel * VALUES_PER_SAMPLE]!) &
        255) ===
      0
    const shade = isSame && lit < free * 0.99 ? 1 - Math.pow(lit / free, 0.5) : 0
    const cover = fraction + (1 - fraction) * shade
    if (!cover) return
    for (let c = 0; c < 3; c++)
      rgba[to * 4 + c] = count ? Math.round((sum[c]! / count) * (fraction / cover)) : 0
    rgba[to * 4 + 3] = Math.round(cover * 255)
  })
  return rgba
}

/** Renders a layer of some surfaces, which also contains everything that is hidden by objects in `coveredGBuffer`. */
export function renderUncovered(
  gBuffer: GBuffer,
  coveredGBuffer: GBuffer,
  colors: Palette,
  originalPalette: Palette,
  surfaceIds: ReadonlySet<number>,
): Buffer {
  const rgba = renderLayer(gBuffer, colors, originalPalette, surfaceIds)
  const rgb = renderOpaque(gBuffer, colors)
  const [surfaceIn, surfaceInCovered] = [surfaceIdReader(gBuffer), surfaceIdReader(coveredGBuffer)]
  const { width, height } = gBuffer
  const hidden = Uint8Array.from({ length: width * height }, (_, pixel) => {
    const light = pixel * VALUES_PER_SAMPLE + 1
    const isShaded = coveredGBuffer.samples[light]! < gBuffer.samples[light]! * 0.9
    return Number(
      isShaded || [0, 1, 2, 3].some((place) => surfaceIn(pixel, place) !== surfaceInCovered(pixel, place)),
    )
  })
  // Include the neighbouring pixels, because compressed pictures keep traces around an edge.
  const around = [0, 1, 2].flatMap((step) => [step, -step, step * width, -step * width])
  for (let pixel = 0; pixel < hidden.length; pixel++) {
    if (!around.some((step) => hidden[pixel + step])) continue
    rgb.copy(rgba, pixel * 4, pixel * 3, pixel * 3 + 3)
    rgba[pixel * 4 + 3] = 255
  }
  return rgba
}
