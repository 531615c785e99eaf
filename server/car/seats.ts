import type { CabinLayout, Row } from './cabinLayouts'
import { SEAM_PATTERNS, type Solid, type Surface } from './distanceField'
import { box, cylinder, groove, smoothUnion, norm, rect, capsule, smoothstep } from './shapes'
import { surfaceId } from './surfaceIds'

/**
 * Returns 1 on a stitch and 0 elsewhere. `offset` is the distance from the seam, `along` the position on it in
 * stitches.
 */
const stitch = (offset: number, along: number) =>
  Math.abs(offset) < 0.0011 && along - Math.floor(along) < 0.62 ? 1 : 0

/** Surface ids of the pieces of leather on one row of seats. */
const leatherIds = (letter: Row['letter']) => ({
  body: surfaceId(`zd${letter}_zt`),
  middle: surfaceId(`zd${letter}_zk`),
  stripe: surfaceId(`zd${letter}_ztiao`),
  outer: surfaceId(`zd${letter}_wb`),
  inner: surfaceId(`zd${letter}_nb`),
  piping: surfaceId(`zd${letter}_yx`),
})
type LeatherIds = ReturnType<typeof leatherIds>

interface SeatPoint {
  /** Signed distance to the edge of the insert, negative inside. */
  insert: number
  isFront: boolean
  /** Distance from the middle line of the seat, towards the door. */
  aside: number
  /** Half the width of the seat's front. Beyond that are its sides. */
  half: number
  u: number
  v: number
  /** Position across the thickness of the seat. Around the edges, it replaces a texture coordinate. */
  deep: number
}

const PIPING = 0.0045
/** Half width of the stripe down the middle. */
const STRIPE = 0.021

/** Height of the seams: raised piping around the insert, and a groove on each side of the middle stripe. */
const seamRelief = (insert: number, aside: number) =>
  0.0035 * smoothstep(PIPING, 0, Math.abs(insert)) -
  0.004 * groove(Math.abs(insert) - PIPING - 0.001, 0.004) -
  (insert < -PIPING ? 0.003 * groove(Math.abs(aside) - STRIPE, 0.005) : 0)

function paintUpholstery(to: Surface, point: SeatPoint, ids: LeatherIds, seams: CabinLayout['seams']) {
  const { insert, isFront, aside, half, u, v, deep } = point
  const isFlank = Math.abs(aside) > half
  const isInsert = !isFlank && isFront && insert < PIPING
  // Continue the texture around the edges. Otherwise it would be stretched there.
  to.u = isFlank ? deep : u
  to.v = isFlank || isInsert ? v : v + deep
  if (isFlank) to.id = aside > 0 ? ids.outer : ids.inner
  else if (!isInsert) to.id = ids.body
  else if (insert > -PIPING) to.id = ids.piping
  else to.id = Math.abs(aside) < STRIPE ? ids.stripe : ids.middle
  if (to.id === ids.middle) to.seams = SEAM_PATTERNS.indexOf(seams)
  if (isFront && insert > 0) to.thread = stitch(insert - 0.013, (u + v) / 0.0085)
  if (isFront && to.id === ids.body) to.thread ||= stitch(half - 0.007 - Math.abs(aside), to.v / 0.0085)
}

/** Single seats left and right of the tunnel. */
export function seats(
  { z: hipZ, y: hipY, letter, tilt = 0.38 }: Row,
  isCaptain: boolean,
  { seats: style, seams }: Pick<CabinLayout, 'seats' | 'seams'>,
): Solid[] {
  const ids = leatherIds(letter)
  const plastic = surfaceId('frame')
  const chrome = surfaceId('stay')
  const offset = isCaptain ? 0.42 : 0.375

  const pitch = 0.13
  const [cp, sp] = [Math.cos(pitch), Math.sin(pitch)]
  const cushion = (x: number, y: number, z: number) => {
    const lx = Math.abs(x) - offset
    const dy = y - hipY
    const dz = z - hipZ + 0.2
    return [lx, dy * cp + dz * sp, dz * cp - dy * sp] as const
  }
  const cushionInsert = (lx: number, lz: number) => rect(lx, lz - 0.01, 0.15, 0.235, 0.045)

  const [ct, st] = [Math.cos(tilt), Math.sin(tilt)]
  const back = (x: number, y: number, z: number) => {
    const lx = Math.abs(x) - offset
    const dy = y - hipY
    const dz = z - hipZ - 0.02
    const up = dy * ct + dz * st
    const out = dz * ct - dy * st
    // Curves the backrest like a spine: hollow at the loins, the shoulders a little forward.
    return [
      lx * (1 + 0.3 * smoothstep(0.3, 0.66, up)),
      up,
      out - 0.02 * Math.cos(up * 7 - 1.2) + 0.012,
    ] as const
  }
  const backInsert = (lx: number, up: number) =>
    style === 'sport'
      ? rect(lx * (1.12 - 0.42 * up), up - 0.315, 0.128, 0.235, 0.05)
      : rect(lx, up - 0.3, style === 'comfort' ? 0.138 : 0.128, 0.21, 0.045)

  const [bc, bs] = [Math.cos(0.55), Math.sin(0.55)]
  const cushionSolid: Solid = {
    distance(x, y, z) {
      const [lx, ly, lz] = cushion(x, y, z)
      const core = box(lx, ly + 0.9 * lx * lx - 0.01, lz, 0.225, 0.078, 0.285, 0.055)
      const ax = Math.abs(lx) - 0.212
      const ay = ly - 0.05
      const wing = box(ax * bc + ay * bs, ay * bc - ax * bs, lz + 0.01, 0.036, 0.06, 0.26, 0.035)
      return smoothUnion(core, wing, 0.045) * 0.95
    },
    relief(x, y, z) {
      const [lx, ly, lz] = cushion(x, y, z)
      if (ly < 0.02) return -0.003 * groove(ly + 0.02, 0.005)
      const edge = cushionInsert(lx, lz)
      return seamRelief(edge, lx) - 0.004 * groove(Math.abs(lx) - 0.205, 0.005)
    },
    surface(x, y, z, to) {
      const [lx, ly, lz] = cushion(x, y, z)
      const insert = cushionInsert(lx, lz)
      paintUpholstery(
        to,
        { insert, isFront: ly > 0.02, aside: lx, half: 0.205, u: lx, v: lz, deep: ly },
        ids,
        seams,
      )
    },
  }
  const [wc, ws] = [Math.cos(0.6), Math.sin(0.6)]
  const backSolid: Solid = {
    distance(x, y, z) {
      const [lx, up, out] = back(x, y, z)
      const core = box(lx, up - 0.33, out - 0.6 * lx * lx + 0.01, 0.222, 0.33, 0.058, 0.055)
      // The side bolsters get lower towards hip and shoulder.
      const ax = Math.abs(lx) - 0.198
      const az = out + 0.046 - 0.3 * (up - 0.28) * (up - 0.28)
      const wing = box(ax * wc - az * ws, up - 0.3, az * wc + ax * ws, 0.03, 0.28, 0.058, 0.029)
      return smoothUnion(core, wing, 0.07) * 0.86
    },
    relief(x, y, z) {
      const [lx, up, out] = back(x, y, z)
      if (out > 0.01) {
        const pocket = rect(lx, up - 0.26, 0.16, 0.16, 0.03)
        return 0.006 * smoothstep(0.004, -0.004, pocket) - 0.003 * groove(out - 0.02, 0.005)
      }
      return seamRelief(backInsert(lx, up), lx) - 0.004 * groove(Math.abs(lx) - 0.192, 0.005)
    },
    surface(x, y, z, to) {
      const [lx, up, out] = back(x, y, z)
      const insert = backInsert(lx, up)
      paintUpholstery(
        to,
        { insert, isFront: out < 0.01, aside: lx, half: 0.192, u: lx, v: up, deep: out },
        ids,
        seams,
      )
    },
  }
  const [headrestHeight, headrestWidth] = {
    sport: [0.722, 0.112],
    comfort: [0.755, 0.126],
    lounge: [0.76, 0.138],
  }[style] as [number, number]
  const headrest: Solid = {
    distance(x, y, z) {
      const lx = Math.abs(x) - offset
      const [, up, out] = back(x, y, z)
      const ears = style === 'lounge' ? 2.9 : 1.1
      const rest = box(
        lx,
        up - headrestHeight,
        out + 0.035 + ears * lx * lx,
        headrestWidth,
        0.08,
        0.048,
        0.044,
      )
      return rest * 0.92
    },
    relief(x, y, z) {
      const lx = Math.abs(x) - offset
      const [, up, out] = back(x, y, z)
      return (
        -0.003 *
        groove(
          rect(lx, up - headrestHeight, headrestWidth - 0.031, 0.055, 0.03) + (out > -0.04 ? 1 : 0),
          0.005,
        )
      )
    },
    surface: (_x, _y, _z, to) => {
      to.id = ids.body
    },
  }
  const stays: Solid = {
    distance(x, y, z) {
      const lx = Math.abs(Math.abs(x) - offset) - 0.052
      const [, up, out] = back(x, y, z)
      return Math.max(norm(lx, out + 0.005) - 0.007, Math.abs(up - 0.665) - 0.06)
    },
    surface: (_x, _y, _z, to) => {
      to.id = chrome
    },
  }
  const base: Solid = {
    distance(x, y, z) {
      const lx = Math.abs(x) - offset
      const valance = box(lx, y - hipY + 0.14, z - hipZ + 0.17, 0.2, 0.055, 0.235, 0.02)
      const rails = box(Math.abs(lx) - 0.17, y - 0.03, z - hipZ + 0.17, 0.02, 0.03, 0.26, 0.008)
      const feet = box(
        Math.abs(lx) - 0.17,
        y - (hipY - 0.15) / 2,
        z - hipZ + 0.17,
        0.012,
        (hipY - 0.15) / 2,
        0.18,
        0.008,
      )
      return smoothUnion(smoothUnion(valance, feet, 0.02), rails, 0.02)
    },
    surface: (_x, _y, _z, to) => {
      to.id = plastic
    },
  }
  const armrests: Solid[] = [
    {
      distance(x, y, z) {
        const lx = Math.abs(Math.abs(x) - offset) - 0.285
        return box(lx, y - hipY - 0.24, z - hipZ + 0.085, 0.036, 0.03, 0.185, 0.028)
      },
      surface: (_x, _y, _z, to) => {
        to.id = ids.body
      },
    },
    {
      // Joints between backrest and armrests.
      distance(x, y, z) {
        const lx = Math.abs(Math.abs(x) - offset)
        const dy = y - hipY - 0.236
        const dz = z - hipZ - 0.055
        const plate = cylinder(dz, dy, lx - 0.243, 0.04, 0.008, 0.005)
        return Math.min(plate, cylinder(dz, dy, lx - 0.26, 0.02, 0.066, 0.004))
      },
      surface: (_x, _y, _z, to) => {
        to.id = plastic
      },
    },
  ]
  const parts = [cushionSolid, backSolid, headrest, stays, base]
  if (isCaptain) parts.push(...armrests)
  return parts
}

/** A bench across the car, with two contoured outer seats and a flat one in the middle. */
export function bench({ z: hipZ, y: hipY, letter }: Row, half: number, seams: CabinLayout['seams']): Solid[] {
  const ids = leatherIds(letter)
  const plastic = surfaceId('frame')
  const rearSide = surfaceId('wxd_kb')
  const outer = half * 0.585
  const tilt = 0.42
  const [ct, st] = [Math.cos(tilt), Math.sin(tilt)]
  const back = (x: number, y: number, z: number) => {
    const dy = y - hipY
    const dz = z - hipZ - 0.02
    return [Math.abs(x) - outer, dy * ct + dz * st, dz * ct - dy * st] as const
  }
  const hollow = (lx: number) => 0.02 * smoothstep(0.19, 0.08, Math.abs(lx))
  const cushionInsert = (lx: number, lz: number) => rect(lx, lz - 0.01, 0.15, 0.215, 0.045)
  const backInsert = (lx: number, up: number) => rect(lx, up - 0.29, 0.145, 0.2, 0.05)

  return [
    {
      distance(x, y, z) {
        const lx = Math.abs(x) - outer
        const dy = y - hipY - (hipZ - 0.2 - z) * 0.11
        return box(x, dy + hollow(lx), z - hipZ + 0.19, half, 0.085, 0.28, 0.06) * 0.93
      },
      relief(x, y, z) {
        const lx = Math.abs(x) - outer
        const lz = z - hipZ + 0.2
        if (y - hipY - (hipZ - 0.2 - z) * 0.11 < 0.02) return 0
        return seamRelief(cushionInsert(lx, lz), lx) - 0.005 * groove(Math.abs(x) - (outer - 0.205), 0.008)
      },
      surface(x, y, z, to) {
        const lx = Math.abs(x) - outer
        const lz = z - hipZ + 0.2
        const deep = y - hipY - (hipZ - 0.2 - z) * 0.11
        const [insert, aside] = [cushionInsert(lx, lz), Math.max(lx, -0.205)]
        paintUpholstery(
          to,
          { insert, isFront: deep > 0.02, aside, half: 0.205, u: lx, v: lz, deep },
          ids,
          seams,
        )
      },
    },
    {
      distance(x, y, z) {
        const [lx, up, out] = back(x, y, z)
        const wing = 0.035 * smoothstep(half - 0.12, half - 0.02, Math.abs(x)) * smoothstep(0.62, 0.45, up)
        return box(x, up - 0.32, out + wing - hollow(lx) * 0.9, half, 0.33, 0.07, 0.06) * 0.9
      },
      relief(x, y, z) {
        const [lx, up, out] = back(x, y, z)
        if (out > 0) return 0
        return seamRelief(backInsert(lx, up), lx) - 0.005 * groove(Math.abs(x) - (outer - 0.205), 0.008)
      },
      surface(x, y, z, to) {
        const [lx, up, out] = back(x, y, z)
        const [insert, aside] = [backInsert(lx, up), Math.max(lx, -0.205)]
        paintUpholstery(
          to,
          { insert, isFront: out < 0, aside, half: 0.205, u: lx, v: up, deep: out },
          ids,
          seams,
        )
        if (out > 0.045) to.id = rearSide
      },
    },
    {
      distance(x, y, z) {
        const [lx, up, out] = back(x, y, z)
        const rests = box(lx, up - 0.735, out + 0.02 + 0.9 * lx * lx, 0.13, 0.075, 0.046, 0.042)
        return Math.min(rests, box(x, up - 0.672, out + 0.01, 0.11, 0.036, 0.036, 0.034)) * 0.95
      },
      surface: (_x, _y, _z, to) => {
        to.id = ids.body
      },
    },
    {
      distance: (x, y, z) =>
        box(x, y - (hipY - 0.07) / 2, z - hipZ + 0.12, half - 0.03, (hipY - 0.07) / 2, 0.2, 0.03),
      surface: (_x, _y, _z, to) => {
        to.id = plastic
      },
    },
    {
      // Belt buckles between cushion and backrest.
      distance(x, y, z) {
        const ax = Math.abs(Math.abs(x) - outer + 0.21)
        return capsule(ax, y, z, [0.01, hipY + 0.05, hipZ - 0.03], [0.016, hipY + 0.115, hipZ - 0.055], 0.013)
      },
      surface: (_x, _y, _z, to) => {
        to.id = plastic
      },
    },
  ]
}
