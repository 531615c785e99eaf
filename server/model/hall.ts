import { smoothstep } from '../car/shapes'
import { clamp, mix, type Point } from './math'
import type { ModelNode } from './glb'
import { GROUND, SCALE } from './measures'
import { MeshBuilder } from './meshBuilder'
import { blend, type CarScene, cloudNoise, type Color, drawJpeg, scaled, toScreen } from './scenery'

/**
 * Half the width, half the length and the height of the showroom in metres, and the height from which its light is
 * computed.
 */
const SIZE = { x: 14, z: 18, height: 6.2 }
const EYE = 1.1
/** The fraction of the floor's picture that shows the ten metres around the car. */
const CAR_FRACTION = 0.72
/** The turntable's radius in metres. */
const RING = 3.5

/** Brightness of the ceiling's light at a point of the floor. */
const glow = (x: number, z: number) => 0.35 + 0.65 * smoothstep(15, 2, Math.hypot(x, z * 0.75))

/**
 * Visible lamps are sharp. The light on the car comes from softer lamps, because reflections of narrow lamps would
 * break into dashes at the car's edges.
 */
type Lamps = 'sharp' | 'soft'

function ceiling(x: number, z: number, lamps: Lamps): Color {
  const strip = Math.abs(((((x + 2) % 4) + 4) % 4) - 2)
  const lamp = lamps === 'soft' ? 0.4 * smoothstep(0.75, 0, strip) : Number(strip < 0.16)
  if (lamp > 0.05 && Math.abs(z) < 14) return [9 * lamp, 8.8 * lamp, 8.4 * lamp]
  // A wide soft lamp above the car, which is reflected on roof and bonnet.
  const sheet = smoothstep(2.6, 2.2, Math.abs(x)) * smoothstep(4.6, 4, Math.abs(z))
  const near = 0.03 + 0.14 * Math.exp(-strip * 2.2) * smoothstep(15, 12, Math.abs(z))
  return blend([near, near, near * 0.98], [3.4, 3.4, 3.4], sheet * 0.8)
}
/** The floor: dark polished stone, and a turntable with a ring of light. */
function ground(x: number, z: number): Color {
  const joint = Math.max(
    ...[x, z].map((at) => smoothstep(0.49, 0.498, Math.abs(at / 2.4 - Math.floor(at / 2.4) - 0.5))),
  )
  const far = Math.hypot(x, z)
  const isTable = far < RING
  const stone =
    (isTable ? 0.105 : (0.07 + 0.04 * cloudNoise(x * 0.6, z * 0.6)) * (1 - 0.35 * joint)) * glow(x, z)
  const [r, g, b] = mirrored(x, z)
  const ring = Math.abs(far - RING)
  const lit = 1.1 * smoothstep(0.03, 0.016, ring) + 0.07 * Math.exp(-ring * 4)
  return [stone + r + lit, stone + g + 0.93 * lit, stone * 1.03 + b + 0.82 * lit]
}

/** Reflections of the walls on the floor, for cameras that look over the car. */
function mirrored(x: number, z: number): Color {
  const toLong = SIZE.x / (Math.abs(x) || 1e-9)
  const toShort = SIZE.z / (Math.abs(z) || 1e-9)
  const fraction = smoothstep(7.5, 14, Math.hypot(x, z))
  const off = SIZE.x - Math.abs(x)
  const along = (z * toLong) / 3.6
  const line = Math.exp(-(((along - Math.round(along)) * 3.6) ** 2) / (0.004 + 0.0025 * off * off))
  const plaster = (0.07 + 0.45 * line * Math.exp(-off / 5)) * fraction
  const wood = 0.14 * fraction
  const isWood = smoothstep(-0.06, 0.06, (toLong - toShort) / (toLong + toShort))
  return blend([plaster, 0.97 * plaster, 0.92 * plaster], [wood, wood * 0.6, wood * 0.36], isWood)
}
/** The walls, lit from above: upright wooden slats, and panels with light strips on the long sides. */
function wall(along: number, up: number, isLong: boolean, lamps: Lamps): Color {
  const foot = 0.25 + 0.75 * smoothstep(0, 0.4, up)
  const brightness = foot * (0.16 + 1.1 * Math.exp(-(SIZE.height - up) * 0.75) + 0.3 * Math.exp(-up * 1.6))
  if (isLong) {
    // Pale plaster panels between thin light strips.
    const panel = Math.abs(along / 3.6 - Math.floor(along / 3.6) - 0.5)
    if (lamps === 'sharp' && panel > 0.493) return [3.2, 2.9, 2.5]
    const plaster = scaled([0.34, 0.33, 0.315], brightness * (0.93 + 0.1 * cloudNoise(along, up)))
    return lamps === 'soft' ? blend(plaster, [0.7, 0.64, 0.55], smoothstep(0.42, 0.5, panel)) : plaster
  }
  const slat = along / 0.16 - Math.floor(along / 0.16)
  const plank = 0.8 + 0.4 * cloudNoise(Math.floor(along / 0.16) * 3.1, up * 0.3)
  const round = slat < 0.3 ? 0.12 : 0.65 + 0.35 * Math.sin(((slat - 0.3) / 0.7) * Math.PI)
  return scaled([0.34, 0.2, 0.115], brightness * plank * round)
}

const MIDDLE: Point = [0, EYE, 0]
/** The color that is visible in a direction from a point in the room. */
function colorAt([dx, dy, dz]: Point, lamps: Lamps, [ex, ey, ez] = MIDDLE): Color {
  const far = Math.min(
    (SIZE.x - Math.sign(dx) * ex) / Math.abs(dx),
    (SIZE.z - Math.sign(dz) * ez) / Math.abs(dz),
    dy > 0 ? (SIZE.height - ey) / dy : -ey / (dy || -1e-9),
  )
  const [x, y, z] = [ex + dx * far, ey + dy * far, ez + dz * far]
  if (y > SIZE.height - 1e-3) return ceiling(x, z, lamps)
  if (y < 1e-3) return ground(x, z)
  return Math.abs(x) > SIZE.x - 1e-3 ? wall(z, y, true, lamps) : wall(x, y, false, lamps)
}

/** One side of the room. It is visible only from inside, so that a camera outside the room still sees the car. */
async function side(
  name: string,
  pixels: number,
  at: (u: number, v: number) => Point,
  normal: Point,
  color: (point: Point) => Color,
  steps = [0, 1],
): Promise<ModelNode> {
  const stepAt = (fraction: number) => steps[Math.round(fraction * (steps.length - 1))]!
  const part = new MeshBuilder().grid(
    steps.length - 1,
    steps.length - 1,
    (i, j) => {
      const [x, y, z] = at(steps[j]!, steps[i]!)
      return [[x * SCALE, y * SCALE + GROUND, z * SCALE], normal]
    },
    (row, column) => [stepAt(column), stepAt(row)],
  )
  const body = await drawJpeg(pixels, (u, v) => toScreen(color(at(u + 0.5, v + 0.5))))
  return { name, part, picture: { body, type: 'image/jpeg' } }
}

export const hall: CarScene = {
  light: (direction) => scaled(colorAt(direction, 'soft'), 1.15),
  sky: (direction) => toScreen(colorAt(direction, 'sharp')),
  backgroundAt: ([x, y, z], ray) =>
    toScreen(colorAt(ray, 'sharp', [x / SCALE, (y - GROUND) / SCALE, z / SCALE])),
  ground() {
    const { x, z, height } = SIZE
    const place = (t: number, half: number) => (clamp(t) * 2 - 1) * half
    /** Converts a position in the floor's picture to metres. Most of the picture shows the surroundings of the car. */
    const near = (t: number, half: number) => {
      const off = clamp(t) - 0.5
      const far = Math.abs(off) - CAR_FRACTION / 2
      return (
        Math.sign(off) *
        (far < 0 ? (Math.abs(off) / CAR_FRACTION) * 10 : mix(5, half, far / (0.5 - CAR_FRACTION / 2)))
      )
    }
    return Promise.all([
      side(
        'floor',
        2048,
        (u, v) => [near(u, x), 0, near(v, z)],
        [0, 1, 0],
        (p) => ground(p[0], p[2]),
        [0, (1 - CAR_FRACTION) / 2, (1 + CAR_FRACTION) / 2, 1],
      ),
      side(
        'ceiling',
        1024,
        (u, v) => [place(u, x), height, place(v, z)],
        [0, -1, 0],
        (p) => ceiling(p[0], p[2], 'sharp'),
      ),
      ...[-1, 1].flatMap((end) => [
        side(
          `long_${end}`,
          1024,
          (u, v) => [end * x, v * height, place(u, z)],
          [-end, 0, 0],
          (p) => wall(p[2], p[1], true, 'sharp'),
        ),
        side(
          `short_${end}`,
          2048,
          (u, v) => [place(u, x), v * height, end * z],
          [0, 0, -end],
          (p) => wall(p[0], p[1], false, 'sharp'),
        ),
      ]),
    ])
  },
}
