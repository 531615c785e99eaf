import sharp from 'sharp'
import { smooth } from '../car/shapes'
import { clamp, cross, dot, minus, mix, type Point, unit } from './blend'
import { hall } from './hall'
import { evening } from './evening'
import { glbOf } from './glb'
import { GROUND, SCALE } from './measures'
import { blend, type CarScene, type Colour, floor, JPEG, onGround, paint } from './scenery'

/** A sheet of light that hangs in the studio and looks at a point. */
interface Sheet {
  size: readonly [wide: number, high: number]
  at: Point
  to: Point
  power: number
  /** Brightness over the sheet, both from 0 to 1; `up` 0 is its lower edge. */
  shape(across: number, up: number): number
}
const edge = (t: number, softness: number) => smooth(0, softness, Math.min(t, 1 - t))
const box =
  (across: number, up: number) =>
  (u: number, v: number): number =>
    edge(u, across) * edge(v, up)
/** Bright at its lower edge and fading upwards: it draws the shoulder line. */
const fading =
  (softness: number) =>
  (u: number, v: number): number =>
    edge(u, 0.12) * smooth(0, softness, v) * (1 - v) ** 1.3

const SHEETS: Sheet[] = [
  { size: [4.6, 11], at: [0, 6.5, 0], to: [0, 0, 0], power: 3.4, shape: box(0.3, 0.12) },
  { size: [22, 2.6], at: [0, 3.4, -12], to: [0, 3.4, 0], power: 1.5, shape: fading(0.35) },
  { size: [22, 2.6], at: [0, 3.4, 12], to: [0, 3.4, 0], power: 1.7, shape: fading(0.35) },
  ...[-1, 1].flatMap((side): Sheet[] => [
    { size: [44, 2.4], at: [side * 9, 3.6, 0], to: [0, 3.6, 0], power: 2.2, shape: fading(0.07) },
    { size: [44, 0.6], at: [side * 9, 1.2, 0], to: [0, 1.6, 0], power: 1.9, shape: box(0.2, 0.1) },
    { size: [24, 0.46], at: [side * 3.6, 5.6, 0], to: [0, 0.8, 0], power: 13, shape: box(0.5, 0.25) },
    { size: [24, 0.4], at: [side * 7.5, 3.5, 0], to: [0, 0.8, 0], power: 7.5, shape: box(0.5, 0.25) },
  ]),
]
const EYE: Point = [0, 0.6, 0]

function lit(sheets: Sheet[]) {
  const hung = sheets.map((sheet) => {
    const towards = unit(minus(sheet.to, sheet.at))
    // What hangs straight above has its length along the car.
    const aside: Point = Math.abs(towards[1]) > 0.99 ? [1, 0, 0] : unit([towards[2], 0, -towards[0]])
    return { ...sheet, towards, aside, up: cross(towards, aside) }
  })
  return (direction: Point, eye = EYE) => {
    let light = 0
    for (const { at, towards, aside, up, size, power, shape } of hung) {
      const near = dot(direction, towards)
      if (near >= -1e-4) continue
      const offset = minus(at, eye)
      const far = dot(offset, towards) / near
      const on = minus([direction[0] * far, direction[1] * far, direction[2] * far], offset)
      const u = dot(on, aside) / size[0] + 0.5
      const v = Math.abs(dot(on, up)) <= size[1] / 2 ? dot(on, up) / size[1] + 0.5 : -1
      if (u < 0 || u > 1 || v < 0) continue
      const share = shape(u, v)
      light = mix(light, power, clamp(share))
    }
    return light
  }
}

/** The car stands in a pool of light; wall and floor meet without an edge. */
const COVE: Colour = [0.165, 0.175, 0.19]
const studioFloor = (x: number, z: number): Colour =>
  blend([0.36, 0.375, 0.395], COVE, smooth(50, 640, Math.hypot(x, z * 0.85)))

const studioLight = lit(SHEETS)
/** Nobody sees the others from where a car is photographed. */
const overhead = lit(SHEETS.slice(0, 1))
const studio: CarScene = {
  light(direction) {
    const up = direction[1]
    const below = 0.035 + 0.1 * Math.exp(up * 6)
    const above = 0.02 + 0.22 * Math.exp(-((up / 0.13) ** 2))
    const room = mix(below, above, smooth(-0.03, 0.02, up))
    const light = 1.25 * (room + studioLight(direction))
    return [light * 0.98, light, light * 1.04]
  },
  sky: ([, up]) => blend(COVE, [0.035, 0.038, 0.043], smooth(0, 0.4, up)),
  behind(from, ray) {
    if (ray[1] < 0) return studioFloor(...onGround(from, ray))
    const [x, y, z] = from
    const lamp = clamp(overhead(ray, [x / SCALE, (y - GROUND) / SCALE, z / SCALE]))
    return blend(studio.sky(ray), [0.93, 0.95, 0.98], lamp)
  },
  skyWidth: 1024,
  ground: async () => {
    const radius = 1100
    const picture = await paint(1024, (x, z) => studioFloor(x * 2 * radius, z * 2 * radius))
    return floor(picture, radius)
  },
}

export const SCENES: Record<string, CarScene> = { studio, hall, evening }

/** Directions of an equirectangular picture, as renderers read light from it: first row up. */
const directionAt = (u: number, v: number): Point => {
  const turn = (u - 0.5) * 2 * Math.PI
  const up = (0.5 - v) * Math.PI
  return [Math.cos(up) * Math.cos(turn), Math.sin(up), Math.cos(up) * Math.sin(turn)]
}

/** The light of a scene, in the format of light probes. */
function lightPicture({ light }: CarScene, isSmall: boolean): Buffer {
  const width = isSmall ? 256 : 1024
  const height = width / 2
  const head = Buffer.from(`#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y ${height} +X ${width}\n`)
  const rows: Buffer[] = [head]
  for (let y = 0; y < height; y++) {
    const planes = Array.from({ length: 4 }, () => new Uint8Array(width))
    for (let x = 0; x < width; x++) {
      const colour = light(directionAt((x + 0.5) / width, (y + 0.5) / height))
      const exponent = Math.ceil(Math.log2(Math.max(...colour, 1e-9)) + 1e-9)
      for (let c = 0; c < 3; c++)
        planes[c]![x] = Math.min(255, Math.floor((colour[c]! / 2 ** exponent) * 256))
      planes[3]![x] = exponent + 128
    }
    rows.push(Buffer.from([2, 2, width >> 8, width & 255]), ...planes.map(runs))
  }
  return Buffer.concat(rows)
}

/** Runs of one value, and stretches of others, each with its length before it. */
function runs(values: Uint8Array): Buffer {
  const bytes: number[] = []
  for (let i = 0; i < values.length;) {
    const runAt = (from: number) => {
      let to = from + 1
      while (to < values.length && to - from < 127 && values[to] === values[from]) to++
      return to - from
    }
    const run = runAt(i)
    if (run > 3) {
      bytes.push(128 + run, values[i]!)
      i += run
      continue
    }
    let end = i + run
    while (end < values.length && end - i < 125 && runAt(end) <= 3) end++
    bytes.push(end - i, ...values.subarray(i, end))
    i = end
  }
  return Buffer.from(bytes)
}

/** What lies around a scene, wrapped on a sphere from inside: first row down. */
function skyPicture({ sky, skyWidth = 2048 }: CarScene, isSmall: boolean): Promise<Buffer> {
  const width = isSmall ? 512 : skyWidth
  const height = width / 2
  const pixels = Buffer.alloc(width * height * 3)
  for (let i = 0; i < width * height; i++) {
    const [u, v] = [((i % width) + 0.5) / width, 1 - (Math.floor(i / width) + 0.5) / height]
    const [x, y, z] = directionAt(u, v)
    const colour = sky([x, y, -z])
    const noise = (Math.imul(i ^ (i >>> 7), 0x9e3779b1) >>> 24) / 128 - 1
    for (let c = 0; c < 3; c++) pixels[i * 3 + c] = Math.round(clamp(colour[c]! + noise / 255) * 255)
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } })
    .jpeg(JPEG)
    .toBuffer()
}

/** A piece of a scene: the ground as a model, the light, and what lies around. */
export interface SceneFile {
  kind: 'ground' | 'light' | 'sky'
  scene: string
}
export async function sceneBytes({ kind, scene }: SceneFile, isSmall: boolean): Promise<Buffer> {
  const shown = SCENES[scene]!
  if (kind === 'ground') return glbOf(await shown.ground())
  return kind === 'light' ? lightPicture(shown, isSmall) : skyPicture(shown, isSmall)
}
