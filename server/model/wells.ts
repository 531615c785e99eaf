/*
 * Closes the body from below, adding its parts to the `trim/matt` and `trim/liner` builders. The
 * arch edge follows the cut border of the body mesh, so the mesh has to be cut along the arch line
 * first. Wells and underside are simple shapes placed from the axles and the hub height.
 */
import { findRoot, mix, normalize } from './math'
import type { BodySplit } from './splitBody'
import { MeshBuilder } from './meshBuilder'
import type { Shape } from './shape'
import { addWallAlongBorder } from './wheels'

/** Adds the edges of the wheel arches, the wheel wells and the underside. */
export function addWells(
  { surface, axles, hub, design }: Shape,
  { lines, mesh }: BodySplit,
  part: (name: string) => MeshBuilder,
) {
  const isBody = mesh.triangles.filter((triangle) => {
    const middle = mesh.centroid(triangle)
    return !(middle[0] > 0.5 && lines.arch(middle) < 0)
  })
  addWallAlongBorder(
    part('trim/matt'),
    mesh,
    isBody,
    ([x, y, z], deep) => [
      [x - 0.003 - deep * 0.11, y, z],
      normalize([0, hub - y, (z < 0 ? axles.front : axles.rear) - z]),
    ],
    (point) => point[0] >= 0.5 && Math.abs(lines.arch(point)) <= 2.4e-3,
  )
  // Each well is built around the origin, then moved to its axle.
  for (const axle of [axles.front, axles.rear]) {
    const r = design.arch + 0.012
    const well = new MeshBuilder()
      .lathe(
        [
          [
            [0.855, r - 0.0115],
            [0.835, r],
            [0.45, r],
          ],
        ],
        60,
        -1.95,
        1.95,
      )
      .lathe(
        [
          [
            [0.45, 0.001],
            [0.45, r + 0.01],
          ],
        ],
        40,
        -1.95,
        1.95,
      )
    // Normals of the inner disc that face the car's middle are turned towards the wheel, the side
    // that is seen.
    well.normals.forEach((normal, i) => (normal[0] < -0.9 ? (well.normals[i] = [1, 0, 0]) : normal))
    part('trim/liner').append(well, ([[x, y, z], normal]) => [[x, y + hub, z + axle], normal])
  }
  part('trim/liner').grid(60, 1, (i, out) => {
    const z = mix(-2.26, 2.3, i / 60)
    let wide = surface(0, 0.1795, z) > 0 ? 0 : findRoot((x) => surface(x, 0.1795, z), 0, 1.2)
    // Near an axle the floor ends at 0.46, just past the well's inner wall at 0.45.
    if (Math.min(Math.abs(z - axles.front), Math.abs(z - axles.rear)) < 0.4) wide = Math.min(wide, 0.46)
    return [
      [out * Math.max(0, wide - (Math.abs(z) > 1.9 ? 0.1 : 0.03)), 0.179, z],
      [0, -1, 0],
    ]
  })
}
