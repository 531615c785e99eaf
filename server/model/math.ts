/** Vector functions, and smooth blends whose curvature is continuous, so that reflections show no kinks. */
export type Point = [x: number, y: number, z: number]
/** A signed distance function, exact or approximate. Negative inside. */
export type DistanceFunction = (x: number, y: number, z: number) => number

/**
 * Returns min(a, b) once the two differ by k or more. Closer together, it dips below both, by k /
 * 6 at most: smin(1, 1, 0.6) is 0.9. `k` must be positive, because k = 0 gives NaN.
 */
export function smin(a: number, b: number, k: number): number {
  const h = Math.max(k - Math.abs(a - b), 0) / k
  return Math.min(a, b) - (h * h * h * k) / 6
}
export const smax = (a: number, b: number, k: number) => -smin(-a, -b, k)
/**
 * Is 0 up to -k and t from k on. At t = 0 it is already k / 6.
 */
export const smoothRamp = (t: number, k: number) => smax(t, 0, k)
/**
 * `t` isn't clamped, so values outside 0 to 1 extrapolate.
 */
export const mix = (a: number, b: number, t: number) => a + (b - a) * t
export const clamp = (x: number, low = 0, high = 1) => (x < low ? low : x > high ? high : x)
/**
 * `from` may be greater than `to`; the step then falls as x grows, as the nose reliefs use it. The
 * two must differ, or x = from gives NaN.
 */
export function smootherstep(from: number, to: number, x: number): number {
  const t = clamp((x - from) / (to - from))
  return t * t * t * (t * (6 * t - 15) + 10)
}
export const bump = (t: number, width: number) => 1 - smootherstep(0, width, Math.abs(t))

/** A height function through some points: straight lines, whose corners are rounded by the softness of each point. */
export function smoothPolyline(points: readonly (readonly [x: number, y: number, softness?: number])[]) {
  const [[x0, y0]] = points as [readonly [number, number]]
  // x must increase strictly from point to point, since a repeated x divides by zero. At least two
  // points are needed.
  const slopes = points.slice(1).map(([x, y], i) => (y - points[i]![1]) / (x - points[i]![0]))
  // Each inner point stores its change of slope; softness on the first and last point has no
  // effect. For (0, 0), (1, 1), (2, 1) the turn is -1, so x = 1.5 gives 1.5 - 0.5 = 1. Beyond the
  // ends, the outer lines continue.
  const bends = slopes.slice(1).map((slope, i) => {
    const [x, , softness = 0.01] = points[i + 1]!
    return { x, softness, turn: slope - slopes[i]! }
  })
  return (x: number) => {
    let y = y0 + slopes[0]! * (x - x0)
    for (let i = 0; i < bends.length; i++) {
      const bend = bends[i]!
      const off = x - bend.x
      // The rounding matters only close to a corner.
      if (off >= bend.softness) y += bend.turn * off
      else if (off > -bend.softness) y += bend.turn * smoothRamp(off, bend.softness)
    }
    return y
  }
}

/** Signed distance to a closed outline with rounded corners. */
export function outlineDistance(points: readonly (readonly [x: number, y: number, radius?: number])[]) {
  const path: [number, number][] = []
  const count = points.length
  points.forEach(([x, y, radius = 0], i) => {
    if (!radius) return path.push([x, y])
    const [ax, ay] = points[(i + count - 1) % count]!
    const [bx, by] = points[(i + 1) % count]!
    const before = Math.hypot(ax - x, ay - y)
    const after = Math.hypot(bx - x, by - y)
    const [ux, uy, vx, vy] = [(ax - x) / before, (ay - y) / before, (bx - x) / after, (by - y) / after]
    const half = Math.acos(clamp(ux * vx + uy * vy, -1, 1)) / 2
    // Where the curve starts on each edge. A right angle with radius 0.02 has a reach of 0.02. The
    // cap of 0.48 keeps the curves at both ends of an edge from overlapping.
    const reach = Math.min(radius / Math.tan(half), before * 0.48, after * 0.48)
    // A Bézier curve. Its control points are close to the corner, which looks softer than an arc.
    const pull = 0.62
    for (let k = 0; k <= 10; k++) {
      const s = k / 10
      const r = 1 - s
      const [w0, w1, w2, w3] = [r ** 3, 3 * r * r * s, 3 * r * s * s, s ** 3]
      const at = (corner: number, u: number, v: number) =>
        w0 * (corner + u * reach) +
        w1 * (corner + u * reach * (1 - pull)) +
        w2 * (corner + v * reach * (1 - pull)) +
        w3 * (corner + v * reach)
      path.push([at(x, ux, vx), at(y, uy, vy)])
    }
  })
  const left = Math.min(...path.map(([x]) => x))
  const right = Math.max(...path.map(([x]) => x))
  const low = Math.min(...path.map(([, y]) => y))
  const high = Math.max(...path.map(([, y]) => y))
  return (px: number, py: number) => {
    // Outside the bounding box this is positive and never more than the true distance, so distant
    // points skip the loop over the edges.
    const far = Math.max(left - px, px - right, low - py, py - high)
    if (far > 0.05) return far
    let nearest = Infinity
    let side = 1
    // Starting from the last point closes the outline.
    let [ax, ay] = path.at(-1)!
    for (const [bx, by] of path) {
      // Every edge crossed by a ray towards greater x flips the sign, so the outline may run in
      // either direction. Horizontal edges fail the first test, which avoids dividing by zero.
      if (ay > py !== by > py && px < ((bx - ax) * (py - ay)) / (by - ay) + ax) side = -side
      const [ex, ey, wx, wy] = [bx - ax, by - ay, px - ax, py - ay]
      // `|| 1` handles edges of length zero, which count as a point.
      const t = clamp((wx * ex + wy * ey) / (ex * ex + ey * ey || 1))
      nearest = Math.min(nearest, (wx - ex * t) ** 2 + (wy - ey * t) ** 2)
      ;[ax, ay] = [bx, by]
    }
    return side * Math.sqrt(nearest)
  }
}

/** Returns where `f` crosses 0, by bisection. `f` is negative at `inside` and positive at `outside`. */
export function findRoot(f: (t: number) => number, inside: number, outside: number): number {
  // Thirty halvings shrink the interval by about a billion. `inside` only moves to places where
  // `f` is negative, so the result stays on that side. It may be greater than `outside`.
  for (let i = 0; i < 30; i++) {
    const middle = (inside + outside) / 2
    if (f(middle) < 0) inside = middle
    else outside = middle
  }
  return inside
}
export const lerpPoints = ([ax, ay, az]: Point, [bx, by, bz]: Point, t = 0.5): Point => [
  mix(ax, bx, t),
  mix(ay, by, t),
  mix(az, bz, t),
]
export const addScaled = ([x, y, z]: Point, [dx, dy, dz]: Point, by: number): Point => [
  x + dx * by,
  y + dy * by,
  z + dz * by,
]
export const dot = (a: Point, b: Point) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const subtract = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
/**
 * The order matters: swapping a and b flips the result, which `MeshBuilder.triangle` relies on to
 * orient faces.
 */
export const cross = (a: Point, b: Point): Point => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
export function normalize([x, y, z]: Point): Point {
  // A zero vector stays zero instead of becoming NaN.
  const length = Math.sqrt(x * x + y * y + z * z) || 1
  return [x / length, y / length, z / length]
}
export const distance = (a: Point, b: Point) =>
  Math.sqrt((a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2)
