import {
  along,
  between,
  clamp,
  crossing,
  curve,
  mix,
  minus,
  outline,
  type Point,
  smax,
  smin,
  step,
  unit,
} from './blend'
import { flatSheet, mirrored, Part, type Spot } from './part'
import type { Shape } from './shape'
import { skinOf } from './grid'
import { Skin, type Triangle } from './skin'
import { addFace } from './wheels'

type At = (point: Point) => number
type Where = (point: Point) => boolean
/** Meshes by node and surface: "lamps/lens". */
export type Parts = Map<string, Part>

/** Half the width of a gap between panels, and of its rounded edges. */
const GAP = 0.002
const EDGE = 0.0055

/** The lines on a body: each is a signed distance, negative inside. */
function linesOf(shape: Shape) {
  const { axles, hub, design, deck, roof, pane, nose, joint } = shape
  const [roofEnd, rearFrom, rearTo] = design.glass
  const arch: At = ([, y, z]) =>
    Math.min(Math.hypot(z - axles.front, y - hub), Math.hypot(z - axles.rear, y - hub)) - design.arch
  /** Nose and tail are drawn on a cylinder each: distance from the middle, height. */
  const aroundNose = ([x, , z]: Point) => Math.atan2(x, -(z + 1.2)) * 1.1
  const aroundTail = ([x, , z]: Point) => Math.atan2(x, z - 1.2) * 1.1
  const fromScreen: At = ([x, , z]) => (z - joint(x)) * 0.45
  const drawn =
    (line: (a: number, b: number) => number, a: At, where: Where): At =>
    (point) =>
      where(point) ? line(a(point), point[1]) : 0.05
  const onSide: Where = ([x]) => x > 0.4
  const along: At = ([, , z]) => z
  const aside: At = ([x]) => x

  const sideGlass: At = ([, y, z]) =>
    smax(
      smax((y - (roof(z - 0.09) - 0.088)) * 0.9, deck(z) + design.sill - y, 0.03),
      (z - (rearFrom > 1.5 ? 2 : 1.8) + (y - 1.05) * 0.9) * 0.7,
      0.07,
    )
  const screen: At = (p) =>
    smax(
      smax(pane(...p) + 0.062, 0.014 - fromScreen(p), 0.05),
      p[2] - (design.roof[1]![0] + 0.1 + 0.2 * p[0] * p[0]),
      0.05,
    )
  const roofGlass: At = (p) =>
    smax(
      smax(pane(...p) + 0.085, design.roof[1]![0] + 0.115 + 0.2 * p[0] * p[0] - p[2], 0.05),
      p[2] - (roofEnd - 0.02 - 0.12 * p[0] * p[0]),
      0.05,
    )
  const rearGlass: At = (p) => {
    const bent = 0.12 * p[0] * p[0]
    return smax(smax(pane(...p) + 0.085, rearFrom - bent - p[2], 0.05), p[2] - (rearTo - bent), 0.06)
  }
  const cowl: At = (p) =>
    smax(smax(-(fromScreen(p) + 0.01), fromScreen(p) - 0.045, 0.01), pane(...p) + 0.06, 0.03)

  const headlamp = drawn(
    outline([
      [-1, 0.64, 0.01],
      [0.5, 0.64, 0.05],
      [0.66, 0.612, 0.05],
      [1.02, 0.668, 0.02],
      [1.1, 0.722, 0.012],
      [0.8, 0.704, 0.08],
      [0.48, 0.664, 0.08],
      [-1, 0.66, 0.01],
    ]),
    aroundNose,
    ([, y, z]) => z < -1.6 && y < 0.95,
  )
  const intake = drawn(
    outline([
      [-0.7, 0.255, 0.03],
      [0.7, 0.255, 0.03],
      [0.585, 0.428, 0.04],
      [-0.585, 0.428, 0.04],
    ]),
    aside,
    ([, , z]) => z < -2,
  )
  const slot = drawn(
    outline([
      [0.845, 0.285, 0.012],
      [0.9, 0.285, 0.012],
      [0.945, 0.52, 0.012],
      [0.905, 0.52, 0.012],
    ]),
    aroundNose,
    ([, , z]) => z < -1.7,
  )
  const tailLamp = drawn(
    outline([
      [-1, 0.848, 0.02],
      [0.45, 0.848, 0.2],
      [1.06, 0.836, 0.02],
      [1.1, 0.908, 0.02],
      [0.55, 0.893, 0.2],
      [-1, 0.889, 0.02],
    ]),
    aroundTail,
    ([, , z]) => z > 1.7,
  )
  const plate = drawn(
    outline([
      [-0.245, 0.482, 0.015],
      [0.245, 0.482, 0.015],
      [0.245, 0.643, 0.015],
      [-0.245, 0.643, 0.015],
    ]),
    aside,
    ([, , z]) => z > 2,
  )
  const skirt: At = ([x, y, z]) =>
    y - (0.232 + 0.05 * step(1.9, 2.25, z) + 0.1 * step(2.2, 2.35, z) * step(0.75, 0.5, x))
  const clad: At = (p) => (design.isClad ? smin(arch(p) - 0.07, p[1] - 0.31, 0.03) : 1)

  const doors = drawn(
    outline([
      [-0.9, 1.12],
      [-1.065, 0.7, 0.6],
      [-1.03, 0.262, 0.07],
      [1, 0.275, 0.09],
      [1, 0.6, 0.25],
      [1.235, 0.84, 0.2],
      [1.25, 1.12],
    ]),
    along,
    onSide,
  )
  const handle = (z: number) =>
    drawn(
      outline([
        [z - 0.105, 0.805, 0.016],
        [z + 0.105, 0.812, 0.016],
        [z + 0.105, 0.843, 0.016],
        [z - 0.105, 0.836, 0.016],
      ]),
      along,
      onSide,
    )
  const handles = [handle(0.1), handle(1.03)]
  const betweenDoors: At = ([, y, z]) => z - 0.285 - 0.02 * (y - 0.6)
  const bonnet: At = (p) => smax(p[0] - (0.735 + 0.05 * (p[2] + 1.2)), nose(...p) + 0.062, 0.1)
  const frontBumper: At = ([, y, z]) => z + 1.8 - 0.3 * (y - 0.65)
  const rearBumper: At = ([, y, z]) => z - 1.795 - 0.12 * (y - 0.6)
  const boot: At = ([x, y, z]) => smax(x - (0.63 - 0.22 * Math.max(0, 2.26 - z)), 0.8 - y, 0.05)

  const belowGlass: Where = (p) =>
    p[0] > 0.5 && p[1] < deck(p[2]) + design.sill + 0.01 && sideGlass(p) > 0.0004
  /** Gaps between panels: the line, where it shows, and where the mesh is cut for it. */
  const gaps: { line: At; shows: Where; near: Where }[] = [
    { line: doors, shows: belowGlass, near: ([x, y]) => x > 0.5 && y < 1.12 },
    {
      line: betweenDoors,
      shows: (p) => belowGlass(p) && doors(p) < 0,
      near: ([x, y]) => x > 0.5 && y < 1.12,
    },
    {
      line: bonnet,
      shows: (p) => p[2] < -1 && fromScreen(p) < -0.0102,
      near: (p) => p[2] < -0.9 && fromScreen(p) < 0.03,
    },
    {
      line: boot,
      shows: (p) => p[2] > 1.93 && rearGlass(p) > 0.012 && (rearFrom < 1.5 || p[1] < 1.075),
      near: (p) => p[2] > 1.8 && rearGlass(p) > -0.02,
    },
    ...handles.map((line) => ({ line, shows: onSide, near: ([x]: Point) => x > 0.5 })),
    {
      line: frontBumper,
      shows: (p) =>
        p[2] < -1.6 && p[0] > 0.6 && p[1] < 0.69 && p[1] > 0.48 && headlamp(p) > 0.0004 && arch(p) > 0,
      near: ([x, y, z]) => z < -1.55 && x > 0.6 && y < 0.8 && y > 0.4,
    },
    {
      line: rearBumper,
      shows: (p) =>
        p[2] > 1.6 && p[0] > 0.5 && p[1] < 0.86 && p[1] > 0.45 && tailLamp(p) > 0.0004 && arch(p) > 0,
      near: ([x, y, z]) => z > 1.55 && x > 0.5 && y < 0.95 && y > 0.4,
    },
  ]
  return {
    arch,
    fromScreen,
    sideGlass,
    screen,
    roofGlass,
    rearGlass,
    cowl,
    headlamp,
    intake,
    slot,
    tailLamp,
    plate,
    skirt,
    clad,
    doors,
    betweenDoors,
    frontBumper,
    rearBumper,
    handles,
    bonnet,
    boot,
    gaps,
  }
}
type Lines = ReturnType<typeof linesOf>

/** What a place on the body is made of; undefined where there is a hole. */
function surfaceAt(shape: Shape, lines: Lines) {
  const { gaps, sideGlass, screen, rearGlass } = lines
  const suv = shape.design.glass[1] > 1.5
  return (p: Point): string | undefined => {
    const [x, y, z] = p
    if ((x > 0.5 && lines.arch(p) < 0) || y < 0.176) return undefined
    if (gaps.some(({ line, shows }) => Math.abs(line(p)) < GAP && shows(p))) return 'gap'
    if (x > 0.35 && y > 0.9) {
      const inside = -sideGlass(p)
      if (inside > 0 && inside < 0.007) return 'bright'
      if (inside > 0) {
        const isPillar =
          Math.abs(z - 0.3 - 0.06 * (y - 1.1)) < 0.036 ||
          Math.abs(z - (suv ? 1.27 : 1.24) - 0.25 * (y - 1.1)) < (suv ? 0.03 : 0.014)
        return inside < 0.018 || isPillar ? 'gloss' : 'glass'
      }
    }
    if (z < -0.2 && y > 0.85) {
      const inside = -screen(p)
      if (inside > 0) return inside < 0.035 ? 'gloss' : 'glass'
      if (z < -0.6 && lines.cowl(p) < 0) return 'matt'
    }
    if (y > 1.2 && lines.roofGlass(p) < 0) return 'gloss'
    if (z > 0.6 && y > 0.95) {
      const inside = -rearGlass(p)
      if (inside > 0) return inside < 0.03 ? 'gloss' : 'glass'
    }
    for (const hole of ['headlamp', 'tailLamp', 'intake', 'slot', 'plate'] as const)
      if (lines[hole](p) < 0) return hole
    if (lines.skirt(p) < 0 || (x > 0.55 && Math.abs(z) < 2.1 && lines.clad(p) < 0)) return 'matt'
    return 'paint'
  }
}

/** Cuts all lines into the skin, finer where the eye follows them. */
function cutLines(shape: Shape, lines: Lines, isSmall: boolean) {
  const skin = skinOf(shape, isSmall)
  const { headlamp, tailLamp, slot, plate, intake, sideGlass, screen, rearGlass, cowl, arch } = lines
  const near =
    (line: At, distance: number): Where =>
    (p) =>
      Math.abs(line(p)) < distance
  if (!isSmall) {
    skin.tighten(0.01, (p) => p[0] > 0.5 && lines.handles.some((line) => line(p) < 0.008), 4)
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
  cut(([, y, z]) => z - 0.3 - 0.06 * (y - 1.1), upper, [-0.036, 0.036])
  cut(([, y, z]) => z - (suv ? 1.27 : 1.24) - 0.25 * (y - 1.1), upper, suv ? [-0.03, 0.03] : [-0.014, 0.014])
  cut(screen, (p) => p[2] < -0.15 && p[1] > 0.85, [0, -0.035])
  cut(cowl, (p) => p[2] < -0.6 && p[1] > 0.8)
  cut(lines.roofGlass, (p) => p[1] > 1.2)
  cut(rearGlass, (p) => p[2] > 0.6 && p[1] > 0.95, [0, -0.03])
  cut(headlamp, (p) => p[2] < -1.6 && p[1] < 0.9)
  cut(tailLamp, (p) => p[2] > 1.7)
  cut(intake, (p) => p[2] < -1.9)
  cut(slot, (p) => p[2] < -1.6)
  cut(plate, (p) => p[2] > 2)
  cut(lines.skirt, (p) => p[1] < 0.45)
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
  if (shape.design.isClad) cut(lines.clad, (p) => p[0] > 0.5 && Math.abs(p[2]) < 2.15)
  for (const { line, near: where } of lines.gaps)
    cut(
      line,
      (p) => where(p) && Math.abs(line(p)) < 0.12,
      isSmall ? [GAP, -GAP] : [0, GAP, -GAP, EDGE, -EDGE],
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
    if (smax(roof, windows, 0.11) < Math.max(flank, lids)) return roof > windows ? 'top' : 'side'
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

export const row = (count: number, at: (t: number) => Point) =>
  Array.from({ length: count + 1 }, (_, i) => at(i / count))

/** Finds places on a body to which parts are fixed. */
export function tapeFor({ surface }: Shape) {
  const { normal } = new Skin(surface)
  return {
    normal,
    /** A point of the surface ahead (-1) or behind (1) the pivot, by its place around the nose or tail. */
    around(place: number, y: number, end: -1 | 1): Point {
      const [s, c] = [Math.sin(place / 1.1), Math.cos(place / 1.1) * end]
      const far = crossing((r) => surface(s * r, y, 1.2 * end + c * r), 0, 2)
      return [s * far, y, 1.2 * end + c * far]
    },
    /** Below the surface, more inwards than down. */
    sunk(point: Point, depth: number): Point {
      const [x, y, z] = normal(point)
      return along(point, [x, y * 0.3, z], -depth)
    },
    /** The upper edge of the tail. */
    edge(x: number): Point {
      const z = 2.375 - 0.12 * x * x - 0.22 * x ** 4
      return [x, crossing((y) => surface(x, y, z), 0.9, 1.3), z]
    },
  }
}

/** The skin of a body in zones, and how they are taken over into parts. */
function cutOut(shape: Shape, isSmall: boolean, part: (name: string) => Part) {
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
      sink = name === 'gap' && Math.abs(off) < GAP / 2 ? 0.012 : 0.0016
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
          const shade = name === 'glass' ? 1 : light(point, normal)
          found = target.add(rolled(name, point, normal), sheet.place(point, chart), shade)
          known.set(key, found)
        }
        return found
      }) as Point
      target.triangle(a, b, c)
    }
  }
  return { lines, skin, zones, emit }
}

/** Makes both halves of what was made of the right one. */
export function completed(half: Parts): Parts {
  const all: Parts = new Map()
  for (const [name, one] of half) {
    const other = new Part().join(one, mirrored)
    other.sheet.forEach(([u, v], i) => (other.sheet[i] = [u, 1 - v]))
    all.set(name, new Part().join(one).join(other))
  }
  return all
}
export const into = (parts: Parts) => (name: string) => {
  let part = parts.get(name)
  if (!part) parts.set(name, (part = new Part()))
  return part
}

/** The panels that colour-mix paints alone. */
export const PANELS = {
  bonnet: '引擎盖',
  roof: '车顶',
  front_wings: '前翼子板',
  front_doors: '前车门',
  back_doors: '后车门',
  back_wings: '后翼子板',
  boot: '尾门',
  front_bumper: '前保险杠',
  back_bumper: '后保险杠',
}
export function panelParts(shape: Shape, isSmall = false): Parts {
  const half: Parts = new Map()
  const { lines, skin, zones, emit } = cutOut(shape, isSmall, into(half))
  const panelAt = (p: Point): keyof typeof PANELS => {
    const [, y, z] = p
    if (z < -1 && lines.bonnet(p) < 0) return 'bonnet'
    if (y > shape.deck(z) + shape.design.sill && z > -1.6 && z < 2.2) return 'roof'
    if (lines.frontBumper(p) < 0 && y < 0.72) return 'front_bumper'
    if (z > 1.9 && lines.boot(p) < 0) return 'boot'
    if (lines.rearBumper(p) > 0 && y < 0.86) return 'back_bumper'
    if (lines.doors(p) < 0) return lines.betweenDoors(p) < 0 ? 'front_doors' : 'back_doors'
    return z < 0 ? 'front_wings' : 'back_wings'
  }
  const panels = new Map<string, Triangle[]>()
  for (const triangle of zones.get('paint') ?? []) {
    const name = panelAt(skin.middle(triangle))
    panels.set(name, panels.get(name) ?? [])
    panels.get(name)!.push(triangle)
  }
  for (const [name, triangles] of panels) emit(triangles, 'paint', `carBody_diy/${name}`)
  return completed(half)
}

/** Everything of a car but its wheels, in its own frame: metres, ahead -z. */
export function bodyParts(shape: Shape, isSmall = false): Parts {
  const half: Parts = new Map()
  const whole: Parts = new Map()
  const part = into(half)
  const middlePart = into(whole)
  const { surface, axles, hub, design } = shape
  const { lines, skin, zones, emit } = cutOut(shape, isSmall, part)
  emit(zones.get('paint'), 'paint', 'carBody')
  emit(zones.get('glass'), 'glass', 'glass')
  for (const name of ['gap', 'gloss', 'matt', 'bright']) emit(zones.get(name), name, `trim/${name}`)

  // Lips of the arches, wells and underside.
  const isBody = skin.triangles.filter((triangle) => {
    const middle = skin.middle(triangle)
    return !(middle[0] > 0.5 && lines.arch(middle) < 0)
  })
  for (const [from, to] of skin.border(isBody)) {
    const ends = [skin.points[from]!, skin.points[to]!]
    if (ends.some((point) => point[0] < 0.5 || Math.abs(lines.arch(point)) > 2.4e-3)) continue
    part('trim/matt').net(1, 1, (deep, end) => {
      const [x, y, z] = ends[end]!
      const axle = z < 0 ? axles.front : axles.rear
      return [[x - 0.003 - deep * 0.11, y, z], unit([0, hub - y, axle - z])]
    })
  }
  for (const axle of [axles.front, axles.rear]) {
    const r = design.arch + 0.012
    const well = new Part()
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
    well.normals.forEach((normal, i) => (normal[0] < -0.9 ? (well.normals[i] = [1, 0, 0]) : normal))
    part('trim/liner').join(well, ([[x, y, z], normal]) => [[x, y + hub, z + axle], normal])
  }
  part('trim/liner').net(60, 1, (i, out) => {
    const z = mix(-2.26, 2.3, i / 60)
    let wide = surface(0, 0.1795, z) > 0 ? 0 : crossing((x) => surface(x, 0.1795, z), 0, 1.2)
    if (Math.min(Math.abs(z - axles.front), Math.abs(z - axles.rear)) < 0.4) wide = Math.min(wide, 0.46)
    return [
      [out * Math.max(0, wide - (Math.abs(z) > 1.9 ? 0.1 : 0.03)), 0.179, z],
      [0, -1, 0],
    ]
  })

  // Recesses: their floor, and walls around it.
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

  const { around, sunk, edge } = tapeFor(shape)
  // Lamps: a thin line of light over the whole nose, three lenses on each side, two red lines behind.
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
  for (const apart of [-0.016, 0.016])
    part('lamps/red').bar(
      row(44, (t) => {
        const place = 1.06 * t
        const point = around(place, 0.869 + apart * step(0.3, 0.95, place) + 0.002 * place, 1)
        return along(point, skin.normal(point), -0.009)
      }),
      0.0042,
    )
  part('lamps/reflector').bar(
    row(10, (t) => around(1.1 * mix(0.4, 0.62, t), 0.405, 1)),
    0.0075,
  )

  // The front master: bars in the intake. The rear one: a lip on the boot.
  for (const y of [0.288, 0.322, 0.356, 0.39])
    part('Front_master/bars').bar(
      row(16, (t) => {
        const x = mix(0, 0.675 - (y - 0.255) * 0.66, t)
        return [x, y, crossing((z) => surface(x, y, z), 0, -3) + 0.035]
      }),
      0.0065,
    )
  part('Back_master/edge').bar(
    row(24, (t) => along(edge(0.7 * t), [0, 1, 0], 0.004)),
    0.018,
    0.007,
    12,
  )
  part('frontLip/lip').bar(
    row(40, (t) => {
      const point = around(1.02 * t, 0.2, -1)
      return along(point, unit([point[0] * 0.4, 0, -1]), -0.005)
    }),
    0.03,
    0.007,
    12,
  )
  for (const place of [0.862, 0.905])
    part('airKnife/blades').bar(
      row(8, (t) => sunk(around(place + t * 0.04, mix(0.3, 0.505, t), -1), 0.01)),
      0.004,
      0.004,
      6,
    )

  // Wipers, sensors, fins below the tail.
  const onScreen = (x: number, above: number): Point => {
    const height = (z: number) => crossing((y) => shape.top(x, y, z), 0.7, 1.7)
    const z = crossing((at) => shape.lid(x, height(at), at) - above, -2.3, -0.6)
    return [x, height(z), z]
  }
  const blade = row(20, (t) => {
    const point = onScreen(mix(0.6, 0.05, t), 0.03 + 0.018 * Math.sin(Math.PI * t * 0.9))
    return along(point, skin.normal(point), 0.011)
  })
  part('trim/matt').bar(blade, 0.004, 0.004, 6)
  const foot = onScreen(0.56, 0.004)
  const arm = blade[10]!
  part('trim/matt').bar(
    [
      along(foot, [0, 1, 0], 0.012),
      along(between(foot, arm), [0, 1, 0], 0.014),
      along(arm, [0, 1, 0], 0.008),
    ],
    0.0055,
    0.0055,
    6,
  )
  for (const x of [0.16, 0.42])
    part('trim/gloss').blob(
      [x, 0.238, crossing((z) => surface(x, 0.25, z), 0, 3) - 0.01],
      [0.007, 0.05, 0.05],
      4,
    )
  for (const [place, y, end] of [
    [0.37, 0.5, -1],
    [0.8, 0.475, -1],
    [0.32, 0.56, 1],
    [0.78, 0.545, 1],
  ] as const) {
    const middle = around(place, y, end)
    const normal = skin.normal(middle)
    const aside = unit([normal[2], 0, -normal[0]])
    const up = unit(minus([0, 1, 0], along([0, 0, 0], normal, normal[1])))
    part('trim/gap').net(18, 1, (i, out) => {
      const turn = (Math.PI * 2 * i) / 18
      const r = out ? 0.0118 : 0.01
      const on = along(along(middle, aside, Math.cos(turn) * r), up, Math.sin(turn) * r)
      return [along(on, normal, 0.0007), normal]
    })
  }

  addMirror(part)
  addSeats(part, middlePart)
  addLining(part('cabin/lining'), shape, lines)

  const all = completed(half)
  // What stands in the middle, or on one side only.
  const plateAt = (end: -1 | 1, y: number, off: number) =>
    middlePart('licence').net(
      1,
      8,
      (up, i) => {
        const x = mix(-0.22, 0.22, i / 8) * end
        const z = crossing((at) => surface(x * 0.6, y, at), 0, 3 * end)
        return [
          [x, y + (up ? -0.07 : 0.07), z + end * off],
          [0, 0, end],
        ]
      },
      flatSheet,
    )
  plateAt(-1, 0.405, 0.012)
  plateAt(1, 0.5625, 0.006)
  for (const [name, one] of whole) all.set(name, (all.get(name) ?? new Part()).join(one))
  return all
}

function addMirror(part: (name: string) => Part) {
  const [mx, my] = [0.97, 1.07]
  const wind = ([x, y, z]: Point): Point => {
    const out = (x - mx) / 0.115
    const low = Math.max(0, -(y - my) / 0.066)
    const ahead = Math.max(0, -(z + 0.8) / 0.07)
    return [
      mx + (x - mx) * (1 - 0.1 * ahead - 0.06 * low),
      my + (y - my) * (1 - 0.22 * ahead ** 2) * (1 - 0.16 * out) + 0.01 * out,
      Math.min(z, -0.765) + 0.035 * Math.max(out, -0.5),
    ]
  }
  const flat = ([x, y, z]: Point): Point => {
    const out = (x - mx) / 0.115
    return [x, my + (y - my) * (1 - 0.16 * out) + 0.01 * out, z + 0.035 * Math.max(out, -0.5)]
  }
  part('Mirror_master/carBody_color').blob([mx, my, -0.8], [0.115, 0.066, 0.07], 4.2, wind, 44, 22)
  part('Mirror_master/mirrors').blob([mx, my, -0.764], [0.103, 0.056, 0.006], 5, flat)
  part('Mirror_master/feet').blob([mx, 1.012, -0.795], [0.095, 0.014, 0.05], 3.5, ([x, y, z]) => {
    const out = (x - mx) / 0.115
    return [x, y + 0.018 * out, z + 0.035 * Math.max(out, -0.5)]
  })
  part('Mirror_master/feet').blob([0.87, 1.005, -0.79], [0.06, 0.012, 0.028], 2.8, ([x, y, z]) => [
    x,
    y + (x - 0.9) * 0.12,
    z,
  ])
}

/** The body from inside, dark behind the glass. */
function addLining(part: Part, shape: Shape, { sideGlass, screen, rearGlass, arch }: Lines) {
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
function addSeats(part: (name: string) => Part, middle: (name: string) => Part) {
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
