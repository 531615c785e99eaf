import { along, curve, mix, type Point } from './blend'
import type { CutOut } from './cutOut'
import { FRAME } from './lines'
import type { Part } from './part'
import { row, tapeFor } from './parts'
import type { Shape } from './shape'
import { addFace, addWall } from './wheels'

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
    addWall(part(wall), skin, triangles, (point, deep) => [
      along(point, into(point), deep * depth),
      along([0, 0, 0], skin.across(isLine, point, skin.normal(point)), -1),
    ])
  }
  recess('intake', 0.09, 'trim/gap', 'trim/matt', () => [0, 0, 1])
  recess('grille', 0.04, 'trim/gap', 'trim/gap')
  recess('slot', 0.05, 'trim/gap', 'trim/gap')
  recess('headlamp', 0.06, 'lamps/dark', 'lamps/dark')
  recess('tailLamp', 0.03, 'lamps/darkRed', 'lamps/dark')
  recess('handle', 0.014, 'trim/gap', 'trim/gap')
  recess('rail', 0.008, 'trim/matt', 'trim/gap')
  recess('plate', 0.01, 'trim/matt', 'trim/matt', () => [0, 0, -1])
  const cover = (name: string, to: string) =>
    addFace(part(to), skin, zones.get(name) ?? [], (point) => {
      const normal = skin.normal(point)
      return [along(point, normal, -0.001), normal]
    })
  cover('headlamp', 'lamps/lens')
  cover('tailLamp', 'lamps/redLens')
}

/** Strokes of light and lenses, as the maker's face has them; bars in the grille. */
export function addLamps(shape: Shape, { skin, lines }: CutOut, part: (name: string) => Part) {
  const { nose, tail } = shape.face
  const { around, sunk } = tapeFor(shape)
  const stroke = (line: Parameters<typeof curve>[0], at: (place: number, y: number) => Point) => {
    const [from, to] = [line[0]![0], line.at(-1)![0]]
    const height = curve(line)
    return row(Math.max(2, Math.ceil((to - from) * 60)), (t) => {
      const place = mix(from, to, t)
      return at(place, height(place))
    })
  }
  for (const line of nose.strokes)
    part('lamps/light').bar(
      stroke(line, (place, y) => sunk(around(place, y, -1), 0.01)),
      0.0038,
    )
  for (const [place, y] of nose.lenses) {
    const at = sunk(around(place, y, -1), 0.034)
    const turn = (place / 1.1) * 0.75
    const [s, c] = [Math.sin(turn), Math.cos(turn)]
    const turned = ([px, py, pz]: Point): Point => {
      const [x, z] = [px - at[0], pz - at[2]]
      return [at[0] + x * c - z * s, py + x * 0.1, at[2] + x * s + z * c]
    }
    part('lamps/chrome').blob(at, [0.034, 0.0145, 0.014], 7, turned)
    part('lamps/lamp').blob([at[0], at[1], at[2] - 0.004], [0.029, 0.01, 0.013], 7, turned)
  }
  if (nose.grille)
    for (let place = 0.021; place < 0.56; place += 0.042) {
      const open = row(40, (t): Point => around(place, mix(0.46, 0.7, t), -1)).filter(
        (point) => lines.grille(point) < -FRAME,
      )
      const [low, high] = [open[0], open.at(-1)]
      if (low && high)
        part('trim/bright').bar(
          row(4, (t) => sunk(around(place, mix(low[1] - 0.006, high[1] + 0.006, t), -1), 0.014)),
          0.006,
        )
    }
  for (const line of tail.strokes)
    part('lamps/red').bar(
      stroke(line, (place, y) => {
        const point = around(place, y, 1)
        return along(point, skin.normal(point), -0.009)
      }),
      0.0042,
    )
  part('lamps/reflector').bar(
    row(10, (t) => around(1.1 * mix(0.4, 0.62, t), 0.405, 1)),
    0.0075,
  )
}
