import { outlineDistance, type Point, smax, smin, smootherstep } from './math'
import type { Shape } from './shape'

export type LineDistance = (point: Point) => number
export type PointFilter = (point: Point) => boolean

/** Half the width of a gap between panels, and of its rounded edges. */
export const GAP = 0.002
export const EDGE = 0.0055
/** Width of the shadow beside a gap. */
export const GAP_SHADOW = 0.013
/** Width of the bright frame around a grille. */
export const GRILLE_FRAME = 0.007

/**
 * The outlines of windows, lamps, doors and other areas on a body. Each is a signed distance function, negative inside.
 */
export function linesOf(shape: Shape) {
  const { axles, hub, design, deck, roof, pane, nose, joint } = shape
  const [roofEnd, rearFrom, rearTo] = design.glass
  const arch: LineDistance = ([, y, z]) =>
    Math.min(Math.hypot(z - axles.front, y - hub), Math.hypot(z - axles.rear, y - hub)) - design.arch
  /** Nose and tail are drawn on a cylinder each. This is the distance from the middle around the cylinder. */
  const aroundNose = ([x, , z]: Point) => Math.atan2(x, -(z + 1.2)) * 1.1
  const aroundTail = ([x, , z]: Point) => Math.atan2(x, z - 1.2) * 1.1
  const fromScreen: LineDistance = ([x, , z]) => (z - joint(x)) * 0.45
  const projectOutline =
    (line: (a: number, b: number) => number, a: LineDistance, where: PointFilter): LineDistance =>
    (point) =>
      where(point) ? line(a(point), point[1]) : 0.05
  const onSide: PointFilter = ([x]) => x > 0.4
  const along: LineDistance = ([, , z]) => z
  const aside: LineDistance = ([x]) => x

  const sideGlass: LineDistance = ([, y, z]) =>
    smax(
      smax((y - (roof(z - 0.09) - 0.088)) * 0.9, deck(z) + design.sill - y, 0.03),
      (z - (rearFrom > 1.5 ? 2 : 1.8) + (y - 1.05) * 0.9) * 0.7,
      0.07,
    )
  const screen: LineDistance = (p) =>
    smax(
      smax(pane(...p) + 0.062, 0.014 - fromScreen(p), 0.05),
      p[2] - (design.roof[1]![0] + 0.1 + 0.2 * p[0] * p[0]),
      0.05,
    )
  const roofGlass: LineDistance = (p) =>
    smax(
      smax(pane(...p) + 0.085, design.roof[1]![0] + 0.115 + 0.2 * p[0] * p[0] - p[2], 0.05),
      p[2] - (roofEnd - 0.02 - 0.12 * p[0] * p[0]),
      0.05,
    )
  const topEdge = roof(2.1) - 0.14
  const rearGlass: LineDistance = (p) => {
    if (design.isUpright)
      return p[2] < 1.9
        ? 0.1
        : smax(pane(...p) + 0.075, Math.abs(p[1] - (topEdge + 1.1) / 2) - (topEdge - 1.1) / 2, 0.09)
    const bent = 0.12 * p[0] * p[0]
    return smax(smax(pane(...p) + 0.085, rearFrom - bent - p[2], 0.05), p[2] - (rearTo - bent), 0.06)
  }
  const cowl: LineDistance = (p) =>
    smax(smax(-(fromScreen(p) + 0.01), fromScreen(p) - 0.045, 0.01), pane(...p) + 0.06, 0.03)

  const { nose: front, tail: behind } = shape.makerDesign
  const headlamp = projectOutline(
    outlineDistance(front.headlamp),
    aroundNose,
    ([, y, z]) => z < -1.6 && y < 0.95,
  )
  const intake = projectOutline(
    outlineDistance([
      [-0.7, 0.255, 0.03],
      [0.7, 0.255, 0.03],
      [0.585, 0.428, 0.04],
      [-0.585, 0.428, 0.04],
    ]),
    aside,
    ([, , z]) => z < -2,
  )
  /** An area between the lamps, if the design has it. */
  const outlineBetweenLamps = (line: Parameters<typeof outlineDistance>[0] | undefined): LineDistance =>
    line ? projectOutline(outlineDistance(line), aroundNose, ([, , z]) => z < -1.9) : () => 1
  const mask = outlineBetweenLamps(design.hasCladding ? front.darkBand : undefined)
  const grille = outlineBetweenLamps(front.grille)
  const slot = projectOutline(outlineDistance(front.cornerIntake), aroundNose, ([, , z]) => z < -1.7)
  const tailLamp = projectOutline(outlineDistance(behind.lamp), aroundTail, ([, , z]) => z > 1.7)
  const plate = projectOutline(
    outlineDistance([
      [-0.245, 0.482, 0.015],
      [0.245, 0.482, 0.015],
      [0.245, 0.643, 0.015],
      [-0.245, 0.643, 0.015],
    ]),
    aside,
    ([, , z]) => z > 2,
  )
  /** The unpainted area at the bottom. On some bodies, it also surrounds the wheel arches and covers the sill. */
  const skirt: LineDistance = (p) => {
    const [x, y, z] = p
    if (!design.hasCladding) {
      const middle = design.isUpright ? 0.03 : 0.1 * smootherstep(0.75, 0.5, x)
      return y - (0.232 + 0.05 * smootherstep(1.9, 2.25, z) + middle * smootherstep(2.2, 2.35, z))
    }
    const above = 0.31 - 0.078 * smootherstep(-1.75, -2.1, z) + 0.045 * smootherstep(1.5, 1.95, z)
    return smin(arch(p) - 0.07, y - above, 0.06)
  }
  /** A bright guard below the rear bumper. */
  const guard = design.hasCladding
    ? projectOutline(
        outlineDistance([
          [-0.5, 0.1],
          [0.5, 0.1],
          [0.43, 0.285, 0.04],
          [-0.43, 0.285, 0.04],
        ]),
        aside,
        ([, , z]) => z > 2,
      )
    : () => 1
  /** The lower edge of the side windows. Only this edge is bright if the roof seems to float. */
  const belt: LineDistance = ([, y, z]) => y - deck(z) - design.sill - 0.0075
  /** The dark corner between side and rear windows, which makes the roof seem to float. */
  const corner: LineDistance = (p) => {
    if (!design.hasCladding) return 1
    const [, y, z] = p
    return smax(
      smax((y - (roof(Math.min(z, 2.2) - 0.09) - 0.088)) * 0.9, 1.1 - y, 0.03),
      (1.72 - (y - 1.05) * 0.5 - z) * 0.7,
      0.02,
    )
  }

  const doors = projectOutline(
    outlineDistance([
      // The outline meets the front corner of the side window.
      [design.hasCladding ? -0.85 : -0.9, 1.12],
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
    projectOutline(
      outlineDistance([
        [z - 0.105, 0.801, 0.017],
        [z + 0.105, 0.808, 0.017],
        [z + 0.105, 0.843, 0.017],
        [z - 0.105, 0.836, 0.017],
      ]),
      along,
      onSide,
    )
  const { doorSplit } = design
  // A sliding door has its handle at the front end.
  const handles = [doorSplit - 0.2, design.addedLength ? doorSplit + 0.2 : 1.03]
  const openings = handles.map(handle)
  const recess: LineDistance = (p) => Math.min(...openings.map((line) => line(p)))
  /** The rail of a sliding door. */
  const rail = design.addedLength
    ? projectOutline(
        outlineDistance([
          [1.27, 0.79, 0.003],
          [1.8, 0.797, 0.003],
          [1.8, 0.81, 0.003],
          [1.27, 0.803, 0.003],
        ]),
        along,
        onSide,
      )
    : () => 1
  /** The middle line of the pillar between the side windows. */
  const pillar: LineDistance = ([, y, z]) => z - doorSplit - 0.06 * (y - 1.1)
  const betweenDoors: LineDistance = ([, y, z]) => z - (doorSplit - 0.015) - 0.02 * (y - 0.6)
  const bonnet: LineDistance = (p) => smax(p[0] - (0.735 + 0.05 * (p[2] + 1.2)), nose(...p) + 0.062, 0.1)
  const frontBumper: LineDistance = ([, y, z]) => z + 1.8 - 0.3 * (y - 0.65)
  const rearBumper: LineDistance = ([, y, z]) => z - 1.795 - 0.12 * (y - 0.6)
  const boot: LineDistance = ([x, y, z]) => smax(x - (0.63 - 0.22 * Math.max(0, 2.26 - z)), 0.8 - y, 0.05)

  const belowGlass: PointFilter = (p) =>
    p[0] > 0.5 && p[1] < deck(p[2]) + design.sill + 0.01 && sideGlass(p) > 0.0004
  /** Gaps between panels: the line, where the gap is visible, and where the mesh is cut for it. */
  const gaps: { line: LineDistance; isVisible: PointFilter; isNear: PointFilter }[] = [
    { line: doors, isVisible: belowGlass, isNear: ([x, y]) => x > 0.5 && y < 1.12 },
    {
      line: betweenDoors,
      isVisible: (p) => belowGlass(p) && doors(p) < 0,
      isNear: ([x, y]) => x > 0.5 && y < 1.12,
    },
    {
      line: bonnet,
      isVisible: (p) => p[2] < -1 && fromScreen(p) < -0.0102,
      isNear: (p) => p[2] < -0.9 && fromScreen(p) < 0.03,
    },
    {
      line: boot,
      isVisible: (p) => p[2] > 1.93 && rearGlass(p) > 0.012 && tailLamp(p) > 0.0004 && p[1] < 1.2,
      isNear: (p) => p[2] > 1.8 && rearGlass(p) > -0.02,
    },
    {
      line: frontBumper,
      isVisible: (p) =>
        p[2] < -1.6 && p[0] > 0.6 && p[1] < 0.69 && p[1] > 0.48 && headlamp(p) > 0.0004 && arch(p) > 0,
      isNear: ([x, y, z]) => z < -1.55 && x > 0.6 && y < 0.8 && y > 0.4,
    },
    {
      line: rearBumper,
      isVisible: (p) =>
        p[2] > 1.6 && p[0] > 0.5 && p[1] < 0.86 && p[1] > 0.45 && tailLamp(p) > 0.0004 && arch(p) > 0,
      isNear: ([x, y, z]) => z > 1.55 && x > 0.5 && y < 0.95 && y > 0.4,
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
    mask,
    grille,
    slot,
    tailLamp,
    plate,
    skirt,
    guard,
    corner,
    belt,
    doors,
    betweenDoors,
    frontBumper,
    rearBumper,
    handles,
    handle: recess,
    rail,
    pillar,
    bonnet,
    boot,
    gaps,
  }
}
export type Lines = ReturnType<typeof linesOf>

/**
 * Returns a function that names the region of a point on the body: its material, or the recess there. It returns
 * undefined where the body has a hole.
 */
export function createRegionLookup(shape: Shape, lines: Lines) {
  const { gaps, sideGlass, screen, rearGlass } = lines
  const suv = shape.design.glass[1] > 1.5
  return (p: Point): string | undefined => {
    const [x, y, z] = p
    if ((x > 0.5 && lines.arch(p) < 0) || y < 0.176) return undefined
    if (gaps.some(({ line, isVisible }) => Math.abs(line(p)) < GAP && isVisible(p))) return 'gap'
    if (x > 0.35 && y > 0.9) {
      const inside = -sideGlass(p)
      if (inside > 0 && inside < 0.007)
        return shape.makerDesign.hasBrightFrames && (!shape.design.hasCladding || lines.belt(p) < 0)
          ? 'bright'
          : 'gloss'
      if (inside > 0) {
        const isPillar =
          Math.abs(lines.pillar(p)) < 0.036 ||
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
    if (z > 1.4 && y > 1 && lines.corner(p) < 0) return 'gloss'
    for (const hole of ['headlamp', 'tailLamp', 'intake', 'slot', 'plate', 'handle', 'rail'] as const)
      if (lines[hole](p) < 0) return hole
    if (lines.mask(p) < 0) return 'gloss'
    const opening = lines.grille(p)
    if (opening < 0) return opening > -GRILLE_FRAME ? 'bright' : 'grille'
    if (lines.guard(p) < 0) return 'bright'
    if (lines.skirt(p) < 0) return 'matt'
    return 'paint'
  }
}
