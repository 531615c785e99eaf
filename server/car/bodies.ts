import type { Body } from '../shop/cars'
import type { SEAMS } from './field'

type Point = readonly [x: number, y: number, z: number]

/** What tells one maker's cabins from another's. */
export interface Furniture {
  /** The displays. */
  dashboard: 'tablet' | 'panorama' | 'classic' | 'band'
  /** Shells with the headrest grown on, plain armchairs, or chairs with ears. */
  seats: 'sport' | 'comfort' | 'lounge'
  /** How the seats' inserts are sewn. */
  seams: (typeof SEAMS)[number]
  /** The steering wheel's spokes. */
  wheel: 'sport' | 'comfort' | 'lounge'
  vents: 'slots' | 'round' | 'whole'
  /** How much the trim of the doors climbs towards the front, a metre. */
  spear: number
}

const MAKERS = {
  beiyu: { dashboard: 'tablet', seats: 'sport', seams: 'stripe', wheel: 'sport', vents: 'slots', spear: 0 },
  anlan: {
    dashboard: 'panorama',
    seats: 'comfort',
    seams: 'stripe',
    wheel: 'comfort',
    vents: 'slots',
    spear: 0,
  },
  yunzhan: {
    dashboard: 'classic',
    seats: 'lounge',
    seams: 'stripe',
    wheel: 'lounge',
    vents: 'slots',
    spear: 0,
  },
  hechuan: {
    dashboard: 'band',
    seats: 'comfort',
    seams: 'flutes',
    wheel: 'lounge',
    vents: 'round',
    spear: 0.05,
  },
  lingshuo: {
    dashboard: 'tablet',
    seats: 'sport',
    seams: 'quilt',
    wheel: 'comfort',
    vents: 'round',
    spear: 0.07,
  },
  qingyan: { dashboard: 'band', seats: 'lounge', seams: 'flutes', wheel: 'sport', vents: 'whole', spear: 0 },
  shancheng: {
    dashboard: 'classic',
    seats: 'comfort',
    seams: 'quilt',
    wheel: 'comfort',
    vents: 'round',
    spear: 0,
  },
  zhouxing: {
    dashboard: 'panorama',
    seats: 'sport',
    seams: 'flutes',
    wheel: 'sport',
    vents: 'whole',
    spear: 0.05,
  },
} satisfies Record<string, Furniture>
export type Maker = keyof typeof MAKERS

export interface Row {
  kind: 'seats' | 'bench'
  z: number
  y: number
  letter: 'q' | 'e' | 's'
  /** How far single seats lean back, in radians. */
  tilt?: number
}

/** Sizes in metres. Ahead is -z; the floor is y = 0, the middle of the car x = 0. */
export interface Plan extends Furniture {
  /** Half widths at the doors and at the roof. */
  width: number
  roofWidth: number
  /** Lower edge of the side windows. */
  belt: number
  roof: number
  /** Where the windscreen meets the dashboard and the roof. */
  cowl: number
  header: number
  /** Where the rear window leaves the roof and where the car ends. */
  tail: number
  rear: number
  /** Hip points of the rows: height and place along the car. */
  rows: Row[]
  /** Pillars between the side windows. */
  pillars: number[]
  glassRoof: boolean
  cargo: { from: number; to: number; height: number }
  /** Where the three viewpoints stand: far enough from the row behind to see it, too. */
  eyes: readonly [Point, Point, Point]
}

const PLANS: Record<Body, Omit<Plan, keyof Furniture>> = {
  sedan: {
    width: 0.76,
    roofWidth: 0.55,
    belt: 0.8,
    roof: 1.17,
    cowl: -1.36,
    header: -0.5,
    tail: 1.2,
    rear: 2.3,
    rows: [
      { kind: 'seats', z: 0, y: 0.29, letter: 'q' },
      { kind: 'bench', z: 0.93, y: 0.3, letter: 'e' },
    ],
    pillars: [0.31],
    glassRoof: false,
    cargo: { from: 1.14, to: 2.3, height: 0.42 },
    eyes: [
      [0, 0.98, 0.1],
      [0, 0.97, 0.45],
      [0, 0.92, 1.7],
    ],
  },
  suv: {
    width: 0.79,
    roofWidth: 0.62,
    belt: 0.86,
    roof: 1.27,
    cowl: -1.3,
    header: -0.58,
    tail: 1.95,
    rear: 2.4,
    rows: [
      { kind: 'seats', z: 0, y: 0.35, letter: 'q' },
      { kind: 'bench', z: 0.98, y: 0.37, letter: 'e' },
    ],
    pillars: [0.31, 1.32],
    glassRoof: true,
    cargo: { from: 1.2, to: 2.4, height: 0.42 },
    eyes: [
      [0, 1.06, 0.1],
      [0, 1.06, 0.48],
      [0, 1.1, 1.98],
    ],
  },
  van: {
    width: 0.84,
    roofWidth: 0.7,
    belt: 0.88,
    roof: 1.38,
    cowl: -1.32,
    header: -0.66,
    tail: 2.95,
    rear: 3.3,
    rows: [
      { kind: 'seats', z: 0, y: 0.37, letter: 'q' },
      { kind: 'seats', z: 1.12, y: 0.37, letter: 'e' },
      { kind: 'bench', z: 2.1, y: 0.37, letter: 's' },
    ],
    pillars: [0.33, 1.62],
    glassRoof: false,
    cargo: { from: 2.32, to: 3.3, height: 0.3 },
    eyes: [
      [0, 1.13, 0.1],
      [0, 1.08, 0.95],
      [0, 1.08, 1.65],
    ],
  },
}

/** The makers whose cabins the bodies themselves have. */
const OWNERS: Record<Body, Maker> = { sedan: 'beiyu', suv: 'anlan', van: 'yunzhan' }

/** Who furnishes a car's cabin otherwise than its body has it. */
export const furnisherOf = (body: Body, brand: string | undefined): Maker | undefined =>
  brand && brand in MAKERS && brand !== OWNERS[body] ? (brand as Maker) : undefined

export const planOf = (body: Body, maker = OWNERS[body]): Plan => ({ ...PLANS[body], ...MAKERS[maker] })

/** From the cowl to the front mats. */
export const MAT_START = 0.3
/** From a row's hip points to its front edge, and to the back of its upright seats. */
export const SEAT = { front: 0.49, back: 0.21 } as const
/** How long the mats are that lie free before a front seat that was slid back, and before the rows behind it. */
const FREE = { front: 0.68, behind: 0.5 } as const

/** The cabin as its floor is photographed: seats upright and so far apart that all mats lie free between them. */
export function spreadOut(plan: Plan): Plan {
  let z = plan.cowl + MAT_START + FREE.front + SEAT.front
  const next = () => (z += SEAT.back + FREE.behind + SEAT.front)
  return { ...plan, rows: plan.rows.map((row, i) => ({ ...row, tilt: 0.16, z: i ? next() : z })) }
}
