import { type Palette, paintSample, toScreen } from './paint'
import type { Area, Shot } from './scan'
import { SAMPLE } from './trace'

export const whole = ({ width, height }: Shot): Area => ({ x: 0, y: 0, width, height })

const spans = new WeakMap<Shot, Map<number, [top: number, bottom: number]>>()
/** The rows in which some zones show at all; most pieces fill a small part of few faces. */
export function rowsOf(shot: Shot, zones: ReadonlySet<number>): Area | undefined {
  let found = spans.get(shot)
  if (!found) {
    found = new Map()
    const see = (head: number, row: number) => {
      const span = found!.get(head & 255)
      if (!span) found!.set(head & 255, [row, row])
      else if (row < span[0]) span[0] = row
      else if (row > span[1]) span[1] = row
    }
    const { samples, pixels, fine, width } = shot
    for (let at = 0; at < samples.length; at += SAMPLE) see(samples[at]!, Math.floor(at / SAMPLE / width))
    for (let at = 0; at < fine.length; at += SAMPLE)
      see(fine[at]!, Math.floor(pixels[Math.floor(at / SAMPLE / 4)]! / width))
    spans.set(shot, found)
  }
  const seen = [...zones].flatMap((number) => found.get(number) ?? [])
  if (!seen.length) return undefined
  const top = Math.min(...seen)
  return { x: 0, y: top, width: shot.width, height: Math.max(...seen) - top + 1 }
}

const light = new Float32Array(3)

/** First place of the outline list that is not before a pixel. */
function firstFrom(pixels: Uint32Array, pixel: number): number {
  let low = 0
  let high = pixels.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (pixels[middle]! < pixel) low = middle + 1
    else high = middle
  }
  return low
}

/** Walks the area's pixels; `outline` is the pixel's place in the list of outlines, or -1. */
function walk(shot: Shot, area: Area, visit: (pixel: number, to: number, outline: number) => void) {
  for (let row = 0, to = 0; row < area.height; row++) {
    const start = (area.y + row) * shot.width + area.x
    let next = firstFrom(shot.pixels, start)
    for (let column = 0; column < area.width; column++, to++) {
      const isOutline = shot.pixels[next] === start + column
      visit(start + column, to, isOutline ? next++ : -1)
    }
  }
}

/** An opaque picture of an area in a palette: RGB. */
export function develop(shot: Shot, colours: Palette, area: Area = whole(shot)): Buffer {
  const rgb = Buffer.alloc(area.width * area.height * 3)
  walk(shot, area, (pixel, to, outline) => {
    if (outline < 0) {
      paintSample(shot.samples, pixel * SAMPLE, colours, light)
      for (let c = 0; c < 3; c++) rgb[to * 3 + c] = toScreen(light[c]!)
      return
    }
    let [r, g, b] = [0, 0, 0]
    for (let s = 0; s < 4; s++) {
      paintSample(shot.fine, (outline * 4 + s) * SAMPLE, colours, light)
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
 * The transparent layer of some zones: RGBA. On an outline the layer's colour makes up for what the bare interior
 * below already mixes in of the old cover, so that layers over the bare interior equal the picture drawn whole.
 */
export function developLayer(
  shot: Shot,
  colours: Palette,
  bare: Palette,
  zones: ReadonlySet<number>,
  frame: Area = whole(shot),
): Buffer {
  const rgba = Buffer.alloc(frame.width * frame.height * 4)
  const rows = rowsOf(shot, zones)
  if (!rows) return rgba
  const top = Math.max(rows.y, frame.y)
  const height = Math.min(rows.y + rows.height, frame.y + frame.height) - top
  const area = { ...frame, y: top, height }
  const start = (top - frame.y) * frame.width
  const [own, old, others] = [new Float32Array(3), new Float32Array(3), new Float32Array(3)]
  const add = (sum: Float32Array, from: Uint16Array, at: number, palette: Palette) => {
    paintSample(from, at, palette, light)
    for (let c = 0; c < 3; c++) sum[c]! += toScreen(light[c]!)
  }
  walk(shot, area, (pixel, place, outline) => {
    const to = (start + place) * 4
    if (outline < 0) {
      if (!zones.has(shot.samples[pixel * SAMPLE]! & 255)) return
      paintSample(shot.samples, pixel * SAMPLE, colours, light)
      for (let c = 0; c < 3; c++) rgba[to + c] = toScreen(light[c]!)
      rgba[to + 3] = 255
      return
    }
    let count = 0
    own.fill(0)
    old.fill(0)
    others.fill(0)
    for (let s = 0; s < 4; s++) {
      const at = (outline * 4 + s) * SAMPLE
      if (zones.has(shot.fine[at]! & 255)) {
        count++
        add(own, shot.fine, at, colours)
        add(old, shot.fine, at, bare)
      } else add(others, shot.fine, at, bare)
    }
    if (!count) return
    const share = count / 4
    for (let c = 0; c < 3; c++) {
      const correction = count < 4 ? (1 - share) * (others[c]! / (4 - count) - old[c]! / count) : 0
      rgba[to + c] = Math.max(0, Math.min(255, Math.round(own[c]! / count + correction)))
    }
    rgba[to + 3] = Math.round(share * 255)
  })
  return rgba
}

/** Which zone a pixel shows, at one of the four places within it if an outline runs there. */
function zonesIn({ samples, fine, pixels }: Shot) {
  let next = 0
  /** Pixels are asked for in reading order. */
  return (pixel: number, place: number) => {
    while (pixels[next]! < pixel) next++
    return (pixels[next] === pixel ? fine[(next * 4 + place) * SAMPLE]! : samples[pixel * SAMPLE]!) & 255
  }
}

/**
 * The transparent picture of what stands in the way in one photograph and is missing in the other, with the shadow that
 * it throws: laid over the second photograph, or over covers in it, it gives the first. `zones` are those that count;
 * without them everything does.
 */
export function developStanding(
  shot: Shot,
  without: Shot,
  colours: Palette,
  zones?: ReadonlySet<number>,
): Buffer {
  const rgba = Buffer.alloc(shot.width * shot.height * 4)
  const own = new Float32Array(3)
  const behind = zonesIn(without)
  walk(shot, whole(shot), (pixel, to, outline) => {
    let count = 0
    own.fill(0)
    const [from, places] = outline < 0 ? [shot.samples, 1] : [shot.fine, 4]
    for (let s = 0; s < places; s++) {
      const at = (outline < 0 ? pixel : outline * 4 + s) * SAMPLE
      const zone = from[at]! & 255
      if (!(zones ? zones.has(zone) : zone !== behind(pixel, s))) continue
      count++
      paintSample(from, at, colours, light)
      for (let c = 0; c < 3; c++) own[c]! += toScreen(light[c]!)
    }
    const share = count / places
    const [lit, free] = [shot.samples[pixel * SAMPLE + 1]!, without.samples[pixel * SAMPLE + 1]!]
    const isSame = ((shot.samples[pixel * SAMPLE]! ^ without.samples[pixel * SAMPLE]!) & 255) === 0
    const shade = isSame && lit < free * 0.99 ? 1 - Math.pow(lit / free, 0.5) : 0
    const cover = share + (1 - share) * shade
    if (!cover) return
    for (let c = 0; c < 3; c++) rgba[to * 4 + c] = count ? Math.round((own[c]! / count) * (share / cover)) : 0
    rgba[to * 4 + 3] = Math.round(cover * 255)
  })
  return rgba
}

/** A layer of some zones that also shows, in its own place, whatever something in the other photograph stands before. */
export function developUncovered(
  shot: Shot,
  covered: Shot,
  colours: Palette,
  bare: Palette,
  zones: ReadonlySet<number>,
): Buffer {
  const rgba = developLayer(shot, colours, bare, zones)
  const rgb = develop(shot, colours)
  const [own, before] = [zonesIn(shot), zonesIn(covered)]
  const { width, height } = shot
  const hidden = Uint8Array.from({ length: width * height }, (_, pixel) => {
    const light = pixel * SAMPLE + 1
    const isShaded = covered.samples[light]! < shot.samples[light]! * 0.9
    return Number(isShaded || [0, 1, 2, 3].some((place) => own(pixel, place) !== before(pixel, place)))
  })
  // A little more than that: compressed pictures keep a trace around an outline.
  const around = [0, 1, 2].flatMap((step) => [step, -step, step * width, -step * width])
  for (let pixel = 0; pixel < hidden.length; pixel++) {
    if (!around.some((step) => hidden[pixel + step])) continue
    rgb.copy(rgba, pixel * 4, pixel * 3, pixel * 3 + 3)
    rgba[pixel * 4 + 3] = 255
  }
  return rgba
}
