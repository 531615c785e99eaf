/** Signed distance functions of simple solids, in metres. All parts of the sample cars are combined from these. */

/** Length of a vector, several times faster than `Math.hypot`. */
export const norm = (x: number, y: number, z = 0) => Math.sqrt(x * x + y * y + z * z)

export function box(x: number, y: number, z: number, hx: number, hy: number, hz: number, r: number): number {
  const ax = Math.abs(x) - hx + r
  const ay = Math.abs(y) - hy + r
  const az = Math.abs(z) - hz + r
  const px = ax > 0 ? ax : 0
  const py = ay > 0 ? ay : 0
  const pz = az > 0 ? az : 0
  const inside = ax > ay ? (ax > az ? ax : az) : ay > az ? ay : az
  return Math.sqrt(px * px + py * py + pz * pz) + (inside < 0 ? inside : 0) - r
}

export function rect(x: number, y: number, hx: number, hy: number, r: number): number {
  const ax = Math.abs(x) - hx + r
  const ay = Math.abs(y) - hy + r
  const px = ax > 0 ? ax : 0
  const py = ay > 0 ? ay : 0
  const inside = ax > ay ? ax : ay
  return Math.sqrt(px * px + py * py) + (inside < 0 ? inside : 0) - r
}

export function capsule(
  x: number,
  y: number,
  z: number,
  [ax, ay, az]: readonly number[],
  [bx, by, bz]: readonly number[],
  r: number,
): number {
  const [dx, dy, dz] = [bx! - ax!, by! - ay!, bz! - az!]
  const [px, py, pz] = [x - ax!, y - ay!, z - az!]
  const t = clamp((px * dx + py * dy + pz * dz) / (dx * dx + dy * dy + dz * dz), 0, 1)
  return norm(px - dx * t, py - dy * t, pz - dz * t) - r
}

/** A horizontal slab. `r` is the radius of its corners seen from above, `rim` that of its upper and lower edge. */
export function slab(
  x: number,
  y: number,
  z: number,
  hx: number,
  hy: number,
  hz: number,
  r: number,
  rim: number,
): number {
  const a = rect(x, z, hx, hz, r) + rim
  const b = Math.abs(y) - hy + rim
  const pa = a > 0 ? a : 0
  const pb = b > 0 ? b : 0
  const inside = a > b ? a : b
  return Math.sqrt(pa * pa + pb * pb) + (inside < 0 ? inside : 0) - rim
}

/** A cylinder along z with rounded edges. */
export function cylinder(x: number, y: number, z: number, radius: number, half: number, r: number): number {
  const a = Math.sqrt(x * x + y * y) - radius + r
  const b = Math.abs(z) - half + r
  const pa = a > 0 ? a : 0
  const pb = b > 0 ? b : 0
  const inside = a > b ? a : b
  return Math.sqrt(pa * pa + pb * pb) + (inside < 0 ? inside : 0) - r
}

/** The union of two solids, blended where their distances differ by less than `k`. */
export function smoothUnion(a: number, b: number, k: number): number {
  const gap = a > b ? a - b : b - a
  const nearer = a < b ? a : b
  if (gap >= k) return nearer
  const h = 1 - gap / k
  return nearer - h * h * k * 0.25
}
export const subtract = (a: number, b: number, k: number): number => -smoothUnion(-a, b, k)

export const clamp = (value: number, low: number, high: number) =>
  value < low ? low : value > high ? high : value
export const mix = (a: number, b: number, t: number) => a + (b - a) * t
export function smoothstep(from: number, to: number, value: number): number {
  const t = clamp((value - from) / (to - from), 0, 1)
  return t * t * (3 - 2 * t)
}
/** Profile of a soft groove: 1 on its line, 0 from `width` on. */
export function groove(distance: number, width: number): number {
  const t = Math.abs(distance) / width
  return t >= 1 ? 0 : (1 - t * t) * (1 - t * t)
}
