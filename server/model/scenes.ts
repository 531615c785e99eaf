import sharp from 'sharp'
import { smoothstep } from '../car/shapes'
import { clamp, cross, dot, subtract, mix, type Point, normalize } from './math'
import { hall } from './hall'
import { evening } from './evening'
import { writeGlb } from './glb'
import { GROUND, SCALE } from './measures'
import { blend, type CarScene, type Color, floor, JPEG, onGround, drawJpeg } from './scenery'

/** A light panel in the studio that faces a point. */
interface LightPanel {
  size: readonly [wide: number, high: number]
  at: Point
  to: Point
  power: number
  /** Brightness at a position on the panel. Both coordinates run from 0 to 1; `up` is 0 at the lower edge. */
  shape(across: number, up: number): number
}
const edge = (t: number, softness: number) => smoothstep(0, softness, Math.min(t, 1 - t))
const box =
  (across: number, up: number) =>
  (u: number, v: number): number =>
    edge(u, across) * edge(v, up)
/** Bright at the lower edge and fading upwards. Its reflection emphasises the shoulder line of the car. */
const fading =
  (softness: number) =>
  (u: number, v: number): number =>
    edge(u, 0.12) * smoothstep(0, softness, v) * (1 - v) ** 1.3

const LIGHT_PANELS: LightPanel[] = [
  { size: [4.6, 11], at: [0, 6.5, 0], to: [0, 0, 0], power: 3.4, shape: box(0.3, 0.12) },
  { size: [22, 2.6], at: [0, 3.4, -12], to: [0, 3.4, 0], power: 1.5, shape: fading(0.35) },
  { size: [22, 2.6], at: [0, 3.4, 12], to: [0, 3.4, 0], power: 1.7, shape: fading(0.35) },
  ...[-1, 1].flatMap((side): LightPanel[] => [
    { size: [44, 2.4], at: [side * 9, 3.6, 0], to: [0, 3.6, 0], power: 2.2, shape: fading(0.07) },
    { size: [44, 0.6], at: [side * 9, 1.2, 0], to: [0, 1.6, 0], power: 1.9, shape: box(0.2, 0.1) },
    { size: [24, 0.46], at: [side * 3.6, 5.6, 0], to: [0, 0.8, 0], power: 13, shape: box(0.5, 0.25) },
    { size: [24, 0.4], at: [side * 7.5, 3.5, 0], to: [0, 0.8, 0], power: 7.5, shape: box(0.5, 0.25) },
  ]),
]
const EYE: Point = [0, 0.6, 0]

function lightOfPanels(sheets: LightPanel[]) {
  const panels = sheets.map((panel) => {
    const towards = normalize(subtract(panel.to, panel.at))
    // Panels directly above the car are as long as the car, not as wide.
    const aside: Point = Math.abs(towards[1]) > 0.99 ? [1, 0, 0] : normalize([towards[2], 0, -towards[0]])
    return { ...panel, towards, aside, up: cross(towards, aside) }
  })
  return (direction: Point, eye = EYE) => {
    let light = 0
    for (const { at, towards, aside, up, size, power, shape } of panels) {
      const near = dot(direction, towards)
      if (near >= -1e-4) continue
      const offset = subtract(at, eye)
      const far = dot(offset, towards) / near
      const on = subtract([direction[0] * far, direction[1] * far, direction[2] * far], offset)
      const u = dot(on, aside) / size[0] + 0.5
      const v = Math.abs(dot(on, up)) <= size[1] / 2 ? dot(on, up) / size[1] + 0.5 : -1
      if (u < 0 || u > 1 || v < 0) continue
      const fraction = shape(u, v)
      light = mix(light, power, clamp(fraction))
    }
    return light
  }
}

/** The floor is bright around the car and fades to the color of the background, without a visible edge. */
const BACKGROUND: Color = [0.165, 0.175, 0.19]
const studioFloor = (x: number, z: number): Color =>
  blend([0.36, 0.375, 0.395], BACKGROUND, smoothstep(50, 640, Math.hypot(x, z * 0.85)))

const studioLight = lightOfPanels(LIGHT_PANELS)
/** The only panel that is visible in pictures of cars. */
const ceilingLight = lightOfPanels(LIGHT_PANELS.slice(0, 1))
const studio: CarScene = {
  light(direction) {
    const up = direction[1]
    const below = 0.035 + 0.1 * Math.exp(up * 6)
    const above = 0.02 + 0.22 * Math.exp(-((up / 0.13) ** 2))
    const room = mix(below, above, smoothstep(-0.03, 0.02, up))
    const light = 1.25 * (room + studioLight(direction))
    return [light * 0.98, light, light * 1.04]
  },
  sky: ([, up]) => blend(BACKGROUND, [0.035, 0.038, 0.043], smoothstep(0, 0.4, up)),
  backgroundAt(from, ray) {
    if (ray[1] < 0) return studioFloor(...onGround(from, ray))
    const [x, y, z] = from
    const lamp = clamp(ceilingLight(ray, [x / SCALE, (y - GROUND) / SCALE, z / SCALE]))
    return blend(studio.sky(ray), [0.93, 0.95, 0.98], lamp)
  },
  skyWidth: 1024,
  ground: async () => {
    const radius = 1100
    const picture = await drawJpeg(1024, (x, z) => studioFloor(x * 2 * radius, z * 2 * radius))
    return floor(picture, radius)
  },
}

export const SCENES: Record<string, CarScene> = { studio, hall, evening }

/** The direction of a point in an equirectangular light map, whose first row is up. */
const directionAt = (u: number, v: number): Point => {
  const turn = (u - 0.5) * 2 * Math.PI
  const up = (0.5 - v) * Math.PI
  return [Math.cos(up) * Math.cos(turn), Math.sin(up), Math.cos(up) * Math.sin(turn)]
}

/** Writes the light of a scene as a light map in Radiance's HDR format. */
function lightPicture({ light }: CarScene, isSmall: boolean): Buffer {
  const width = isSmall ? 256 : 1024
  const height = width / 2
  const head = Buffer.from(`#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y ${height} +X ${width}\n`)
  const rows: Buffer[] = [head]
  for (let y = 0; y < height; y++) {
    const planes = Array.from({ length: 4 }, () => new Uint8Array(width))
    for (let x = 0; x < width; x++) {
      const color = light(directionAt((x + 0.5) / width, (y + 0.5) / height))
      const exponent = Math.ceil(Math.log2(Math.max(...color, 1e-9)) + 1e-9)
      for (let c = 0; c < 3; c++) planes[c]![x] = Math.min(255, Math.floor((color[c]! / 2 ** exponent) * 256))
      planes[3]![x] = exponent + 128
    }
    rows.push(Buffer.from([2, 2, width >> 8, width & 255]), ...planes.map(runLengthEncode))
  }
  return Buffer.concat(rows)
}

/** Run-length encoding: runs of one value, and groups of different values, each preceded by its length. */
function runLengthEncode(values: Uint8Array): Buffer {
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

/** Draws the surroundings of a scene for the inside of a sphere. The first row is down. */
function skyPicture({ sky, skyWidth = 2048 }: CarScene, isSmall: boolean): Promise<Buffer> {
  const width = isSmall ? 512 : skyWidth
  const height = width / 2
  const pixels = Buffer.alloc(width * height * 3)
  for (let i = 0; i < width * height; i++) {
    const [u, v] = [((i % width) + 0.5) / width, 1 - (Math.floor(i / width) + 0.5) / height]
    const [x, y, z] = directionAt(u, v)
    const color = sky([x, y, -z])
    const noise = (Math.imul(i ^ (i >>> 7), 0x9e3779b1) >>> 24) / 128 - 1
    for (let c = 0; c < 3; c++) pixels[i * 3 + c] = Math.round(clamp(color[c]! + noise / 255) * 255)
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } })
    .jpeg(JPEG)
    .toBuffer()
}

/** A file of a scene: the ground as a model, the light, or the surroundings. */
export interface SceneFile {
  kind: 'ground' | 'light' | 'sky'
  scene: string
}
export async function sceneBytes({ kind, scene }: SceneFile, isSmall: boolean): Promise<Buffer> {
  const shown = SCENES[scene]!
  if (kind === 'ground') return writeGlb(await shown.ground())
  return kind === 'light' ? lightPicture(shown, isSmall) : skyPicture(shown, isSmall)
}
