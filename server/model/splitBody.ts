import { addScaled, clamp, type Point, smax, normalize } from './math'
import { createBodyMesh } from './bodyMesh'
import {
  type LineDistance,
  EDGE,
  GRILLE_FRAME,
  GAP,
  type Lines,
  linesOf,
  GAP_SHADOW,
  createRegionLookup,
  type PointFilter,
} from './lines'
import type { MeshBuilder, Vertex } from './meshBuilder'
import type { Shape } from './shape'
import type { Triangle } from './surfaceMesh'

/** Creates the mesh of a body and cuts it along all lines. The mesh is finer where details are visible. */
function createCutMesh(shape: Shape, lines: Lines, isSmall: boolean) {
  const mesh = createBodyMesh(shape, isSmall)
  const { headlamp, tailLamp, slot, plate, intake, sideGlass, screen, rearGlass, cowl, arch } = lines
  const near =
    (line: LineDistance, distance: number): PointFilter =>
    (p) =>
      Math.abs(line(p)) < distance
  if (!isSmall) {
    mesh.subdivideNear(0.01, (p) => p[0] > 0.5 && lines.handle(p) < 0.008, 4)
    mesh.subdivideNear(0.03, (p) => p[0] > 0.5 && lines.rail(p) < 0.04, 2)
    mesh.subdivideNear(0.014, (p) => p[0] > 0.5 && lines.rail(p) < 0.01, 2)
    mesh.subdivideNear(0.02, (p) => headlamp(p) < 0.01 || tailLamp(p) < 0.01, 2)
    mesh.subdivideNear(0.024, (p) => slot(p) < 0.03, 3)
    mesh.subdivideNear(0.012, near(slot, 0.007), 2)
    mesh.subdivideNear(0.026, (p) => Math.abs(plate(p)) < 0.02 || Math.abs(intake(p)) < 0.02, 3)
    mesh.subdivideNear(
      0.034,
      (p) =>
        (p[1] > 0.9 &&
          ((p[0] > 0.35 && Math.abs(sideGlass(p)) < 0.015) ||
            (p[2] < -0.3 && Math.abs(screen(p)) < 0.015) ||
            (p[2] > 0.6 && Math.abs(rearGlass(p)) < 0.015))) ||
        (p[2] < -1 && Math.abs(lines.bonnet(p)) < 0.012) ||
        (p[2] > 1.9 && Math.abs(lines.boot(p)) < 0.012) ||
        (p[0] > 0.6 && Math.abs(lines.doors(p)) < 0.012),
      2,
    )
    // Where the frames of the side windows meet in a point.
    mesh.subdivideNear(
      0.01,
      (p) => p[0] > 0.5 && p[2] < -0.75 && p[1] > 0.9 && Math.abs(sideGlass(p)) < 0.012,
      3,
    )
    mesh.subdivideNear(0.022, (p) => p[0] > 0.5 && Math.abs(arch(p)) < 0.02, 2)
  }
  const cut = (line: LineDistance, where: PointFilter, offsets = [0]) => {
    for (const offset of offsets) mesh.cutAlong((p) => line(p) - offset, where)
  }
  const suv = shape.design.glass[1] > 1.5
  cut(arch, (p) => p[0] > 0.5, [0, 0.004, 0.01])
  cut(
    ([, y]) => y - 0.176,
    ([, y]) => y < 0.3,
  )
  cut(sideGlass, (p) => p[0] > 0.35 && p[1] > 0.88, [0, -0.007, -0.018])
  const upper: PointFilter = (p) => p[0] > 0.35 && p[1] > 0.88 && sideGlass(p) < 0.01
  cut(lines.pillar, upper, [-0.036, 0.036])
  cut(([, y, z]) => z - (suv ? 1.27 : 1.24) - 0.25 * (y - 1.1), upper, suv ? [-0.03, 0.03] : [-0.014, 0.014])
  cut(screen, (p) => p[2] < -0.15 && p[1] > 0.85, [0, -0.035])
  cut(cowl, (p) => p[2] < -0.6 && p[1] > 0.8)
  cut(lines.roofGlass, (p) => p[1] > 1.2)
  cut(rearGlass, (p) => p[2] > 0.6 && p[1] > 0.95, [0, -0.03])
  cut(headlamp, (p) => p[2] < -1.6 && p[1] < 0.9)
  cut(tailLamp, (p) => p[2] > 1.7)
  cut(intake, (p) => p[2] < -1.9)
  const { nose: front } = shape.makerDesign
  const between: PointFilter = (p) => p[2] < -1.95 && p[1] < 0.75
  if (shape.design.hasCladding && front.darkBand) cut(lines.mask, between)
  if (front.grille) cut(lines.grille, between, [0, -GRILLE_FRAME])
  cut(slot, (p) => p[2] < -1.6)
  for (const line of [lines.handle, lines.rail]) cut(line, (p) => p[0] > 0.5 && Math.abs(line(p)) < 0.049)
  cut(plate, (p) => p[2] > 2)
  cut(lines.skirt, (p) => p[1] < 0.95)
  // The seams between the areas of the livery texture.
  const { nose, tail, side, lid } = shape
  cut(
    (p) => nose(...p) - Math.max(side(...p), lid(...p)),
    (p) => p[2] < -1.6,
  )
  cut(
    (p) => tail(...p) - Math.max(side(...p), lid(...p)),
    (p) => p[2] > 1.9,
  )
  if (shape.design.hasCladding) {
    cut(lines.corner, (p) => p[1] > 1 && p[2] > 1.4)
    cut(lines.belt, (p) => p[0] > 0.35 && Math.abs(sideGlass(p)) < 0.02)
    cut(lines.guard, (p) => p[1] < 0.35 && p[2] > 2)
  }
  for (const { line, isNear: where } of lines.gaps)
    cut(
      line,
      (p) => where(p) && Math.abs(line(p)) < 0.12,
      isSmall ? [GAP, -GAP] : [GAP, -GAP, EDGE, -EDGE, GAP_SHADOW, -GAP_SHADOW],
    )
  return mesh
}

/** Position of a livery on the body: the sides by length and height, the rest by length and width. */
function liveryLayout({ top, pane, side, lid, nose, tail }: Shape) {
  const chartAt = (p: Point) => {
    const roof = top(...p)
    const windows = pane(...p)
    const flank = side(...p)
    const lids = lid(...p)
    if (smax(roof, windows, 0.11) < Math.max(flank, lids)) {
      if (p[2] > 1.9 && tail(...p) > Math.max(roof, windows) - 0.008) return 'tail'
      return roof > windows ? 'top' : 'side'
    }
    if (p[2] < -1.6 && nose(...p) > Math.max(lids, flank)) return 'nose'
    if (p[2] > 1.9 && tail(...p) > Math.max(lids, flank)) return 'tail'
    return flank > lids ? 'side' : 'top'
  }
  const uvAt = ([x, y, z]: Point, chart: ReturnType<typeof chartAt>): [number, number] => {
    if (chart === 'side') return [(z + 3.1) / 6.5, (y - 0.17) / 4.5]
    const length = chart === 'nose' ? -2.33 - (0.7 - y) : chart === 'tail' ? 2.38 + (1.03 - y) : z
    return [(length + 3.1) / 6.5, 0.5 - x / 4.5]
  }
  return { chartAt, uvAt }
}

/** Ambient occlusion of a point, from the distances to the body and the ground along the normal. */
function ambientOcclusionOf({ surface, design }: Shape) {
  const steps = [
    [0.03, 1],
    [0.07, 1],
    [0.15, 0.9],
    [0.3, 0.7],
    [0.6, 0.5],
  ] as const
  return (point: Point, normal: Point) => {
    let dark = 0
    let all = 0
    for (const [far, weight] of steps) {
      const [x, y, z] = addScaled(point, normal, far)
      const free = Math.min(surface(x, y, z) * 1.05, (y + design.groundOffset) * 1.1)
      dark += weight * clamp(1 - free / far)
      all += weight
    }
    return 1 - dark / all
  }
}

/** Splits the mesh of a body into regions, by material. `addRegion` copies a region to a part. */
export function splitBody(shape: Shape, isSmall: boolean, part: (name: string) => MeshBuilder) {
  const lines = linesOf(shape)
  const mesh = createCutMesh(shape, lines, isSmall)
  const regionAt = createRegionLookup(shape, lines)
  const regions = new Map<string, Triangle[]>()
  for (const triangle of mesh.triangles) {
    const name = regionAt(mesh.centroid(triangle))
    if (!name) continue
    const known = regions.get(name)
    if (known) known.push(triangle)
    else regions.set(name, [triangle])
  }

  const light = ambientOcclusionOf(shape)
  const livery = liveryLayout(shape)
  /** Tilts the normals at the edges of panels, so that these look rounded and reflect light. */
  function beveled(name: string, point: Point, normal: Point): Vertex {
    let sink = 0
    let turned = normal
    const gap = lines.gaps.find(
      ({ line, isVisible }) => Math.abs(line(point)) < GAP * 1.125 && isVisible(point),
    )
    if (gap) {
      const off = gap.line(point)
      sink = 0.0016
      if (name !== 'gap')
        turned = addScaled(turned, mesh.gradientAlongSurface(gap.line, point, normal), off > 0 ? -0.9 : 0.9)
    }
    if (point[0] > 0.5 && name !== 'gap') {
      const off = lines.arch(point)
      if (off < 0.006) {
        turned = addScaled(
          turned,
          mesh.gradientAlongSurface(lines.arch, point, normal),
          off < 0.002 ? -1.1 : -0.35,
        )
        sink = off < 0.002 ? 0.003 : 0.0008
      }
    }
    return [addScaled(point, normal, -sink), normalize(turned)]
  }
  /** Darkens the paint beside gaps, because a gap alone is thinner than a pixel. */
  function gapShadow(point: Point) {
    let shade = 1
    for (const { line, isVisible } of lines.gaps) {
      const off = Math.abs(line(point))
      if (off < GAP_SHADOW && isVisible(point))
        shade = Math.min(shade, 0.3 + 0.7 * clamp((off - GAP) / (GAP_SHADOW - GAP)))
    }
    return shade
  }
  function addRegion(triangles: Triangle[] | undefined, name: string, to: string) {
    const target = part(to)
    const vertexIndexes = new Map<string, number>()
    for (const triangle of triangles ?? []) {
      const chart = name === 'paint' ? livery.chartAt(mesh.centroid(triangle)) : 'side'
      const [a, b, c] = triangle.map((index) => {
        const key = `${index} ${chart}`
        let found = vertexIndexes.get(key)
        if (found === undefined) {
          const point = mesh.points[index]!
          const normal = mesh.normal(point)
          const vertex = beveled(name, point, normal)
          // Only paint needs texture coordinates and ambient occlusion.
          found =
            name === 'paint'
              ? target.add(vertex, livery.uvAt(point, chart), light(point, normal) * gapShadow(point))
              : target.add(vertex)
          vertexIndexes.set(key, found)
        }
        return found
      }) as Point
      target.triangle(a, b, c)
    }
  }
  return { lines, mesh, regions, addRegion, liveryUvAt: (point: Point) => livery.uvAt(point, 'side') }
}
export type BodySplit = ReturnType<typeof splitBody>
