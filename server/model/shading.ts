import type { MaterialEntry } from '../../src/engine/model/types'
import { clamp, cross, type Point, normalize } from './math'
import { iridescentColor } from './iridescence'
import type { CarScene, ColorByDirection } from './scenery'

// Shades materials with the same formulas as the browser, because a color card must have the color of its car. This
// code runs for millions of pixels. Therefore it uses plain numbers instead of points, and creates no functions.

const linear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
/** Converts screen values from 0 to 255 to linear light. */
export const SRGB_TO_LINEAR = Float32Array.from({ length: 256 }, (_, value) => linear(value / 255))
export function colorOf(value: unknown): Point {
  const bits = parseInt(String(value ?? '#ffffff').replace('#', ''), 16)
  return [
    SRGB_TO_LINEAR[(bits >> 16) & 255]!,
    SRGB_TO_LINEAR[(bits >> 8) & 255]!,
    SRGB_TO_LINEAR[bits & 255]!,
  ]
}

/** An equirectangular picture of the light from all directions, which is read with interpolation. */
class LightMap {
  private readonly values: Float32Array
  private readonly height: number
  constructor(
    readonly width: number,
    light: ColorByDirection,
  ) {
    this.height = width / 2
    this.values = new Float32Array(width * this.height * 3)
    for (let i = 0; i < width * this.height; i++) {
      const turn = (((i % width) + 0.5) / width) * 2 * Math.PI
      const up = (0.5 - (Math.floor(i / width) + 0.5) / this.height) * Math.PI
      this.values.set(
        light([Math.cos(up) * Math.cos(turn), Math.sin(up), Math.cos(up) * Math.sin(turn)]),
        i * 3,
      )
    }
  }
  /** The same map with half the width and height. */
  halved(): LightMap {
    const { width, values } = this
    let next = 0
    return new LightMap(width / 2, () => {
      const at = (Math.floor(next / (width / 2)) * 2 * width + (next++ % (width / 2)) * 2) * 3
      const mean = (c: number) =>
        (values[at + c]! +
          values[at + 3 + c]! +
          values[at + width * 3 + c]! +
          values[at + width * 3 + 3 + c]!) /
        4
      return [mean(0), mean(1), mean(2)]
    })
  }
  /** Writes the light from a direction to `to`, at the index `at`. */
  read(x: number, y: number, z: number, to: Float32Array, at = 0) {
    const { width, height, values } = this
    const u = (Math.atan2(z, x) / (2 * Math.PI) + 1) * width - 0.5
    const v = clamp((0.5 - Math.asin(clamp(y, -1, 1)) / Math.PI) * height - 0.5, 0, height - 1.001)
    const row = Math.floor(v)
    const column = Math.floor(u)
    const [across, down] = [u - column, v - row]
    const left = (row * width + (column % width)) * 3
    const right = (row * width + ((column + 1) % width)) * 3
    const below = width * 3
    for (let c = 0; c < 3; c++) {
      const above = values[left + c]! * (1 - across) + values[right + c]! * across
      const under = values[left + below + c]! * (1 - across) + values[right + below + c]! * across
      to[at + c] = above * (1 - down) + under * down
    }
  }
}

const RAYS = 80
const GOLDEN_ANGLE = 2.399963
/** The light that a rough surface reflects: a blurred light map. `mipmaps` begins with the full-size map. */
function blurred(mipmaps: LightMap[], roughness: number) {
  const wide = roughness ** 4
  const rays = Array.from({ length: RAYS }, (_, i) => {
    const fraction = (i + 0.5) / RAYS
    const near = 1 / (1 - fraction + wide * fraction)
    const weight = (1 - fraction - wide * fraction) * near
    const off = Math.sqrt(Math.max(0, 1 - weight * weight))
    // A ray that represents much light reads it from a smaller map.
    const size = Math.log2(wide * near * (mipmaps[0]!.width / 4) * Math.sqrt(6 / (RAYS * wide))) + 0.5
    return {
      weight,
      aside: off * Math.cos(i * GOLDEN_ANGLE),
      up: off * Math.sin(i * GOLDEN_ANGLE),
      from: mipmaps[clamp(Math.round(size), 0, mipmaps.length - 1)]!,
    }
  }).filter(({ weight }) => weight > 0)
  const all = rays.reduce((sum, { weight }) => sum + weight, 0)
  const found = new Float32Array(3)
  return new LightMap(roughness < 0.2 ? 256 : 64, (ray) => {
    const aside = normalize(cross(ray, Math.abs(ray[1]) > 0.9 ? [1, 0, 0] : [0, 1, 0]))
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

/** The properties of a material as numbers, prepared once per mesh. */
export interface ShadingInput {
  color: Point
  glow: Point
  metal: number
  rough: number
  specular: number
  /** Reflectance at grazing angles. */
  edge: number
  coat: number
  coatRough: number
  film?: { fraction: number; index: number }
}

const MIN_ROUGHNESS = 0.045
const FILM_THICKNESS = 400

/** Shades materials in the light of a scene. */
export class MaterialShading {
  private static readonly byScene = new Map<CarScene, MaterialShading>()
  static forScene(scene: CarScene): MaterialShading {
    const shading = this.byScene.get(scene) ?? new MaterialShading(scene)
    this.byScene.set(scene, shading)
    return shading
  }

  private readonly mipmaps: LightMap[]
  private readonly diffuseLight: LightMap
  private readonly reflections = new Map<number, LightMap>()
  /** Three colors: diffuse light, reflection, and reflection on the clearcoat. */
  private readonly found = new Float32Array(9)
  private constructor(scene: CarScene) {
    this.mipmaps = [new LightMap(512, scene.light)]
    while (this.mipmaps.length < 6) this.mipmaps.push(this.mipmaps.at(-1)!.halved())
    this.diffuseLight = blurred(this.mipmaps, 1)
  }

  private reflectionFor(roughness: number) {
    const level = Math.round(roughness * 24) / 24
    if (level < 0.1) return this.mipmaps[0]!
    let map = this.reflections.get(level)
    if (!map) this.reflections.set(level, (map = blurred(this.mipmaps, level)))
    return map
  }

  prepare(surface: MaterialEntry): ShadingInput {
    const number = (name: string, or: number) => Number(surface[name] ?? or)
    const rough = Math.max(MIN_ROUGHNESS, number('roughness', 1))
    const coatRough = Math.max(MIN_ROUGHNESS, number('clearcoatRoughness', 0))
    const power = number('emissiveIntensity', 1)
    const metal = number('metalness', 0)
    const specular = number('specularIntensity', 1)
    const fraction = number('iridescence', 0)
    return {
      color: colorOf(surface.color),
      glow: colorOf(surface.emissive ?? '#000000').map((value) => value * power) as Point,
      metal,
      rough,
      specular: 0.04 * specular,
      edge: specular + (1 - specular) * metal,
      coat: number('clearcoat', 0),
      coatRough,
      ...(fraction && { film: { fraction, index: number('iridescenceIOR', 1.3) } }),
    }
  }

  /**
   * Writes the light that a surface reflects to the viewer to `to`. The second array is the normal, the third the
   * viewing direction. `curvature` tells how much the normal changes within a pixel. It blurs reflections, which would
   * break into dots otherwise.
   */
  shade(
    input: ShadingInput,
    baseColor: readonly number[],
    [nx, ny, nz]: Point,
    [vx, vy, vz]: Point,
    ambientOcclusion: number,
    curvature: number,
    to: Float32Array,
  ) {
    const { glow, metal, specular, edge, coat, film } = input
    const rough = Math.min(1, input.rough + curvature)
    const coatRough = Math.min(1, input.coatRough + curvature)
    const { found } = this
    const towards = nx * vx + ny * vy + nz * vz
    const facing = clamp(-towards)
    const [rx, ry, rz] = [vx - 2 * towards * nx, vy - 2 * towards * ny, vz - 2 * towards * nz]
    this.diffuseLight.read(nx, ny, nz, found)
    // The rougher a surface, the closer is the direction of its reflections to the normal.
    const turned = rough ** 4
    const [gx, gy, gz] = [rx + (nx - rx) * turned, ry + (ny - ry) * turned, rz + (nz - rz) * turned]
    const length = Math.sqrt(gx * gx + gy * gy + gz * gz)
    this.reflectionFor(rough).read(gx / length, gy / length, gz / length, found, 3)
    const [scale, rim] = specularScale(rough, facing)
    const lost = 1 - scale - rim
    const hidden = clamp((facing + ambientOcclusion) ** (2 ** (-16 * rough - 1)) - 1 + ambientOcclusion)
    const base = film && iridescentColor([specular, specular, specular], facing, film.index, FILM_THICKNESS)
    const metallic = film && iridescentColor(baseColor, facing, film.index, FILM_THICKNESS)
    /** The fractions of light that are reflected directly, and after several reflections within the surface. */
    const sent = (f0: number) => {
      const once = f0 * scale + edge * rim
      const mean = f0 + (1 - f0) / 21
      return [once, ((once * mean) / (1 - lost * mean)) * lost] as const
    }
    let outer = 0
    let under = 1
    if (coat) {
      this.reflectionFor(coatRough).read(rx, ry, rz, found, 6)
      const [coatScale, coatRim] = specularScale(coatRough, facing)
      outer = coat * ambientOcclusion * (0.04 * coatScale + coatRim)
      under = 1 - coat * (0.04 + 0.96 * (1 - facing) ** 5)
    }
    for (let c = 0; c < 3; c++) {
      const plain = film ? specular + (base![c]! - specular) * film.fraction : specular
      const shining = film ? baseColor[c]! + (metallic![c]! - baseColor[c]!) * film.fraction : baseColor[c]!
      const [once, later] = sent(plain)
      const [metalOnce, metalLater] = sent(shining)
      const diffuse = baseColor[c]! * (1 - metal) * (1 - once - later) * found[c]! * ambientOcclusion
      const mirrored =
        found[3 + c]! * (once + (metalOnce - once) * metal) +
        found[c]! * (later + (metalLater - later) * metal)
      to[c] = (diffuse + mirrored * hidden + glow[c]!) * under + found[6 + c]! * outer
    }
  }
}

const scaleAndBias: [scale: number, rim: number] = [0, 0]
/** Scale and bias for the reflectance of a rough surface. The returned array is reused by the next call. */
function specularScale(rough: number, facing: number) {
  const x = 1 - rough
  const low = Math.min(x * x, 2 ** (-9.28 * facing)) * x + 0.0425 - 0.0275 * rough
  scaleAndBias[0] = -1.04 * low + 1.04 - 0.572 * rough
  scaleAndBias[1] = 1.04 * low + 0.022 * rough - 0.04
  return scaleAndBias
}
