import type { CabinLayout } from './cabinLayouts'
import type { Environment, Solid } from './distanceField'
import { skyLight, SUN } from './light'
import { box, subtract, groove, smoothUnion, norm, rect, capsule, smoothstep } from './shapes'
import { surfaceId } from './surfaceIds'

/** Width of the blend between two planes, in metres. */
const BLEND_WIDTH = 0.07

/**
 * The inner surface of the cabin: floor, walls, windscreens and roof are planes with blended edges, and windows are
 * areas on them.
 */
export class Shell implements Environment {
  /**
   * Planes as nx, ny, nz and distance from the origin. Both sides of the car are alike, so these describe only x > 0.
   */
  private readonly planes: Float64Array
  private readonly ids = {
    roof: surfaceId('roof'),
    carpet: surfaceId('carpet'),
    plastic: surfaceId('plastic'),
    seal: surfaceId('seal'),
    outside: surfaceId('outside'),
  }

  constructor(private readonly layout: CabinLayout) {
    const { width, roofWidth, belt, roof, cowl, header, tail, rear } = layout
    const through = (ny: number, n1: number, y: number, at: number, axis: 0 | 2) => {
      const length = norm(ny, n1)
      const n: [number, number, number] = [0, ny / length, 0]
      n[axis] = n1 / length
      return { n, d: (ny * y + n1 * at) / length }
    }
    const planes = [
      { n: [1, 0, 0], d: width },
      through(width - roofWidth, roof - belt, belt, width, 0),
      { n: [0, 1, 0], d: roof },
      through(header - cowl, -(roof - belt), belt, cowl, 2),
      through(rear - tail, roof - belt, belt, rear, 2),
      { n: [0, -1, 0], d: 0 },
      through(-0.3, -0.35, 0, -0.98, 2),
      { n: [0, 0, -1], d: -cowl + 0.05 },
      { n: [0, 0, 1], d: rear + 0.02 },
    ]
    this.planes = Float64Array.from(planes.flatMap(({ n, d }) => [...n, d]))
  }

  /** Roof and windscreens are slightly curved. */
  private bulge(x: number, z: number) {
    const along = (z - (this.layout.header + this.layout.tail) / 2) / (this.layout.tail - this.layout.header)
    return 0.06 * x * x + 0.05 * along * along
  }

  distance(x: number, y: number, z: number): number {
    const ax = Math.abs(x)
    const by = y > 0.5 ? y + this.bulge(ax, z) * smoothstep(0.5, 1.1, y) : y
    const { planes } = this
    let far = -10
    for (let i = 0; i < planes.length; i += 4) {
      const d = planes[i]! * ax + planes[i + 1]! * by + planes[i + 2]! * z - planes[i + 3]!
      const gap = d > far ? d - far : far - d
      if (d > far) far = d
      if (gap < BLEND_WIDTH) far += (1 - gap / BLEND_WIDTH) * (1 - gap / BLEND_WIDTH) * BLEND_WIDTH * 0.25
    }
    return -far * 0.96
  }

  /**
   * Signed distance to the edge of the nearest window, negative on the glass. A window ends softly where its wall ends,
   * because a jump would show as a black line in the frames.
   */
  window(x: number, y: number, z: number): number {
    const { belt, roof, cowl, header, tail, rear, width, roofWidth, pillars, glassRoof } = this.layout
    const ax = Math.abs(x)
    const up = (y - belt) / (roof - belt)
    const high = roof - belt
    const wall = width + (roofWidth - width) * up
    // Distances to the windscreen and the rear window.
    const front = (z - cowl - (header - cowl) * up) / norm(1, (header - cowl) / high)
    const back = (rear + (tail - rear) * up - z) / norm(1, (rear - tail) / high)
    const windscreen = rect(ax, (up - 0.46) * high, wall - 0.085, 0.4 * high, 0.06)
    const rearWindow = rect(ax, (up - 0.5) * high, wall - 0.12, 0.32 * high, 0.05)
    // The ends of the side windows are parallel to the windscreens, and pillars divide them.
    let side = Math.abs(up - 0.48) * high - 0.395 * high
    side = subtract(side, front - 0.052, 0.05)
    side = subtract(side, back - 0.06, 0.05)
    for (const pillar of pillars) side = subtract(side, Math.abs(z - pillar) - 0.052, 0.03)
    let edge = Math.min(
      Math.max(windscreen, front - 0.045),
      Math.max(rearWindow, back - 0.045),
      Math.max(side, wall - 0.09 - ax),
    )
    if (glassRoof) {
      const pane = rect(
        ax,
        z - (header + tail) / 2 + 0.04,
        roofWidth - 0.13,
        (tail - header) / 2 - 0.17,
        0.07,
      )
      edge = Math.min(edge, Math.max(pane, roof - 0.12 - y))
    }
    return edge
  }

  /** Distance to the nearest glass along the wall. `window()` alone grows too slowly where the wall bends. */
  private distanceToGlass(x: number, y: number, z: number, edge: number): number {
    const e = 0.002
    const free = this.distance(x, y, z)
    const [nx, ny, nz] = [
      this.distance(x + e, y, z) - free,
      this.distance(x, y + e, z) - free,
      this.distance(x, y, z + e) - free,
    ]
    const [wx, wy, wz] = [
      this.window(x + e, y, z) - edge,
      this.window(x, y + e, z) - edge,
      this.window(x, y, z + e) - edge,
    ]
    const off = (wx * nx + wy * ny + wz * nz) / (nx * nx + ny * ny + nz * nz)
    const slope = norm(wx - off * nx, wy - off * ny, wz - off * nz) / e
    return edge / Math.max(slope, 0.2)
  }

  lightFrom = skyLight
  readonly keyLight = { direction: SUN, light: 0.46, softness: 0.05 }

  glossAt(x: number, y: number, z: number, dx: number, dy: number, dz: number): number {
    const { belt, roof, glassRoof, width, rear, cowl } = this.layout
    const aside = (dx > 0 ? width - x : width + x) / Math.max(1e-3, Math.abs(dx))
    const along = (dz > 0 ? rear - z : z - cowl) / Math.max(1e-3, Math.abs(dz))
    const above = dy > 0 ? (roof - y) / Math.max(1e-3, dy) : 99
    // Blend walls at similar distances. Otherwise reflections would break at the corners of the cabin.
    const first = Math.max(0, Math.min(aside, along, above))
    let [seen, total] = [0, 0]
    for (const t of [aside, along, above]) {
      const weight = Math.exp((first - t) * 3)
      const open =
        t === above ? (glassRoof ? 0.6 : 0.1) : smoothstep(belt - 0.45, belt + 0.3, y + dy * Math.min(t, 4))
      seen += weight * open
      total += weight
    }
    return seen / total
  }

  surface(x: number, y: number, z: number, to: { id: number }) {
    const { belt, glassRoof, roof } = this.layout
    const edge = y > belt - 0.1 ? this.window(x, y, z) : 1
    if (edge < 0) to.id = this.ids.outside
    else if (edge < 0.009 && this.distanceToGlass(x, y, z, edge) < 0.009) to.id = this.ids.seal
    else if (y > belt - 0.02 || (glassRoof && y > roof - 0.1)) to.id = this.ids.roof
    else to.id = y < 0.3 ? this.ids.carpet : this.ids.plastic
  }

  relief(x: number, y: number, z: number): number {
    if (y < this.layout.belt - 0.1) return 0
    const edge = this.window(x, y, z)
    return 0.006 * smoothstep(0.045, 0.012, edge) - 0.0012 * groove(edge - 0.055, 0.005)
  }
}

/** Fittings on roof and pillars: sun visors, mirror, lamp, grab handles, belts. */
export function fittings(layout: CabinLayout): Solid[] {
  const { roof, header, roofWidth, belt } = layout
  const only = (name: Parameters<typeof surfaceId>[0]) => {
    const number = surfaceId(name)
    return (_x: number, _y: number, _z: number, to: { id: number }) => {
      to.id = number
    }
  }
  const mirrorAt = { y: roof - 0.13, z: header - 0.06 }
  const solids: Solid[] = [
    {
      distance: (x, y, z) => {
        const dy = y - (roof - 0.035) + (z - header) * 0.12
        return box(Math.abs(x) - 0.31, dy, z - header - 0.12, 0.17, 0.011, 0.075, 0.011)
      },
      surface: only('roof'),
    },
    {
      distance: (x, y, z) => {
        const dy = y - mirrorAt.y
        const dz = z - mirrorAt.z + 0.12 * x * x
        const glass = box(x, dy + dz * 0.12, dz, 0.115, 0.032, 0.016, 0.015)
        return smoothUnion(
          glass,
          capsule(x, y, z, [0, mirrorAt.y, mirrorAt.z - 0.02], [0, roof, mirrorAt.z - 0.05], 0.011),
          0.02,
        )
      },
      surface: (x, y, z, to) => {
        const onGlass =
          z - mirrorAt.z + 0.12 * x * x > 0.008 && rect(x, y - mirrorAt.y, 0.108, 0.026, 0.012) < 0
        to.id = surfaceId(onGlass ? 'mirror' : 'gloss')
      },
    },
    {
      distance: (x, y, z) => box(x, y - (roof - 0.03), z - header - 0.16, 0.075, 0.022, 0.1, 0.018),
      surface: (x, y, z, to) => {
        const lamp = rect(Math.abs(x) - 0.036, z - header - 0.17, 0.024, 0.03, 0.01)
        to.id = surfaceId(lamp < 0 && y < roof - 0.045 ? 'lamp' : 'roof')
      },
      relief: (x, _y, z) =>
        -0.002 * groove(rect(Math.abs(x) - 0.036, z - header - 0.17, 0.026, 0.032, 0.012), 0.004),
    },
  ]
  for (const pillar of layout.pillars.slice(0, 1)) {
    // The belt runs from its anchor on the pillar down to the sill.
    const top = layout.width + (roofWidth - layout.width) * 0.72
    const from: [number, number, number] = [top - 0.035, belt + (roof - belt) * 0.72, pillar]
    const to: [number, number, number] = [layout.width - 0.035, 0.2, pillar + 0.03]
    solids.push({
      distance: (x, y, z) => {
        const t = (y - to[1]) / (from[1] - to[1])
        const dx = Math.abs(x) - (to[0] + (from[0] - to[0]) * t * t)
        const dz = z - (to[2] + (from[2] - to[2]) * t)
        return box(dx, y - (from[1] + to[1]) / 2, dz, 0.002, (from[1] - to[1]) / 2, 0.023, 0.001)
      },
      surface: only('belt'),
    })
    solids.push({
      distance: (x, y, z) => box(Math.abs(x) - from[0], y - from[1], z - from[2], 0.014, 0.03, 0.022, 0.012),
      surface: only('plastic'),
    })
  }
  solids.push({
    distance: (x, y, z) => {
      const grip = Math.abs(Math.abs(x) - roofWidth + 0.045)
      const place = z - (x < 0 && z < 0.3 ? 9 : z < 0.3 ? -0.08 : 0.8)
      const arch = y - (roof - 0.085) - 0.9 * place * place
      return smoothUnion(box(grip, arch, place, 0.009, 0.012, 0.09, 0.009), 1, 0.01) * 0.9
    },
    surface: only('roof'),
  })
  return solids
}
