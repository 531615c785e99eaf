import type { Plan } from './bodies'
import type { Solid } from './field'
import { box, groove, join, norm, rect, rod, smooth } from './shapes'
import { zone } from './zones'

/** Door panels of one row on both sides: padded upper, insert with trim, armrest, pocket with speaker. */
export function doors(plan: Plan): Solid[] {
  const { cowl, pillars, rows } = plan
  const spans: [from: number, to: number][] = [[cowl + 0.5, pillars[0]! - 0.045]]
  for (let i = 1; i < rows.length; i++) {
    const from = pillars[i - 1]! + 0.045
    spans.push([from, i < pillars.length ? pillars[i]! - 0.045 : from + 0.85])
  }
  return spans.flatMap((span) => door(plan, span))
}

function door({ width, belt, spear }: Plan, [from, to]: [number, number]): Solid[] {
  const middle = (from + to) / 2
  const half = (to - from) / 2
  const zones = {
    upper: zone('mb_sb'),
    lower: zone('mb_xb'),
    trim: zone('mb_sp'),
    armrest: zone('mb_fs'),
    plastic: zone('plastic'),
    chrome: zone('chrome'),
    speaker: zone('speaker'),
  }
  const rest = belt - 0.25
  const speaker = (y: number, z: number) => norm(y - 0.27, z - from - 0.2) - 0.085
  const isFront = from < 0
  return [
    {
      distance(x, y, z) {
        const ax = Math.abs(x) - width
        return box(ax, y - belt + 0.055, z - middle, 0.05, 0.062, half, 0.034)
      },
      relief: (_x, y) => -0.003 * groove(y - belt + 0.075, 0.004),
      surface(x, y, z, to) {
        to.zone = zones.upper
        to.u = z
        to.v = y
        if (Math.abs(y - belt + 0.067) < 0.0011 && Math.abs(z / 0.0085) % 1 < 0.62) to.thread = 1
      },
    },
    {
      distance: (x, y, z) =>
        box(
          Math.abs(x) - width,
          y - belt + 0.135 + spear * (z - middle),
          z - middle,
          0.036,
          0.02,
          half - 0.004,
          0.01,
        ),
      surface(x, y, z, to) {
        to.zone = zones.trim
        to.u = z
        to.v = y
      },
    },
    {
      distance(x, y, z) {
        const ax = Math.abs(x) - width
        const lower = box(ax, y - rest - 0.015, z - middle, 0.03, 0.1, half - 0.004, 0.022)
        return lower
      },
      surface(x, y, z, to) {
        to.zone = zones.lower
        to.u = z
        to.v = y
      },
    },
    {
      distance(x, y, z) {
        const ax = Math.abs(x) - width + 0.052
        const dz = z - middle - (isFront ? 0.1 : 0.02)
        return box(ax, y - rest - 0.012 * Math.cos(dz * 5), dz, 0.046, 0.03, half * 0.62, 0.026) * 0.97
      },
      relief(x, _y, z) {
        const keys = rect(Math.abs(x) - width + 0.05, z - middle + half * 0.3, 0.022, 0.055, 0.006)
        return isFront ? -0.002 * groove(keys, 0.003) : 0
      },
      surface(x, y, z, to) {
        const keys = rect(Math.abs(x) - width + 0.05, z - middle + half * 0.3, 0.022, 0.055, 0.006)
        to.zone = isFront && y > rest + 0.02 && keys < 0 ? zones.plastic : zones.armrest
        to.u = z
        to.v = x
      },
    },
    {
      distance(x, y, z) {
        const ax = Math.abs(x) - width
        const panel = box(ax, y - 0.235, z - middle, 0.026, 0.2, half - 0.006, 0.02)
        const pocket = box(ax + 0.04, y - 0.16, z - middle - 0.1, 0.03, 0.065, half * 0.6, 0.022)
        return join(panel, pocket, 0.03)
      },
      relief(_x, y, z) {
        const edge = speaker(y, z)
        return 0.003 * smooth(0.004, -0.002, Math.abs(edge) - 0.004) - (edge < 0 ? 0.001 : 0)
      },
      surface(x, y, z, to) {
        const edge = speaker(y, z)
        to.zone = edge < -0.004 ? zones.speaker : edge < 0.004 ? zones.chrome : zones.plastic
        to.u = z
        to.v = y
      },
    },
    {
      distance(x, y, z) {
        const at = isFront ? from + 0.22 : from + 0.14
        return rod(
          Math.abs(x),
          y,
          z,
          [width - 0.058, belt - 0.16, at],
          [width - 0.058, belt - 0.155, at + 0.11],
          0.009,
        )
      },
      surface: (_x, _y, _z, to) => {
        to.zone = zones.chrome
      },
    },
  ]
}
