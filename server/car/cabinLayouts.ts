import type { Body } from '../shop/cars'
import type { SEAM_PATTERNS } from './distanceField'

type Point = readonly [x: number, y: number, z: number]

/** Parts of a cabin whose design depends on the maker. */
export interface CabinStyle {
  /** Arrangement of the displays. */
  dashboard: 'tablet' | 'panorama' | 'classic' | 'band'
  /** Sport seats have inserts that widen upwards, lounge seats have curved headrests. */
  seats: 'sport' | 'comfort' | 'lounge'
  /** Seam pattern of the seat inserts. */
  seams: (typeof SEAM_PATTERNS)[number]
  /** Shape of the steering wheel's spokes. */
  wheel: 'sport' | 'comfort' | 'lounge'
  vents: 'slots' | 'round' | 'whole'
  /** Slope of the door trim: how many metres it rises per metre towards the front. */
  trimSlope: number
}

const CABIN_STYLES = {
  beiyu: {
    dashboard: 'tablet',
    seats: 'sport',
    seams: 'stripe',
    wheel: 'sport',
    vents: 'slots',
    trimSlope: 0,
  },
  anlan: {
    dashboard: 'panorama',
    seats: 'comfort',
    seams: 'stripe',
    wheel: 'comfort',
    vents: 'slots',
    trimSlope: 0,
  },
  yunzhan: {
    dashboard: 'classic',
    seats: 'lounge',
    seams: 'stripe',
    wheel: 'lounge',
    vents: 'slots',
    trimSlope: 0,
  },
  hechuan: {
    dashboard: 'band',
    seats: 'comfort',
    seams: 'flutes',
    wheel: 'lounge',
    vents: 'round',
    trimSlope: 0.05,
  },
  lingshuo: {
    dashboard: 'tablet',
    seats: 'sport',
    seams: 'quilt',
    wheel: 'comfort',
    vents: 'round',
    trimSlope: 0.07,
  },
  qingyan: {
    dashboard: 'band',
    seats: 'lounge',
    seams: 'flutes',
    wheel: 'sport',
    vents: 'whole',
    trimSlope: 0,
  },
  shancheng: {
    dashboard: 'classic',
    seats: 'comfort',
    seams: 'quilt',
    wheel: 'comfort',
    vents: 'round',
    trimSlope: 0,
  },
  zhouxing: {
    dashboard: 'panorama',
    seats: 'sport',
    seams: 'flutes',
    wheel: 'sport',
    vents: 'whole',
    trimSlope: 0.05,
  },
} satisfies Record<string, CabinStyle>
export type Maker = keyof typeof CABIN_STYLES

export interface Row {
  kind: 'seats' | 'bench'
  z: number
  y: number
  letter: 'q' | 'e' | 's'
  /** How far single seats lean back, in radians. */
  tilt?: number
}

/** Dimensions of a cabin in metres. The car faces -z; the floor is at y = 0, the middle of the car at x = 0. */
export interface CabinLayout extends CabinStyle {
  /** Half widths at the doors and at the roof. */
  width: number
  roofWidth: number
  /** Lower edge of the side windows. */
  belt: number
  roof: number
  /** Where the windscreen meets the dashboard (`cowl`) and the roof (`header`). */
  cowl: number
  header: number
  /** Where the rear window meets the roof (`tail`), and where the car ends (`rear`). */
  tail: number
  rear: number
  /** The rows of seats, each with the height and position of its hip point. */
  rows: Row[]
  /** Positions of the pillars between the side windows. */
  pillars: number[]
  glassRoof: boolean
  cargo: { from: number; to: number; height: number }
  /** Eye positions of the three viewpoints, far enough from the row behind to show it as well. */
  viewpoints: readonly [Point, Point, Point]
}

const CABIN_LAYOUTS: Record<Body, Omit<CabinLayout, keyof CabinStyle>> = {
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
    viewpoints: [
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
    viewpoints: [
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
    viewpoints: [
      [0, 1.13, 0.1],
      [0, 1.08, 0.95],
      [0, 1.08, 1.65],
    ],
  },
}

/** The maker whose cabin style is the default of a body. */
const DEFAULT_MAKERS: Record<Body, Maker> = { sedan: 'beiyu', suv: 'anlan', van: 'yunzhan' }

/** The maker whose cabin style a car has. Returns undefined if that is the default style of its body. */
export const cabinMakerOf = (body: Body, brand: string | undefined): Maker | undefined =>
  brand && brand in CABIN_STYLES && brand !== DEFAULT_MAKERS[body] ? (brand as Maker) : undefined

export const layoutOf = (body: Body, maker = DEFAULT_MAKERS[body]): CabinLayout => ({
  ...CABIN_LAYOUTS[body],
  ...CABIN_STYLES[maker],
})

/** Distance from the cowl to the front mats. */
export const MAT_START = 0.3
/** Distances from a row's hip points to its front edge and to the back of its upright seats. */
export const SEAT = { front: 0.49, back: 0.21 } as const
/** Visible length of the mats in front of a front seat that was slid back, and in front of the rows behind it. */
const VISIBLE_MAT = { front: 0.68, behind: 0.5 } as const

/** The cabin for pictures of the floor: seats are upright and far enough apart to show all mats. */
export function withSeatsApart(layout: CabinLayout): CabinLayout {
  let z = layout.cowl + MAT_START + VISIBLE_MAT.front + SEAT.front
  const next = () => (z += SEAT.back + VISIBLE_MAT.behind + SEAT.front)
  return { ...layout, rows: layout.rows.map((row, i) => ({ ...row, tilt: 0.16, z: i ? next() : z })) }
}
