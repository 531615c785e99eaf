import { SUN } from '../car/light'
import { headlands, sea, sky, sunny } from '../car/place'
import { smooth } from '../car/shapes'
import { clamp, dot, type Point, unit } from './blend'
import type { ModelNode } from './glb'
import { GROUND, SCALE } from './measures'
import { Part } from './part'
import {
  blend,
  type CarScene,
  cloudy,
  type Colour,
  floor,
  grain,
  onGround,
  paint,
  scaled,
  shown,
} from './scenery'

/** A stone mole in the bay that the cabins' windows show: the car has driven out on it, the land lies behind. */
const MOLE = { half: 7.4, head: 9.5, corner: 2.5 }
/** The ground's radius in units of the models. */
const WIDE = 2300
/** The horizon stands as for an eye so many metres above the water, higher than the camera: more of the sea shows. */
const EYES = 2.8
const RISE = (EYES * SCALE + GROUND) / WIDE

/** How far the place is turned, so that the sun goes down beside a car that is seen as the editor first shows it. */
const TURN = -0.95
const [AHEAD, ASIDE] = [Math.cos(TURN), Math.sin(TURN)]
const found: [number, number, number] = [0, 0, 0]
/** The place looks ahead along -z. */
const turned = (x: number, z: number) => [-x * AHEAD + z * ASIDE, -z * AHEAD - x * ASIDE] as const

/** What the sky shows at one height, all around. */
function ring(height: number) {
  const flat = Math.sqrt(1 - height * height)
  const colours = Array.from({ length: 256 }, (_, i): Colour => {
    const turn = (2 * Math.PI * i) / 256
    const [dx, dz] = turned(flat * Math.cos(turn), flat * Math.sin(turn))
    sky(dx, height, dz, found)
    return [...found]
  })
  return (x: number, z: number) => {
    const at = (Math.atan2(z, x) / (2 * Math.PI) + 1) * 256
    return blend(colours[(at | 0) % 256]!, colours[((at | 0) + 1) % 256]!, at % 1)
  }
}
const haze = ring(0.02)
/** What a wet floor mirrors. */
const mirrored = ring(0.17)

/** Sea, sky and the coast behind the car, in the haze of the evening. */
function bay([x, y, z]: Point): Colour {
  const rise = y - RISE
  const [dx, dz] = turned(x, z)
  const turn = Math.atan2(-x, -z)
  if (rise < 0) {
    sea(dx, rise, dz, found)
    // The low sun on the waves, which lie closer the farther away they are.
    const waves = smooth(0.45, 0.68, cloudy((turn + 4) * 45, Math.log(0.012 - rise) * 26 + 200))
    const glitter = clamp(sunny(dx, dz)) ** 30 * waves * smooth(-0.3, -0.05, rise)
    for (let c = 0; c < 3; c++) found[c]! += [1.5, 1.1, 0.6][c]! * glitter
  } else sky(dx, rise, dz, found)
  const side = 0.5 + 0.5 * sunny(dx, dz)
  headlands(turn + 4, rise, side, found, (from) =>
    smooth(0.78 - 0.4 * from, -0.1 - 0.3 * from, Math.abs(turn)),
  )
  return blend([...found], haze(x, z), 0.5 * Math.exp(-Math.abs(rise) / (rise < 0 ? 0.008 : 0.022)))
}

/** Metres from the mole's edge; negative on it. */
function offMole(x: number, z: number) {
  const { half, head, corner } = MOLE
  const [a, b] = [Math.abs(x) - half + corner, z - head + corner]
  return Math.hypot(Math.max(a, 0), Math.max(b, 0)) + Math.min(Math.max(a, b), 0) - corner
}

function water(x: number, z: number): Colour {
  const far = Math.hypot(x, EYES, z)
  return bay([x / far, RISE - EYES / far, z / far])
}

/** Slabs of stone with a kerb, which fade into the haze towards the land, and the water around them. */
function ground(x: number, z: number): Colour {
  const far = Math.hypot(x, z)
  const off = offMole(x, z)
  if (off > 0) return scaled(water(x, z), 0.45 + 0.55 * smooth(0, 1.6, off))
  const row = Math.floor(x / 0.9)
  const along = z / 1.8 + 0.37 * row
  const isKerb = off > -0.55
  const joint = isKerb
    ? Math.max(smooth(0.49, 0.498, Math.abs(z / 1.2 - Math.floor(z / 1.2) - 0.5)), smooth(-0.53, -0.55, off))
    : Math.max(
        smooth(0.485, 0.497, Math.abs(x / 0.9 - row - 0.5)),
        smooth(0.492, 0.499, Math.abs(along - Math.floor(along) - 0.5)),
      )
  const slab = isKerb ? 0.3 : 0.17 + 0.05 * grain(along, row)
  const tone = (slab + 0.1 * cloudy(x * 0.5, z * 0.5)) * (1 - 0.45 * joint)
  // Small lamps lie in the kerb, where they stand in nobody's view.
  const lamp = Math.hypot(off + 0.27, z - Math.round(z / 2.4) * 2.4)
  const lit = 5 * smooth(0.07, 0.04, lamp) + 0.55 * Math.exp(-lamp * 1.9) * (1 - 0.4 * joint)
  const stone: Colour = [tone * 0.9 + lit, tone + 0.62 * lit, tone * 1.02 + 0.3 * lit]
  // The farther away, the more of the sky lies on it.
  const shine = blend(stone, mirrored(x, z), 0.34 * smooth(1, 22, far) * (1 - 0.5 * joint))
  return far < 14 ? shine : blend(shine, water(x, z), smooth(14, 48, far))
}

/** What a look from the car meets. */
function look(direction: Point): Colour {
  const [x, y, z] = direction
  if (y >= -0.012) return bay(direction)
  const far = GROUND / SCALE / y
  return ground(x * far, z * far)
}

/** The photographer's sun: the one over the sea would leave the car's front in the dark. */
const toSun: Point = [-SUN[0], SUN[1], -SUN[2]]
/**
 * The light on the car. A picture shows a sun hardly brighter than the sky around it, and the stones below as if no car
 * stood on them: with that, soft surfaces would be flat, and brown from below.
 */
function light(direction: Point): Colour {
  const [r, g, b] = look(direction)
  const up = direction[1]
  const sun = 13 * smooth(0.965, 0.985, dot(direction, toSun))
  const above = 1.5 * smooth(-0.12, 0.12, up)
  const grey = (r + g + b) / 3
  const stone = 0.42 * (1 - smooth(-0.12, 0.12, up))
  return [
    above * r + stone * grey + sun,
    above * g + stone * grey + 0.74 * sun,
    above * b + stone * grey * 1.04 + 0.46 * sun,
  ]
}

/**
 * The eye that sees the car's lamps sees the place darker than it is, and redder. Screens pale what is bright, so that
 * its colours are stronger here.
 */
function dusk([r, g, b]: Colour): Colour {
  const grey = 0.3 * r + 0.6 * g + 0.1 * b
  const strong = (part: number) => Math.max(0, grey + 1.35 * (part - grey))
  return shown([0.41 * strong(r), 0.33 * strong(g), 0.35 * strong(b)])
}

/** A band along the horizon, where the sky's picture is too coarse for the waves. */
async function horizon(): Promise<ModelNode> {
  const [low, high] = [GROUND / WIDE, 0.09]
  const at = (turn: number, up: number): Point => [Math.cos(turn), low + (high - low) * up, Math.sin(turn)]
  const part = new Part().net(
    1,
    96,
    (up, i) => {
      const [x, y, z] = at((2 * Math.PI * i) / 96, up)
      return [
        [x * WIDE, y * WIDE, z * WIDE],
        [-x, 0, -z],
      ]
    },
    // Just within the picture: it goes on at its other edge.
    (up, turn) => [turn, 0.01 + 0.98 * up],
  )
  const body = await paint([4096, 256], (u, v) =>
    dusk(bay(unit(at(2 * Math.PI * (u + 0.5), 0.5 + v / 0.98)))),
  )
  return { name: 'horizon', part, picture: { body, type: 'image/jpeg' } }
}

export const evening: CarScene = {
  light,
  sky: (direction) => dusk(bay(direction)),
  behind(from, ray) {
    const [x, z] = onGround(from, ray)
    return Math.hypot(x, z) < WIDE ? dusk(ground(x / SCALE, z / SCALE)) : evening.sky(ray)
  },
  async ground() {
    const discs = [
      { radius: WIDE, pixels: 1280 },
      { radius: 480, pixels: 2048 },
    ].map(async ({ radius, pixels }, i) => {
      const wide = (2 * radius) / SCALE
      // The picture's corners lie beyond the disc.
      const picture = await paint(pixels, (x, z) =>
        Math.hypot(x, z) > 0.502 ? [0, 0, 0] : dusk(ground(x * wide, z * wide)),
      )
      const [disc] = await floor(picture, radius, i * 0.03)
      return { ...disc!, name: `floor_${i}` }
    })
    return Promise.all([...discs, horizon()])
  },
}
