import type { MaterialEntry } from '../../src/engine/model/materialFile'
import { clamp, cross, type Point, unit } from './blend'
import type { CarScene, View } from './scenery'

// Millions of pixels pass through here: numbers in place of points, and no functions made on the way.

const GOLDEN_ANGLE = 2.399963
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
    private readonly wide: number,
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

/** The light that falls on something from all over, by the direction to which it looks. */
function softLight({ light }: CarScene) {
  const count = 600
  const rays = Array.from({ length: count }, (_, i) => {
    const y = 1 - (2 * (i + 0.5)) / count
    const flat = Math.sqrt(1 - y * y)
    const towards: Point = [flat * Math.cos(i * GOLDEN_ANGLE), y, flat * Math.sin(i * GOLDEN_ANGLE)]
    return [...towards, ...light(towards)]
  }).flat()
  return new LightMap(32, ([x, y, z]) => {
    const sum: Point = [0, 0, 0]
    for (let i = 0; i < rays.length; i += 6) {
      const share = (4 / count) * Math.max(0, x * rays[i]! + y * rays[i + 1]! + z * rays[i + 2]!)
      for (let c = 0; c < 3; c++) sum[c]! += rays[i + 3 + c]! * share
    }
    return sum
  })
}

/** What a rough surface mirrors: all that lies around a direction. Such a picture has no detail. */
function blurred(clear: LightMap, roughness: number) {
  const count = 160
  const spread = roughness * roughness * 1.5
  const found = new Float32Array(3)
  return new LightMap(64, (ray) => {
    const aside = unit(cross(ray, Math.abs(ray[1]) > 0.9 ? [1, 0, 0] : [0, 1, 0]))
    const up = cross(aside, ray as Point)
    const sum: Point = [0, 0, 0]
    for (let i = 0; i < count; i++) {
      const r = spread * Math.sqrt((i + 0.5) / count)
      const [a, b] = [r * Math.cos(i * GOLDEN_ANGLE), r * Math.sin(i * GOLDEN_ANGLE)]
      const [x, y, z] = unit([0, 1, 2].map((k) => ray[k]! + aside[k]! * a + up[k]! * b) as Point)
      clear.read(x, y, z, found)
      for (let c = 0; c < 3; c++) sum[c]! += found[c]! / count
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
  coat: number
  strength: number
  gloss: LightMap
}

/** What surfaces look like in a scene. */
export class Shine {
  private static readonly known = new Map<CarScene, Shine>()
  static in(scene: CarScene): Shine {
    const shine = this.known.get(scene) ?? new Shine(scene)
    this.known.set(scene, shine)
    return shine
  }

  private readonly soft: LightMap
  private readonly clear: LightMap
  private readonly blurs = new Map<number, LightMap>()
  /** Soft light, reflection, reflection in the lacquer. */
  private readonly found = new Float32Array(9)
  private constructor(scene: CarScene) {
    this.soft = softLight(scene)
    this.clear = new LightMap(768, scene.light)
  }

  polish(surface: MaterialEntry): Polish {
    const number = (name: string, or: number) => Number(surface[name] ?? or)
    const rough = number('roughness', 1)
    const level = Math.round(rough * 12) / 12
    let gloss = rough < 0.1 ? this.clear : this.blurs.get(level)
    if (!gloss) this.blurs.set(level, (gloss = blurred(this.clear, level)))
    const power = number('emissiveIntensity', 1)
    return {
      colour: colourOf(surface.color),
      glow: colourOf(surface.emissive ?? '#000000').map((value) => value * power) as Point,
      metal: number('metalness', 0),
      rough,
      specular: 0.04 * number('specularIntensity', 1),
      coat: number('clearcoat', 0),
      strength: number('envMapIntensity', 1),
      gloss,
    }
  }

  /** Writes to `to` what a surface sends back to an eye that looks along `v` on its normal `n`. */
  light(
    { glow, metal, rough, specular, coat, strength, gloss }: Polish,
    own: ArrayLike<number>,
    [nx, ny, nz]: Point,
    [vx, vy, vz]: Point,
    shade: number,
    to: Float32Array,
  ) {
    const { found } = this
    const towards = nx * vx + ny * vy + nz * vz
    const [rx, ry, rz] = [vx - 2 * towards * nx, vy - 2 * towards * ny, vz - 2 * towards * nz]
    const edge = (1 - clamp(-towards)) ** 5
    const lacquer = coat * (0.04 + 0.96 * edge)
    this.soft.read(nx, ny, nz, found)
    gloss.read(rx, ry, rz, found, 3)
    if (lacquer > 0.002) this.clear.read(rx, ry, rz, found, 6)
    for (let c = 0; c < 3; c++) {
      const mirror = specular + (own[c]! - specular) * metal
      const rim = edge * (1 - rough)
      const below = found[c]! * own[c]! * (1 - metal) + found[3 + c]! * (mirror + (1 - mirror) * rim)
      to[c] = strength * shade * (below * (1 - lacquer) + found[6 + c]! * lacquer) + glow[c]!
    }
  }
}
