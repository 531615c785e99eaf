import sharp from 'sharp'
import { smoothstep } from '../car/shapes'
import { clamp, type Point } from './math'
import type { ModelNode } from './glb'
import { GROUND } from './measures'
import { MeshBuilder } from './meshBuilder'

export type Color = readonly [r: number, g: number, b: number]
/** The color in a direction: y is up, the car's left is +x, and the car faces +z. */
export type ColorByDirection = (direction: Point) => Color

export interface CarScene {
  /** The light on the car. It is linear; 1 is white paper. */
  light: ColorByDirection
  /** The visible surroundings of the car, as screen values from 0 to 1. */
  sky: ColorByDirection
  /** Width of the sky's picture in pixels. A sky without details needs few. */
  skyWidth?: number
  /** The background for a camera at any position near the car. Unlike `sky`, it includes the ground. */
  backgroundAt(from: Point, ray: Point): Color
  ground(): Promise<ModelNode[]>
}

/** A disc as floor around the car. Its rings get wider outwards. */
export async function floor(picture: Buffer, radius: number, above = 0): Promise<ModelNode[]> {
  const part = new MeshBuilder().grid(12, 64, (ring, i) => {
    const r = radius * (ring / 12) ** 1.6
    const turn = (2 * Math.PI * i) / 64
    return [
      [r * Math.cos(turn), GROUND + above, r * Math.sin(turn)],
      [0, 1, 0],
    ]
  })
  part.points.forEach(([x, , z], i) => (part.uvs[i] = [0.5 + x / radius / 2, 0.5 + z / radius / 2]))
  return [{ name: 'floor', part, picture: { body: picture, type: 'image/jpeg' } }]
}
export const drawJpeg = (
  size: number | readonly [width: number, height: number],
  at: (x: number, z: number) => Color,
) => {
  const [width, height] = typeof size === 'number' ? [size, size] : size
  const pixels = Buffer.alloc(width * height * 3)
  for (let i = 0; i < width * height; i++) {
    const color = at(((i % width) + 0.5) / width - 0.5, (Math.floor(i / width) + 0.5) / height - 0.5)
    // Add a little noise. Otherwise wide dark gradients would show steps.
    const noise = (Math.imul(i ^ (i >>> 7), 0x9e3779b1) >>> 24) / 128 - 1
    for (let c = 0; c < 3; c++) pixels[i * 3 + c] = Math.round(clamp(color[c]! + noise / 255) * 255)
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } })
    .jpeg(JPEG)
    .toBuffer()
}

/** High quality, because wide soft gradients make every compression visible. */
export const JPEG = { quality: 95, chromaSubsampling: '4:4:4' }

/** x and z of the point where a ray hits the ground. */
export function onGround([x, y, z]: Point, [dx, dy, dz]: Point) {
  const far = dy < 0 ? (GROUND - y) / dy : Infinity
  return [x + dx * far, z + dz * far] as const
}

/** Converts linear light to screen values. */
export const toScreen = ([r, g, b]: Color): Color => [screen(r), screen(g), screen(b)]
const screen = (light: number) =>
  light < 0.0031 ? 12.92 * Math.max(0, light) : Math.min(1, 1.055 * light ** (1 / 2.4) - 0.055)

export const blend = (from: Color, to: Color, t: number): Color => [
  from[0] + (to[0] - from[0]) * t,
  from[1] + (to[1] - from[1]) * t,
  from[2] + (to[2] - from[2]) * t,
]
export const scaled = ([r, g, b]: Color, by: number): Color => [r * by, g * by, b * by]

const random = (x: number, y: number) => {
  let value = (Math.imul(x, 374761393) + Math.imul(y, 668265263)) | 0
  value = Math.imul(value ^ (value >>> 13), 1274126177)
  return ((value ^ (value >>> 16)) >>> 0) / 4294967296
}
/** A pseudo-random number from 0 to 1, which is constant between integer coordinates. */
export const randomAt = (x: number, y: number) => random(Math.floor(x), Math.floor(y))
const smoothUnit = (t: number) => smoothstep(0, 1, t)
export function cloudNoise(x: number, y: number): number {
  let sum = 0
  for (let layer = 0, size = 1; layer < 4; layer++, size *= 2.1) {
    const px = x * size + layer * 7
    const py = y * size
    const i = Math.floor(px)
    const j = Math.floor(py)
    const a = smoothUnit(px - i)
    const b = smoothUnit(py - j)
    const low = random(i, j) * (1 - a) + random(i + 1, j) * a
    const high = random(i, j + 1) * (1 - a) + random(i + 1, j + 1) * a
    sum += (low * (1 - b) + high * b) / 2 ** (layer + 1)
  }
  return sum
}
