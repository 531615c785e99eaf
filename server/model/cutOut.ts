import { along, clamp, type Point, smax, unit } from './blend'
import { skinOf } from './grid'
import { type At, EDGE, FRAME, GAP, type Lines, linesOf, SHADE, surfaceAt, type Where } from './lines'
import type { Part, Spot } from './part'
import type { Shape } from './shape'
import type { Triangle } from './skin'

/** Cuts all lines into the skin, finer where the eye follows them. */
function cutLines(shape: Shape, lines: Lines, isSmall: boolean) {
  const skin = skinOf(shape, isSmall)
  const { headlamp, tailLamp, slot, plate, intake, sideGlass, screen, rearGlass, cowl, arch } = lines
  const near =
    (line: At, distance: number): Where =>
    (p) =>
      Math.abs(line(p)) < distance
  if (!isSmall) {
    skin.tighten(0.01, (p) => p[0] > 0.5 && lines.handle(p) < 0.008, 4)
    skin.tighten(0.03, (p) => p[0] > 0.5 && lines.rail(p) < 0.04, 2)
    skin.tighten(0.014, (p) => p[0] > 0.5 && lines.rail(p) < 0.01, 2)
    skin.tighten(0.02, (p) => headlamp(p) < 0.01 || tailLamp(p) < 0.01, 2)
    skin.tighten(0.024, (p) => slot(p) < 0.03, 3)
    skin.tighten(0.012, near(slot, 0.007), 2)
    skin.tighten(0.026, (p) => Math.abs(plate(p)) < 0.02 || Math.abs(intake(p)) < 0.02, 3)
    skin.tighten(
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
    skin.tighten(0.01, (p) => p[0] > 0.5 && p[2] < -0.75 && p[1] > 0.9 && Math.abs(sideGlass(p)) < 0.012, 3)
    skin.tighten(0.022, (p) => p[0] > 0.5 && Math.abs(arch(p)) < 0.02, 2)
  }
  const cut = (line: At, where: Where, offsets = [0]) => {
    for (const offset of offsets) skin.cut((p) => line(p) - offset, where)
  }
  const suv = shape.design.glass[1] > 1.5
  cut(arch, (p) => p[0] > 0.5, [0, 0.004, 0.01])
  cut(
    ([, y]) => y - 0.176,
    ([, y]) => y < 0.3,
  )
  cut(sideGlass, (p) => p[0] > 0.35 && p[1] > 0.88, [0, -0.007, -0.018])
  const upper: Where = (p) => p[0] > 0.35 && p[1] > 0.88 && sideGlass(p) < 0.01
  cut(lines.pillar, upper, [-0.036, 0.036])
  cut(([, y, z]) => z - (suv ? 1.27 : 1.24) - 0.25 * (y - 1.1), upper, suv ? [-0.03, 0.03] : [-0.014, 0.014])
  cut(screen, (p) => p[2] < -0.15 && p[1] > 0.85, [0, -0.035])
  cut(cowl, (p) => p[2] < -0.6 && p[1] > 0.8)
  cut(lines.roofGlass, (p) => p[1] > 1.2)
  cut(rearGlass, (p) => p[2] > 0.6 && p[1] > 0.95, [0, -0.03])
  cut(headlamp, (p) => p[2] < -1.6 && p[1] < 0.9)
  cut(tailLamp, (p) => p[2] > 1.7)
  cut(intake, (p) => p[2] < -1.9)
  const { nose: front } = shape.face
  const between: Where = (p) => p[2] < -1.95 && p[1] < 0.75
  if (shape.design.isClad && front.mask) cut(lines.mask, between)
  if (front.grille) cut(lines.grille, between, [0, -FRAME])
  cut(slot, (p) => p[2] < -1.6)
  for (const line of [lines.handle, lines.rail]) cut(line, (p) => p[0] > 0.5 && Math.abs(line(p)) < 0.049)
  cut(plate, (p) => p[2] > 2)
  cut(lines.skirt, (p) => p[1] < 0.95)
  // The seams of the sheet on which liveries lie.
  const { nose, tail, side, lid } = shape
  cut(
    (p) => nose(...p) - Math.max(side(...p), lid(...p)),
    (p) => p[2] < -1.6,
  )
  cut(
    (p) => tail(...p) - Math.max(side(...p), lid(...p)),
    (p) => p[2] > 1.9,
  )
  if (shape.design.isClad) {
    cut(lines.corner, (p) => p[1] > 1 && p[2] > 1.4)
    cut(lines.belt, (p) => p[0] > 0.35 && Math.abs(sideGlass(p)) < 0.02)
    cut(lines.guard, (p) => p[1] < 0.35 && p[2] > 2)
  }
  for (const { line, near: where } of lines.gaps)
    cut(
      line,
      (p) => where(p) && Math.abs(line(p)) < 0.12,
      isSmall ? [GAP, -GAP] : [GAP, -GAP, EDGE, -EDGE, SHADE, -SHADE],
    )
  return skin
}

/** Where a livery's picture lies on the body: sides by length and height, the rest by length and width. */
function sheetOf({ top, pane, side, lid, nose, tail }: Shape) {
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
  const place = ([x, y, z]: Point, chart: ReturnType<typeof chartAt>): [number, number] => {
    if (chart === 'side') return [(z + 3.1) / 6.5, (y - 0.17) / 4.5]
    const length = chart === 'nose' ? -2.33 - (0.7 - y) : chart === 'tail' ? 2.38 + (1.03 - y) : z
    return [(length + 3.1) / 6.5, 0.5 - x / 4.5]
  }
  return { chartAt, place }
}

/** How much light reaches a point: what the surface's function tells along the normal, and the ground. */
function lightAt({ surface, design }: Shape) {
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
      const [x, y, z] = along(point, normal, far)
      const free = Math.min(surface(x, y, z) * 1.05, (y + design.lift) * 1.1)
      dark += weight * clamp(1 - free / far)
      all += weight
    }
    return 1 - dark / all
  }
}

/** The skin of a body in zones, and how they are taken over into parts. */
export function cutOut(shape: Shape, isSmall: boolean, part: (name: string) => Part) {
  const lines = linesOf(shape)
  const skin = cutLines(shape, lines, isSmall)
  const zone = surfaceAt(shape, lines)
  const zones = new Map<string, Triangle[]>()
  for (const triangle of skin.triangles) {
    const name = zone(skin.middle(triangle))
    if (!name) continue
    const known = zones.get(name)
    if (known) known.push(triangle)
    else zones.set(name, [triangle])
  }

  const light = lightAt(shape)
  const sheet = sheetOf(shape)
  /** Edges of panels are turned in, so that they catch light. */
  function rolled(name: string, point: Point, normal: Point): Spot {
    let sink = 0
    let turned = normal
    const gap = lines.gaps.find(({ line, shows }) => Math.abs(line(point)) < GAP * 1.125 && shows(point))
    if (gap) {
      const off = gap.line(point)
      sink = 0.0016
      if (name !== 'gap') turned = along(turned, skin.across(gap.line, point, normal), off > 0 ? -0.9 : 0.9)
    }
    if (point[0] > 0.5 && name !== 'gap') {
      const off = lines.arch(point)
      if (off < 0.006) {
        turned = along(turned, skin.across(lines.arch, point, normal), off < 0.002 ? -1.1 : -0.35)
        sink = off < 0.002 ? 0.003 : 0.0008
      }
    }
    return [along(point, normal, -sink), unit(turned)]
  }
  /** A gap is thinner than a pixel: its shadow beside it is what the eye follows. */
  function gapShade(point: Point) {
    let shade = 1
    for (const { line, shows } of lines.gaps) {
      const off = Math.abs(line(point))
      if (off < SHADE && shows(point)) shade = Math.min(shade, 0.3 + 0.7 * clamp((off - GAP) / (SHADE - GAP)))
    }
    return shade
  }
  function emit(triangles: Triangle[] | undefined, name: string, to: string) {
    const target = part(to)
    const known = new Map<string, number>()
    for (const triangle of triangles ?? []) {
      const chart = name === 'paint' ? sheet.chartAt(skin.middle(triangle)) : 'side'
      const [a, b, c] = triangle.map((index) => {
        const key = `${index} ${chart}`
        let found = known.get(key)
        if (found === undefined) {
          const point = skin.points[index]!
          const normal = skin.normal(point)
          const spot = rolled(name, point, normal)
          // Only paint wears pictures and shadows.
          found =
            name === 'paint'
              ? target.add(spot, sheet.place(point, chart), light(point, normal) * gapShade(point))
              : target.add(spot)
          known.set(key, found)
        }
        return found
      }) as Point
      target.triangle(a, b, c)
    }
  }
  return { lines, skin, zones, emit, sheetAt: (point: Point) => sheet.place(point, 'side') }
}
export type CutOut = ReturnType<typeof cutOut>
