/*
 * Turns regions of the split body into recesses and fills them with lights, lenses and grille
 * bars. For a recess, the region's triangles are copied inwards as a floor and joined to the
 * border by a wall; lamps also get a cover just under the original surface. The parts inside are
 * placed at depths between cover and floor, so their offsets and the recess depths must be changed
 * together.
 */
import { addScaled, smoothPolyline, mix, type Point } from './math'
import type { BodySplit } from './splitBody'
import { GRILLE_FRAME } from './lines'
import type { MeshBuilder } from './meshBuilder'
import { samplePoints, bodyPositions } from './parts'
import type { Shape } from './shape'
import { addTriangles, addWallAlongBorder } from './wheels'

/** Adds the recesses in the body, with floors, walls and covers: lamps, intakes, number plate. */
export function addRecesses(
  shape: Shape,
  { lines, mesh, regions }: BodySplit,
  part: (name: string) => MeshBuilder,
) {
  // Weakens the vertical share so that recesses run mostly horizontally. The result is not
  // rescaled, so a sloping surface gets a slightly shallower recess.
  const inwards = (point: Point): Point => {
    const [x, y, z] = mesh.normal(point)
    return [-x, -y * 0.3, -z]
  }
  function recess(name: string, depth: number, floor: string, wall: string, into = inwards) {
    const triangles = regions.get(name)
    // A body without this region, for example one without a grille, simply gets no recess.
    if (!triangles) return
    addTriangles(part(floor), mesh, triangles, (point) => [
      addScaled(point, into(point), depth),
      mesh.normal(point),
    ])
    // The name must also be a key of `lines`; the cast only satisfies the type checker.
    const isLine = lines[name as 'headlamp']
    // With `deep` at 0 a point stays on the border, at 1 it meets the floor. Line distances are
    // negative inside, so the reversed gradient makes the wall's normal face the opening.
    addWallAlongBorder(part(wall), mesh, triangles, (point, deep) => [
      addScaled(point, into(point), deep * depth),
      addScaled([0, 0, 0], mesh.gradientAlongSurface(isLine, point, mesh.normal(point)), -1),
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
    addTriangles(part(to), mesh, regions.get(name) ?? [], (point) => {
      const normal = mesh.normal(point)
      return [addScaled(point, normal, -0.001), normal]
    })
  cover('headlamp', 'lamps/lens')
  cover('tailLamp', 'lamps/redLens')
}

/** Adds the light strips, lenses and grille bars of the maker's design. */
export function addLamps(shape: Shape, { mesh, lines }: BodySplit, part: (name: string) => MeshBuilder) {
  const { nose, tail } = shape.makerDesign
  const { pointAround, pointBelow } = bodyPositions(shape)
  const stroke = (line: Parameters<typeof smoothPolyline>[0], at: (place: number, y: number) => Point) => {
    const [from, to] = [line[0]![0], line.at(-1)![0]]
    const height = smoothPolyline(line)
    // Uses 60 steps per unit of length, at least two: a strip from 0.2 to 0.7 gets 30. The line's
    // points must run from low to high places.
    return samplePoints(Math.max(2, Math.ceil((to - from) * 60)), (t) => {
      const place = mix(from, to, t)
      return at(place, height(place))
    })
  }
  for (const line of nose.strokes)
    part('lamps/light').bar(
      stroke(line, (place, y) => pointBelow(pointAround(place, y, -1), 0.01)),
      0.0038,
    )
  for (const [place, y] of nose.lenses) {
    const at = pointBelow(pointAround(place, y, -1), 0.034)
    // Dividing by 1.1 turns the distance around the nose into an angle, as the outlines are
    // measured there. The lens follows three quarters of it: place 0.66 gives 0.45 radians.
    const turn = (place / 1.1) * 0.75
    const [s, c] = [Math.sin(turn), Math.cos(turn)]
    const turned = ([px, py, pz]: Point): Point => {
      const [x, z] = [px - at[0], pz - at[2]]
      return [at[0] + x * c - z * s, py + x * 0.1, at[2] + x * s + z * c]
    }
    part('lamps/chrome').roundedBlock(at, [0.034, 0.0145, 0.014], 7, turned)
    // Smaller than its chrome surround but shifted forwards, so its front stands 0.003 ahead of
    // the chrome.
    part('lamps/lamp').roundedBlock([at[0], at[1], at[2] - 0.004], [0.029, 0.01, 0.013], 7, turned)
  }
  if (nose.grille)
    for (let place = 0.021; place < 0.56; place += 0.042) {
      // Samples the height at this place and keeps what lies inside the grille's frame. The first
      // and last hits become the bar's ends.
      const open = samplePoints(40, (t): Point => pointAround(place, mix(0.46, 0.7, t), -1)).filter(
        (point) => lines.grille(point) < -GRILLE_FRAME,
      )
      // Both are undefined where the grille has no opening, and that bar is left out. Otherwise
      // the bar is extended by 0.006 at each end to reach the frame.
      const [low, high] = [open[0], open.at(-1)]
      if (low && high)
        part('trim/bright').bar(
          samplePoints(4, (t) =>
            pointBelow(pointAround(place, mix(low[1] - 0.006, high[1] + 0.006, t), -1), 0.014),
          ),
          0.006,
        )
    }
  for (const line of tail.strokes)
    part('lamps/red').bar(
      stroke(line, (place, y) => {
        const point = pointAround(place, y, 1)
        // Lies between the red cover at 0.001 and the recess floor at 0.03.
        return addScaled(point, mesh.normal(point), -0.009)
      }),
      0.0042,
    )
  part('lamps/reflector').bar(
    samplePoints(10, (t) => pointAround(1.1 * mix(0.4, 0.62, t), 0.405, 1)),
    0.0075,
  )
}
