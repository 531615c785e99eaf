/*
 * Turns the implicit surface of a shape into a triangle mesh of its right half. Grids on the side,
 * top, front and back of a box are projected onto the surface, then smoothed so that the triangles
 * become even. Only afterwards is the mesh cut along creases and refined where it curves, since
 * smoothing works on the edge list of the original grids. All steps share the points of one
 * `SurfaceMesh`, and the underside stays open.
 */
import { clamp, findRoot, mix, type Point } from './math'
import type { Shape } from './shape'
import { SurfaceMesh } from './surfaceMesh'

/** A line through the body. The points of the mesh are found by rays from this line to the surface. */
const SPINE = { y: 0.62, from: -1.75, to: 1.8 }

/** Creates a mesh for the right half of a body. Its triangles are even, and edges follow the blends and creases. */
export function createBodyMesh(shape: Shape, isSmall = false): SurfaceMesh {
  const { surface, lower, upper, top, pane, lid, side, shoulder, accent, ridge } = shape
  const mesh = new SurfaceMesh(surface)
  const cell = isSmall ? 0.11 : 0.055
  const highest = Math.max(1.46, shape.roof(0.3) + 0.02)
  const [wide, low, front, back] = [0.95, -0.25, -2.42, 2.42]
  const indexes = new Map<string, number>()
  const isFixed: boolean[] = []
  const edges: [number, number][] = []

  // Starts at the spine point with the nearest z and walks outwards through the box point.
  // `surface` is negative inside the body, so the first step that is not negative brackets the
  // crossing for `findRoot`. The box must not touch the spine, or `length` would be zero.
  function projectFromSpine([x, y, z]: Point): Point {
    const from = clamp(z, SPINE.from, SPINE.to)
    const length = Math.hypot(x, y - SPINE.y, z - from)
    const [dx, dy, dz] = [x / length, (y - SPINE.y) / length, (z - from) / length]
    const at = (t: number): Point => [dx * t, SPINE.y + dy * t, from + dz * t]
    let far = 0.05
    while (surface(...at(far)) < 0 && far < 3) far += 0.05
    return at(findRoot((t) => surface(...at(t)), far - 0.05, far))
  }
  function vertex(box: Point): number {
    // Rounding to 0.00001 gives grid points on a shared box edge the same key, which joins the
    // neighbouring grids without a gap.
    const name = box.map((value) => Math.round(value * 1e5)).join()
    let index = indexes.get(name)
    if (index === undefined) {
      const point = projectFromSpine(box)
      if (box[0] < 1e-9) point[0] = 0
      indexes.set(name, (index = mesh.points.push(point) - 1))
      // The lowest row is the open border of the mesh. Smoothing would pull it inwards, as it has
      // neighbours on one side only.
      isFixed[index] = box[1] <= low + 1e-9
    }
    return index
  }
  function addGrid(across: number, up: number, at: (u: number, v: number) => Point, flipsDiagonal: boolean) {
    const net = Array.from({ length: across + 1 }, (_, i) =>
      Array.from({ length: up + 1 }, (_, j) => vertex(at(i / across, j / up))),
    )
    for (let i = 0; i <= across; i++)
      for (let j = 0; j <= up; j++) {
        const a = net[i]![j]!
        const right = net[i + 1]?.[j]
        const above = net[i]![j + 1]
        if (right !== undefined) edges.push([a, right])
        if (above !== undefined) edges.push([a, above])
        if (right === undefined || above === undefined) continue
        const far = net[i + 1]![j + 1]!
        // The diagonal runs from `a` to `far` in both cases. The flag reverses the turn order of
        // both triangles, so that each of the four grids faces outwards.
        const [b, d] = flipsDiagonal ? [above, right] : [right, above]
        mesh.triangles.push([a, b, far], [a, far, d])
      }
  }
  // With a cell of 0.055 and a height of 1.46, this gives 88 cells along, 24 up and 17 across. The
  // divisor 1.28 makes cells taller than they are long.
  const [along, up, across] = [(back - front) / cell, (highest - low) / 1.28 / cell, wide / cell].map(
    Math.round,
  ) as Point
  addGrid(along, up, (u, v) => [wide, mix(low, highest, v), mix(front, back, u)], true)
  addGrid(along, across, (u, v) => [mix(0, wide, v), highest, mix(front, back, u)], false)
  addGrid(across, up, (u, v) => [mix(0, wide, u), mix(low, highest, v), front], true)
  addGrid(across, up, (u, v) => [mix(0, wide, u), mix(low, highest, v), back], false)

  for (let pass = 0; pass < 12; pass++) smoothPoints(mesh, edges, isFixed)

  // Cuts along the zero line of a function and along parallels at the given offsets, which leaves
  // narrow strips beside a crease. The limit of 0.15 keeps cuts away from distant places where the
  // function also reaches zero. A small mesh gets the central cut only.
  const cutNear = (line: (point: Point) => number, offsets: number[], where: (point: Point) => boolean) => {
    for (const offset of isSmall ? [0] : offsets)
      mesh.cutAlong(
        (point) => line(point) - offset,
        (point) => where(point) && Math.abs(line(point)) < 0.15,
      )
  }
  cutNear(
    ([, y, z]) => y - shoulder(z),
    [0, -0.015, 0.015, -0.03, 0.03, 0.048],
    ([x, , z]) => x > 0.55 && z > -2.1 && z < 2.25,
  )
  cutNear(
    ([, y, z]) => y - accent(z),
    [0, -0.02, 0.02, -0.045, 0.045],
    ([x, , z]) => x > 0.6 && Math.abs(z) < 2,
  )
  cutNear(
    (p) => top(...p) - pane(...p),
    [0, -0.025, 0.025, -0.055, 0.055],
    ([, y, z]) => y > 1 && z < 2,
  )
  // The hollow line between the cabin and the lower body.
  cutNear(
    (p) => lower(...p) - upper(...p),
    [0, -0.014, 0.014, -0.03, 0.03],
    ([, y, z]) => y > 0.88 && y < 1.2 && z < 2.1,
  )
  cutNear(
    ([x, , z]) => x - ridge(z),
    [0, -0.018, 0.018, -0.035, 0.035],
    (p) => p[1] > 0.6 && p[2] < -0.75 && p[2] > -2.3 && Math.abs(lid(...p)) < 0.03,
  )
  cutNear(
    (p) => lid(...p) - side(...p),
    [0, -0.022, 0.022, -0.05, 0.05],
    ([x, y, z]) => x > 0.5 && y > 0.6 && y < 1.05 && z > -2.1 && z < 2.2,
  )
  // A slanted line on the nose: x is 0.6 at a height of 0.43 and 0.65 at 0.63.
  cutNear(
    ([x, y]) => x - 0.6 - 0.25 * (y - 0.43),
    [0, -0.02, 0.02, -0.04, 0.04],
    ([, y, z]) => z < -1.95 && y < 0.75 && y > 0.1,
  )
  if (!isSmall) {
    for (let i = 0; i < 4; i++) mesh.subdivideCurved(9, 0.58, 0.008, ([, y]) => y > 0.22)
    for (let i = 0; i < 2; i++)
      mesh.subdivideCurved(9, 0.27, 0.012, ([, y, z]) => y > 1.03 && z > -1.2 && z < 2)
    for (let i = 0; i < 2; i++)
      mesh.subdivideCurved(9, 0.3, 0.01, ([x, y, z]) => x > 0.5 && z < -1.7 && y < 0.65)
  }
  return mesh
}

/** Moves points towards the center of their neighbours, along the surface. */
function smoothPoints(mesh: SurfaceMesh, edges: [number, number][], isFixed: boolean[]) {
  // The sums are complete before the first point moves, so the result does not depend on the order
  // of the points.
  const { points } = mesh
  const sums = points.map((): Point => [0, 0, 0])
  const counts = new Uint16Array(points.length)
  const add = (to: number, [x, y, z]: Point) => {
    const sum = sums[to]!
    sum[0] += x
    sum[1] += y
    sum[2] += z
    counts[to]!++
  }
  for (const [a, b] of edges) {
    add(a, points[b]!)
    add(b, points[a]!)
  }
  points.forEach((point, i) => {
    if (isFixed[i]) return
    const [x, y, z] = sums[i]!
    const count = counts[i]!
    // Goes 60% of the way to the mean, for example from 0.5 to 0.56 if the mean is 0.6, and then
    // back onto the surface.
    const next = mesh.projectToSurface(
      [mix(point[0], x / count, 0.6), mix(point[1], y / count, 0.6), mix(point[2], z / count, 0.6)],
      2,
    )
    // Neighbours of a point on the middle plane lie on one side of it. Without this reset the
    // point would drift away and the mirrored halves would no longer meet.
    if (point[0] === 0) next[0] = 0
    points[i] = next
  })
}
