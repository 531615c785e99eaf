import { MAT_START, type Plan, SEAT } from './bodies'
import type { Solid, Surface } from './field'
import { box, carve, groove, join, norm, rect, sheet, smooth } from './shapes'
import { zone, type ZoneName } from './zones'

/** A mat with raised sides for each place, a carpet in it with a sewn binding. They reach `under` the seats. */
export const mats = ({ rows, cowl, width }: Plan, under = 0.15): Solid[] =>
  rows.flatMap((row, i) => {
    const [inner, outer] = [0.138, width - 0.062]
    const from = i ? rows[i - 1]!.z + SEAT.back - under : cowl + MAT_START
    const to = row.z - SEAT.front + under
    return to - from > 0.2
      ? mat((inner + outer) / 2, (from + to) / 2, (outer - inner) / 2, (to - from) / 2)
      : []
  })

const only = (name: ZoneName) => {
  const number = zone(name)
  return (_x: number, _y: number, _z: number, to: Surface) => {
    to.zone = number
  }
}

const tunnel = (): Solid => ({
  distance: (x, y, z) => box(x, y - 0.05, z - 0.4, 0.13, 0.09, 1.2, 0.06),
  surface: only('carpet'),
})

/** The floor pan alone, as if the car were lifted off it: carpet between the sills, rising to the pedals. */
export function floorPan({ rows, cowl, width }: Plan): Solid[] {
  const [from, to] = [cowl + 0.06, rows.at(-1)!.z + 0.34]
  const [middle, half] = [(from + to) / 2, (to - from) / 2]
  return [
    {
      distance(x, y, z) {
        const pan = box(x, y + 0.06, z - middle, width, 0.06, half, 0.03)
        const slope = box(x, y - 0.02 - (from + 0.24 - z) * 0.8, z - from - 0.07, width, 0.09, 0.1, 0.04)
        const rear = box(x, y - 0.05, z - to + 0.3, width, 0.09, 0.28, 0.05)
        return join(join(pan, slope * 0.75, 0.12), rear, 0.08)
      },
      surface: only('carpet'),
    },
    {
      distance: (x, y, z) => box(Math.abs(x) - width - 0.015, y, z - middle, 0.06, 0.1, half + 0.01, 0.035),
      surface: only('plastic'),
    },
    tunnel(),
  ]
}

export const floor = (plan: Plan): Solid[] => [...mats(plan), tunnel(), ...boot(plan), tailgate(plan)]

/** The boot with its mat. */
export function boot(plan: Plan): Solid[] {
  const { width, cargo } = plan
  const [mat, walls, plastic] = [zone('wxd_wd'), zone('wxd_cb'), zone('plastic')]
  const middle = (cargo.from + cargo.to) / 2
  const half = (cargo.to - cargo.from) / 2 + 0.05
  const edge = (x: number, z: number) => rect(x, z - middle, width - 0.2, half - 0.12, 0.06)
  const tub: Solid = {
    distance(x, y, z) {
      const tray = box(x, y - cargo.height / 2, z - middle, width, cargo.height / 2, half, 0.02)
      const side = box(Math.abs(x) - width, y - cargo.height - 0.12, z - middle, 0.13, 0.16, half, 0.04)
      return join(tray, side, 0.05)
    },
    relief(x, y, z) {
      return y > cargo.height + 0.03
        ? 0
        : 0.006 * smooth(0.004, -0.004, edge(x, z)) - 0.003 * groove(edge(x, z) + 0.03, 0.005)
    },
    surface(x, y, z, to) {
      const inside = edge(x, z)
      const ax = Math.abs(x)
      const isWithin = ax < width + 0.1 && z < middle + half - 0.012 && y > cargo.height - 0.01
      to.zone = inside < 0 && y < cargo.height + 0.03 ? mat : isWithin ? walls : plastic
      const isWall = ax > width - 0.15 && y > cargo.height + 0.02 && y < cargo.height + 0.26
      to.u = isWall ? y : x
      to.v = z
      const along = (Math.abs(inside + 0.038) < 0.0012 ? x + z : 0) / 0.0085
      if (along && along - Math.floor(along) < 0.62 && to.zone === mat) to.thread = 1
    },
  }
  return [tub, ...bootFittings(plan, middle, half)]
}

/** The car's tail around its open boot, cut off above the trims. */
export function tail({ cargo, width, rear }: Plan): Solid {
  const [paint, gloss, plastic] = [zone('hood'), zone('gloss'), zone('plastic')]
  const low = cargo.height
  const [from, to] = [cargo.from + 0.16, rear + 0.13]
  const top = low + 0.3
  return {
    distance(x, y, z) {
      const ax = Math.abs(x)
      // The flanks draw in towards the bumper.
      const narrow = 0.08 * smooth(to - 0.55, to, z)
      const body = box(
        x,
        y - top / 2 - 0.05,
        z - (from + to) / 2,
        width + 0.24 - narrow,
        top / 2 - 0.05,
        (to - from) / 2,
        0.11,
      )
      const trims = rect(ax, z - from, width + 0.12 - narrow, to - from - 0.13, 0.06)
      const opening = rect(ax, z - to, width - 0.21, 0.3, 0.05)
      // Beside the last seats the trims go on.
      const corner = box(ax - width, y - low - 0.06, z - cargo.from, 0.14, 0.2, 0.13, 0.03)
      return Math.min(carve(body, Math.max(Math.min(trims, opening), low - 0.02 - y), 0.02) * 0.9, corner)
    },
    surface(x, y, z, to) {
      const isLamp = Math.abs(x) > width - 0.16 && z > rear - 0.12 && Math.abs(y - low + 0.03) < 0.055
      to.zone = y < 0.2 || z < from ? plastic : isLamp ? gloss : paint
    },
  }
}

/** The tailgate's own panel, seen from within. */
function tailgate({ cargo: { height: low }, belt, width, rear }: Plan): Solid {
  const panel = { y: (low + belt) / 2 + 0.02, height: (belt - low) / 2 - 0.07 }
  const [plastic, gloss] = [zone('plastic'), zone('gloss')]
  return {
    distance: (x, y, z) => box(x, y - panel.y, z - rear + 0.002, width - 0.17, panel.height, 0.022, 0.02),
    relief: (x, y) =>
      -0.004 * groove(rect(x - 0.3, y - panel.y - panel.height + 0.045, 0.09, 0.018, 0.016), 0.006),
    surface: (x, y, _z, to) => {
      to.zone = rect(x - 0.3, y - panel.y - panel.height + 0.045, 0.09, 0.018, 0.016) < 0 ? gloss : plastic
    },
  }
}

/** Sill, lashing eyes and lamps of the boot. */
function bootFittings({ cargo, width, rear }: Plan, middle: number, half: number): Solid[] {
  const [chrome, plastic, lamp] = [zone('chrome'), zone('plastic'), zone('lamp')]
  const low = cargo.height
  return [
    {
      distance: (x, y, z) => box(x, y - low - 0.004, z - rear + 0.055, width - 0.24, 0.016, 0.035, 0.01),
      relief: (x, _y, z) =>
        0.0004 * Math.cos((z - rear) * 560) * smooth(width - 0.28, width - 0.3, Math.abs(x)),
      surface: (x, _y, _z, to) => {
        to.zone = Math.abs(x) < width - 0.27 ? chrome : plastic
      },
    },
    {
      distance(x, y, z) {
        const dx = Math.abs(x) - width + 0.235
        const dz = Math.abs(z - middle) - half + 0.2
        const ring = norm(dz, y - low - 0.012) - 0.019
        return norm(ring, dx) - 0.0042
      },
      surface: (_x, _y, _z, to) => {
        to.zone = chrome
      },
    },
    {
      distance: (x, y, z) =>
        box(Math.abs(x) - width + 0.128, y - low - 0.17, z - middle, 0.006, 0.014, 0.045, 0.005),
      surface: (_x, _y, _z, to) => {
        to.zone = lamp
      },
    },
  ]
}

function mat(x0: number, z0: number, hx: number, hz: number): Solid[] {
  const [bottom, high, top, binding] = [zone('jd_dc'), zone('jd_gb'), zone('jd_mc'), zone('jd_bb')]
  const [inlay, largeInlay, buckle] = [zone('jd_pk'), zone('jd_pkd'), zone('jd_kk')]
  const inner = (lx: number, lz: number) => rect(lx, lz, hx - 0.055, hz - 0.055, 0.055)
  /** Under the heels. */
  const heel = (lx: number, lz: number) => rect(lx, lz + hz * 0.12, hx * 0.42, hz * 0.3, 0.035)
  const clip = (lx: number, lz: number) => norm(Math.abs(lx) - hx + 0.105, lz - hz + 0.105) - 0.017
  return [
    {
      distance(x, y, z) {
        const lx = Math.abs(x) - x0
        const lz = z - z0
        const tray = sheet(lx, y - 0.03, lz, hx, 0.05, hz, 0.085, 0.012)
        const hollow = sheet(lx, y - 0.09, lz, hx - 0.022, 0.068, hz - 0.022, 0.068, 0.03)
        const carpet = sheet(lx, y - 0.022, lz, hx - 0.05, 0.014, hz - 0.05, 0.06, 0.006)
        return Math.min(carve(tray, hollow, 0.01), carpet)
      },
      relief(x, y, z) {
        const [lx, lz] = [Math.abs(x) - x0, z - z0]
        const edge = inner(lx, lz)
        if (y > 0.045) return -0.002 * groove(y - 0.058, 0.003)
        return (
          0.002 * smooth(0.008, 0, Math.abs(edge + 0.004)) -
          0.002 * groove(edge + 0.017, 0.004) -
          0.0015 * groove(heel(lx, lz), 0.004) +
          0.003 * smooth(0.002, 0, clip(lx, lz))
        )
      },
      surface(x, y, z, to) {
        const lx = Math.abs(x) - x0
        const lz = z - z0
        const edge = inner(lx, lz)
        to.u = lx
        to.v = lz + y
        if (edge > 0.006 || y > 0.045) to.zone = y > 0.058 ? high : bottom
        else if (edge > -0.014) to.zone = binding
        else if (clip(lx, lz) < 0) to.zone = buckle
        else if (heel(lx, lz) < 0) to.zone = inlay
        else to.zone = edge < -0.045 ? largeInlay : top
      },
    },
  ]
}
