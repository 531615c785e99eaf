import { EXACT_DISTANCE, type DistanceField } from './distanceField'
import { clamp, smoothstep } from './shapes'
import { surfaceId } from './surfaceIds'

/** Direction towards the evening sun: low, ahead and to the right. */
export const SUN = [Math.sin(0.98) * Math.cos(0.5), Math.sin(0.5), -Math.cos(0.98) * Math.cos(0.5)] as const

/** Soft light from a large sky over the car, dim towards the ground. */
export function skyLight(dx: number, dy: number, dz: number): number {
  const front = 0.85 + 0.15 * (dz < 0 ? -dz : 0) + 0.08 * dx
  return (0.22 + 0.62 * smoothstep(-0.25, 0.2, dy) + 0.95 * clamp(dy, 0, 1)) * front
}

/**
 * Returns which fraction of the key light reaches a point, from 0 to 1. Shadows get softer with the distance of the
 * object that casts them.
 */
export function keyLightVisibility(
  field: DistanceField,
  [x, y, z]: Point,
  softness = field.environment.keyLight.softness,
): number {
  const { environment } = field
  const [dx, dy, dz] = environment.keyLight.direction
  let seen = 1
  let before = 9
  let stride = 0
  for (let step = 0, t = 0.01; step < 90 && t < 5; step++) {
    const [px, py, pz] = [x + dx * t, y + dy * t, z + dz * t]
    if (!field.contains(px, py, pz)) break
    const free = field.distance(px, py, pz)
    const gap = field.solidDistance
    if (gap < 0.0006) return 0
    if (environment.window && free < 0.004 && !field.nearestSolid && t > 0.04) {
      const blur = 0.004 + softness * t
      return seen * smoothstep(blur, -blur, environment.window(px, py, pz))
    }
    // Estimate the closest point between the last two steps. Without this, shadows would show steps.
    const back = Math.min(stride, (gap * gap) / (2 * before))
    const closest = Math.sqrt(Math.max(0, gap * gap - back * back))
    const blur = Math.min(EXACT_DISTANCE, softness * Math.max(0.004, t - back))
    if (gap < EXACT_DISTANCE) seen = Math.min(seen, smoothstep(0, 1, closest / blur))
    before = gap
    stride = clamp(free * 0.7, 0.004, 0.15)
    t += stride
  }
  return seen
}
type Point = readonly [x: number, y: number, z: number]

const GRID_STEP = 0.1
const RAYS = 96
const BOUNCES = 3
/** Mean fraction of light that the surfaces of the cabin reflect. */
const ALBEDO = 0.52

/** Evenly distributed directions on a sphere. */
const DIRECTIONS = Array.from({ length: RAYS }, (_, i) => {
  const y = 1 - (2 * (i + 0.5)) / RAYS
  const r = Math.sqrt(1 - y * y)
  return [r * Math.cos(i * 2.399963), y, r * Math.sin(i * 2.399963)] as const
})

/** The grid of points at which light is computed. */
function gridOf({ bounds: { min, max } }: DistanceField) {
  const points = (axis: 0 | 1 | 2) => Math.ceil((max[axis] - min[axis]) / GRID_STEP) + 1
  const [nx, ny, nz] = [points(0), points(1), points(2)]
  const pointAt = (at: number) =>
    [
      min[0] + (at % nx) * GRID_STEP,
      min[1] + (Math.floor(at / nx) % ny) * GRID_STEP,
      min[2] + Math.floor(at / nx / ny) * GRID_STEP,
    ] as const
  return { nx, ny, nz, count: nx * ny * nz, pointAt }
}

/**
 * Traces rays in all directions from one part of the grid points. Each value is the light that arrives from outside, or
 * the negative length of the ray if it hits a surface. Points inside a solid or far from all surfaces have only zeros.
 */
export function traceLightRays(field: DistanceField, part: number, parts: number): Float32Array<ArrayBuffer> {
  const { count, pointAt } = gridOf(field)
  const [from, to] = [part, part + 1].map((p) => Math.floor((count * p) / parts)) as [number, number]
  const rays = new Float32Array((to - from) * RAYS)
  const { environment } = field
  const glass = surfaceId('outside')
  const hit = { id: 0, u: 0, v: 0, thread: 0, seams: 0 }
  for (let at = from; at < to; at++) {
    const [x, y, z] = pointAt(at)
    // Light is only read near surfaces.
    const free = field.distance(x, y, z)
    if (free < 0.006 || free > 0.27) continue
    DIRECTIONS.forEach(([dx, dy, dz], r) => {
      const t = field.march(x, y, z, dx, dy, dz, 0.004)
      const [hx, hy, hz] = [x + dx * t, y + dy * t, z + dz * t]
      if (!field.contains(hx, hy, hz)) {
        rays[(at - from) * RAYS + r] = environment.lightFrom(dx, dy, dz)
        return
      }
      field.distance(hx, hy, hz)
      field.solids[field.nearestSolid]!.surface(hx, hy, hz, hit)
      rays[(at - from) * RAYS + r] = hit.id === glass ? environment.lightFrom(dx, dy, dz) : -t
    })
  }
  return rays
}

/**
 * Computes the light at all grid points, including light that is reflected between surfaces. `rays` holds the results
 * of `traceLightRays()` for all parts.
 */
export function bakeLight(field: DistanceField, rays: Float32Array): Float32Array<ArrayBuffer> {
  const { count, pointAt } = gridOf(field)
  let values = new Float32Array(count * 7)
  for (let pass = 0; pass < BOUNCES; pass++) {
    const next = new Float32Array(count * 7)
    const before = new LightField(field, values)
    for (let at = 0; at < count; at++) {
      if (!rays[at * RAYS]) continue
      const [x, y, z] = pointAt(at)
      const sums = [0, 0, 0, 0, 0, 0]
      const weights = [0, 0, 0, 0, 0, 0]
      for (let r = 0; r < RAYS; r++) {
        const direction = DIRECTIONS[r]!
        const hit = rays[at * RAYS + r]!
        let light = hit
        if (hit < 0) {
          const [dx, dy, dz] = direction
          light = pass ? ALBEDO * before.at(x - dx * hit, y - dy * hit, z - dz * hit, -dx, -dy, -dz) : 0
        }
        for (let axis = 0; axis < 3; axis++) {
          const part = direction[axis]!
          const side = axis * 2 + (part < 0 ? 1 : 0)
          const weight = Math.abs(part)
          sums[side]! += weight * light
          weights[side]! += weight
        }
      }
      for (let side = 0; side < 6; side++) next[at * 7 + side] = sums[side]! / weights[side]!
      next[at * 7 + 6] = 1
    }
    values = next
  }
  return values
}

/**
 * Indirect light in the cabin. For each point of a grid, it stores how much light arrives from each of the six
 * directions of the axes.
 */
export class LightField {
  readonly nx: number
  readonly ny: number
  readonly nz: number

  constructor(
    private readonly field: DistanceField,
    private readonly values: Float32Array<ArrayBufferLike>,
  ) {
    const { nx, ny, nz } = gridOf(field)
    this.nx = nx
    this.ny = ny
    this.nz = nz
  }

  /** Light that falls on a surface with the given normal. */
  at(x: number, y: number, z: number, nx: number, ny: number, nz: number): number {
    const { min } = this.field.bounds
    const { values } = this
    const gx = clamp((x + nx * 0.06 - min[0]) / GRID_STEP, 0, this.nx - 1.001)
    const gy = clamp((y + ny * 0.06 - min[1]) / GRID_STEP, 0, this.ny - 1.001)
    const gz = clamp((z + nz * 0.06 - min[2]) / GRID_STEP, 0, this.nz - 1.001)
    const [i, j, k] = [gx | 0, gy | 0, gz | 0]
    const [fx, fy, fz] = [gx - i, gy - j, gz - k]
    const sx = nx < 0 ? 1 : 0
    const sy = ny < 0 ? 3 : 2
    const sz = nz < 0 ? 5 : 4
    const [wx, wy, wz] = [nx * nx, ny * ny, nz * nz]
    let sum = 0
    let total = 0
    for (let corner = 0; corner < 8; corner++) {
      const [a, b, c] = [corner & 1, (corner >> 1) & 1, corner >> 2]
      const at = (((k + c) * this.ny + j + b) * this.nx + i + a) * 7
      const weight = (a ? fx : 1 - fx) * (b ? fy : 1 - fy) * (c ? fz : 1 - fz) * values[at + 6]! + 1e-6
      sum += weight * (wx * values[at + sx]! + wy * values[at + sy]! + wz * values[at + sz]!)
      total += weight
    }
    return sum / total
  }
}
