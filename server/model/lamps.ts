import { along, curve, mix, type Point, step } from './blend'
import type { CutOut } from './cutOut'
import type { Part } from './part'
import { row, tapeFor } from './parts'
import type { Shape } from './shape'
import { addFace } from './wheels'

/** Recesses in the body, with their floors, walls and covers: lamps, intakes, number plate. */
export function addRecesses(shape: Shape, { lines, skin, zones }: CutOut, part: (name: string) => Part) {
  const inwards = (point: Point): Point => {
    const [x, y, z] = skin.normal(point)
    return [-x, -y * 0.3, -z]
  }
  function recess(name: string, depth: number, floor: string, wall: string, into = inwards) {
    const triangles = zones.get(name)
    if (!triangles) return
    addFace(part(floor), skin, triangles, (point) => [along(point, into(point), depth), skin.normal(point)])
    const isLine = lines[name as 'headlamp']
    for (const [from, to] of skin.border(triangles)) {
      const ends = [skin.points[from]!, skin.points[to]!]
      part(wall).net(1, 1, (deep, end) => {
        const point = ends[end]!
        const normal = skin.normal(point)
        return [
          along(point, into(point), deep * depth),
          along([0, 0, 0], skin.across(isLine, point, normal), -1),
        ]
      })
    }
  }
  recess('intake', 0.09, 'trim/gap', 'trim/gloss', () => [0, 0, 1])
  recess('slot', 0.05, 'trim/gap', 'trim/gap')
  recess('headlamp', 0.06, 'lamps/dark', 'lamps/dark')
  recess('tailLamp', 0.03, 'lamps/darkRed', 'lamps/dark')
  recess('plate', 0.01, 'trim/matt', 'trim/matt', () => [0, 0, -1])
  const cover = (name: string, to: string) =>
    addFace(part(to), skin, zones.get(name) ?? [], (point) => {
      const normal = skin.normal(point)
      return [along(point, normal, -0.001), normal]
    })
  cover('headlamp', 'lamps/lens')
  cover('tailLamp', 'lamps/redLens')
}

/** A thin line of light over the whole nose, three lenses on each side, two red lines behind. */
export function addLamps(shape: Shape, { skin }: CutOut, part: (name: string) => Part) {
  const { around, sunk } = tapeFor(shape)
  const brow = curve([
    [0, 0.653],
    [0.46, 0.653, 0.12],
    [0.8, 0.693, 0.12],
    [1.06, 0.708],
  ])
  part('lamps/light').bar(
    row(64, (t) => sunk(around(1.05 * t, brow(1.05 * t), -1), 0.01)),
    0.0038,
  )
  for (const place of [0.6, 0.7, 0.8]) {
    const at = sunk(around(place, 0.64 + (place - 0.6) * 0.13, -1), 0.034)
    const turn = (place / 1.1) * 0.75
    const [s, c] = [Math.sin(turn), Math.cos(turn)]
    const turned = ([px, py, pz]: Point): Point => {
      const [x, z] = [px - at[0], pz - at[2]]
      return [at[0] + x * c - z * s, py + x * 0.1, at[2] + x * s + z * c]
    }
    part('lamps/chrome').blob(at, [0.034, 0.0145, 0.014], 7, turned)
    part('lamps/lamp').blob([at[0], at[1], at[2] - 0.004], [0.029, 0.01, 0.013], 7, turned)
  }
  for (const [from, above] of [
    [0, 0.012],
    [0.6, -0.012],
  ] as const)
    part('lamps/red').bar(
      row(44, (t) => {
        const place = mix(from, 1.06, t)
        const point = around(place, 0.869 + above * step(0.1, 0.6, place) + 0.002 * place, 1)
        return along(point, skin.normal(point), -0.009)
      }),
      0.0042,
    )
  part('lamps/reflector').bar(
    row(10, (t) => around(1.1 * mix(0.4, 0.62, t), 0.405, 1)),
    0.0075,
  )
}
