import { along, clamp, type Point } from './blend'
import { skinOf } from './grid'
import type { At, Lines, Where } from './lines'
import type { Part } from './part'
import type { Shape } from './shape'
import { addFace } from './wheels'

/** The body from inside, dark behind the glass. */
export function addLining(part: Part, shape: Shape, { sideGlass, screen, rearGlass, arch }: Lines) {
  const skin = skinOf(shape, true)
  const windows: [line: At, where: Where][] = [
    [(p) => sideGlass(p) + 0.016, ([x, y]) => x > 0.35 && y > 0.88],
    [(p) => screen(p) + 0.033, ([, y, z]) => z < -0.15 && y > 0.85],
    [(p) => rearGlass(p) + 0.028, ([, y, z]) => z > 0.6 && y > 0.95],
  ]
  for (const [line, where] of windows) skin.cut(line, where)
  const closed = skin.triangles.filter((triangle) => {
    const middle = skin.middle(triangle)
    return (
      !windows.some(([line, where]) => where(middle) && line(middle) < 0) &&
      !(middle[0] > 0.5 && arch(middle) < 0.02)
    )
  })
  addFace(part, skin, closed, (point) => {
    const normal = skin.normal(point)
    return [along(point, normal, -0.014), along([0, 0, 0], normal, -1)]
  })
}

/** What shows behind the windows. */
export function addSeats(part: (name: string) => Part, middle: (name: string) => Part) {
  const y = 0.52
  const seat = (x: number, z: number, half: number, isBench: boolean) => {
    const leaning = ([px, py, pz]: Point): Point => {
      const up = (py - y) / 0.6
      return [x + (px - x) * (1 - (isBench ? 0.1 : 0.28) * clamp(up - 0.35)), py, pz + (py - y) * 0.4]
    }
    const seats = part('cabin/seat')
    seats.blob([x, y - 0.03, z - 0.22], [half, 0.09, 0.27], 4)
    seats.blob([x, y + 0.25, z + 0.13], [half * 0.94, 0.33, 0.07], 4.5, leaning)
    seats.blob([isBench ? 0.3 : x, y + (isBench ? 0.61 : 0.665), z + 0.37], [0.125, 0.07, 0.04], 4)
  }
  seat(0.37, -0.02, 0.25, false)
  seat(0.215, 0.8, 0.215, true)
  part('cabin/cockpit').blob([0, 0.9, -1], [0.74, 0.07, 0.3], 3)
  const tilt = 0.42
  const [s, c] = [Math.sin(tilt), Math.cos(tilt)]
  middle('cabin/cockpit').net(28, 8, (i, j) => {
    const [a, b] = [(Math.PI * 2 * i) / 28, (Math.PI * 2 * j) / 8]
    const r = 0.185 + 0.014 * Math.cos(b)
    const [x, up, out] = [r * Math.cos(a), r * Math.sin(a), 0.014 * Math.sin(b)]
    const [nx, ny, nz] = [Math.cos(b) * Math.cos(a), Math.cos(b) * Math.sin(a), Math.sin(b)]
    return [
      [-0.37 + x, 0.93 + up * c - out * s, -0.5 + up * s + out * c],
      [nx, ny * c - nz * s, ny * s + nz * c],
    ]
  })
  middle('cabin/cockpit').blob([-0.37, 0.925, -0.51], [0.075, 0.06, 0.02], 3)
  middle('cabin/cockpit').blob([-0.37, 0.93, -0.508], [0.175, 0.013, 0.01], 3)
  middle('cabin/screen').blob([0, 0.985, -0.8], [0.17, 0.09, 0.008], 8)
}
