import type { OriginalColors } from '../shop/cars'
import {
  colourOf,
  type PartMaterial,
  type Finish,
  type Look,
  materialOf,
  PATTERNS,
  type SubPartKey,
} from '../shop/parts'
import { SEAMS } from './field'
import { lookOutside } from './place'
import { screenPicture } from './screens'
import { type Texture, texture } from './textures'
import { LIGHT_UNIT, SAMPLE } from './trace'
import { pieceOf, ZONES, zone, type ZoneName } from './zones'

/** How one zone is coloured: linear colour, grain, and how much of the windows' gleam it takes. */
interface Coat {
  colour: readonly [number, number, number]
  grain: Texture | undefined
  quilt: Texture | undefined
  gloss: number
  thread: readonly [number, number, number]
}
export type Palette = readonly Coat[]

const GLOSS: Record<Finish, number> = {
  nappa: 0.9,
  grain: 0.75,
  perforated: 0.75,
  quilted: 0.8,
  suede: 0.12,
  velvet: 0.16,
  loop: 0.05,
  rubber: 0.4,
  carbon: 2.6,
  wood: 2,
}

const toLinear = (part: number) => Math.pow(part / 255, 2.2)
export function linear(hex: string): [number, number, number] {
  const value = parseInt(hex.slice(1), 16)
  return [toLinear(value >> 16), toLinear((value >> 8) & 255), toLinear(value & 255)]
}

function coat(
  hex: string,
  grain: Parameters<typeof texture>[0] | undefined,
  gloss: number,
  quilted = false,
): Coat {
  // Nothing in a car is as black as its colour card.
  const colour = linear(hex).map((part) => 0.012 + part * 0.985) as [number, number, number]
  const isDark = colour[1] < 0.12
  // Thread in a lighter shade on dark covers, in a darker one on light covers.
  const thread = colour.map((part) => (isDark ? part * 1.6 + 0.14 : part * 0.55)) as [number, number, number]
  return {
    colour,
    grain: grain && texture(grain),
    quilt: quilted ? texture('quilted') : undefined,
    gloss,
    thread,
  }
}

/** What shows of a cover: records and titles may change without another picture. */
function surfaceOf({ material, colour, pattern }: PartMaterial) {
  const finish = materialOf(material)?.finish ?? 'nappa'
  const isQuilted = finish === 'quilted' || PATTERNS.some((p) => p.named === pattern)
  return { hex: colourOf(colour)?.hex ?? '#808080', finish, isQuilted }
}
export const dressed = (look: Look) =>
  Object.entries(look).map(([key, cover]) => [key, cover && surfaceOf(cover)])

function covered(cover: PartMaterial): Coat {
  const { hex, finish, isQuilted } = surfaceOf(cover)
  return coat(hex, finish === 'quilted' ? 'nappa' : finish, GLOSS[finish], isQuilted)
}

/** Colours of every zone: the maker's own, with the look laid over them. */
export function palette(originalColors: OriginalColors, look: Look): Palette {
  const own: Record<string, Coat> = {
    zd: coat(originalColors.seat, 'grain', 0.7),
    insert: coat(originalColors.insert, 'perforated', 0.6),
    upper: coat(originalColors.upper, 'grain', 0.5),
    lower: coat(originalColors.lower, 'grain', 0.5),
    trim: coat(originalColors.trim, undefined, 1.6),
    floor: coat(originalColors.floor, 'cloth', 0.1),
    wheel: coat('#1d1d1f', 'grain', 0.8),
  }
  const stockOf = (key: SubPartKey): Coat => {
    const [part, child] = key.split('_') as [string, string]
    if (part === 'zd') return child.endsWith('x') ? own.insert! : own.zd!
    if (part === 'bt') return own.wheel!
    if (part === 'jd' || part === 'wxd') return own.floor!
    if (child === 'sp') return own.trim!
    return child === 'sb' ? own.upper! : own.lower!
  }
  const fixed: Partial<Record<ZoneName, Coat>> = {
    roof: coat(originalColors.roof, 'cloth', 0.05),
    plastic: coat('#26272a', 'plastic', 0.45),
    gloss: coat('#08090a', undefined, 1.2),
    chrome: coat('#5b5e62', undefined, 0.75),
    carpet: coat('#1c1c1e', 'cloth', 0.04),
    seal: coat('#0d0e0f', undefined, 0.5),
    hood: coat(originalColors.paint, undefined, 1.2),
    mirror: coat('#07080a', undefined, 0.85),
    lamp: coat('#fff1d8', undefined, 0.2),
    belt: coat('#1b1c1e', 'cloth', 0.2),
    speaker: coat('#303236', 'perforated', 0.5),
    screen: coat('#000000', undefined, 1),
    cluster: coat('#000000', undefined, 1),
    frame: coat('#26272a', 'plastic', 0.45),
    stay: coat('#5b5e62', undefined, 0.75),
    ground: coat('#c3c7cd', undefined, 0),
  }
  return ZONES.map((name) => {
    const piece = pieceOf(name)
    const cover = look[name as SubPartKey] ?? look[piece as SubPartKey]
    return cover ? covered(cover) : (fixed[piece] ?? stockOf(piece as SubPartKey))
  })
}

/** From light to the screen's numbers: bright windows bend softly instead of burning out. */
const CURVE = Uint8ClampedArray.from({ length: 4096 }, (_, i) => {
  const light = (i / 4095) * 4
  const bent = (light * (1 + light * 0.12)) / (1 + light * 0.72)
  return Math.round(255 * Math.pow(Math.min(1, bent), 1 / 2.2))
})
export const toScreen = (light: number) => CURVE[light >= 4 ? 4095 : light <= 0 ? 0 : (light * 1023.75) | 0]!

/** How the maker's own seams look. */
const QUILTS = { stripe: undefined, flutes: texture('flutes'), quilt: texture('quilted') }

const OUTSIDE = zone('outside')
const LAMP = zone('lamp')
const SCREEN = zone('screen')
const CLUSTER = zone('cluster')
const EXPOSURE = 2.9
/** The place outside is brighter than the cabin, as in any photograph from within. */
const DAYLIGHT = 1.2

/** Paints one sample into linear light. */
export function paintSample(
  samples: Uint16Array<ArrayBufferLike>,
  at: number,
  colours: Palette,
  to: Float32Array,
): void {
  const head = samples[at]!
  const number = head & 255
  const light = samples[at + 1]! * LIGHT_UNIT
  const shine = samples[at + 2]! * LIGHT_UNIT
  const u = samples[at + 3]!
  const v = samples[at + 4]!
  if (number === OUTSIDE) {
    lookOutside(u, v, to)
    for (let c = 0; c < 3; c++) to[c]! *= DAYLIGHT
    return
  }
  const coat = colours[number]!
  if (number === SCREEN || number === CLUSTER) {
    const { data, width, height } = screenPicture(number === SCREEN ? 'screen' : 'cluster')
    const x = Math.min(width - 1, Math.floor((u / 65535) * width))
    const y = Math.min(height - 1, Math.floor((v / 65535) * height))
    const from = (y * width + x) * 3
    for (let c = 0; c < 3; c++) to[c] = data[from + c]! * 0.9 + shine * coat.gloss
    return
  }
  let tone = light * EXPOSURE
  const fineness = (head >> 9) & 15
  if (coat.grain) tone *= look(coat.grain, u, v, fineness)
  const quilt = coat.quilt ?? QUILTS[SEAMS[head >> 13]!]
  if (quilt) tone *= look(quilt, u, v, fineness)
  const gleam = shine * coat.gloss * EXPOSURE * 0.5
  const colour = head & 256 ? coat.thread : coat.colour
  if (number === LAMP) tone += 0.9
  to[0] = colour[0] * tone + gleam
  to[1] = colour[1] * tone + gleam
  to[2] = colour[2] * tone + gleam
}

function look({ levels, shift }: Texture, u: number, v: number, fineness: number): number {
  // The tile spans 2^shift places; a level halves its 256 cells.
  const level = Math.min(8, Math.max(0, Math.round(fineness / 2 + 8 - shift)))
  const bits = 8 - level
  const mask = (1 << bits) - 1
  const down = shift - bits
  const x = down >= 0 ? (u >> down) & mask : (u << -down) & mask
  const y = down >= 0 ? (v >> down) & mask : (v << -down) & mask
  return levels[level]![(y << bits) | x]!
}
export { SAMPLE }
