import { type smoothPolyline, type outlineDistance, smootherstep } from './math'
import type { WheelName } from './wheels'

type Outline = Parameters<typeof outlineDistance>[0]
/** Points of a line on nose or tail: distance from the middle, measured around the car, and height. */
type Stroke = Parameters<typeof smoothPolyline>[0]

interface Nose {
  headlamp: Outline
  /** Light strips in the lamps, and centers of the lenses. */
  strokes: readonly Stroke[]
  lenses: readonly (readonly [place: number, y: number])[]
  /** A dark band between the lamps, and an opening with bars. */
  darkBand?: Outline
  grille?: Outline
  /** The opening at the corner of the bumper. */
  cornerIntake: Outline
  /** How far the surface is set back, by the distance from the middle and the height. */
  relief(x: number, y: number): number
  /** Height of the maker's badge. */
  badge: number
}
interface Tail {
  lamp: Outline
  strokes: readonly Stroke[]
}

/** Most designs share this corner intake, because its blades are an accessory. */
const SLOT: Outline = [
  [0.845, 0.285, 0.012],
  [0.9, 0.285, 0.012],
  [0.945, 0.52, 0.012],
  [0.905, 0.52, 0.012],
]

const NOSES = {
  /** A thin light strip across the whole nose, with three lenses on each side. */
  line: {
    headlamp: [
      [-1, 0.64, 0.01],
      [0.5, 0.64, 0.05],
      [0.66, 0.612, 0.05],
      [1.02, 0.668, 0.02],
      [1.1, 0.722, 0.012],
      [0.8, 0.704, 0.08],
      [0.48, 0.664, 0.08],
      [-1, 0.66, 0.01],
    ],
    strokes: [
      [
        [0, 0.653],
        [0.46, 0.653, 0.12],
        [0.8, 0.693, 0.12],
        [1.05, 0.7075],
      ],
    ],
    lenses: [
      [0.6, 0.64],
      [0.7, 0.653],
      [0.8, 0.666],
    ],
    darkBand: [
      [-1, 0.53, 0.01],
      [0.46, 0.53, 0.05],
      [0.63, 0.632, 0.02],
      [-1, 0.655, 0.01],
    ],
    cornerIntake: SLOT,
    // The surface below the bonnet is set back, and comes forward towards the intake.
    relief: (x, y) =>
      0.036 *
      smootherstep(0.638, 0.62, y) *
      smootherstep(0.44, 0.6, y) *
      smootherstep(0.2 + 0.7 * y, 0.1 + 0.7 * y, x),
    badge: 0.585,
  },
  /** Upright bars between two lamps, each with a hook-shaped light strip. */
  gate: {
    headlamp: [
      [0.585, 0.605, 0.012],
      [0.98, 0.63, 0.03],
      [1.09, 0.714, 0.012],
      [0.62, 0.684, 0.012],
    ],
    strokes: [
      [
        [0.63, 0.675],
        [1.06, 0.704],
      ],
      [
        [0.605, 0.614],
        [0.63, 0.675],
      ],
      [
        [0.605, 0.614],
        [0.78, 0.625],
      ],
    ],
    lenses: [
      [0.715, 0.652],
      [0.83, 0.661],
    ],
    grille: [
      [-1, 0.5, 0.01],
      [0.4, 0.5, 0.03],
      [0.53, 0.59, 0.03],
      [0.545, 0.655, 0.02],
      [-1, 0.655, 0.01],
    ],
    cornerIntake: SLOT,
    // The grille is on a shield that stands forward.
    relief: (x, y) =>
      -0.028 * smootherstep(0.66, 0.57, x) * smootherstep(0.43, 0.5, y) * smootherstep(0.73, 0.66, y),
    badge: 0.585,
  },
  /** A closed nose with thin light strips, and the lenses below them in the corners. */
  brow: {
    headlamp: [
      [0.46, 0.662, 0.008],
      [0.8, 0.676, 0.05],
      [1.08, 0.7, 0.01],
      [1.1, 0.724, 0.008],
      [0.8, 0.708, 0.05],
      [0.47, 0.69, 0.008],
    ],
    strokes: [
      [
        [0.48, 0.676],
        [0.8, 0.692, 0.1],
        [1.07, 0.712],
      ],
    ],
    lenses: [
      [0.8, 0.5],
      [0.8, 0.455],
    ],
    cornerIntake: [
      [0.735, 0.41, 0.02],
      [0.86, 0.41, 0.02],
      [0.9, 0.55, 0.02],
      [0.735, 0.55, 0.02],
    ],
    // A ridge in the middle, between two surfaces that are set back.
    relief(x, y) {
      const keel = 0.05 + 0.9 * (y - 0.43)
      return (
        0.03 *
        smootherstep(keel, keel + 0.13, x) *
        smootherstep(0.7, 0.61, y) *
        smootherstep(0.41, 0.48, y) *
        smootherstep(0.8, 0.6, x)
      )
    },
    badge: 0.6,
  },
  /** A dark band from lamp to lamp, with two short light strips at each end. */
  band: {
    headlamp: [
      [-1, 0.622, 0.01],
      [0.62, 0.622, 0.05],
      [1.02, 0.652, 0.02],
      [1.1, 0.718, 0.012],
      [0.62, 0.684, 0.1],
      [-1, 0.684, 0.01],
    ],
    strokes: [
      [
        [0.56, 0.675],
        [0.8, 0.688],
        [1.05, 0.706],
      ],
      [
        [0.56, 0.632],
        [0.8, 0.643],
        [1.0, 0.66],
      ],
    ],
    lenses: [
      [0.66, 0.656],
      [0.76, 0.662],
      [0.86, 0.669],
    ],
    cornerIntake: SLOT,
    // Below the band, the bumper stands forward, with hollows beside the intake.
    relief(x, y) {
      const cheek = 0.34 + 0.7 * (0.6 - y)
      return (
        0.032 * smootherstep(0.585, 0.61, y) * smootherstep(0.72, 0.69, y) * smootherstep(0.8, 0.55, x) +
        0.026 *
          smootherstep(cheek, cheek + 0.12, x) *
          smootherstep(0.84, 0.7, x) *
          smootherstep(0.41, 0.48, y) *
          smootherstep(0.585, 0.53, y)
      )
    },
    badge: 0.653,
  },
} as const satisfies Record<string, Nose>

const ACROSS: Outline = [
  [-1, 0.848, 0.02],
  [0.45, 0.848, 0.2],
  [1.06, 0.836, 0.02],
  [1.1, 0.908, 0.02],
  [0.55, 0.893, 0.2],
  [-1, 0.889, 0.02],
]
const TAILS = {
  /** A light strip across the whole tail, and a second one at its ends. */
  line: {
    lamp: ACROSS,
    strokes: [
      [
        [0, 0.869],
        [0.1, 0.869, 0.1],
        [0.6, 0.881, 0.2],
        [1.06, 0.883],
      ],
      [
        [0.6, 0.858],
        [1.06, 0.859],
      ],
    ],
  },
  /** A lamp at each corner, framed by light strips. */
  frame: {
    lamp: [
      [0.5, 0.845, 0.015],
      [1.05, 0.83, 0.015],
      [1.09, 0.918, 0.015],
      [0.52, 0.902, 0.015],
    ],
    strokes: [
      [
        [0.525, 0.856],
        [1.06, 0.842],
      ],
      [
        [0.525, 0.856],
        [0.54, 0.891],
      ],
      [
        [0.54, 0.891],
        [1.07, 0.907],
      ],
      [
        [0.62, 0.873],
        [1.05, 0.874],
      ],
    ],
  },
  /** A row of upright light strips below a horizontal one. */
  comb: {
    lamp: ACROSS,
    strokes: [
      [
        [0, 0.88],
        [0.55, 0.883],
        [1.06, 0.897],
      ],
      ...[0.66, 0.73, 0.8, 0.87, 0.94, 1.01].map((place): Stroke => [
        [place, 0.85],
        [place + 0.012, 0.877],
      ]),
    ],
  },
} as const satisfies Record<string, Tail>

export interface MakerDesign {
  nose: keyof typeof NOSES
  tail: keyof typeof TAILS
  wheels: WheelName
  /** The frames of the side windows are bright, not black. */
  hasBrightFrames: boolean
}
/** The designs by which makers' cars with the same body differ. */
export const MAKER_DESIGNS = {
  beiyu: { nose: 'line', tail: 'line', wheels: 'twin', hasBrightFrames: true },
  yunzhan: { nose: 'gate', tail: 'line', wheels: 'fine', hasBrightFrames: true },
  anlan: { nose: 'brow', tail: 'frame', wheels: 'fine', hasBrightFrames: true },
  hechuan: { nose: 'gate', tail: 'frame', wheels: 'turbine', hasBrightFrames: true },
  lingshuo: { nose: 'band', tail: 'comb', wheels: 'star', hasBrightFrames: false },
  qingyan: { nose: 'brow', tail: 'line', wheels: 'turbine', hasBrightFrames: false },
  shancheng: { nose: 'band', tail: 'frame', wheels: 'star', hasBrightFrames: false },
  zhouxing: { nose: 'band', tail: 'line', wheels: 'web', hasBrightFrames: true },
} as const satisfies Record<string, MakerDesign>
export type MakerDesignName = keyof typeof MAKER_DESIGNS

export function makerDesignOf(name: MakerDesignName) {
  const { nose, tail, ...rest } = MAKER_DESIGNS[name] as MakerDesign
  return { ...rest, nose: NOSES[nose] as Nose, tail: TAILS[tail] as Tail }
}
