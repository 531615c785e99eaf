/*
 * Computes small exterior details and appends them to mesh builders that the caller supplies;
 * nothing is returned. Positions come from root searches on the shape's functions or from points
 * around the body, so details follow each body's form instead of fixed coordinates. Negative z is
 * the nose and positive z the tail, which is why an `end` of -1 or 1 doubles as a direction. The
 * exported functions do not depend on each other and can run in any order.
 */
import { addScaled, lerpPoints, findRoot, subtract, mix, type Point, normalize } from './math'
import { MARKS, RING } from './badges'
import type { BodySplit } from './splitBody'
import { MeshBuilder } from './meshBuilder'
import { samplePoints, bodyPositions } from './parts'
import type { Shape } from './shape'

/** Adds the bars, lips and blades that accessories can replace, and roof rails, wiper and parking sensors. */
export function addFittings(shape: Shape, { mesh }: BodySplit, part: (name: string) => MeshBuilder) {
  const { surface } = shape
  const { pointAround, pointBelow, tailEdge } = bodyPositions(shape)
  // "Front_master" has the bars in the intake, "Back_master" the lip on the boot.
  for (const y of [0.288, 0.322, 0.356, 0.39])
    part('Front_master/bars').bar(
      samplePoints(16, (t) => {
        // Higher bars are shorter, because the intake's outline narrows upwards: x ends at 0.653
        // for y = 0.288 and at 0.586 for y = 0.39, about 0.025 inside the outline.
        const x = mix(0, 0.675 - (y - 0.255) * 0.66, t)
        return [x, y, findRoot((z) => surface(x, y, z), 0, -3) + 0.035]
      }),
      0.0065,
    )
  part('Back_master/edge').bar(
    samplePoints(24, (t) => addScaled(tailEdge(0.7 * t), [0, 1, 0], 0.004)),
    0.018,
    0.007,
    12,
  )
  part('frontLip/lip').bar(
    samplePoints(40, (t) => {
      // The high power keeps the inward offset near 0.005 along the lip and bends only its end:
      // 0.014 at t = 0.9, 0.045 at t = 1.
      const point = pointAround(0.97 * t, 0.2, -1)
      // The lip ends inside the bumper.
      return addScaled(point, normalize([point[0] * 0.4, 0, -1]), -0.005 - 0.04 * t ** 14)
    }),
    0.03,
    0.007,
    12,
  )
  for (const place of [0.862, 0.905])
    part('airKnife/blades').bar(
      samplePoints(8, (t) => pointBelow(pointAround(place + t * 0.04, mix(0.3, 0.505, t), -1), 0.01)),
      0.004,
      0.004,
      6,
    )

  if (shape.design.hasCladding)
    part('trim/bright').bar(
      samplePoints(28, (t) => {
        const z = mix(-0.28, 1.85, t)
        const height = (x: number) => findRoot((y) => surface(x, y, z), 1.1, 1.9)
        // Height depends on x and the pane's edge on both, so every trial x solves its own height
        // first. The rail runs where the pane distance is -0.045.
        const x = findRoot((at) => shape.pane(at, height(at), z) + 0.045, 0.3, 0.8)
        // Both ends of a roof rail touch the roof.
        return [x, height(x) - 0.004 + 0.034 * (1 - (2 * t - 1) ** 10), z]
      }),
      0.011,
      0.009,
      8,
    )

  // The wiper.
  const onScreen = (x: number, above: number): Point => {
    const height = (z: number) => findRoot((y) => shape.top(x, y, z), 0.7, 1.7)
    // Finds the z at which the lid distance equals `above`, again with a nested search for the
    // height at each trial z.
    const z = findRoot((at) => shape.lid(x, height(at), at) - above, -2.3, -0.6)
    return [x, height(z), z]
  }
  const blade = samplePoints(20, (t) => {
    const point = onScreen(mix(0.6, 0.05, t), 0.03 + 0.018 * Math.sin(Math.PI * t * 0.9))
    return addScaled(point, mesh.normal(point), 0.011)
  })
  part('trim/matt').bar(blade, 0.004, 0.004, 6)
  const foot = onScreen(0.56, 0.004)
  // The index belongs to the 20 steps of the blade. Change both together, or the arm meets the
  // blade elsewhere.
  const arm = blade[10]!
  part('trim/matt').bar(
    [
      addScaled(foot, [0, 1, 0], 0.012),
      addScaled(lerpPoints(foot, arm), [0, 1, 0], 0.014),
      addScaled(arm, [0, 1, 0], 0.008),
    ],
    0.0055,
    0.0055,
    6,
  )
  for (const [place, y, end] of [
    [0.39, 0.465, -1],
    [0.8, 0.475, -1],
    [0.32, 0.56, 1],
    [0.78, 0.545, 1],
  ] as const) {
    const middle = pointAround(place, y, end)
    const normal = mesh.normal(middle)
    const aside = normalize([normal[2], 0, -normal[0]])
    // Removes the normal's share from the vertical, so `aside` and `up` span the plane that
    // touches the body. This needs a normal that is not vertical.
    const up = normalize(subtract([0, 1, 0], addScaled([0, 0, 0], normal, normal[1])))
    part('trim/gap').grid(18, 1, (i, out) => {
      const turn = (Math.PI * 2 * i) / 18
      const r = out ? 0.0118 : 0.01
      const on = addScaled(addScaled(middle, aside, Math.cos(turn) * r), up, Math.sin(turn) * r)
      // The flat circle is projected back to the curved body, then raised by 0.0007 so that it
      // does not coincide with the paint.
      return [addScaled(mesh.projectToSurface(on), normal, 0.0007), normal]
    })
  }
}

/** Adds the bar of a door handle, which lies in its recess. */
export function addHandle(
  part: MeshBuilder,
  { surface }: Shape,
  { mesh, liveryUvAt }: BodySplit,
  place: number,
) {
  // The block is centred on x = 0, so its x arrives as `out`, the distance from the body. The
  // slope of 0.035 roughly follows the tilted outline of the recess.
  const bar = new MeshBuilder().roundedBlock(
    [0, 0.826, place],
    [0.009, 0.0105, 0.098],
    5,
    ([out, y, z]) => {
      const on: Point = [findRoot((x) => surface(x, y, z), 0.3, 1.2), y + 0.035 * (z - place), z]
      return addScaled(on, mesh.normal(on), out + 0.001)
    },
    16,
    8,
  )
  // A separate builder lets this loop set the coordinates of the new bar without touching points
  // that `part` already has.
  bar.points.forEach((point, i) => (bar.uvs[i] = liveryUvAt(point)))
  part.append(bar)
}

const BADGE = 0.046
/** Adds the maker's logo in its ring, on the nose (-1) or the tail (1). */
export function addBadge(
  part: MeshBuilder,
  ground: MeshBuilder,
  { surface, maker, makerDesign }: Shape,
  end: -1 | 1,
  height: number,
) {
  const size = BADGE / RING.wide
  const at = ([u, v]: readonly [number, number]): Point => {
    // Multiplying by `end` mirrors the drawing at the nose, so that it reads correctly from
    // outside at both ends. A positive v goes down.
    const [x, y] = [u * size * end, height - v * size]
    return [x, y, findRoot((z) => surface(x, y, z), 0, 3 * end) + end * 0.002]
  }
  const ring = samplePoints(40, (t) =>
    at([RING.wide * Math.cos(2 * Math.PI * t), RING.high * Math.sin(2 * Math.PI * t)]),
  )
  const rounded = (line: Point[], wide: number, high: number) =>
    part.grid(line.length - 1, 6, (i, j) => {
      // The direction comes from both neighbours, or from one at the ends of the line. Equal
      // neighbours would leave no direction.
      const ahead = subtract(line[Math.min(i + 1, line.length - 1)]!, line[Math.max(i - 1, 0)]!)
      const aside = normalize([-ahead[1], ahead[0], 0])
      // The angle covers only half a circle: j = 0 and 6 are the two sides, j = 3 the ridge. The
      // back stays open towards the body.
      const [c, s] = [Math.cos((Math.PI * j) / 6), Math.sin((Math.PI * j) / 6)]
      return [
        addScaled(addScaled(line[i]!, aside, c * wide), [0, 0, end], s * high),
        normalize([aside[0] * c, aside[1] * c, end * s]),
      ]
    })
  rounded(ring, 0.0026, 0.004)
  if (end < 0 && makerDesign.nose.grille)
    // In front of an open grille, the badge needs a background.
    ground.grid(ring.length - 1, 1, (i, out) => [out ? ring[i]! : at([0, 0]), [0, 0, end]])
  for (const stroke of MARKS[maker]!) rounded(stroke.map(at), 0.0034, 0.005)
}

export function addMirror(part: (name: string) => MeshBuilder) {
  const [mx, my] = [0.97, 1.07]
  const shapeHousing = ([x, y, z]: Point): Point => {
    const out = (x - mx) / 0.115
    const low = Math.max(0, -(y - my) / 0.066)
    const ahead = Math.max(0, -(z + 0.8) / 0.07)
    // `ahead` and `low` grow from 0 at the centre to 1 at the block's limits. At the front, the
    // height shrinks to 78 %. The minimum cuts the rear flat at -0.765, where the glass sits.
    return [
      mx + (x - mx) * (1 - 0.1 * ahead - 0.06 * low),
      my + (y - my) * (1 - 0.22 * ahead ** 2) * (1 - 0.16 * out) + 0.01 * out,
      Math.min(z, -0.765) + 0.035 * Math.max(out, -0.5),
    ]
  }
  // The terms with `out` must match those of the housing, or the glass would no longer fit its
  // opening.
  const shapeGlass = ([x, y, z]: Point): Point => {
    const out = (x - mx) / 0.115
    return [x, my + (y - my) * (1 - 0.16 * out) + 0.01 * out, z + 0.035 * Math.max(out, -0.5)]
  }
  part('Mirror_master/carBody_color').roundedBlock(
    [mx, my, -0.8],
    [0.115, 0.066, 0.07],
    4.2,
    shapeHousing,
    44,
    22,
  )
  part('Mirror_master/mirrors').roundedBlock([mx, my, -0.764], [0.103, 0.056, 0.006], 5, shapeGlass)
  part('Mirror_master/feet').roundedBlock([mx, 1.012, -0.795], [0.095, 0.014, 0.05], 3.5, ([x, y, z]) => {
    const out = (x - mx) / 0.115
    return [x, y + 0.018 * out, z + 0.035 * Math.max(out, -0.5)]
  })
  part('Mirror_master/feet').roundedBlock([0.87, 1.005, -0.79], [0.06, 0.012, 0.028], 2.8, ([x, y, z]) => [
    x,
    y + (x - 0.9) * 0.12,
    z,
  ])
}
