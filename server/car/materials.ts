import type { OriginalColors } from '../shop/cars'
import {
  colorOf,
  type PartMaterial,
  type Finish,
  type Look,
  materialOf,
  PATTERNS,
  type SubPartKey,
} from '../shop/parts'
import { SEAM_PATTERNS } from './distanceField'
import { readOutdoors } from './outdoors'
import { screenPicture } from './screens'
import { type Texture, texture } from './textures'
import { LIGHT_UNIT } from './trace'
import { subPartOf, SURFACE_NAMES, surfaceId, type SurfaceName } from './surfaceIds'

/** How a surface looks: linear colors, textures, and the strength of its reflections. */
interface SurfaceMaterial {
  color: readonly [number, number, number]
  grain: Texture | undefined
  quilt: Texture | undefined
  gloss: number
  thread: readonly [number, number, number]
}
export type Palette = readonly SurfaceMaterial[]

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

const toLinear = (channel: number) => Math.pow(channel / 255, 2.2)
export function linear(hex: string): [number, number, number] {
  const value = parseInt(hex.slice(1), 16)
  return [toLinear(value >> 16), toLinear((value >> 8) & 255), toLinear(value & 255)]
}

function createMaterial(
  hex: string,
  grain: Parameters<typeof texture>[0] | undefined,
  gloss: number,
  quilted = false,
): SurfaceMaterial {
  // Real materials are never as black as their color value.
  const color = linear(hex).map((channel) => 0.012 + channel * 0.985) as [number, number, number]
  const isDark = color[1] < 0.12
  // The thread is lighter than dark covers and darker than light ones.
  const thread = color.map((channel) => (isDark ? channel * 1.6 + 0.14 : channel * 0.55)) as [
    number,
    number,
    number,
  ]
  return {
    color,
    grain: grain && texture(grain),
    quilt: quilted ? texture('quilted') : undefined,
    gloss,
    thread,
  }
}

/** The visible properties of a cover. Changes to other properties, such as titles, need no new picture. */
function appearanceOf({ material, color, pattern }: PartMaterial) {
  const finish = materialOf(material)?.finish ?? 'nappa'
  const isQuilted = finish === 'quilted' || PATTERNS.some((p) => p.named === pattern)
  return { hex: colorOf(color)?.hex ?? '#808080', finish, isQuilted }
}
export const lookKey = (look: Look) =>
  Object.entries(look).map(([key, cover]) => [key, cover && appearanceOf(cover)])

function coverMaterial(cover: PartMaterial): SurfaceMaterial {
  const { hex, finish, isQuilted } = appearanceOf(cover)
  return createMaterial(hex, finish === 'quilted' ? 'nappa' : finish, GLOSS[finish], isQuilted)
}

/** The materials of all surfaces, by surface id: the original ones, replaced by the covers of the look. */
export function palette(originalColors: OriginalColors, look: Look): Palette {
  const originalMaterials: Record<string, SurfaceMaterial> = {
    zd: createMaterial(originalColors.seat, 'grain', 0.7),
    insert: createMaterial(originalColors.insert, 'perforated', 0.6),
    upper: createMaterial(originalColors.upper, 'grain', 0.5),
    lower: createMaterial(originalColors.lower, 'grain', 0.5),
    trim: createMaterial(originalColors.trim, undefined, 1.6),
    floor: createMaterial(originalColors.floor, 'cloth', 0.1),
    wheel: createMaterial('#1d1d1f', 'grain', 0.8),
  }
  const originalMaterialOf = (key: SubPartKey): SurfaceMaterial => {
    const [channel, child] = key.split('_') as [string, string]
    if (channel === 'zd') return child.endsWith('x') ? originalMaterials.insert! : originalMaterials.zd!
    if (channel === 'bt') return originalMaterials.wheel!
    if (channel === 'jd' || channel === 'wxd') return originalMaterials.floor!
    if (child === 'sp') return originalMaterials.trim!
    return child === 'sb' ? originalMaterials.upper! : originalMaterials.lower!
  }
  const fixed: Partial<Record<SurfaceName, SurfaceMaterial>> = {
    roof: createMaterial(originalColors.roof, 'cloth', 0.05),
    plastic: createMaterial('#26272a', 'plastic', 0.45),
    gloss: createMaterial('#08090a', undefined, 1.2),
    chrome: createMaterial('#5b5e62', undefined, 0.75),
    carpet: createMaterial('#1c1c1e', 'cloth', 0.04),
    seal: createMaterial('#0d0e0f', undefined, 0.5),
    carPaint: createMaterial(originalColors.paint, undefined, 1.2),
    mirror: createMaterial('#07080a', undefined, 0.85),
    lamp: createMaterial('#fff1d8', undefined, 0.2),
    belt: createMaterial('#1b1c1e', 'cloth', 0.2),
    speaker: createMaterial('#303236', 'perforated', 0.5),
    screen: createMaterial('#000000', undefined, 1),
    cluster: createMaterial('#000000', undefined, 1),
    frame: createMaterial('#26272a', 'plastic', 0.45),
    stay: createMaterial('#5b5e62', undefined, 0.75),
    ground: createMaterial('#c3c7cd', undefined, 0),
  }
  return SURFACE_NAMES.map((name) => {
    const subPart = subPartOf(name)
    const cover = look[name as SubPartKey] ?? look[subPart as SubPartKey]
    return cover ? coverMaterial(cover) : (fixed[subPart] ?? originalMaterialOf(subPart as SubPartKey))
  })
}

/** Tone mapping from linear light to 8-bit screen values. Bright areas are compressed, not clipped. */
const CURVE = Uint8ClampedArray.from({ length: 4096 }, (_, i) => {
  const light = (i / 4095) * 4
  const bent = (light * (1 + light * 0.12)) / (1 + light * 0.72)
  return Math.round(255 * Math.pow(Math.min(1, bent), 1 / 2.2))
})
export const toScreen = (light: number) => CURVE[light >= 4 ? 4095 : light <= 0 ? 0 : (light * 1023.75) | 0]!

/** Textures of the makers' seam patterns. */
const SEAM_TEXTURES = { stripe: undefined, flutes: texture('flutes'), quilt: texture('quilted') }

const OUTSIDE = surfaceId('outside')
const LAMP = surfaceId('lamp')
const SCREEN = surfaceId('screen')
const CLUSTER = surfaceId('cluster')
const EXPOSURE = 2.9
/** The scenery is brighter than the cabin, as in a real photo. */
const DAYLIGHT = 1.2

/** Writes the linear color of one sample to `to`. */
export function shadeSample(
  samples: Uint16Array<ArrayBufferLike>,
  at: number,
  colors: Palette,
  to: Float32Array,
): void {
  const head = samples[at]!
  const id = head & 255
  const light = samples[at + 1]! * LIGHT_UNIT
  const reflected = samples[at + 2]! * LIGHT_UNIT
  const u = samples[at + 3]!
  const v = samples[at + 4]!
  if (id === OUTSIDE) {
    readOutdoors(u, v, to)
    for (let c = 0; c < 3; c++) to[c]! *= DAYLIGHT
    return
  }
  const material = colors[id]!
  if (id === SCREEN || id === CLUSTER) {
    const { data, width, height } = screenPicture(id === SCREEN ? 'screen' : 'cluster')
    const x = Math.min(width - 1, Math.floor((u / 65535) * width))
    const y = Math.min(height - 1, Math.floor((v / 65535) * height))
    const from = (y * width + x) * 3
    for (let c = 0; c < 3; c++) to[c] = data[from + c]! * 0.9 + reflected * material.gloss
    return
  }
  let tone = light * EXPOSURE
  const fineness = (head >> 9) & 15
  if (material.grain) tone *= readTexture(material.grain, u, v, fineness)
  const quilt = material.quilt ?? SEAM_TEXTURES[SEAM_PATTERNS[head >> 13]!]
  if (quilt) tone *= readTexture(quilt, u, v, fineness)
  const highlight = reflected * material.gloss * EXPOSURE * 0.5
  const color = head & 256 ? material.thread : material.color
  if (id === LAMP) tone += 0.9
  to[0] = color[0] * tone + highlight
  to[1] = color[1] * tone + highlight
  to[2] = color[2] * tone + highlight
}

function readTexture({ levels, shift }: Texture, u: number, v: number, fineness: number): number {
  // The texture repeats after 2^shift units. Each mipmap level halves its 256 cells per side.
  const level = Math.min(8, Math.max(0, Math.round(fineness / 2 + 8 - shift)))
  const bits = 8 - level
  const mask = (1 << bits) - 1
  const down = shift - bits
  const x = down >= 0 ? (u >> down) & mask : (u << -down) & mask
  const y = down >= 0 ? (v >> down) & mask : (v << -down) & mask
  return levels[level]![(y << bits) | x]!
}
