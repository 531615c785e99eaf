import { outline, type Point, smax, smin, step } from './blend'
import type { Shape } from './shape'

export type At = (point: Point) => number
export type Where = (point: Point) => boolean

/** Half the width of a gap between panels, and of its rounded edges. */
export const GAP = 0.002
export const EDGE = 0.0055
/** How far the shadow of a gap reaches. */
export const SHADE = 0.013
/** How wide the bright frame of a grille is. */
export const FRAME = 0.007

/** The lines on a body: each is a signed distance, negative inside. */
export function linesOf(shape: Shape) {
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
  const upTo = roof(2.1) - 0.14
  const rearGlass: At = (p) => {
    if (design.isUpright)
      return p[2] < 1.9
        ? 0.1
        : smax(pane(...p) + 0.075, Math.abs(p[1] - (upTo + 1.1) / 2) - (upTo - 1.1) / 2, 0.09)
    const bent = 0.12 * p[0] * p[0]
    return smax(smax(pane(...p) + 0.085, rearFrom - bent - p[2], 0.05), p[2] - (rearTo - bent), 0.06)
  }
  const cowl: At = (p) =>
    smax(smax(-(fromScreen(p) + 0.01), fromScreen(p) - 0.045, 0.01), pane(...p) + 0.06, 0.03)

  const { nose: front, tail: behind } = shape.face
  const headlamp = drawn(outline(front.headlamp), aroundNose, ([, y, z]) => z < -1.6 && y < 0.95)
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
  /** Upright noses have a dark band between the lamps. */
  const between = (line: Parameters<typeof outline>[0] | undefined): At =>
    line ? drawn(outline(line), aroundNose, ([, , z]) => z < -1.9) : () => 1
  const mask = between(design.isClad ? front.mask : undefined)
  const grille = between(front.grille)
  const slot = drawn(outline(front.slot), aroundNose, ([, , z]) => z < -1.7)
  const tailLamp = drawn(outline(behind.lamp), aroundTail, ([, , z]) => z > 1.7)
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
  /** What is unpainted below: on some bodies around the arches and over the sill too. */
  const skirt: At = (p) => {
    const [x, y, z] = p
    if (!design.isClad) {
      const middle = design.isUpright ? 0.03 : 0.1 * step(0.75, 0.5, x)
      return y - (0.232 + 0.05 * step(1.9, 2.25, z) + middle * step(2.2, 2.35, z))
    }
    const above = 0.31 - 0.078 * step(-1.75, -2.1, z) + 0.045 * step(1.5, 1.95, z)
    return smin(arch(p) - 0.07, y - above, 0.06)
  }
  /** A bright guard below the rear bumper. */
  const guard = design.isClad
    ? drawn(
        outline([
          [-0.5, 0.1],
          [0.5, 0.1],
          [0.43, 0.285, 0.04],
          [-0.43, 0.285, 0.04],
        ]),
        aside,
        ([, , z]) => z > 2,
      )
    : () => 1
  /** Where the roof seems to float, only the lower edge of the side windows is bright. */
  const belt: At = ([, y, z]) => y - deck(z) - design.sill - 0.0075
  /** The dark corner between side and rear windows: the roof seems to float. */
  const corner: At = (p) => {
    if (!design.isClad) return 1
    const [, y, z] = p
    return smax(
      smax((y - (roof(Math.min(z, 2.2) - 0.09) - 0.088)) * 0.9, 1.1 - y, 0.03),
      (1.72 - (y - 1.05) * 0.5 - z) * 0.7,
      0.02,
    )
  }

  const doors = drawn(
    outline([
      // It meets the front corner of the side window.
      [design.isClad ? -0.85 : -0.9, 1.12],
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
        [z - 0.105, 0.801, 0.017],
        [z + 0.105, 0.808, 0.017],
        [z + 0.105, 0.843, 0.017],
        [z - 0.105, 0.836, 0.017],
      ]),
      along,
      onSide,
    )
  const { split } = design
  // A sliding door is opened at its front end.
  const handles = [split - 0.2, design.longer ? split + 0.2 : 1.03]
  const openings = handles.map(handle)
  const recess: At = (p) => Math.min(...openings.map((line) => line(p)))
  /** The rail of a sliding door. */
  const rail = design.longer
    ? drawn(
        outline([
          [1.27, 0.79, 0.003],
          [1.8, 0.797, 0.003],
          [1.8, 0.81, 0.003],
          [1.27, 0.803, 0.003],
        ]),
        along,
        onSide,
      )
    : () => 1
  /** Between the side windows. */
  const pillar: At = ([, y, z]) => z - split - 0.06 * (y - 1.1)
  const betweenDoors: At = ([, y, z]) => z - (split - 0.015) - 0.02 * (y - 0.6)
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
      shows: (p) => p[2] > 1.93 && rearGlass(p) > 0.012 && tailLamp(p) > 0.0004 && p[1] < 1.2,
      near: (p) => p[2] > 1.8 && rearGlass(p) > -0.02,
    },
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

/** What a place on the body is made of; undefined where there is a hole. */
export function surfaceAt(shape: Shape, lines: Lines) {
  const { gaps, sideGlass, screen, rearGlass } = lines
  const suv = shape.design.glass[1] > 1.5
  return (p: Point): string | undefined => {
    const [x, y, z] = p
    if ((x > 0.5 && lines.arch(p) < 0) || y < 0.176) return undefined
    if (gaps.some(({ line, shows }) => Math.abs(line(p)) < GAP && shows(p))) return 'gap'
    if (x > 0.35 && y > 0.9) {
      const inside = -sideGlass(p)
      if (inside > 0 && inside < 0.007)
        return shape.face.isBright && (!shape.design.isClad || lines.belt(p) < 0) ? 'bright' : 'gloss'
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
    if (opening < 0) return opening > -FRAME ? 'bright' : 'grille'
    if (lines.guard(p) < 0) return 'bright'
    if (lines.skirt(p) < 0) return 'matt'
    return 'paint'
  }
}
