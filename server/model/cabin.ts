/*
 * Builds what can be seen through the windows. The lining is a coarse copy of the body mesh with
 * openings for glass and wheels, while the furniture consists of simple blocks, bars and a ring at
 * fixed places. Builders from `part` hold things that the caller mirrors to the other side, and
 * those from `middle` hold things that must appear once.
 */
import { addScaled, clamp, findRoot, type Point } from './math'
import { createBodyMesh } from './bodyMesh'
import type { LineDistance, Lines, PointFilter } from './lines'
import type { MeshBuilder } from './meshBuilder'
import type { Shape } from './shape'
import { addTriangles } from './wheels'

/** The dark inside of the body, which is visible through the windows. */
export function addLining(part: MeshBuilder, shape: Shape, { sideGlass, screen, rearGlass, arch }: Lines) {
  const mesh = createBodyMesh(shape, true)
  // Each added margin moves the cut to the negative side of the glass outline, so the lining
  // reaches slightly past the edge of the window.
  const windows: [line: LineDistance, where: PointFilter][] = [
    [(p) => sideGlass(p) + 0.016, ([x, y]) => x > 0.35 && y > 0.88],
    [(p) => screen(p) + 0.033, ([, y, z]) => z < -0.15 && y > 0.85],
    [(p) => rearGlass(p) + 0.028, ([, y, z]) => z > 0.6 && y > 0.95],
  ]
  for (const [line, where] of windows) mesh.cutAlong(line, where)
  // After the cuts a triangle lies on one side of each outline, so testing its centre is enough.
  // Triangles at the wheel arches are dropped as well.
  const closed = mesh.triangles.filter((triangle) => {
    const middle = mesh.centroid(triangle)
    return (
      !windows.some(([line, where]) => where(middle) && line(middle) < 0) &&
      !(middle[0] > 0.5 && arch(middle) < 0.02)
    )
  })
  addTriangles(part, mesh, closed, (point) => {
    // Moves the lining 14 mm inwards from the body and turns its normals towards the cabin.
    const normal = mesh.normal(point)
    return [addScaled(point, normal, -0.014), addScaled([0, 0, 0], normal, -1)]
  })
}

/** Seats, dashboard, steering wheel and mirror, as far as they are visible through the windows. */
export function addSeats(
  { design, top, joint }: Shape,
  part: (name: string) => MeshBuilder,
  middle: (name: string) => MeshBuilder,
) {
  const y = 0.52
  function seat(x: number, z: number, half: number, isBench = false) {
    const bendBackrest = ([px, py, pz]: Point): Point => {
      // Leans the backrest by 0.4 m per metre of height and narrows it towards the top. At 0.6 m
      // above `y`, `up` is 1 and the taper of a single seat is 0.3 * 0.6 = 0.18, so its points
      // move 18% towards the middle of the seat. A bench narrows by less than 5% there.
      const up = (py - y) / 0.6
      // The sides bend forward, and the shoulders are narrower than the hips.
      const aside = clamp(Math.abs(px - x) / half)
      const taper = (isBench ? 0.08 : 0.3) * clamp(up - 0.4) + 0.05 * clamp(0.3 - up)
      return [
        x + (px - x) * (1 - taper),
        py - 0.03 * aside ** 4 * clamp(up),
        pz + (py - y) * 0.4 - 0.045 * aside ** 3 * clamp(1.1 - up),
      ]
    }
    const seats = part('cabin/seat')
    seats.roundedBlock([x, y - 0.03, z - 0.22], [half, 0.09, 0.27], 4)
    seats.roundedBlock([x, y + 0.25, z + 0.13], [half * 0.96, 0.34, 0.062], 3.4, bendBackrest, 28, 18)
    const head: Point = [isBench ? 0.33 : x, y + (isBench ? 0.625 : 0.69), z + 0.375]
    seats.roundedBlock(
      head,
      [0.128, 0.078, 0.042],
      3.2,
      ([px, py, pz]) => [px, py, pz + 0.25 * (py - head[1]) - 1.6 * (px - head[0]) ** 2],
      24,
      14,
    )
    for (const aside of [-0.05, 0.05])
      part('cabin/posts').bar(
        [
          [head[0] + aside, head[1] - 0.13, head[2] - 0.045],
          [head[0] + aside, head[1] - 0.04, head[2] - 0.008],
        ],
        0.006,
        0.006,
        6,
      )
  }
  seat(0.37, -0.02, 0.25)
  if (design.addedLength) seat(0.37, 0.66, 0.25)
  // The bench spans x from 0 to 0.43, so it meets its mirror image in the middle of the car. An
  // added row pushes it back from 0.8 to 1.36.
  seat(0.215, design.addedLength ? 1.36 : 0.8, 0.215, true)
  const [from, to] = [joint(0) + 0.2, -0.66]
  part('cabin/cockpit').roundedBlock(
    [0, 0.88, (from + to) / 2],
    [0.74, 0.07, (to - from) / 2],
    3.4,
    undefined,
    28,
    12,
  )
  // The mirror at the roof.
  const roof = findRoot((at) => top(0, at, -0.42), 1, 1.9)
  // Hangs 0.1 below the roof height found above, so it follows bodies of different heights.
  middle('cabin/cockpit').roundedBlock([0, roof - 0.1, -0.44], [0.12, 0.032, 0.014], 4)
  const tilt = 0.42
  const [s, c] = [Math.sin(tilt), Math.cos(tilt)]
  // The steering wheel is a ring with a radius of 0.185 and a tube of 0.014. It is tilted by 0.42
  // radians about the x axis, which moves its top towards the driver. Normals get the same
  // rotation but no offset.
  middle('cabin/cockpit').grid(36, 8, (i, j) => {
    const [a, b] = [(Math.PI * 2 * i) / 36, (Math.PI * 2 * j) / 8]
    const r = 0.185 + 0.014 * Math.cos(b)
    const [x, up, out] = [r * Math.cos(a), r * Math.sin(a), 0.014 * Math.sin(b)]
    const [nx, ny, nz] = [Math.cos(b) * Math.cos(a), Math.cos(b) * Math.sin(a), Math.sin(b)]
    return [
      [-0.37 + x, 0.95 + up * c - out * s, -0.5 + up * s + out * c],
      [nx, ny * c - nz * s, ny * s + nz * c],
    ]
  })
  middle('cabin/cockpit').roundedBlock([-0.37, 0.945, -0.51], [0.075, 0.06, 0.02], 3)
  middle('cabin/cockpit').roundedBlock([-0.37, 0.95, -0.508], [0.175, 0.013, 0.01], 3)
  middle('cabin/screen').roundedBlock([0, 1.0, -0.76], [0.17, 0.085, 0.008], 8)
}
