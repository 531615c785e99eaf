import type { CabinLayout } from './cabinLayouts'
import type { Solid } from './distanceField'
import { box, groove, smoothUnion, norm, rect, capsule, smoothstep } from './shapes'
import { surfaceId } from './surfaceIds'

/** The door panels on both sides: padded upper part, trim, armrest, and pocket with speaker. */
export function doors(layout: CabinLayout): Solid[] {
  const { cowl, pillars, rows } = layout
  const spans: [from: number, to: number][] = [[cowl + 0.5, pillars[0]! - 0.045]]
  for (let i = 1; i < rows.length; i++) {
    const from = pillars[i - 1]! + 0.045
    spans.push([from, i < pillars.length ? pillars[i]! - 0.045 : from + 0.85])
  }
  return spans.flatMap((span) => door(layout, span))
}

function door({ width, belt, trimSlope }: CabinLayout, [from, to]: [number, number]): Solid[] {
  const middle = (from + to) / 2
  const half = (to - from) / 2
  const ids = {
    upper: surfaceId('mb_sb'),
    lower: surfaceId('mb_xb'),
    trim: surfaceId('mb_sp'),
    armrest: surfaceId('mb_fs'),
    plastic: surfaceId('plastic'),
    chrome: surfaceId('chrome'),
    speaker: surfaceId('speaker'),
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
        to.id = ids.upper
        to.u = z
        to.v = y
        if (Math.abs(y - belt + 0.067) < 0.0011 && Math.abs(z / 0.0085) % 1 < 0.62) to.thread = 1
      },
    },
    {
      distance: (x, y, z) =>
        box(
          Math.abs(x) - width,
          y - belt + 0.135 + trimSlope * (z - middle),
          z - middle,
          0.036,
          0.02,
          half - 0.004,
          0.01,
        ),
      surface(x, y, z, to) {
        to.id = ids.trim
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
        to.id = ids.lower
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
        to.id = isFront && y > rest + 0.02 && keys < 0 ? ids.plastic : ids.armrest
        to.u = z
        to.v = x
      },
    },
    {
      distance(x, y, z) {
        const ax = Math.abs(x) - width
        const panel = box(ax, y - 0.235, z - middle, 0.026, 0.2, half - 0.006, 0.02)
        const pocket = box(ax + 0.04, y - 0.16, z - middle - 0.1, 0.03, 0.065, half * 0.6, 0.022)
        return smoothUnion(panel, pocket, 0.03)
      },
      relief(_x, y, z) {
        const edge = speaker(y, z)
        return 0.003 * smoothstep(0.004, -0.002, Math.abs(edge) - 0.004) - (edge < 0 ? 0.001 : 0)
      },
      surface(x, y, z, to) {
        const edge = speaker(y, z)
        to.id = edge < -0.004 ? ids.speaker : edge < 0.004 ? ids.chrome : ids.plastic
        to.u = z
        to.v = y
      },
    },
    {
      distance(x, y, z) {
        const at = isFront ? from + 0.22 : from + 0.14
        return capsule(
          Math.abs(x),
          y,
          z,
          [width - 0.058, belt - 0.16, at],
          [width - 0.058, belt - 0.155, at + 0.11],
          0.009,
        )
      },
      surface: (_x, _y, _z, to) => {
        to.id = ids.chrome
      },
    },
  ]
}
