import type { Body } from '../shop/cars'
import { bump, curve, mix, type Point, ramp, smax, smin, step } from './blend'
import { type FaceName, faceOf } from './faces'

type Line = Parameters<typeof curve>[0]

/** What makes one body another. Metres; ahead is -z, the ground lies `lift` below y = 0. */
interface Design {
  lift: number
  /** Radii of tyre and wheel arch. */
  wheel: number
  arch: number
  /** Heights of bonnet, belt and boot along the car. */
  deck: Line
  /** The roof line from the windscreen's foot to the tail, and how much its ends are bent in plan. */
  roof: Line
  sweep: Line
  /** Half width of the cabin at the belt, and how much the side windows lean in. */
  cabin: Line
  lean: readonly [slope: number, bend: number]
  /** Where the roof's glass ends, and the rear window begins and ends. */
  glass: readonly [roof: number, rear: number, end: number]
  /** How far nose and tail lie behind their foremost points, by height. */
  nose: Line
  tail: Line
  /** The rear is one upright face from the bumper to the roof. */
  isUpright: boolean
  /** The belt over the doors, above the bonnet line. */
  sill: number
  /** Unpainted edges of the arches and of the sill. */
  isClad: boolean
  /** What is raised above the lamps, and put in between the axles. */
  raised: number
  longer: number
  /** Where the front doors end, at the height of the belt. */
  split: number
}

const LOW_BONNET: Line = [
  [-2.6, 0.6],
  [-2.2, 0.775, 0.4],
  [-1.35, 0.965, 0.5],
  [-0.6, 0.985, 0.5],
  [1.2, 1, 0.5],
  [2, 1.03, 0.3],
  [2.6, 1.06],
]
const HIGH_BONNET: Line = [
  [-2.6, 0.74],
  [-2.25, 0.83, 0.3],
  [-1.3, 0.98, 0.5],
  [-0.6, 0.995, 0.5],
  [1.2, 1, 0.5],
  [2, 1.03, 0.3],
  [2.6, 1.06],
]

const SLOPING_NOSE: Line = [
  [0.1, 0.1],
  [0.27, 0, 0.06],
  [0.67, 0.03, 0.07],
  [0.84, 0.125],
]
const UPRIGHT_NOSE: Line = [
  [0.1, 0.1],
  [0.27, 0, 0.06],
  [0.68, 0.022, 0.08],
  [0.86, 0.06],
]
/** The boot ends in an edge. */
const EDGED_TAIL: Line = [
  [0.1, 0.14],
  [0.4, 0.012, 0.1],
  [0.62, 0, 0.08],
  [0.74, 0.05, 0.1],
  [0.93, 0.055, 0.1],
  [1.06, -0.01],
]

/** It runs up to the roof and leans in by so much a metre. */
const uprightTail = (lean: number): Line => [
  [0.1, 0.14],
  [0.4, 0.012, 0.1],
  [0.62, 0, 0.08],
  [0.74, 0.045, 0.1],
  [0.98, 0.055, 0.14],
  [1.98, 0.055 + lean],
]

const DESIGNS: Record<Body, Design> = {
  sedan: {
    lift: 0,
    wheel: 0.355,
    arch: 0.388,
    deck: LOW_BONNET,
    roof: [
      [-1.99, 0.725],
      [-0.6, 1.428, 0.4],
      [0.1, 1.484, 0.7],
      [1.1, 1.452, 0.8],
      [2.2, 1.04, 0.28],
      [2.52, 0.8],
    ],
    sweep: [
      [-2, 0.26],
      [-0.8, 0.17, 0.5],
      [0.8, -0.06, 0.8],
      [2, -0.14],
    ],
    cabin: [
      [-2.4, 0.78],
      [-1.2, 0.82, 0.5],
      [0.3, 0.842, 0.9],
      [1.4, 0.8, 0.8],
      [2.4, 0.61],
    ],
    lean: [0.44, 0.22],
    glass: [1, 1, 2.06],
    nose: SLOPING_NOSE,
    tail: EDGED_TAIL,
    isUpright: false,
    sill: 0.034,
    isClad: false,
    raised: 0,
    longer: 0,
    split: 0.3,
  },
  suv: {
    lift: 0.075,
    wheel: 0.378,
    arch: 0.418,
    deck: HIGH_BONNET,
    roof: [
      [-1.72, 0.7],
      [-0.5, 1.45, 0.3],
      [0.2, 1.53, 0.7],
      [1.3, 1.52, 0.9],
      [2.6, 1.41],
    ],
    sweep: [
      [-2, 0.26],
      [-0.8, 0.2, 0.5],
      [1, -0.05, 0.8],
      [2, -0.2],
    ],
    cabin: [
      [-2.4, 0.78],
      [-1.2, 0.82, 0.5],
      [0.3, 0.842, 0.9],
      [1.5, 0.826, 0.9],
      [2.4, 0.755],
    ],
    lean: [0.37, 0.16],
    glass: [1.3, 1.88, 2.25],
    nose: UPRIGHT_NOSE,
    tail: uprightTail(0.34),
    isUpright: true,
    sill: 0.07,
    isClad: true,
    raised: 0.1,
    longer: 0,
    split: 0.3,
  },
  van: {
    lift: 0.03,
    wheel: 0.36,
    arch: 0.394,
    deck: LOW_BONNET,
    roof: [
      [-2, 0.73],
      [-0.84, 1.5, 0.4],
      [-0.05, 1.655, 0.7],
      [1.3, 1.66, 0.9],
      [2.6, 1.6],
    ],
    sweep: [
      [-2.2, 0.24],
      [-0.9, 0.2, 0.5],
      [1, -0.04, 0.8],
      [2, -0.08],
    ],
    cabin: [
      [-2.4, 0.79],
      [-1.2, 0.835, 0.5],
      [0.3, 0.856, 0.9],
      [1.6, 0.848, 0.9],
      [2.4, 0.8],
    ],
    lean: [0.25, 0.1],
    glass: [1.3, 1.95, 2.28],
    nose: SLOPING_NOSE,
    tail: uprightTail(0.2),
    isUpright: true,
    sill: 0.06,
    isClad: false,
    raised: 0.1,
    longer: 0.46,
    split: 0.03,
  },
}

const AXLES = { front: -1.5, rear: 1.43 }
/** Plan at the shoulder, and the lines that rule the lower body; the same for all, so the lamps and lids are too. */
const plan = curve([
  [-2.6, 0.83],
  [-1.5, 0.925, 0.8],
  [0, 0.925, 0.9],
  [1.5, 0.935, 0.7],
  [2.6, 0.845],
])
const shoulder = curve([
  [-2.6, 0.735],
  [-1.2, 0.845, 0.6],
  [0.6, 0.885, 0.8],
  [1.6, 0.925, 0.5],
  [2.6, 0.93],
])
const accent = curve([
  [-2.6, 0.3],
  [-1, 0.315, 0.4],
  [1, 0.36, 0.4],
  [2.6, 0.42],
])
const crown = curve([
  [-2.6, 0.05],
  [-1.75, 0.062, 0.5],
  [-0.1, 0, 0.8],
  [1.2, 0, 0.5],
  [2, 0.05, 0.4],
  [2.6, 0.05],
])
/** The two folds on the bonnet. */
const ridge = curve([
  [-2.6, 0.5],
  [-1.2, 0.66, 0.5],
  [2, 0.9],
])
const fold = (z: number) => 0.085 * (1 - step(-1.35, -0.7, z))
export type Shape = ReturnType<typeof shapeOf>

/** One function for the whole surface of a body; its parts are blended, each joint with a radius of its own. */
export function shapeOf(body: Body, maker: FaceName = 'beiyu') {
  const design = DESIGNS[body]
  const { lift, arch, wheel } = design
  const hub = wheel - lift
  const roof = curve(design.roof)
  const deck = curve(design.deck)
  const sweep = curve(design.sweep)
  const cabin = curve(design.cabin)
  const noseProfile = curve(design.nose)
  const tailProfile = curve(design.tail)
  const [slope, bend] = design.lean
  const face = faceOf(maker)
  const { relief } = face.nose

  /** Half width of the lower body. */
  function flank(y: number, z: number): number {
    const above = y - shoulder(z)
    let x = plan(z) + 0.12 * above - 0.78 * ramp(above, 0.03)
    x += 0.235 * ramp(0.62 - y, 0.2) - 0.8 * ramp(accent(z) - y, 0.04)
    // Haunches, and arches that push the whole flank out: lines run over them undisturbed.
    x += 0.022 * bump(z - 1.45, 1) * bump(y - 0.84, 0.4) + 0.012 * bump(z + 1.5, 0.8) * bump(y - 0.78, 0.4)
    const off = z - (z < 0 ? AXLES.front : AXLES.rear)
    const away = Math.sqrt(off * off + (y - hub) * (y - hub))
    return away < arch + 0.3 ? x + 0.115 * ramp(arch + 0.125 - away, 0.11) : x
  }
  const side = (x: number, y: number, z: number) => (Math.abs(x) - flank(y, z)) * 0.95
  const lid = (x: number, y: number, z: number) =>
    (y -
      (deck(z) -
        (crown(z) * x * x) / 0.64 -
        fold(z) * ramp(Math.abs(x) - ridge(z), 0.035) +
        0.014 * bump(z + 1.5, 0.9) * bump(Math.abs(x) - 0.76, 0.3))) *
    0.97
  const nose = (x: number, y: number, z: number) => {
    const square = x * x
    const corner = 0.17 * ramp(Math.abs(x) - 0.6 - 0.25 * (y - 0.43), 0.04)
    const depth = z < -1.9 && y > 0.4 && y < 0.75 ? relief(Math.abs(x), y) : 0
    return -2.375 + 0.15 * square + 0.22 * square * square + corner + noseProfile(y) + depth - z
  }
  const tail = (x: number, y: number, z: number) => {
    const square = x * x
    return z - (2.42 - 0.12 * square - 0.22 * square * square - tailProfile(y))
  }
  const top = (x: number, y: number, z: number) => (y - (roof(z - sweep(z) * x * x) - 0.122 * x * x)) * 0.93
  const pane = (x: number, y: number, z: number) => {
    const above = y - 1
    const foot = 1.4 * ramp(deck(z) - 0.085 - y, 0.045)
    return (Math.abs(x) - (cabin(z) - slope * above - bend * above * above - foot)) * 0.9
  }
  function lower(x: number, y: number, z: number): number {
    let body = smax(side(x, y, z), nose(x, y, z), 0.2)
    // Behind the doors the shoulder is rounder: a sharp one breaks its highlight into dashes.
    body = smax(body, lid(x, y, z), 0.075 + 0.07 * step(-0.4, 1, z))
    body = smax(body, tail(x, y, z), 0.085)
    return smax(body, 0.165 - y, 0.05)
  }
  function upper(x: number, y: number, z: number): number {
    const end = tail(x, y, z)
    // Behind the nose: it would press through from inside.
    const house = smax(top(x, y, z), pane(x, y, z), 0.11)
    const foot = deck(z) - 0.13 - y
    return design.isUpright
      ? Math.max(smax(smax(house, end + 0.01, 0.1), foot - 0.04, 0.2), -2.1 - z)
      : Math.max(house, foot, end + 0.05, -2.1 - z)
  }
  const surface = (x: number, y: number, z: number) => smin(lower(x, y, z), upper(x, y, z), 0.032)

  /** Where windscreen and bonnet meet, from the middle outwards. */
  const joints = Array.from({ length: 222 }, (_, i) => {
    const square = (i * 0.005) ** 2
    let [low, high] = [-2.35, -0.5]
    for (let k = 0; k < 30; k++) {
      const z = (low + high) / 2
      if (roof(z - sweep(z) * square) - 0.122 * square < deck(z) - (crown(z) * square) / 0.64) low = z
      else high = z
    }
    return low
  })
  function joint(x: number): number {
    const at = Math.min(Math.abs(x) / 0.005, 220.99)
    const i = Math.floor(at)
    return mix(joints[i]!, joints[i + 1]!, at - i)
  }

  /** Raises what lies above the lamps and lengthens the doors; wheels and arches stay as they are. */
  function morph([x, y, z]: Point, normal: Point): [Point, Point] {
    const { raised, longer } = design
    const slopeOf = (from: number, to: number, t: number) =>
      (step(from, to, t + 1e-3) - step(from, to, t - 1e-3)) / 2e-3
    const [fromY, toY, fromZ, toZ] = [0.73, 1.02, -0.95, 0.9]
    const [nx, ny, nz] = normal
    const stretched: Point = [
      nx,
      ny / (1 + raised * slopeOf(fromY, toY, y)),
      nz / (1 + longer * slopeOf(fromZ, toZ, z)),
    ]
    const length = Math.hypot(...stretched) || 1
    return [
      [x, y + lift + raised * step(fromY, toY, y), z + longer * (step(fromZ, toZ, z) - 0.5)],
      [stretched[0] / length, stretched[1] / length, stretched[2] / length],
    ]
  }

  return {
    body,
    maker,
    design,
    face,
    axles: AXLES,
    hub,
    roof,
    deck,
    ridge,
    shoulder,
    accent,
    flank,
    side,
    lid,
    nose,
    tail,
    top,
    pane,
    lower,
    upper,
    surface,
    joint,
    morph,
  }
}
