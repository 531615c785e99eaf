import { clamp, type Point } from './blend'
import { GROUND, SCALE } from './car'
import type { ModelNode } from './glb'
import { Part } from './part'
import { blend, type CarScene, cloudy, type Colour, paint, scaled, shown, soft } from './scenery'

/** Half the size of the showroom in metres, and the eye from which its light is gathered. */
const SIZE = { x: 14, z: 18, height: 6.2 }
const EYE = 1.1

/** How much of the ceiling's light falls on a place. */
const glow = (x: number, z: number) => 0.35 + 0.65 * soft(15, 2, Math.hypot(x, z * 0.75))

function ceiling(x: number, z: number): Colour {
  const strip = Math.abs(((((x + 2) % 4) + 4) % 4) - 2)
  if (strip < 0.16 && Math.abs(z) < 14) return [9, 8.8, 8.4]
  // A wide soft sheet over the car draws its roof and bonnet.
  const sheet = soft(2.6, 2.2, Math.abs(x)) * soft(4.6, 4, Math.abs(z))
  return blend([0.07, 0.072, 0.075], [3.4, 3.4, 3.4], sheet * 0.8)
}
function ground(x: number, z: number): Colour {
  const joint = Math.max(
    ...[x, z].map((at) => soft(0.482, 0.497, Math.abs(at / 2 - Math.floor(at / 2) - 0.5))),
  )
  const tone = (0.2 + 0.07 * cloudy(x * 0.7, z * 0.7)) * glow(x, z) * (1 - 0.18 * joint)
  const gleam = 0.035 * soft(0.9, 0, Math.abs(((((x + 2) % 4) + 4) % 4) - 2)) * soft(15, 10, Math.abs(z))
  return [tone + gleam, tone + gleam, tone * 1.02 + gleam]
}
/** Upright slats of wood, lit from above; glass and light on the long side. */
function wall(along: number, up: number, isLong: boolean): Colour {
  const foot = 0.25 + 0.75 * soft(0, 0.4, up)
  const wash = foot * (0.16 + 1.1 * Math.exp(-(SIZE.height - up) * 0.75) + 0.3 * Math.exp(-up * 1.6))
  if (isLong) {
    // Panels of pale plaster between thin lines of light.
    const panel = along / 3.6 - Math.floor(along / 3.6)
    if (Math.abs(panel - 0.5) > 0.493) return [3.2, 2.9, 2.5]
    return scaled([0.34, 0.33, 0.315], wash * (0.93 + 0.1 * cloudy(along, up)))
  }
  const slat = along / 0.16 - Math.floor(along / 0.16)
  const plank = 0.8 + 0.4 * cloudy(Math.floor(along / 0.16) * 3.1, up * 0.3)
  const round = slat < 0.3 ? 0.12 : 0.65 + 0.35 * Math.sin(((slat - 0.3) / 0.7) * Math.PI)
  return scaled([0.34, 0.2, 0.115], wash * plank * round)
}

/** What a look from the middle of the room meets. */
function look([dx, dy, dz]: Point): Colour {
  const far = Math.min(
    SIZE.x / Math.abs(dx),
    SIZE.z / Math.abs(dz),
    dy > 0 ? (SIZE.height - EYE) / dy : -EYE / (dy || -1e-9),
  )
  const [x, y, z] = [dx * far, EYE + dy * far, dz * far]
  if (y > SIZE.height - 1e-3) return ceiling(x, z)
  if (y < 1e-3) return ground(x, z)
  return Math.abs(x) > SIZE.x - 1e-3 ? wall(z, y, true) : wall(x, y, false)
}

/** One side of the room, seen from within only: whoever looks from outside sees the car. */
async function side(
  name: string,
  pixels: number,
  at: (u: number, v: number) => Point,
  normal: Point,
  colour: (point: Point) => Colour,
): Promise<ModelNode> {
  const part = new Part().net(
    1,
    1,
    (i, j) => {
      const [x, y, z] = at(j, i)
      return [[x * SCALE, y * SCALE + GROUND, z * SCALE], normal]
    },
    (row, column) => [column, row],
  )
  const body = await paint(pixels, (u, v) => shown(colour(at(u + 0.5, v + 0.5))))
  return { name, part, picture: { body, type: 'image/jpeg' } }
}

export const hall: CarScene = {
  light: (direction) => scaled(look(direction), 1.15),
  sky: (direction) => shown(look(direction)),
  ground() {
    const { x, z, height } = SIZE
    const place = (t: number, half: number) => (clamp(t) * 2 - 1) * half
    return Promise.all([
      side(
        'floor',
        2048,
        (u, v) => [place(u, x), 0, place(v, z)],
        [0, 1, 0],
        (p) => ground(p[0], p[2]),
      ),
      side(
        'ceiling',
        1024,
        (u, v) => [place(u, x), height, place(v, z)],
        [0, -1, 0],
        (p) => ceiling(p[0], p[2]),
      ),
      ...[-1, 1].flatMap((end) => [
        side(
          `long_${end}`,
          1024,
          (u, v) => [end * x, v * height, place(u, z)],
          [-end, 0, 0],
          (p) => wall(p[2], p[1], true),
        ),
        side(
          `short_${end}`,
          2048,
          (u, v) => [place(u, x), v * height, end * z],
          [0, 0, -end],
          (p) => wall(p[0], p[1], false),
        ),
      ]),
    ])
  },
}
