/*
 * Builds the meshes of wheels and brakes around the x axis, with the outer side at +x. Round parts
 * are profiles of [x, radius] pairs turned on a lathe. Spokes are cut from a curved disc:
 * `addSpokes` makes a `SurfaceMesh`, cuts it where a spoke function is 0, and hands the remaining
 * triangles to `addTriangles` and `addWallAlongBorder`. These two only need a mesh and a function
 * that places points, so they also work for other surfaces. With `isSmall`, the parts get fewer
 * segments and lose small details.
 */
import { addScaled, clamp, mix, type Point, smax, smin, smootherstep, normalize } from './math'
import { MeshBuilder, roundProfile } from './meshBuilder'
import { SurfaceMesh, type Triangle } from './surfaceMesh'

const TURN = Math.PI * 2

/** Distance function of a rim's spokes, negative on a spoke. `r` is the distance from the center, `t` the angle. */
type Spokes = (r: number, t: number) => number
const straightSpokes = (count: number, width: (r: number) => number, { split = 0, twist = 0 } = {}): Spokes =>
  function spokes(r, t) {
    // With 5 spokes a sector is 72 degrees. `off` is the angle from the middle of the sector,
    // where the spoke lies, so the first spoke is at 36 degrees and not at 0. The second modulo is
    // needed because `%` keeps the sign of negative angles. `twist` turns the spoke further the
    // larger `r` is.
    const sector = TURN / count
    const turned = t + twist * r
    const off = (((turned % sector) + sector) % sector) - sector / 2
    const outwards = clamp((r - 0.05) / 0.2)
    // `split` makes two bars out of one spoke, on both sides of its middle line. For `twin` they
    // are 0.06 from that line at r = 0.25 but only 0.0162 near the hub. `width` is half the width
    // of a bar.
    return Math.abs(Math.abs(r * Math.sin(off)) - split * mix(0.27, 1, outwards)) - width(outwards)
  }

/** The designs of rims. */
export const WHEELS: Record<string, Spokes> = {
  twin: straightSpokes(5, (out) => mix(0.0145, 0.0115, out), { split: 0.06 }),
  star: straightSpokes(5, (out) => mix(0.03, 0.037, out)),
  fine: straightSpokes(15, (out) => mix(0.009, 0.0085, out)),
  turbine: straightSpokes(9, (out) => mix(0.012, 0.021, out), { twist: 3.4 }),
  // Two sets of spokes with opposite twist cross each other. The smooth minimum joins them and
  // rounds the corners where they meet.
  web: (r, t) =>
    smin(
      straightSpokes(10, () => 0.0098, { twist: 3.6 })(r, t),
      straightSpokes(10, () => 0.0098, { twist: -3.6 })(r, t),
      0.006,
    ),
}
export type WheelName = keyof typeof WHEELS

const RADIUS = 0.355
/** Height of the rim's outer surface, by the distance from the center. */
const dish = (r: number) =>
  0.094 - 0.042 * smootherstep(0, 1, clamp((0.25 - r) / 0.2)) + 0.012 * smootherstep(0.07, 0, r)

/** Builds a wheel whose outer side faces +x. Returns its parts by mesh name. */
export function wheel(design: WheelName, isSmall = false): Record<string, MeshBuilder> {
  const sides = isSmall ? 32 : 80
  const tyre = new MeshBuilder().lathe(
    [
      roundProfile(
        [
          [-0.1, 0.262],
          [-0.122, 0.29],
          [-0.122, 0.325],
          [-0.108, 0.35],
          [-0.07, RADIUS],
          [0.07, RADIUS],
          [0.106, 0.35],
          [0.1165, 0.338],
          [0.1185, 0.333],
          [0.117, 0.33],
          [0.1225, 0.312],
          [0.124, 0.308],
          [0.1226, 0.304],
          [0.1225, 0.29],
          [0.125, 0.284],
          [0.1215, 0.279],
          [0.113, 0.274],
          [0.104, 0.268],
        ],
        1,
      ),
    ],
    sides,
  )
  const rim = new MeshBuilder().lathe(
    [
      roundProfile(
        [
          [0.104, 0.272],
          [0.11, 0.2725],
          [0.1125, 0.27],
          [0.112, 0.264],
          [0.1, 0.262],
        ],
        1,
      ),
      [
        [0.111, 0.2635],
        [0.104, 0.2585],
        [0.092, 0.254],
      ],
    ],
    sides,
  )
  const inside = new MeshBuilder().lathe(
    [
      [
        [0.094, 0.2545],
        [0.06, 0.246],
        [0.02, 0.24],
        [-0.11, 0.24],
      ],
    ],
    sides,
  )
  // Adds the front of the spokes to `rim` and their side walls to `inside`, so the two get
  // different materials.
  addSpokes(rim, inside, WHEELS[design]!, isSmall)
  inside.lathe(
    [
      roundProfile([
        [0.055, 0.029],
        [0.064, 0.0285],
        [0.0665, 0.022],
        [0.066, 0.0001],
      ]),
    ],
    isSmall ? 16 : 40,
  )
  // The bolts sit at 36, 108, 180 degrees and so on, the middle angles of five untwisted spokes.
  if (!isSmall) for (let i = 0; i < 5; i++) inside.append(bolt(((i + 0.5) * TURN) / 5))
  return { tyre, tread: tread(isSmall), rim, inside }
}

/** A dark hole of a wheel bolt. */
const bolt = (turn: number) =>
  new MeshBuilder().grid(10, 1, (i, out) => {
    const around = (TURN * i) / 10
    const [y, z] = [
      0.048 * Math.cos(turn) + out * 0.0068 * Math.cos(around),
      0.048 * Math.sin(turn) + out * 0.0068 * Math.sin(around),
    ]
    // Lies 0.0008 in front of the disc, so that the two surfaces don't flicker through each other.
    return [
      [dish(Math.hypot(y, z)) + 0.0008, y, z],
      [1, 0, 0],
    ]
  })

/** Grooves around the tyre, and the blocks at its shoulders. */
function tread(isSmall: boolean): MeshBuilder {
  const part = new MeshBuilder()
  for (const x of [-0.055, -0.018, 0.018, 0.055])
    part.lathe(
      [
        [
          [x - 0.004, RADIUS + 0.0006],
          [x + 0.004, RADIUS + 0.0006],
        ],
      ],
      isSmall ? 24 : 64,
    )
  if (isSmall) return part
  const shoulder = [
    [0.072, RADIUS + 0.0008],
    [0.094, RADIUS - 0.001],
    [0.1065, RADIUS - 0.0052],
    [0.1125, RADIUS - 0.0105],
  ] as const
  for (let i = 0; i < 64; i++)
    for (const side of [1, -1])
      part.grid(3, 1, (row, edge) => {
        const [x, r] = shoulder[row]!
        // Blocks on the second side are shifted by half a step. Each is 0.011 radians wide, and
        // the last term slants it: at x = 0.1125 it has moved on by 0.051, about half the distance
        // to the next block.
        const turn =
          (TURN * (i + (side > 0 ? 0 : 0.5))) / 64 + (edge ? 0.0055 : -0.0055) + (x - 0.07) * 1.2 * side
        const [c, s] = [Math.cos(turn), Math.sin(turn)]
        return [
          [x * side, r * c, r * s],
          [0, c, s],
        ]
      })
  return part
}

/** Cuts the spokes out of a disc, bevels their edges and adds their sides. */
function addSpokes(rim: MeshBuilder, inside: MeshBuilder, design: Spokes, isSmall: boolean) {
  // The surface is where x equals the height of the dish. This is no true distance on slopes, but
  // `projectToSurface` divides by the slope and corrects for that.
  const mesh = new SurfaceMesh((x, y, z) => x - dish(Math.hypot(y, z)))
  const [rings, around] = isSmall ? [6, 40] : [12, 90]
  for (let i = 0; i <= rings; i++)
    for (let j = 0; j < around; j++) {
      // The exponent below 1 places the rings a little closer together towards the outside.
      const r = 0.2555 * (i / rings) ** 0.9
      const t = (TURN * j) / around
      mesh.points.push([dish(r), r * Math.cos(t), r * Math.sin(t)])
      // The outer ring is locked so that `cutAlong` can't pull its points out of the circle.
      if (i === rings) mesh.locked.add(mesh.points.length - 1)
    }
  for (let i = 0; i < rings; i++)
    for (let j = 0; j < around; j++) {
      const [a, b] = [i * around + j, i * around + ((j + 1) % around)]
      const [c, d] = [a + around, b + around]
      // All points of the innermost ring lie at the center, so this triangle would have no area
      // there.
      if (i) mesh.triangles.push([a, c, b])
      mesh.triangles.push([c, d, b])
    }
  const spokes = ([, y, z]: Point) => {
    const r = Math.hypot(y, z)
    // Joins the spokes to a hub of radius 0.066, and the next line joins them to a ring outside
    // 0.2455. Without these, the spokes would be loose bars. The last arguments round the corners.
    const joined = smin(design(r, Math.atan2(z, y)), r - 0.066, 0.03)
    return smin(joined, 0.2455 - r, 0.022)
  }
  // Refines the mesh near the outline before it is cut, so that the cuts follow the curves
  // closely.
  if (!isSmall) mesh.subdivideNear(0.009, (point) => Math.abs(spokes(point)) < 0.008, 2)
  const bevel = 0.0042
  // Cuts along the inner edge of the bevel first, then along the outline. The points of the first
  // cut are locked, so the second one can't move them.
  mesh.cutAlong((point) => spokes(point) + bevel)
  mesh.cutAlong(spokes)
  // After the cuts a triangle lies on one side of the outline, so its centroid is enough to
  // decide.
  const face = mesh.triangles.filter((triangle) => spokes(mesh.centroid(triangle)) < 0)
  addTriangles(rim, mesh, face, (point) => {
    const normal = mesh.normal(point)
    // Goes from 0 at the inner edge of the bevel to 1 at the outline. Halfway, where `spokes` is
    // -0.0021, it is 0.5 and the point is lowered by 0.0015.
    const over = clamp(spokes(point) / bevel + 1)
    if (over < 1e-3) return [point, normal]
    return [
      addScaled(point, [1, 0, 0], -0.003 * over),
      normalize(addScaled(normal, mesh.gradientAlongSurface(spokes, point, normal), over)),
    ]
  })
  // The wall starts 0.003 below the disc, exactly where the bevel ends at the outline, and goes
  // down to 0.05.
  addWallAlongBorder(inside, mesh, face, (point, deep) => [
    addScaled(point, [-1, 0, 0], deep ? 0.05 : 0.003),
    mesh.gradientAlongSurface(spokes, point, [1, 0, 0]),
  ])
}

/** Copies triangles of a surface mesh to a part. */
export function addTriangles(
  part: MeshBuilder,
  mesh: SurfaceMesh,
  triangles: Triangle[],
  place: (point: Point, index: number) => readonly [Point, Point],
) {
  // Maps points of the mesh to vertices of the part. Triangles that share a point share its
  // vertex, and `place` runs once for each point.
  const vertexIndexes = new Map<number, number>()
  const at = (index: number) => {
    let found = vertexIndexes.get(index)
    if (found === undefined) vertexIndexes.set(index, (found = part.add(place(mesh.points[index]!, index))))
    return found
  }
  for (const [a, b, c] of triangles) part.triangle(at(a), at(b), at(c))
}

/** Adds a wall along the border of some triangles. `deep` is 0 at the upper edge of the wall and 1 at the lower one. */
export function addWallAlongBorder(
  part: MeshBuilder,
  mesh: SurfaceMesh,
  triangles: Triangle[],
  place: (point: Point, deep: number) => readonly [Point, Point],
  where: (point: Point) => boolean = () => true,
) {
  const vertexIndexes = new Map<number, number>()
  const at = (index: number) => {
    let found = vertexIndexes.get(index)
    if (found === undefined) {
      const point = mesh.points[index]!
      // The upper and the lower vertex are added right after each other. The triangles below rely
      // on this when they use `a + 1` and `b + 1`.
      vertexIndexes.set(index, (found = part.add(place(point, 0))))
      part.add(place(point, 1))
    }
    return found
  }
  for (const [from, to] of mesh.boundaryEdges(triangles)) {
    // Both ends have to pass, so the wall stops at the last edge that lies fully inside.
    if (!where(mesh.points[from]!) || !where(mesh.points[to]!)) continue
    const [a, b] = [at(from), at(to)]
    part.triangle(a, a + 1, b)
    part.triangle(b, a + 1, b + 1)
  }
}

/**
 * Builds a brake disc and its caliper. The caliper is in front of the axle if `towards` is 1, and behind it if it is
 * -1.
 */
export function brake(towards: 1 | -1, pistons: 4 | 6, isSmall = false): Record<string, MeshBuilder> {
  const sides = isSmall ? 24 : 72
  const disc = new MeshBuilder().lathe(
    [
      [
        [0.006, 0.195],
        [0.01, 0.193],
      ],
      [
        [0.01, 0.193],
        [0.01, 0.115],
      ],
      [
        [0.01, 0.115],
        [0.028, 0.105],
      ],
      [
        [0.028, 0.105],
        [0.028, 0.03],
      ],
      [
        [-0.016, 0.195],
        [0.006, 0.195],
      ],
    ].map((profile) => profile.map(([x, r]) => [x!, r!] as const)),
    sides,
  )
  const holes = new MeshBuilder()
  if (!isSmall)
    for (let i = 0; i < 36; i++) {
      // The holes lie on three circles in turn, with radii 0.135, 0.155 and 0.175. They are flat
      // discs 0.0006 in front of the brake disc, not real openings.
      const turn = (TURN * i) / 36
      const r = 0.135 + 0.02 * (i % 3)
      const middle = [0.0106, r * Math.cos(turn), r * Math.sin(turn)] as const
      holes.grid(6, 1, (k, out) => {
        const t = (TURN * k) / 6
        const radius = out * 0.0035
        return [
          [middle[0], middle[1] + radius * Math.cos(t), middle[2] + radius * Math.sin(t)],
          [1, 0, 0],
        ]
      })
    }
  const caliper = new MeshBuilder()
  const half = pistons === 6 ? 0.52 : 0.42
  const profile = roundProfile([
    [-0.03, 0.207],
    [0.036, 0.205],
    [0.046, 0.185],
    [0.046, 0.135],
    [0.04, 0.122],
    [0, 0.118],
  ])
  const middle = (towards * Math.PI) / 2
  const bulge = (t: number) => {
    const off = Math.abs(t - middle) / half
    // The first term narrows the caliper towards its ends. The second makes one bulge for each
    // piston: with 4 pistons the cosine is 0 at `off` 0.25 and 0.75, on both sides of the middle.
    return 1 - 0.1 * smax(off - 0.75, 0, 0.1) - 0.05 * Math.cos(off * Math.PI * (pistons / 2)) ** 2
  }
  const columns = isSmall ? 8 : 28
  const at = (i: number, j: number): Point => {
    const t = middle + half * ((2 * i) / columns - 1)
    const [x, r] = profile[clamp(j, 0, profile.length - 1)]!
    return [x > 0 ? x * bulge(t) : x, r * Math.cos(t), r * Math.sin(t)]
  }
  caliper.grid(columns, profile.length - 1, (i, j) => {
    // The normal is perpendicular to the line between the neighbours in the profile. At the first
    // and last row the point itself replaces the missing neighbour.
    const [a, b] = [at(i, Math.max(0, j - 1)), at(i, Math.min(profile.length - 1, j + 1))]
    const t = middle + half * ((2 * i) / columns - 1)
    const [ar, br] = [Math.hypot(a[1], a[2]), Math.hypot(b[1], b[2])]
    // Avoids a division by 0 if both neighbours coincide.
    const length = Math.hypot(a[0] - b[0], ar - br) || 1
    const [nx, nr] = [(ar - br) / length, (b[0] - a[0]) / length]
    return [at(i, j), [nx, nr * Math.cos(t), nr * Math.sin(t)]]
  })
  for (const end of [-1, 1]) {
    const t = middle + half * end
    // Tilt the normals outwards. Otherwise the flat ends would reflect only the lamps above.
    const outwards = normalize([0.8, -Math.sin(t) * end, Math.cos(t) * end])
    // Closes an end with a fan from a point inside the profile, at radius 0.16, to its outline.
    caliper.grid(profile.length - 1, 1, (i, j) => [
      j ? at(end < 0 ? 0 : columns, i) : [0, 0.16 * Math.cos(t), 0.16 * Math.sin(t)],
      outwards,
    ])
  }
  return { disc, holes, caliper }
}
