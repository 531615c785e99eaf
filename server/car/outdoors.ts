import { SUN } from './light'
import { clamp, mix, norm, smoothstep } from './shapes'

/**
 * The scenery outside the windows: a stone quay on a clear evening, the sea ahead and to the right, houses and trees
 * behind. All colors depend only on the direction. They are linear; 1 is white paper in daylight.
 */

const SUN_FLAT = norm(SUN[0], SUN[2])

/** How close a direction is to the compass direction of the sun, from -1 to 1. */
export const sunSide = (dx: number, dz: number) => (dx * SUN[0] + dz * SUN[2]) / SUN_FLAT

/** A pseudo-random number from 0 to 1 for two integers. */
function hash(x: number, y: number): number {
  let value = (Math.imul(x, 374761393) + Math.imul(y, 668265263)) | 0
  value = Math.imul(value ^ (value >>> 13), 1274126177)
  return ((value ^ (value >>> 16)) >>> 0) / 4294967296
}
function noise(x: number, y: number): number {
  const i = Math.floor(x)
  const j = Math.floor(y)
  const a = (x - i) * (x - i) * (3 - 2 * (x - i))
  const b = (y - j) * (y - j) * (3 - 2 * (y - j))
  const low = hash(i, j) * (1 - a) + hash(i + 1, j) * a
  return low * (1 - b) + (hash(i, j + 1) * (1 - a) + hash(i + 1, j + 1) * a) * b
}
function fractalNoise(x: number, y: number): number {
  let sum = 0
  for (let i = 0, weight = 0.5; i < 5; i++, weight *= 0.5) {
    sum += weight * noise(x, y)
    const turned = 1.6 * y - 1.2 * x + 7.7
    x = 1.6 * x + 1.2 * y + 3.1
    y = turned
  }
  return sum
}

type Color = [r: number, g: number, b: number]
const blend = (to: Color, [r, g, b]: readonly number[], fraction: number) => {
  to[0] = mix(to[0], r!, fraction)
  to[1] = mix(to[1], g!, fraction)
  to[2] = mix(to[2], b!, fraction)
}

export function sky(dx: number, dy: number, dz: number, to: Color) {
  const near = clamp(dx * SUN[0] + dy * SUN[1] + dz * SUN[2], 0, 1)
  const side = 0.5 + 0.5 * sunSide(dx, dz)
  const high = Math.pow(clamp(dy, 0, 1), 0.55)
  to[0] = mix(0.68 + 1.25 * side * side, 0.1, high)
  to[1] = mix(0.79 + 0.5 * side * side, 0.29, high)
  to[2] = mix(0.94 - 0.36 * side, 0.68, high)
  // Clouds lie on a horizontal plane and fade out towards the horizon.
  const far = 1 / (Math.max(0, dy) + 0.09)
  const cloud = fractalNoise(dx * far * 0.85 + 4, dz * far * 0.85)
  const cover = smoothstep(0.5, 0.68, cloud) * smoothstep(0.02, 0.12, dy)
  const sunlit = smoothstep(0.8, 0.52, cloud)
  blend(to, [0.5 + (0.8 + 0.5 * side) * sunlit, 0.5 + 0.72 * sunlit, 0.6 + 0.42 * sunlit], 0.85 * cover)
  const glow = 0.55 * Math.pow(near, 9) + 9 * Math.pow(near, 900)
  to[0] += glow * 1.3
  to[1] += glow
  to[2] += glow * 0.62
}

/** Height of the eyes above the ground, in metres. */
const EYE_HEIGHT = 1.35
/** Vertical planes: x and z of the direction from the car to the plane, and its distance. */
const WALL = [0.6, -0.8, 2.9] as const
const HEDGE = [-0.64, 0.77, 4.3] as const
const TREES = [-0.64, 0.77, 9] as const
const HOUSES = [-0.64, 0.77, 27] as const

/**
 * The point where a ray hits a vertical plane: position along the plane, height above the ground, and length of the
 * ray. Returns undefined if it doesn't hit the plane.
 */
function hitUprightPlane(
  [nx, nz, distance]: readonly [number, number, number],
  dx: number,
  dy: number,
  dz: number,
) {
  const towards = nx * dx + nz * dz
  if (towards < 0.02) return undefined
  const t = distance / towards
  return { along: (nx * dz - nz * dx) * t, height: EYE_HEIGHT + dy * t, t }
}

/** The sea reflects the sky. Its waves look smaller with the distance. */
export function sea(dx: number, dy: number, dz: number, to: Color) {
  const far = 1 / (0.012 - dy)
  const wave = noise(dx * far * 0.5, dz * far * 0.5) - 0.5
  sky(dx, 0.03 - dy * 0.9 + 0.1 * Math.abs(wave), dz, to)
  blend(to, [0.035, 0.15, 0.22], 0.8 - 0.3 * smoothstep(-0.05, 0, dy) + 0.3 * wave)
}
/** Hills, the farthest first: height, the angle at which they begin, and how much haze lies in front of them. */
const HILLS = [
  [0.15, -0.5, 0.74],
  [0.11, -0.12, 0.42],
  [0.065, 0.3, 0.16],
] as const
/**
 * Draws hazy hills along the coast. `riseAt` returns the fraction of its full height that a hill has in this direction.
 */
export function headlands(
  turn: number,
  dy: number,
  side: number,
  to: Color,
  riseAt = (from: number) => smoothstep(from, from + 0.7, turn),
) {
  if (dy < -0.002) return
  for (const [size, from, haze] of HILLS) {
    const rise = riseAt(from)
    const ridge =
      size * rise * (0.55 + 0.9 * fractalNoise(turn * 2.6 + size * 90, 3)) +
      0.004 * noise(turn * 50, size * 50)
    if (!rise || dy > ridge + 0.003) continue
    // Woods and slopes are faintly visible through the haze.
    const slope = 1 + (1.2 - haze) * (fractalNoise(turn * 11, dy * 45 + size * 30) - 0.5)
    const hill = [0.07 + haze * (0.24 + 0.5 * side), 0.12 + haze * (0.36 + 0.18 * side), 0.17 + haze * 0.5]
    blend(
      to,
      hill.map((channel) => channel * slope),
      smoothstep(0.003, -0.003, dy - ridge),
    )
  }
}

function colorAt(dx: number, dy: number, dz: number, to: Color): void {
  const side = 0.5 + 0.5 * sunSide(dx, dz)
  if (dy >= 0) sky(dx, dy, dz, to)
  else {
    sea(dx, dy, dz, to)
    const far = 3 / (0.012 - dy)
    const glitter =
      Math.pow(clamp(sunSide(dx, dz), 0, 1), 40) * smoothstep(0.02, 0.3, noise(dx * far, dz * far) - 0.45)
    to[0] += 1.6 * glitter
    to[1] += 1.2 * glitter
    to[2] += 0.7 * glitter
  }
  // The hills get higher towards the land.
  headlands(Math.atan2(-dx, -dz), dy, side, to)
  const house = hitUprightPlane(HOUSES, dx, dy, dz)
  if (house && house.height > 0 && Math.abs(house.along) < 80) {
    const { along, height } = house
    const plot = Math.floor(along / 17)
    const tall = 6.3 + 3.1 * Math.floor(3 * hash(plot, 1))
    const within = along / 17 - plot
    if (height < tall && within > 0.12) {
      const tone = 0.8 + 0.35 * hash(plot, 2)
      blend(to, [1.15 * tone, 0.93 * tone, 0.74 * tone], 1)
      // Rows of windows below shaded floor slabs.
      const floor = (height / 3.1) % 1
      const isLit = hash(Math.floor(within * 5), Math.floor(height / 3.1) + plot * 9) > 0.75
      if (floor > 0.2 && floor < 0.82 && within > 0.2 && within < 0.92)
        blend(to, isLit ? [1.9, 1.3, 0.7] : [0.3, 0.36, 0.42], 0.9)
      else if (floor >= 0.82 && floor < 0.9) blend(to, [0.4, 0.36, 0.36], 0.8)
    }
  }
  if (dy < 0) ground(dx, dy, dz, side, to)
  const wall = hitUprightPlane(WALL, dx, dy, dz)
  if (wall) {
    const { along, height, t } = wall
    if (height > 0 && height < 0.36 && t < 90) blend(to, [0.2, 0.19, 0.2], 1)
    if (height >= 0.36 && height < 0.46 && t < 90) blend(to, [0.8, 0.66, 0.54], 1)
    // Street lamps along the water.
    const post = along / 14 + 0.5 - Math.round(along / 14 + 0.5)
    if (t < 70 && height > 0.4 && height < 3.4 && Math.abs(post * 14) < 0.05 + 0.003 * t)
      blend(to, [0.12, 0.13, 0.15], 1)
    if (t < 70 && norm(post * 14, height - 3.5) < 0.16) blend(to, [16, 10.5, 5.2], 1)
  }
  const tree = hitUprightPlane(TREES, dx, dy, dz)
  if (tree && Math.abs(tree.along) < 60) {
    const { along, height } = tree
    const row = Math.round(along / 5.2)
    const [a, b] = [along - row * 5.2 + hash(row, 5) - 0.5, height - 4.1 - 1.2 * hash(row, 6)]
    const leaves = norm(a / 1.2, b) - 1.9 + 1.9 * (fractalNoise(along * 0.9, height * 0.9) - 0.5)
    const light = 0.25 + 1.5 * smoothstep(0.3, 0.75, fractalNoise(along * 1.6 + 9, height * 1.6)) + 0.12 * b
    if (Math.abs(a) < 0.12 && height > 0 && b < 0) blend(to, [0.2, 0.15, 0.11], 1)
    blend(to, [0.3 * light, 0.31 * light, 0.09 * light], smoothstep(0.12, -0.12, leaves))
  }
  const hedge = hitUprightPlane(HEDGE, dx, dy, dz)
  if (hedge && hedge.height > 0 && Math.abs(hedge.along) < 40) {
    const { along, height } = hedge
    const light =
      0.3 + 1.1 * smoothstep(0.3, 0.75, fractalNoise(along * 2.2, height * 2.2)) * smoothstep(0, 0.9, height)
    const top = 0.75 + 0.5 * fractalNoise(along * 1.1, 4)
    blend(to, [0.2 * light, 0.24 * light, 0.08 * light], smoothstep(0.05, -0.05, height - top))
  }
}

/** Draws the ground: grass, and pale stone slabs that reflect the sky towards the horizon. */
function ground(dx: number, dy: number, dz: number, side: number, to: Color) {
  const t = EYE_HEIGHT / -dy
  const [x, z] = [dx * t, dz * t]
  if (WALL[0] * x + WALL[1] * z > WALL[2]) return
  const inland = HEDGE[0] * x + HEDGE[1] * z
  if (inland > HEDGE[2]) {
    const light = 0.8 + 0.7 * fractalNoise(x * 0.3, z * 0.3)
    blend(to, [0.27 * light, 0.3 * light, 0.14 * light], 1)
    return
  }
  // Slabs in rows along the quay, with joints between them.
  const [along, across] = [WALL[0] * z - WALL[1] * x, WALL[0] * x + WALL[1] * z]
  const row = Math.floor(across / 0.9)
  const place = along / 1.8 + 0.37 * row
  const slab = hash(Math.floor(place), row)
  const joint = smoothstep(0.4, 0.47, Math.abs(across / 0.9 - row - 0.5))
  const stain = fractalNoise(x * 0.5, z * 0.5)
  const tone = (0.34 + 0.14 * mix(0.5, slab, 1 / (1 + 0.01 * t * t)) + 0.16 * stain) * (1 - 0.3 * joint)
  blend(to, [tone * 1.22, tone * 1.03, tone * 0.84], 1)
  const mirrored = 0.3 * Math.pow(1 + dy, 14)
  blend(to, [0.9 + 0.6 * side, 0.8 + 0.28 * side, 0.76], mirrored * (0.6 + 0.5 * stain))
  // The shadow of the car.
  const shade = smoothstep(2.6, 1, norm(x * 1.5, z * 0.7))
  for (let c = 0; c < 3; c++) to[c]! *= 1 - 0.7 * shade
}

/**
 * The map covers all horizontal directions, and vertically the range from steeply below to steeply above the horizon.
 * Beyond this range, the scenery hardly changes.
 */
const MAP_WIDTH = 1536
const MAP_HEIGHT = 480
const MIN_ELEVATION = -0.72
const STEP = (2 * Math.PI) / MAP_WIDTH
/** Radius of the blur in pixels of the map. The scenery is out of focus, because the camera is focused on the cabin. */
const BLUR = 2

const BLUR_PIXELS = Math.ceil(BLUR)
/** Number of values in a row of a band. Both ends of a row repeat pixels from the other end for the blur. */
const ROW_LENGTH = (MAP_WIDTH + 2 * BLUR_PIXELS) * 3
const offsets: number[] = []
const weights: number[] = []
for (let y = -BLUR_PIXELS; y <= BLUR_PIXELS; y++)
  for (let x = -BLUR_PIXELS; x <= BLUR_PIXELS; x++) {
    const weight = clamp(BLUR + 0.5 - norm(x, y), 0, 1)
    if (weight) {
      offsets.push(y * ROW_LENGTH + x * 3)
      weights.push(weight)
    }
  }
const totalWeight = weights.reduce((sum, weight) => sum + weight, 0)
const BLUR_OFFSETS = Int32Array.from(offsets)
const BLUR_WEIGHTS = Float64Array.from(weights, (weight) => weight / totalWeight)

/**
 * The map is drawn in horizontal bands. Each is drawn when it is first needed, because the whole map takes too long.
 */
const BAND_ROWS = 32
const bands: Float32Array[] = []
/** Draws a band with a disc-shaped blur. It also contains the first row of the next band, for interpolation. */
function drawBand(band: number): Float32Array {
  const top = band * BAND_ROWS - BLUR_PIXELS
  const rows = BAND_ROWS + 1 + 2 * BLUR_PIXELS
  const sharp = new Float32Array(ROW_LENGTH * rows)
  const color: Color = [0, 0, 0]
  for (let y = 0; y < rows; y++) {
    const start = y * ROW_LENGTH
    for (let x = 0; x < MAP_WIDTH; x++) {
      // Sample a random point within the pixel. Otherwise edges would show steps.
      const turn = (x + hash(x, top + y) - 0.5) * STEP - Math.PI
      const rise = MIN_ELEVATION + (top + y + hash(top + y, x) - 0.5) * STEP
      const flat = Math.cos(rise)
      colorAt(Math.sin(turn) * flat, Math.sin(rise), -Math.cos(turn) * flat, color)
      const to = start + (x + BLUR_PIXELS) * 3
      sharp[to] = color[0]
      sharp[to + 1] = color[1]
      sharp[to + 2] = color[2]
    }
    sharp.copyWithin(start, start + MAP_WIDTH * 3, start + (MAP_WIDTH + BLUR_PIXELS) * 3)
    sharp.copyWithin(
      start + (MAP_WIDTH + BLUR_PIXELS) * 3,
      start + BLUR_PIXELS * 3,
      start + 2 * BLUR_PIXELS * 3,
    )
  }
  const result = new Float32Array(MAP_WIDTH * (BAND_ROWS + 1) * 3)
  for (let y = 0, to = 0; y <= BAND_ROWS; y++)
    for (let x = 0; x < MAP_WIDTH; x++, to += 3) {
      const from = (y + BLUR_PIXELS) * ROW_LENGTH + (x + BLUR_PIXELS) * 3
      let r = 0
      let g = 0
      let b = 0
      for (let i = 0; i < BLUR_OFFSETS.length; i++) {
        const at = from + BLUR_OFFSETS[i]!
        const weight = BLUR_WEIGHTS[i]!
        r += weight * sharp[at]!
        g += weight * sharp[at + 1]!
        b += weight * sharp[at + 2]!
      }
      result[to] = r
      result[to + 1] = g
      result[to + 2] = b
    }
  return result
}

/** Writes the color of the scenery in a direction to `to`. The direction is encoded as in a G-buffer. */
export function readOutdoors(u: number, v: number, to: Float32Array): void {
  const x = (u / 65536) * MAP_WIDTH
  const y = clamp(((v / 65535 - 0.5) * Math.PI - MIN_ELEVATION) / STEP, 0, MAP_HEIGHT - 1.001)
  const [i, j] = [x | 0, y | 0]
  const [a, b] = [x - i, y - j]
  const view = (bands[j >> 5] ??= drawBand(j >> 5))
  const low = ((j & 31) * MAP_WIDTH + i) * 3
  const next = (((i + 1) % MAP_WIDTH) - i) * 3
  const up = low + MAP_WIDTH * 3
  for (let c = 0; c < 3; c++)
    to[c] =
      (view[low + c]! * (1 - a) + view[low + next + c]! * a) * (1 - b) +
      (view[up + c]! * (1 - a) + view[up + next + c]! * a) * b
}
