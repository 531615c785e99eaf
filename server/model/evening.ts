import { SUN } from '../car/light'
import { headlands, sea, sky, sunSide } from '../car/outdoors'
import { smoothstep } from '../car/shapes'
import { clamp, dot, type Point, normalize } from './math'
import type { ModelNode } from './glb'
import { GROUND, SCALE } from './measures'
import { MeshBuilder } from './meshBuilder'
import {
  blend,
  type CarScene,
  cloudNoise,
  type Color,
  floor,
  randomAt,
  onGround,
  drawJpeg,
  scaled,
  toScreen,
} from './scenery'

/**
 * A stone pier in the bay that is also visible through the cabins' windows. The car stands at its end, the land is
 * behind. Sizes in metres.
 */
const PIER = { half: 7.4, head: 9.5, corner: 2.5 }
/** Radius of the ground in model units. */
const GROUND_RADIUS = 2300
/**
 * Height of the eyes above the water in metres, which gives the height of the horizon. It is above the camera, so that
 * more of the sea is visible.
 */
const EYE_HEIGHT = 2.8
const RISE = (EYE_HEIGHT * SCALE + GROUND) / GROUND_RADIUS

/** Rotation of the scenery, so that the sun sets beside the car in the editor's first view. */
const TURN = -0.95
const [AHEAD, ASIDE] = [Math.cos(TURN), Math.sin(TURN)]
const color: [number, number, number] = [0, 0, 0]
/** Converts x and z of a direction to the coordinates of the scenery, which faces -z. */
const turned = (x: number, z: number) => [-x * AHEAD + z * ASIDE, -z * AHEAD - x * ASIDE] as const

/** Returns a function that reads the color of the sky at one height. The colors are computed once. */
function skyRing(height: number) {
  const flat = Math.sqrt(1 - height * height)
  const colors = Array.from({ length: 256 }, (_, i): Color => {
    const turn = (2 * Math.PI * i) / 256
    const [dx, dz] = turned(flat * Math.cos(turn), flat * Math.sin(turn))
    sky(dx, height, dz, color)
    return [...color]
  })
  return (x: number, z: number) => {
    const at = (Math.atan2(z, x) / (2 * Math.PI) + 1) * 256
    return blend(colors[(at | 0) % 256]!, colors[((at | 0) + 1) % 256]!, at % 1)
  }
}
const haze = skyRing(0.02)
/** The colors of the sky that a wet floor reflects. */
const mirrored = skyRing(0.17)

/** Sea, sky and the coast behind the car, in the haze of the evening. */
function bay([x, y, z]: Point): Color {
  const rise = y - RISE
  const [dx, dz] = turned(x, z)
  const turn = Math.atan2(-x, -z)
  if (rise < 0) {
    sea(dx, rise, dz, color)
    // The low sun glitters on the waves, which look smaller with the distance.
    const waves = smoothstep(0.45, 0.68, cloudNoise((turn + 4) * 45, Math.log(0.012 - rise) * 26 + 200))
    const glitter = clamp(sunSide(dx, dz)) ** 30 * waves * smoothstep(-0.3, -0.05, rise)
    for (let c = 0; c < 3; c++) color[c]! += [1.5, 1.1, 0.6][c]! * glitter
  } else sky(dx, rise, dz, color)
  const side = 0.5 + 0.5 * sunSide(dx, dz)
  headlands(turn + 4, rise, side, color, (from) =>
    smoothstep(0.78 - 0.4 * from, -0.1 - 0.3 * from, Math.abs(turn)),
  )
  return blend([...color], haze(x, z), 0.5 * Math.exp(-Math.abs(rise) / (rise < 0 ? 0.008 : 0.022)))
}

/** Signed distance to the edge of the pier in metres, negative on the pier. */
function distanceToPier(x: number, z: number) {
  const { half, head, corner } = PIER
  const [a, b] = [Math.abs(x) - half + corner, z - head + corner]
  return Math.hypot(Math.max(a, 0), Math.max(b, 0)) + Math.min(Math.max(a, b), 0) - corner
}

function water(x: number, z: number): Color {
  const far = Math.hypot(x, EYE_HEIGHT, z)
  return bay([x / far, RISE - EYE_HEIGHT / far, z / far])
}

/** The pier of stone slabs with a kerb, which fades into the haze towards the land, and the water around it. */
function ground(x: number, z: number): Color {
  const far = Math.hypot(x, z)
  const off = distanceToPier(x, z)
  if (off > 0) return scaled(water(x, z), 0.45 + 0.55 * smoothstep(0, 1.6, off))
  const row = Math.floor(x / 0.9)
  const along = z / 1.8 + 0.37 * row
  const isKerb = off > -0.55
  const joint = isKerb
    ? Math.max(
        smoothstep(0.49, 0.498, Math.abs(z / 1.2 - Math.floor(z / 1.2) - 0.5)),
        smoothstep(-0.53, -0.55, off),
      )
    : Math.max(
        smoothstep(0.485, 0.497, Math.abs(x / 0.9 - row - 0.5)),
        smoothstep(0.492, 0.499, Math.abs(along - Math.floor(along) - 0.5)),
      )
  const slab = isKerb ? 0.3 : 0.17 + 0.05 * randomAt(along, row)
  const tone = (slab + 0.1 * cloudNoise(x * 0.5, z * 0.5)) * (1 - 0.45 * joint)
  // Small lamps in the kerb, where they hide nothing.
  const lamp = Math.hypot(off + 0.27, z - Math.round(z / 2.4) * 2.4)
  const lit = 5 * smoothstep(0.07, 0.04, lamp) + 0.55 * Math.exp(-lamp * 1.9) * (1 - 0.4 * joint)
  const stone: Color = [tone * 0.9 + lit, tone + 0.62 * lit, tone * 1.02 + 0.3 * lit]
  // The floor reflects more of the sky with the distance.
  const shine = blend(stone, mirrored(x, z), 0.34 * smoothstep(1, 22, far) * (1 - 0.5 * joint))
  return far < 14 ? shine : blend(shine, water(x, z), smoothstep(14, 48, far))
}

/** The color that is visible from the car in a direction. */
function colorAt(direction: Point): Color {
  const [x, y, z] = direction
  if (y >= -0.012) return bay(direction)
  const far = GROUND / SCALE / y
  return ground(x * far, z * far)
}

/**
 * The sun that lights the car. It shines from the other side than the visible sun, which would leave the car's front
 * dark.
 */
const toSun: Point = [-SUN[0], SUN[1], -SUN[2]]
/**
 * The light on the car. The colors of the scenery alone aren't enough: their sun is hardly brighter than the sky, and
 * their stones have no shadow of the car. With them, soft surfaces would look flat, and brown from below.
 */
function light(direction: Point): Color {
  const [r, g, b] = colorAt(direction)
  const up = direction[1]
  const sun = 13 * smoothstep(0.965, 0.985, dot(direction, toSun))
  const above = 1.5 * smoothstep(-0.12, 0.12, up)
  const grey = (r + g + b) / 3
  const stone = 0.42 * (1 - smoothstep(-0.12, 0.12, up))
  return [
    above * r + stone * grey + sun,
    above * g + stone * grey + 0.74 * sun,
    above * b + stone * grey * 1.04 + 0.46 * sun,
  ]
}

/**
 * Converts light of the scenery to screen colors. They are darker and redder than the light, as for eyes that also see
 * the car's lamps. They are also more saturated, because screens show bright colors paler.
 */
function toneMap([r, g, b]: Color): Color {
  const grey = 0.3 * r + 0.6 * g + 0.1 * b
  const strong = (part: number) => Math.max(0, grey + 1.35 * (part - grey))
  return toScreen([0.41 * strong(r), 0.33 * strong(g), 0.35 * strong(b)])
}

/** A separate picture along the horizon, because the sky's picture is too coarse for the waves. */
async function horizon(): Promise<ModelNode> {
  const [low, high] = [GROUND / GROUND_RADIUS, 0.09]
  const at = (turn: number, up: number): Point => [Math.cos(turn), low + (high - low) * up, Math.sin(turn)]
  const part = new MeshBuilder().grid(
    1,
    96,
    (up, i) => {
      const [x, y, z] = at((2 * Math.PI * i) / 96, up)
      return [
        [x * GROUND_RADIUS, y * GROUND_RADIUS, z * GROUND_RADIUS],
        [-x, 0, -z],
      ]
    },
    // Keep a distance to the upper and lower edge of the picture, because textures repeat there.
    (up, turn) => [turn, 0.01 + 0.98 * up],
  )
  const body = await drawJpeg([4096, 256], (u, v) =>
    toneMap(bay(normalize(at(2 * Math.PI * (u + 0.5), 0.5 + v / 0.98)))),
  )
  return { name: 'horizon', part, picture: { body, type: 'image/jpeg' } }
}

export const evening: CarScene = {
  light,
  sky: (direction) => toneMap(bay(direction)),
  backgroundAt(from, ray) {
    const [x, z] = onGround(from, ray)
    return Math.hypot(x, z) < GROUND_RADIUS ? toneMap(ground(x / SCALE, z / SCALE)) : evening.sky(ray)
  },
  async ground() {
    const discs = [
      { radius: GROUND_RADIUS, pixels: 1280 },
      { radius: 480, pixels: 2048 },
    ].map(async ({ radius, pixels }, i) => {
      const wide = (2 * radius) / SCALE
      // The corners of the picture are outside the disc.
      const picture = await drawJpeg(pixels, (x, z) =>
        Math.hypot(x, z) > 0.502 ? [0, 0, 0] : toneMap(ground(x * wide, z * wide)),
      )
      const [disc] = await floor(picture, radius, i * 0.03)
      return { ...disc!, name: `floor_${i}` }
    })
    return Promise.all([...discs, horizon()])
  },
}
