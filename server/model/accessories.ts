/*
 * Builds the add-on parts of a car, such as fronts, wings, mirrors and lips, as meshes fitted to a
 * given body. `kitParts` picks a builder from `KITS`, which asks for meshes by name and fills them
 * with bars, blocks and grids placed on the body's surface. Builders model only the side with
 * positive x; the other half is mirrored afterwards. Forward is negative z and up is positive y,
 * so a builder's offsets must follow these signs.
 */
import { addScaled, clamp, findRoot, mix, type Point, normalize } from './math'
import { withMirroredHalf, partGetter, type Parts, samplePoints, bodyPositions } from './parts'
import { planarUv, MeshBuilder } from './meshBuilder'
import type { Shape } from './shape'

type BuildKit = (part: (name: string) => MeshBuilder, shape: Shape) => void

/** Points along the nose at the height `y`, from the middle outwards, moved forward by `ahead`. */
const noseLine = (shape: Shape, y: number, ahead: number, to = 1.02) => {
  // The direction leans outwards with x, so the line also widens towards the corners: at x = 0.8
  // it is about [0.37, 0, -0.93]. A negative `ahead` sets the line back into the body.
  const { pointAround } = bodyPositions(shape)
  return samplePoints(40, (t) => {
    const point = pointAround(to * t, y, -1)
    return addScaled(point, normalize([point[0] * 0.5, 0, -1]), ahead)
  })
}

/** Slim mirrors on thin arms. `housing` is the name of its mesh. */
const slimMirror =
  (name: string, housing: string): BuildKit =>
  (part) => {
    // Tapers the housing outwards. At x = 1.10 `out` is 1: the height shrinks to 65 %, the middle
    // rises by 0.012 and the tip moves back by 0.05. Limiting z to -0.77 cuts the rear side flat
    // for the glass.
    const pointed = ([x, y, z]: Point): Point => {
      const out = clamp((x - 0.87) / 0.23)
      return [x, 1.075 + (y - 1.075) * (1 - 0.35 * out) + 0.012 * out, Math.min(z, -0.77) + 0.05 * out]
    }
    part(`${name}/${housing}`).roundedBlock([0.985, 1.075, -0.81], [0.12, 0.048, 0.075], 3.4, pointed, 44, 22)
    // The glass needs the same taper as the housing, or their outlines would part. Its center lies
    // 0.002 behind the flat cut.
    part(`${name}/mirrors`).roundedBlock([0.985, 1.075, -0.768], [0.105, 0.04, 0.006], 4.5, ([x, y, z]) => {
      const out = clamp((x - 0.87) / 0.23)
      return [x, 1.075 + (y - 1.075) * (1 - 0.35 * out) + 0.012 * out, z + 0.05 * out]
    })
    part(`${name}/feet`).bar(
      [
        [0.73, 0.955, -0.8],
        [0.86, 1.0, -0.8],
        [0.95, 1.045, -0.8],
      ],
      0.03,
      0.008,
      12,
    )
  }

/** Accessories that replace original parts of the car. Part names are "group/mesh", with one mesh for each material. */
export const KITS = {
  /** A lower front with a blade that stands forward. */
  front_sport: (part, shape) => {
    part('front_sport/carBody_color').bar(noseLine(shape, 0.235, -0.004), 0.034, 0.02, 16)
    part('front_sport/front_blade').bar(noseLine(shape, 0.195, 0.012), 0.05, 0.006, 12)
    addGrilleBars(part('front_sport/front_bars'), shape, [0.3, 0.345, 0.39], 0.004)
    for (const place of [0.35, 0.62, 0.9]) {
      const { pointAround } = bodyPositions(shape)
      part('front_sport/front_blade').bar(
        samplePoints(4, (t) => addScaled(pointAround(place, mix(0.19, 0.25, t), -1), [0, 0, -1], 0.03)),
        0.004,
        0.02,
        8,
      )
    }
  },
  /** A lower front with upright bars. */
  front_upright: (part, shape) => {
    // Starts beside the middle, not on it, so that the mirrored half adds a second bar instead of
    // one in the same place.
    for (let x = 0.02; x < 0.56; x += 0.045) {
      const line = samplePoints(6, (t): Point => {
        const y = mix(0.272, 0.41, t)
        // The root is the z at which the body's surface lies at this x and y. Adding 0.03 sets the
        // bar behind it.
        return [x, y, findRoot((z) => shape.surface(x, y, z), 0, -3) + 0.03]
      })
      part('front_upright/front_bars').bar(line, 0.006, 0.006, 8)
    }
    part('front_upright/carBody_color').bar(noseLine(shape, 0.23, -0.006), 0.03, 0.016, 16)
  },
  /** A rear wing on two feet. It is lower if it stands on a roof. */
  wing: (part, shape) => {
    const { tailEdge } = bodyPositions(shape)
    const [, height, back] = tailEdge(0)
    const [half, above, plate] = shape.design.isUpright ? [0.58, 0.075, 0.018] : [0.74, 0.17, 0.036]
    // The fourth power keeps the wing level and bends it down near the tip: 0.00125 at half way,
    // 0.02 at the end.
    const wing = samplePoints(32, (t): Point => [
      half * t,
      height + above - 0.02 * t ** 4,
      back - 0.05 - 0.03 * t * t,
    ])
    part('wing/carBody_color').bar(wing, 0.115, 0.011, 20)
    part('wing/wing_feet').roundedBlock(
      [half, height + above + 0.011 - plate, back - 0.08],
      [0.005, plate, 0.122],
      6,
    )
    // Each foot has two struts, the second 0.02 further forward. They start 0.01 below the tail
    // edge, so no gap shows, and lean forward as they rise.
    for (const lean of [0, 0.02])
      part('wing/wing_feet').bar(
        samplePoints(6, (t): Point => [
          0.4,
          mix(tailEdge(0.4)[1] - 0.01, height + above - 0.005, t),
          back - 0.1 - lean - 0.03 * t,
        ]),
        0.006,
        0.035,
        10,
      )
  },
  ducktail: (part, shape) => {
    const { tailEdge } = bodyPositions(shape)
    // The lift stays almost full over most of the width and falls to 0 at t = 1, where the spoiler
    // runs into the tail edge.
    const line = samplePoints(32, (t) => addScaled(tailEdge(0.74 * t), [0, 0.4, 0.2], 0.045 * (1 - t ** 6)))
    part('ducktail/carBody_color').bar(line, 0.05, 0.02, 16)
  },
  mirror_slim: slimMirror('mirror_slim', 'caps'),
  /** The same mirrors with the body's paint. */
  mirror_painted: slimMirror('mirror_painted', 'carBody_color'),
  lip_blade: (part, shape) => {
    part('lip_blade/lip').bar(noseLine(shape, 0.196, 0.026), 0.055, 0.006, 12)
    const { pointAround } = bodyPositions(shape)
    // Closes the blade with an upright piece at 1.02, where `noseLine` ends by default.
    part('lip_blade/lip').bar(
      samplePoints(6, (t) => addScaled(pointAround(1.02, mix(0.19, 0.26, t), -1), [0.4, 0, -0.6], 0.02)),
      0.03,
      0.006,
      10,
    )
  },
  lip_wide: (part, shape) => {
    part('lip_wide/lip').bar(noseLine(shape, 0.205, 0.008), 0.045, 0.014, 14)
    part('lip_wide/lip_line').bar(noseLine(shape, 0.219, 0.05, 0.98), 0.003, 0.003, 6)
  },
  /** Two blades along the edges of the corner intake. */
  knives: (part, shape) => {
    const { pointAround, normal } = bodyPositions(shape)
    const rows = 28
    for (const place of [0.838, 0.906])
      part('knives/blades').grid(rows, 12, (i, j) => {
        const t = i / rows
        const foot = pointAround(place + 0.052 * t, mix(0.255, 0.55, t), -1)
        const out = normal(foot)
        const aside = normalize([-out[2], 0, out[0]])
        // Thickness swells from 15 % at both ends to full size in the middle, so the blade runs
        // out in points.
        const full = 0.15 + 0.85 * Math.sin(Math.PI * t) ** 0.5
        const [wide, high] = [0.011 * full, 0.016 * full]
        const turn = (Math.PI * 2 * j) / 12
        const [c, s] = [Math.cos(turn), Math.sin(turn)]
        // The cross-section is an ellipse. Its normal needs the two radii swapped; the direction
        // from the center would shade the flat sides wrongly.
        return [
          addScaled(addScaled(foot, aside, wide * c), out, high * s),
          normalize(addScaled(addScaled([0, 0, 0], aside, high * c), out, wide * s)),
        ]
      })
  },
} satisfies Record<string, BuildKit>
export type KitName = keyof typeof KITS

function addGrilleBars(part: MeshBuilder, { surface }: Shape, heights: number[], thick: number) {
  for (const y of heights)
    part.bar(
      samplePoints(16, (t): Point => {
        // Higher bars are shorter: the half width is about 0.645 at y = 0.3 and 0.586 at 0.39.
        const x = (0.675 - (y - 0.255) * 0.66) * t
        return [x, y, findRoot((z) => surface(x, y, z), 0, -3) + 0.03]
      }),
      0.02,
      thick,
      8,
    )
}

/** Builds an accessory for a body. Fronts include their number plate. */
export function kitParts(name: KitName, shape: Shape): Parts {
  const half: Parts = new Map()
  ;(KITS[name] as BuildKit)(partGetter(half), shape)
  const parts = withMirroredHalf(half)
  if (name.startsWith('front_')) {
    // The plate spans both sides, so it is added after mirroring.
    const plate = new MeshBuilder().grid(
      1,
      8,
      (down, i) => {
        const x = mix(0.22, -0.22, i / 8)
        // Sampling at 0.6 of x bends the plate less than the body. One height, the plate's middle,
        // serves both edges and keeps it upright.
        const z = findRoot((at) => shape.surface(x * 0.6, 0.405, at), 0, -3)
        return [
          [x, 0.475 - 0.14 * down, z - 0.014],
          [0, 0, -1],
        ]
      },
      planarUv,
    )
    parts.set(`${name}/licence`, plate)
  }
  return parts
}
