import { type curve, type outline, step } from './blend'
import type { WheelName } from './wheels'

type Outline = Parameters<typeof outline>[0]
/** Heights over the distance around nose or tail from the middle. */
type Stroke = Parameters<typeof curve>[0]

interface Nose {
  headlamp: Outline
  /** Lines of light in the lamps, and the middles of the lenses. */
  strokes: readonly Stroke[]
  lenses: readonly (readonly [place: number, y: number])[]
  /** A dark band between the lamps; an opening with bars. */
  mask?: Outline
  grille?: Outline
  /** The opening at the corner of the bumper. */
  slot: Outline
  /** How far the surface lies back, by the distance from the middle and the height. */
  relief(x: number, y: number): number
  /** Height of the maker's badge. */
  badge: number
}
interface Tail {
  lamp: Outline
  strokes: readonly Stroke[]
}

/** Around the slots, whose blades are an accessory, every nose has the same corners. */
const SLOT: Outline = [
  [0.845, 0.285, 0.012],
  [0.9, 0.285, 0.012],
  [0.945, 0.52, 0.012],
  [0.905, 0.52, 0.012],
]

const NOSES = {
  /** A thin line of light over the whole nose, three lenses on each side. */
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
    mask: [
      [-1, 0.53, 0.01],
      [0.46, 0.53, 0.05],
      [0.63, 0.632, 0.02],
      [-1, 0.655, 0.01],
    ],
    slot: SLOT,
    // The bonnet reaches over a hollow that runs out towards the intake.
    relief: (x, y) =>
      0.036 * step(0.638, 0.62, y) * step(0.44, 0.6, y) * step(0.2 + 0.7 * y, 0.1 + 0.7 * y, x),
    badge: 0.585,
  },
  /** Upright bars between two lamps, each framed by a hook of light. */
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
    slot: SLOT,
    // The grille stands in a shield that leads the nose.
    relief: (x, y) => -0.028 * step(0.66, 0.57, x) * step(0.43, 0.5, y) * step(0.73, 0.66, y),
    badge: 0.585,
  },
  /** A closed nose: eyebrows of light, the lenses below them in the corners. */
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
    slot: [
      [0.735, 0.41, 0.02],
      [0.86, 0.41, 0.02],
      [0.9, 0.55, 0.02],
      [0.735, 0.55, 0.02],
    ],
    // A keel in the middle, between two planes that lie back.
    relief(x, y) {
      const keel = 0.05 + 0.9 * (y - 0.43)
      return 0.03 * step(keel, keel + 0.13, x) * step(0.7, 0.61, y) * step(0.41, 0.48, y) * step(0.8, 0.6, x)
    },
    badge: 0.6,
  },
  /** A dark band from lamp to lamp with two short strokes at each end. */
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
    slot: SLOT,
    // Below the band the bumper steps forward, with hollow cheeks beside the intake.
    relief(x, y) {
      const cheek = 0.34 + 0.7 * (0.6 - y)
      return (
        0.032 * step(0.585, 0.61, y) * step(0.72, 0.69, y) * step(0.8, 0.55, x) +
        0.026 * step(cheek, cheek + 0.12, x) * step(0.84, 0.7, x) * step(0.41, 0.48, y) * step(0.585, 0.53, y)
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
  /** A line over the whole tail, a second one at its ends. */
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
  /** A lamp at each corner, with a frame of light. */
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
  /** A row of upright strokes below a line. */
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

export interface Face {
  nose: keyof typeof NOSES
  tail: keyof typeof TAILS
  wheels: WheelName
  /** Bright frames around the side windows, or black ones. */
  isBright: boolean
}
/** What tells cars of one body apart, by their makers. */
export const FACES = {
  beiyu: { nose: 'line', tail: 'line', wheels: 'twin', isBright: true },
  yunzhan: { nose: 'gate', tail: 'line', wheels: 'fine', isBright: true },
  anlan: { nose: 'brow', tail: 'frame', wheels: 'fine', isBright: true },
  hechuan: { nose: 'gate', tail: 'frame', wheels: 'turbine', isBright: true },
  lingshuo: { nose: 'band', tail: 'comb', wheels: 'star', isBright: false },
  qingyan: { nose: 'brow', tail: 'line', wheels: 'turbine', isBright: false },
  shancheng: { nose: 'band', tail: 'frame', wheels: 'star', isBright: false },
  zhouxing: { nose: 'band', tail: 'line', wheels: 'web', isBright: true },
} as const satisfies Record<string, Face>
export type FaceName = keyof typeof FACES

export function faceOf(name: FaceName) {
  const { nose, tail, ...rest } = FACES[name] as Face
  return { ...rest, nose: NOSES[nose] as Nose, tail: TAILS[tail] as Tail }
}
