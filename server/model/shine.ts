import type { MaterialEntry } from '../../src/engine/model/types'
import { clamp, cross, type Point, unit } from './blend'
import { iridescent } from './iridescence'
import type { CarScene, View } from './scenery'

// Surfaces take the light here as in the browser, step by step: a card must have the colour of the car that it stands
// for. Millions of pixels pass through: numbers in place of points, and no functions made on the way.

const linear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
/** Screen values from 0 to 255 as light. */
export const LIGHT_OF = Float32Array.from({ length: 256 }, (_, value) => linear(value / 255))
export function colourOf(value: unknown): Point {
  const bits = parseInt(String(value ?? '#ffffff').replace('#', ''), 16)
  return [LIGHT_OF[(bits >> 16) & 255]!, LIGHT_OF[(bits >> 8) & 255]!, LIGHT_OF[bits & 255]!]
}

/** A picture of the light all around, to be read between its pixels. */
class LightMap {
  private readonly values: Float32Array
  private readonly high: number
  constructor(
    readonly wide: number,
    light: View,
  ) {
    this.high = wide / 2
    this.values = new Float32Array(wide * this.high * 3)
    for (let i = 0; i < wide * this.high; i++) {
      const turn = (((i % wide) + 0.5) / wide) * 2 * Math.PI
      const up = (0.5 - (Math.floor(i / wide) + 0.5) / this.high) * Math.PI
      this.values.set(
        light([Math.cos(up) * Math.cos(turn), Math.sin(up), Math.cos(up) * Math.sin(turn)]),
        i * 3,
      )
    }
  }
  /** The same with a quarter of the pixels. */
  halved(): LightMap {
    const { wide, values } = this
    let next = 0
    return new LightMap(wide / 2, () => {
      const at = (Math.floor(next / (wide / 2)) * 2 * wide + (next++ % (wide / 2)) * 2) * 3
      const mean = (c: number) =>
        (values[at + c]! +
          values[at + 3 + c]! +
          values[at + wide * 3 + c]! +
          values[at + wide * 3 + 3 + c]!) /
        4
      return [mean(0), mean(1), mean(2)]
    })
  }
  /** Writes the light from a direction to `to`, after `at` numbers. */
  read(x: number, y: number, z: number, to: Float32Array, at = 0) {
    const { wide, high, values } = this
    const u = (Math.atan2(z, x) / (2 * Math.PI) + 1) * wide - 0.5
    const v = clamp((0.5 - Math.asin(clamp(y, -1, 1)) / Math.PI) * high - 0.5, 0, high - 1.001)
    const row = Math.floor(v)
    const column = Math.floor(u)
    const [across, down] = [u - column, v - row]
    const left = (row * wide + (column % wide)) * 3
    const right = (row * wide + ((column + 1) % wide)) * 3
    const below = wide * 3
    for (let c = 0; c < 3; c++) {
      const above = values[left + c]! * (1 - across) + values[right + c]! * across
      const under = values[left + below + c]! * (1 - across) + values[right + below + c]! * across
      to[at + c] = above * (1 - down) + under * down
    }
  }
}

const RAYS = 80
const GOLDEN_ANGLE = 2.399963
/** What a rough surface mirrors: all that lies around a direction. `sizes` are the clear picture and smaller ones. */
function blurred(sizes: LightMap[], roughness: number) {
  const wide = roughness ** 4
  const rays = Array.from({ length: RAYS }, (_, i) => {
    const share = (i + 0.5) / RAYS
    const near = 1 / (1 - share + wide * share)
    const weight = (1 - share - wide * share) * near
    const off = Math.sqrt(Math.max(0, 1 - weight * weight))
    // A ray that stands for much light reads it from a small picture.
    const size = Math.log2(wide * near * (sizes[0]!.wide / 4) * Math.sqrt(6 / (RAYS * wide))) + 0.5
    return {
      weight,
      aside: off * Math.cos(i * GOLDEN_ANGLE),
      up: off * Math.sin(i * GOLDEN_ANGLE),
      from: sizes[clamp(Math.round(size), 0, sizes.length - 1)]!,
    }
  }).filter(({ weight }) => weight > 0)
  const all = rays.reduce((sum, { weight }) => sum + weight, 0)
  const found = new Float32Array(3)
  return new LightMap(roughness < 0.2 ? 256 : 64, (ray) => {
    const aside = unit(cross(ray, Math.abs(ray[1]) > 0.9 ? [1, 0, 0] : [0, 1, 0]))
    const up = cross(aside, ray as Point)
    const sum: Point = [0, 0, 0]
    for (const { weight, aside: a, up: b, from } of rays) {
      const towards = (k: 0 | 1 | 2) => ray[k] * weight + aside[k] * a + up[k] * b
      from.read(towards(0), towards(1), towards(2), found)
      for (let c = 0; c < 3; c++) sum[c]! += (found[c]! * weight) / all
    }
    return sum
  })
}

/** A surface with its numbers read once. */
export interface Polish {
  colour: Point
  glow: Point
  metal: number
  rough: number
  specular: number
  /** How much it mirrors towards its outline. */
  edge: number
  coat: number
  coatRough: number
  film?: { share: number; index: number }
}

const SMOOTHEST = 0.045
const FILM_THICKNESS = 400

/** What surfaces look like in a scene. */
export class Shine {
  private static readonly known = new Map<CarScene, Shine>()
  static in(scene: CarScene): Shine {
    const shine = this.known.get(scene) ?? new Shine(scene)
    this.known.set(scene, shine)
    return shine
  }

  private readonly sizes: LightMap[]
  private readonly soft: LightMap
  private readonly blurs = new Map<number, LightMap>()
  /** Soft light, reflection, reflection in the lacquer. */
  private readonly found = new Float32Array(9)
  private constructor(scene: CarScene) {
    this.sizes = [new LightMap(512, scene.light)]
    while (this.sizes.length < 6) this.sizes.push(this.sizes.at(-1)!.halved())
    this.soft = blurred(this.sizes, 1)
  }

  private blur(roughness: number) {
    const level = Math.round(roughness * 24) / 24
    if (level < 0.1) return this.sizes[0]!
    let map = this.blurs.get(level)
    if (!map) this.blurs.set(level, (map = blurred(this.sizes, level)))
    return map
  }

  polish(surface: MaterialEntry): Polish {
    const number = (name: string, or: number) => Number(surface[name] ?? or)
    const rough = Math.max(SMOOTHEST, number('roughness', 1))
    const coatRough = Math.max(SMOOTHEST, number('clearcoatRoughness', 0))
    const power = number('emissiveIntensity', 1)
    const metal = number('metalness', 0)
    const specular = number('specularIntensity', 1)
    const share = number('iridescence', 0)
    return {
      colour: colourOf(surface.color),
      glow: colourOf(surface.emissive ?? '#000000').map((value) => value * power) as Point,
      metal,
      rough,
      specular: 0.04 * specular,
      edge: specular + (1 - specular) * metal,
      coat: number('clearcoat', 0),
      coatRough,
      ...(share && { film: { share, index: number('iridescenceIOR', 1.3) } }),
    }
  }

  /**
   * Writes to `to` what a surface of a colour of its `own` sends back to an eye that looks along `v` on its normal `n`;
   * `shade` is the light that reaches it. What bends within a pixel blurs its reflections, or they would break into dots.
   */
  light(
    polish: Polish,
    own: readonly number[],
    [nx, ny, nz]: Point,
    [vx, vy, vz]: Point,
    shade: number,
    bend: number,
    to: Float32Array,
  ) {
    const { glow, metal, specular, edge, coat, film } = polish
    const rough = Math.min(1, polish.rough + bend)
    const coatRough = Math.min(1, polish.coatRough + bend)
    const { found } = this
    const towards = nx * vx + ny * vy + nz * vz
    const facing = clamp(-towards)
    const [rx, ry, rz] = [vx - 2 * towards * nx, vy - 2 * towards * ny, vz - 2 * towards * nz]
    this.soft.read(nx, ny, nz, found)
    // Rough surfaces mirror more of what lies before them.
    const turned = rough ** 4
    const [gx, gy, gz] = [rx + (nx - rx) * turned, ry + (ny - ry) * turned, rz + (nz - rz) * turned]
    const length = Math.sqrt(gx * gx + gy * gy + gz * gz)
    this.blur(rough).read(gx / length, gy / length, gz / length, found, 3)
    const [scale, rim] = shares(rough, facing)
    const lost = 1 - scale - rim
    const hidden = clamp((facing + shade) ** (2 ** (-16 * rough - 1)) - 1 + shade)
    const base = film && iridescent([specular, specular, specular], facing, film.index, FILM_THICKNESS)
    const metallic = film && iridescent(own, facing, film.index, FILM_THICKNESS)
    /** Light that is sent back at once, and after some turns. */
    const sent = (f0: number) => {
      const once = f0 * scale + edge * rim
      const mean = f0 + (1 - f0) / 21
      return [once, ((once * mean) / (1 - lost * mean)) * lost] as const
    }
    let outer = 0
    let under = 1
    if (coat) {
      this.blur(coatRough).read(rx, ry, rz, found, 6)
      const [coatScale, coatRim] = shares(coatRough, facing)
      outer = coat * shade * (0.04 * coatScale + coatRim)
      under = 1 - coat * (0.04 + 0.96 * (1 - facing) ** 5)
    }
    for (let c = 0; c < 3; c++) {
      const plain = film ? specular + (base![c]! - specular) * film.share : specular
      const shining = film ? own[c]! + (metallic![c]! - own[c]!) * film.share : own[c]!
      const [once, later] = sent(plain)
      const [metalOnce, metalLater] = sent(shining)
      const diffuse = own[c]! * (1 - metal) * (1 - once - later) * found[c]! * shade
      const mirrored =
        found[3 + c]! * (once + (metalOnce - once) * metal) +
        found[c]! * (later + (metalLater - later) * metal)
      to[c] = (diffuse + mirrored * hidden + glow[c]!) * under + found[6 + c]! * outer
    }
  }
}

const sharesFound: [scale: number, rim: number] = [0, 0]
/** How much a surface sends back of all that it mirrors: of its own share, and towards its outline. */
function shares(rough: number, facing: number) {
  const x = 1 - rough
  const low = Math.min(x * x, 2 ** (-9.28 * facing)) * x + 0.0425 - 0.0275 * rough
  sharesFound[0] = -1.04 * low + 1.04 - 0.572 * rough
  sharesFound[1] = 1.04 * low + 0.022 * rough - 0.04
  return sharesFound
}
