import { MAT_START, type CabinLayout, SEAT } from './cabinLayouts'
import type { Solid, Surface } from './distanceField'
import { box, subtract, groove, smoothUnion, norm, rect, slab, smoothstep } from './shapes'
import { surfaceId, type SurfaceName } from './surfaceIds'

/**
 * A mat for each seat: a tray with raised sides, and in it a carpet with a sewn border. The mats reach `under` metres
 * below the seats.
 */
export const mats = ({ rows, cowl, width }: CabinLayout, under = 0.15): Solid[] =>
  rows.flatMap((row, i) => {
    const [inner, outer] = [0.138, width - 0.062]
    const from = i ? rows[i - 1]!.z + SEAT.back - under : cowl + MAT_START
    const to = row.z - SEAT.front + under
    return to - from > 0.2
      ? mat((inner + outer) / 2, (from + to) / 2, (outer - inner) / 2, (to - from) / 2)
      : []
  })

const onlySurface = (name: SurfaceName) => {
  const number = surfaceId(name)
  return (_x: number, _y: number, _z: number, to: Surface) => {
    to.id = number
  }
}

const tunnel = (): Solid => ({
  distance: (x, y, z) => box(x, y - 0.05, z - 0.4, 0.13, 0.09, 1.2, 0.06),
  surface: onlySurface('carpet'),
})

/** The floor without the rest of the body: carpet between the sills, rising towards the pedals. */
export function floorPan({ rows, cowl, width }: CabinLayout): Solid[] {
  const [from, to] = [cowl + 0.06, rows.at(-1)!.z + 0.34]
  const [middle, half] = [(from + to) / 2, (to - from) / 2]
  return [
    {
      distance(x, y, z) {
        const pan = box(x, y + 0.06, z - middle, width, 0.06, half, 0.03)
        const slope = box(x, y - 0.02 - (from + 0.24 - z) * 0.8, z - from - 0.07, width, 0.09, 0.1, 0.04)
        const rear = box(x, y - 0.05, z - to + 0.3, width, 0.09, 0.28, 0.05)
        return smoothUnion(smoothUnion(pan, slope * 0.75, 0.12), rear, 0.08)
      },
      surface: onlySurface('carpet'),
    },
    {
      distance: (x, y, z) => box(Math.abs(x) - width - 0.015, y, z - middle, 0.06, 0.1, half + 0.01, 0.035),
      surface: onlySurface('plastic'),
    },
    tunnel(),
  ]
}

export const floor = (layout: CabinLayout): Solid[] => [
  ...mats(layout),
  tunnel(),
  ...boot(layout),
  tailgate(layout),
]

/** The boot with its mat, sill, lashing eyes and lamps. */
export function boot(layout: CabinLayout): Solid[] {
  const { width, cargo } = layout
  const [mat, walls, plastic] = [surfaceId('wxd_wd'), surfaceId('wxd_cb'), surfaceId('plastic')]
  const middle = (cargo.from + cargo.to) / 2
  const half = (cargo.to - cargo.from) / 2 + 0.05
  const edge = (x: number, z: number) => rect(x, z - middle, width - 0.2, half - 0.12, 0.06)
  const tub: Solid = {
    distance(x, y, z) {
      const tray = box(x, y - cargo.height / 2, z - middle, width, cargo.height / 2, half, 0.02)
      const side = box(Math.abs(x) - width, y - cargo.height - 0.12, z - middle, 0.13, 0.16, half, 0.04)
      return smoothUnion(tray, side, 0.05)
    },
    relief(x, y, z) {
      return y > cargo.height + 0.03
        ? 0
        : 0.006 * smoothstep(0.004, -0.004, edge(x, z)) - 0.003 * groove(edge(x, z) + 0.03, 0.005)
    },
    surface(x, y, z, to) {
      const inside = edge(x, z)
      const ax = Math.abs(x)
      const isWithin = ax < width + 0.1 && z < middle + half - 0.012 && y > cargo.height - 0.01
      to.id = inside < 0 && y < cargo.height + 0.03 ? mat : isWithin ? walls : plastic
      const isWall = ax > width - 0.15 && y > cargo.height + 0.02 && y < cargo.height + 0.26
      to.u = isWall ? y : x
      to.v = z
      const along = (Math.abs(inside + 0.038) < 0.0012 ? x + z : 0) / 0.0085
      if (along && along - Math.floor(along) < 0.62 && to.id === mat) to.thread = 1
    },
  }
  return [tub, ...bootFittings(layout, middle, half)]
}

/** The rear end of the car around the open boot, cut off above the side trims. */
export function tail({ cargo, width, rear }: CabinLayout): Solid {
  const [carPaint, gloss, plastic] = [surfaceId('carPaint'), surfaceId('gloss'), surfaceId('plastic')]
  const low = cargo.height
  const [from, to] = [cargo.from + 0.16, rear + 0.13]
  const top = low + 0.3
  return {
    distance(x, y, z) {
      const ax = Math.abs(x)
      // The sides get narrower towards the bumper.
      const narrow = 0.08 * smoothstep(to - 0.55, to, z)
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
      // The side trims continue beside the last seats.
      const corner = box(ax - width, y - low - 0.06, z - cargo.from, 0.14, 0.2, 0.13, 0.03)
      return Math.min(subtract(body, Math.max(Math.min(trims, opening), low - 0.02 - y), 0.02) * 0.9, corner)
    },
    surface(x, y, z, to) {
      const isLamp = Math.abs(x) > width - 0.16 && z > rear - 0.12 && Math.abs(y - low + 0.03) < 0.055
      to.id = y < 0.2 || z < from ? plastic : isLamp ? gloss : carPaint
    },
  }
}

/** The inner panel of the tailgate. */
function tailgate({ cargo: { height: low }, belt, width, rear }: CabinLayout): Solid {
  const panel = { y: (low + belt) / 2 + 0.02, height: (belt - low) / 2 - 0.07 }
  const [plastic, gloss] = [surfaceId('plastic'), surfaceId('gloss')]
  return {
    distance: (x, y, z) => box(x, y - panel.y, z - rear + 0.002, width - 0.17, panel.height, 0.022, 0.02),
    relief: (x, y) =>
      -0.004 * groove(rect(x - 0.3, y - panel.y - panel.height + 0.045, 0.09, 0.018, 0.016), 0.006),
    surface: (x, y, _z, to) => {
      to.id = rect(x - 0.3, y - panel.y - panel.height + 0.045, 0.09, 0.018, 0.016) < 0 ? gloss : plastic
    },
  }
}

/** Sill, lashing eyes and lamps of the boot. */
function bootFittings({ cargo, width, rear }: CabinLayout, middle: number, half: number): Solid[] {
  const [chrome, plastic, lamp] = [surfaceId('chrome'), surfaceId('plastic'), surfaceId('lamp')]
  const low = cargo.height
  return [
    {
      distance: (x, y, z) => box(x, y - low - 0.004, z - rear + 0.055, width - 0.24, 0.016, 0.035, 0.01),
      relief: (x, _y, z) =>
        0.0004 * Math.cos((z - rear) * 560) * smoothstep(width - 0.28, width - 0.3, Math.abs(x)),
      surface: (x, _y, _z, to) => {
        to.id = Math.abs(x) < width - 0.27 ? chrome : plastic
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
        to.id = chrome
      },
    },
    {
      distance: (x, y, z) =>
        box(Math.abs(x) - width + 0.128, y - low - 0.17, z - middle, 0.006, 0.014, 0.045, 0.005),
      surface: (_x, _y, _z, to) => {
        to.id = lamp
      },
    },
  ]
}

function mat(x0: number, z0: number, hx: number, hz: number): Solid[] {
  const [bottom, high, top, binding] = [
    surfaceId('jd_dc'),
    surfaceId('jd_gb'),
    surfaceId('jd_mc'),
    surfaceId('jd_bb'),
  ]
  const [inlay, largeInlay, buckle] = [surfaceId('jd_pk'), surfaceId('jd_pkd'), surfaceId('jd_kk')]
  const inner = (lx: number, lz: number) => rect(lx, lz, hx - 0.055, hz - 0.055, 0.055)
  /** Signed distance to the edge of the inlay below the heels. */
  const heel = (lx: number, lz: number) => rect(lx, lz + hz * 0.12, hx * 0.42, hz * 0.3, 0.035)
  const clip = (lx: number, lz: number) => norm(Math.abs(lx) - hx + 0.105, lz - hz + 0.105) - 0.017
  return [
    {
      distance(x, y, z) {
        const lx = Math.abs(x) - x0
        const lz = z - z0
        const tray = slab(lx, y - 0.03, lz, hx, 0.05, hz, 0.085, 0.012)
        const hollow = slab(lx, y - 0.09, lz, hx - 0.022, 0.068, hz - 0.022, 0.068, 0.03)
        const carpet = slab(lx, y - 0.022, lz, hx - 0.05, 0.014, hz - 0.05, 0.06, 0.006)
        return Math.min(subtract(tray, hollow, 0.01), carpet)
      },
      relief(x, y, z) {
        const [lx, lz] = [Math.abs(x) - x0, z - z0]
        const edge = inner(lx, lz)
        if (y > 0.045) return -0.002 * groove(y - 0.058, 0.003)
        return (
          0.002 * smoothstep(0.008, 0, Math.abs(edge + 0.004)) -
          0.002 * groove(edge + 0.017, 0.004) -
          0.0015 * groove(heel(lx, lz), 0.004) +
          0.003 * smoothstep(0.002, 0, clip(lx, lz))
        )
      },
      surface(x, y, z, to) {
        const lx = Math.abs(x) - x0
        const lz = z - z0
        const edge = inner(lx, lz)
        to.u = lx
        to.v = lz + y
        if (edge > 0.006 || y > 0.045) to.id = y > 0.058 ? high : bottom
        else if (edge > -0.014) to.id = binding
        else if (clip(lx, lz) < 0) to.id = buckle
        else if (heel(lx, lz) < 0) to.id = inlay
        else to.id = edge < -0.045 ? largeInlay : top
      },
    },
  ]
}
