import type { Plan } from './bodies'
import type { Solid } from './field'
import { box, carve, groove, join, norm, rect, smooth } from './shapes'
import { zone } from './zones'

/** Mats with raised sides, a carpet in each with a sewn binding; the tunnel; the boot with its mat. */
export function floor(plan: Plan): Solid[] {
  const { rows, cowl, width, cargo } = plan
  const solids: Solid[] = []
  rows.forEach((row, i) => {
    const from = i ? rows[i - 1]!.z + 0.12 : cowl + 0.34
    const to = row.z - 0.34
    if (to - from > 0.2) solids.push(mat(0.385, (from + to) / 2, 0.245, (to - from) / 2))
  })
  solids.push({
    distance: (x, y, z) => box(x, y - 0.05, z - 0.4, 0.13, 0.09, 1.2, 0.06),
    surface: (_x, _y, _z, to) => {
      to.zone = carpet
    },
  })
  const carpet = zone('carpet')
  const [boot, plastic] = [zone('wxd_wd'), zone('plastic')]
  const middle = (cargo.from + cargo.to) / 2
  const half = (cargo.to - cargo.from) / 2 + 0.05
  const edge = (x: number, z: number) => rect(x, z - middle, width - 0.2, half - 0.12, 0.06)
  solids.push({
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
      to.zone = inside < 0 && y < cargo.height + 0.03 ? boot : plastic
      to.u = x
      to.v = z
      const along = (Math.abs(inside + 0.038) < 0.0012 ? x + z : 0) / 0.0085
      if (along && along - Math.floor(along) < 0.62 && to.zone === boot) to.thread = 1
    },
  })
  solids.push(...bootFittings(plan, middle, half))
  return solids
}

/** Sill, lashing eyes and lamps of the boot, and the tailgate's own panel. */
function bootFittings({ cargo, width, belt, rear }: Plan, middle: number, half: number): Solid[] {
  const [chrome, plastic, lamp, gloss] = [zone('chrome'), zone('plastic'), zone('lamp'), zone('gloss')]
  const low = cargo.height
  const panel = { y: (low + belt) / 2 + 0.02, height: (belt - low) / 2 - 0.07 }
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
      distance: (x, y, z) => box(x, y - panel.y, z - rear + 0.002, width - 0.17, panel.height, 0.022, 0.02),
      relief: (x, y) =>
        -0.004 * groove(rect(x - 0.3, y - panel.y - panel.height + 0.045, 0.09, 0.018, 0.016), 0.006),
      surface: (x, y, _z, to) => {
        to.zone = rect(x - 0.3, y - panel.y - panel.height + 0.045, 0.09, 0.018, 0.016) < 0 ? gloss : plastic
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

function mat(x0: number, z0: number, hx: number, hz: number): Solid {
  const [bottom, top, binding] = [zone('jd_dc'), zone('jd_mc'), zone('jd_bb')]
  const inner = (lx: number, lz: number) => rect(lx, lz, hx - 0.055, hz - 0.055, 0.05)
  return {
    distance(x, y, z) {
      const lx = Math.abs(x) - x0
      const lz = z - z0
      const tray = box(lx, y - 0.03, lz, hx, 0.05, hz, 0.03)
      const hollow = box(lx, y - 0.09, lz, hx - 0.022, 0.068, hz - 0.022, 0.03)
      const carpet = box(lx, y - 0.022, lz, hx - 0.05, 0.014, hz - 0.05, 0.008)
      return Math.min(carve(tray, hollow, 0.01), carpet)
    },
    relief(x, _y, z) {
      const edge = inner(Math.abs(x) - x0, z - z0)
      return 0.002 * smooth(0.008, 0, Math.abs(edge + 0.004)) - 0.002 * groove(edge + 0.017, 0.004)
    },
    surface(x, y, z, to) {
      const lx = Math.abs(x) - x0
      const lz = z - z0
      const edge = inner(lx, lz)
      to.zone = edge > 0.006 || y > 0.045 ? bottom : edge > -0.014 ? binding : top
      to.u = lx
      to.v = lz + y
    },
  }
}
