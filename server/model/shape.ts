import type { Body } from '../shop/cars'
import { bump, smoothPolyline, mix, type Point, smoothRamp, smax, smin, smootherstep } from './math'
import { type MakerDesignName, makerDesignOf } from './makerDesigns'

type Polyline = Parameters<typeof smoothPolyline>[0]

/** Dimensions of a body in metres. The car faces -z; the ground is `groundOffset` below y = 0. */
interface Design {
  groundOffset: number
  /** Radii of tyre and wheel arch. */
  wheel: number
  arch: number
  /** Heights of bonnet, belt and boot along the car. */
  deck: Polyline
  /**
   * Height of the roof line from the lower edge of the windscreen to the tail, and how much its ends are curved, seen
   * from above.
   */
  roof: Polyline
  sweep: Polyline
  /** Half width of the cabin at the belt, and how much the side windows lean in. */
  cabin: Polyline
  lean: readonly [slope: number, bend: number]
  /** Where the roof's glass ends, and the rear window begins and ends. */
  glass: readonly [roof: number, rear: number, end: number]
  /** How far nose and tail are set back from their outermost points, by height. */
  nose: Polyline
  tail: Polyline
  /** The rear is one upright surface from the bumper to the roof. */
  isUpright: boolean
  /** Height of the side windows' lower edge above `deck`. */
  sill: number
  /** The body has unpainted edges around the wheel arches and over the sill. */
  hasCladding: boolean
  /** Additional height above the lamps, and additional length between the axles. */
  addedHeight: number
  addedLength: number
  /** Where the front doors end, at the height of the belt. */
  doorSplit: number
}

const LOW_BONNET: Polyline = [
  [-2.6, 0.6],
  [-2.2, 0.775, 0.4],
  [-1.35, 0.965, 0.5],
  [-0.6, 0.985, 0.5],
  [1.2, 1, 0.5],
  [2, 1.03, 0.3],
  [2.6, 1.06],
]
const HIGH_BONNET: Polyline = [
  [-2.6, 0.74],
  [-2.25, 0.83, 0.3],
  [-1.3, 0.98, 0.5],
  [-0.6, 0.995, 0.5],
  [1.2, 1, 0.5],
  [2, 1.03, 0.3],
  [2.6, 1.06],
]

const SLOPING_NOSE: Polyline = [
  [0.1, 0.1],
  [0.27, 0, 0.06],
  [0.67, 0.03, 0.07],
  [0.84, 0.125],
]
const UPRIGHT_NOSE: Polyline = [
  [0.1, 0.1],
  [0.27, 0, 0.06],
  [0.68, 0.022, 0.08],
  [0.86, 0.06],
]
/** A boot with an edge at its end. */
const EDGED_TAIL: Polyline = [
  [0.1, 0.14],
  [0.4, 0.012, 0.1],
  [0.62, 0, 0.08],
  [0.74, 0.05, 0.1],
  [0.93, 0.055, 0.1],
  [1.06, -0.01],
]

/** A tail that continues up to the roof. `lean` is how far it leans forward per metre. */
const uprightTail = (lean: number): Polyline => [
  [0.1, 0.14],
  [0.4, 0.012, 0.1],
  [0.62, 0, 0.08],
  [0.74, 0.045, 0.1],
  [0.98, 0.055, 0.14],
  [1.98, 0.055 + lean],
]

const DESIGNS: Record<Body, Design> = {
  sedan: {
    groundOffset: 0,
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
    hasCladding: false,
    addedHeight: 0,
    addedLength: 0,
    doorSplit: 0.3,
  },
  suv: {
    groundOffset: 0.075,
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
    hasCladding: true,
    addedHeight: 0.1,
    addedLength: 0,
    doorSplit: 0.3,
  },
  van: {
    groundOffset: 0.03,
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
    hasCladding: false,
    addedHeight: 0.1,
    addedLength: 0.46,
    doorSplit: 0.03,
  },
}

const AXLES = { front: -1.5, rear: 1.43 }
/**
 * Half width, shoulder, crease and crown of the lower body, along the car. They are the same for all bodies, so that
 * lamps, bonnet and boot are, too.
 */
const shoulderWidth = smoothPolyline([
  [-2.6, 0.83],
  [-1.5, 0.925, 0.8],
  [0, 0.925, 0.9],
  [1.5, 0.935, 0.7],
  [2.6, 0.845],
])
const shoulder = smoothPolyline([
  [-2.6, 0.735],
  [-1.2, 0.845, 0.6],
  [0.6, 0.885, 0.8],
  [1.6, 0.925, 0.5],
  [2.6, 0.93],
])
const accent = smoothPolyline([
  [-2.6, 0.3],
  [-1, 0.315, 0.4],
  [1, 0.36, 0.4],
  [2.6, 0.42],
])
const crown = smoothPolyline([
  [-2.6, 0.05],
  [-1.75, 0.062, 0.5],
  [-0.1, 0, 0.8],
  [1.2, 0, 0.5],
  [2, 0.05, 0.4],
  [2.6, 0.05],
])
/** The two folds on the bonnet. */
const ridge = smoothPolyline([
  [-2.6, 0.5],
  [-1.2, 0.66, 0.5],
  [2, 0.9],
])
const fold = (z: number) => 0.085 * (1 - smootherstep(-1.35, -0.7, z))
export type Shape = ReturnType<typeof shapeOf>

/** Creates the distance functions of a body. `surface` is the whole surface, in which all parts are blended. */
export function shapeOf(body: Body, maker: MakerDesignName = 'beiyu') {
  const design = DESIGNS[body]
  const { groundOffset, arch, wheel } = design
  const hub = wheel - groundOffset
  const roof = smoothPolyline(design.roof)
  const deck = smoothPolyline(design.deck)
  const sweep = smoothPolyline(design.sweep)
  const cabin = smoothPolyline(design.cabin)
  const noseProfile = smoothPolyline(design.nose)
  const tailProfile = smoothPolyline(design.tail)
  const [slope, bend] = design.lean
  const makerDesign = makerDesignOf(maker)
  const { relief } = makerDesign.nose

  /** Half width of the lower body. */
  function flank(y: number, z: number): number {
    const above = y - shoulder(z)
    let x = shoulderWidth(z) + 0.12 * above - 0.78 * smoothRamp(above, 0.03)
    x += 0.235 * smoothRamp(0.62 - y, 0.2) - 0.8 * smoothRamp(accent(z) - y, 0.04)
    // Haunches, and wheel arches that widen the whole side. Lines continue over them without a break.
    x += 0.022 * bump(z - 1.45, 1) * bump(y - 0.84, 0.4) + 0.012 * bump(z + 1.5, 0.8) * bump(y - 0.78, 0.4)
    const off = z - (z < 0 ? AXLES.front : AXLES.rear)
    const away = Math.sqrt(off * off + (y - hub) * (y - hub))
    return away < arch + 0.3 ? x + 0.115 * smoothRamp(arch + 0.125 - away, 0.11) : x
  }
  // Signed distances to the surfaces that enclose the lower body (sides, bonnet and boot, nose, tail) and the cabin (roof,
  // side windows). They are negative inside.
  const side = (x: number, y: number, z: number) => (Math.abs(x) - flank(y, z)) * 0.95
  const lid = (x: number, y: number, z: number) =>
    (y -
      (deck(z) -
        (crown(z) * x * x) / 0.64 -
        fold(z) * smoothRamp(Math.abs(x) - ridge(z), 0.035) +
        0.014 * bump(z + 1.5, 0.9) * bump(Math.abs(x) - 0.76, 0.3))) *
    0.97
  const nose = (x: number, y: number, z: number) => {
    const square = x * x
    const corner = 0.17 * smoothRamp(Math.abs(x) - 0.6 - 0.25 * (y - 0.43), 0.04)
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
    const foot = 1.4 * smoothRamp(deck(z) - 0.085 - y, 0.045)
    return (Math.abs(x) - (cabin(z) - slope * above - bend * above * above - foot)) * 0.9
  }
  function lower(x: number, y: number, z: number): number {
    let body = smax(side(x, y, z), nose(x, y, z), 0.2)
    // The shoulder is rounder behind the doors. A sharp one would break its highlight into dashes.
    body = smax(body, lid(x, y, z), 0.075 + 0.07 * smootherstep(-0.4, 1, z))
    body = smax(body, tail(x, y, z), 0.085)
    return smax(body, 0.165 - y, 0.05)
  }
  function upper(x: number, y: number, z: number): number {
    const end = tail(x, y, z)
    // The cabin begins behind the nose (z > -2.1). Otherwise it would pierce the nose from inside.
    const cabinBody = smax(top(x, y, z), pane(x, y, z), 0.11)
    const foot = deck(z) - 0.13 - y
    return design.isUpright
      ? Math.max(smax(smax(cabinBody, end + 0.01, 0.1), foot - 0.04, 0.2), -2.1 - z)
      : Math.max(cabinBody, foot, end + 0.05, -2.1 - z)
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

  /**
   * Applies the additional height and length of the design to a point and its normal. Wheels and arches keep their
   * shape.
   */
  function morph([x, y, z]: Point, normal: Point): [Point, Point] {
    const { addedHeight, addedLength } = design
    const slopeOf = (from: number, to: number, t: number) =>
      (smootherstep(from, to, t + 1e-3) - smootherstep(from, to, t - 1e-3)) / 2e-3
    const [fromY, toY, fromZ, toZ] = [0.73, 1.02, -0.95, 0.9]
    const [nx, ny, nz] = normal
    const stretched: Point = [
      nx,
      ny / (1 + addedHeight * slopeOf(fromY, toY, y)),
      nz / (1 + addedLength * slopeOf(fromZ, toZ, z)),
    ]
    const length = Math.hypot(...stretched) || 1
    return [
      [
        x,
        y + groundOffset + addedHeight * smootherstep(fromY, toY, y),
        z + addedLength * (smootherstep(fromZ, toZ, z) - 0.5),
      ],
      [stretched[0] / length, stretched[1] / length, stretched[2] / length],
    ]
  }

  return {
    body,
    maker,
    design,
    makerDesign,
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
