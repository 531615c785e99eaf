import type { Body } from '../shop/cars'

type Point = readonly [x: number, y: number, z: number]

/** Sizes in metres. Ahead is -z; the floor is y = 0, the middle of the car x = 0. */
export interface Plan {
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
  rows: { kind: 'seats' | 'bench'; z: number; y: number; letter: 'q' | 'e' | 's' }[]
  /** Pillars between the side windows. */
  pillars: number[]
  dashboard: 'tablet' | 'panorama' | 'classic'
  /** Shells with the headrest grown on, plain armchairs, or chairs with ears. */
  seats: 'sport' | 'comfort' | 'lounge'
  glassRoof: boolean
  cargo: { from: number; to: number; height: number }
  /** Where the three viewpoints stand. */
  eyes: readonly [Point, Point, Point]
}

export const PLANS: Record<Body, Plan> = {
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
    dashboard: 'tablet',
    seats: 'sport',
    glassRoof: false,
    cargo: { from: 1.14, to: 2.3, height: 0.42 },
    eyes: [
      [0, 0.98, 0.1],
      [0, 0.93, 0.72],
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
    dashboard: 'panorama',
    seats: 'comfort',
    glassRoof: true,
    cargo: { from: 1.2, to: 2.4, height: 0.42 },
    eyes: [
      [0, 1.06, 0.1],
      [0, 1.02, 0.76],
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
    dashboard: 'classic',
    seats: 'lounge',
    glassRoof: false,
    cargo: { from: 2.32, to: 3.3, height: 0.3 },
    eyes: [
      [0, 1.13, 0.1],
      [0, 1.08, 0.95],
      [0, 1.06, 1.95],
    ],
  },
}
