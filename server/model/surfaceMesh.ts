import {
  addScaled,
  lerpPoints,
  clamp,
  distance,
  dot,
  type DistanceFunction,
  type Point,
  normalize,
} from './math'

export type Triangle = [number, number, number]
type LineDistance = (point: Point) => number
type PointFilter = (point: Point) => boolean

const STEP = 5e-4
const TOLERANCE = 2e-5

/**
 * Stores a number for each edge, in linked lists by the edge's lower point. A `Map` of pairs is several times slower.
 */
class EdgeTable {
  private readonly first: Int32Array
  private readonly lists: number[] = []
  constructor(points: number) {
    this.first = new Int32Array(points).fill(-1)
  }
  get(a: number, b: number): number | undefined {
    const other = a < b ? b : a
    for (let i = this.first[a < b ? a : b]!; i >= 0; i = this.lists[i + 2]!)
      if (this.lists[i] === other) return this.lists[i + 1]
    return undefined
  }
  set(a: number, b: number, value: number) {
    const low = a < b ? a : b
    this.lists.push(a < b ? b : a, value, this.first[low]!)
    this.first[low] = this.lists.length - 3
  }
}

/** A triangle mesh on the surface where a distance function is 0. It can be cut exactly along lines. */
export class SurfaceMesh {
  readonly points: Point[] = []
  triangles: Triangle[] = []
  /** Points on cut lines, which must not move. */
  readonly locked = new Set<number>()

  constructor(readonly field: DistanceFunction) {}

  private gradient(point: Point): Point {
    const f = this.field
    const [x, y, z] = [point[0], point[1], point[2]]
    return [
      (f(x + STEP, y, z) - f(x - STEP, y, z)) / (2 * STEP),
      (f(x, y + STEP, z) - f(x, y - STEP, z)) / (2 * STEP),
      (f(x, y, z + STEP) - f(x, y, z - STEP)) / (2 * STEP),
    ]
  }

  /** A less exact gradient with half as many function calls. It is good enough for finding the surface. */
  private forwardGradient(point: Point, distanceValue: number): Point {
    const f = this.field
    const [x, y, z] = [point[0], point[1], point[2]]
    return [
      (f(x + STEP, y, z) - distanceValue) / STEP,
      (f(x, y + STEP, z) - distanceValue) / STEP,
      (f(x, y, z + STEP) - distanceValue) / STEP,
    ]
  }

  normal = (point: Point): Point => normalize(this.gradient(point))

  /** Moves a point onto the surface. */
  projectToSurface(point: Point, steps = 3): Point {
    for (let i = 0; i < steps; i++) {
      const distanceValue = this.field(...point)
      if (Math.abs(distanceValue) < 1e-6) break
      const slope = this.forwardGradient(point, distanceValue)
      point = addScaled(point, slope, -clamp(distanceValue / dot(slope, slope), -0.05, 0.05))
    }
    return point
  }

  centroid = ([a, b, c]: Triangle): Point => {
    const [p, q, r] = [this.points[a]!, this.points[b]!, this.points[c]!]
    return [(p[0] + q[0] + r[0]) / 3, (p[1] + q[1] + r[1]) / 3, (p[2] + q[2] + r[2]) / 3]
  }

  /**
   * Splits edges at the points that `cut` returns. `cut` is called once for each edge for which `mayCut` returns true.
   * Returns whether any edge was split.
   */
  private split(
    cut: (a: number, b: number) => Point | undefined,
    mayCut: (a: number, b: number) => boolean = () => true,
  ) {
    const cuts = new EdgeTable(this.points.length)
    const at = (a: number, b: number) => {
      if (!mayCut(a, b)) return -1
      const known = cuts.get(a, b)
      if (known !== undefined) return known
      const point = cut(a, b)
      // The seam between the two halves stays in the middle of the car.
      if (point && this.points[a]![0] === 0 && this.points[b]![0] === 0) point[0] = 0
      const newPoint = point ? this.points.push(point) - 1 : -1
      cuts.set(a, b, newPoint)
      return newPoint
    }
    const next: Triangle[] = []
    for (const triangle of this.triangles) {
      const [a, b, c] = triangle
      const [ab, bc, ca] = [at(a, b), at(b, c), at(c, a)]
      if (ab < 0 && bc < 0 && ca < 0) next.push(triangle)
      else divide(next, a, b, c, ab, bc, ca)
    }
    const isSame = next.length === this.triangles.length
    this.triangles = next
    return !isSame
  }

  /**
   * Splits edges that would look faceted. These are edges whose normals differ by more than `maxTurn` degrees, or whose
   * middle has a normal that differs by more than `maxDeviation` degrees from the mean of both ends.
   */
  subdivideCurved(maxTurn: number, maxDeviation: number, shortest: number, where: PointFilter = () => true) {
    const normals = this.points.map(this.normal)
    const flattest = Math.cos((maxTurn * Math.PI) / 180)
    const allowed = ((maxDeviation * Math.PI) / 180) ** 2
    this.split(
      (a, b) => {
        const [p, q, n, m] = [this.points[a]!, this.points[b]!, normals[a]!, normals[b]!]
        if (distance(p, q) <= shortest || !where(p)) return undefined
        const middle = this.projectToSurface(lerpPoints(p, q))
        if (dot(n, m) < flattest) return middle
        const expectedNormal = normalize([n[0] + m[0], n[1] + m[1], n[2] + m[2]])
        return distance(this.normal(middle), expectedNormal) ** 2 > allowed ? middle : undefined
      },
      (a, b) => dot(normals[a]!, normals[b]!) < 0.9999,
    )
  }

  /** Splits edges that are longer than `longest` where `near` returns true. */
  subdivideNear(longest: number, near: PointFilter, passes = 3) {
    for (let pass = 0; pass < passes; pass++) {
      const changed = this.split(
        (a, b) => {
          const middle = lerpPoints(this.points[a]!, this.points[b]!)
          return near(middle) ? this.projectToSurface(middle) : undefined
        },
        (a, b) => distance(this.points[a]!, this.points[b]!) > longest,
      )
      if (!changed) break
    }
  }

  /** Cuts the mesh along the line where `line` is 0. */
  cutAlong(line: LineDistance, where?: PointFilter) {
    const { points } = this
    const values = new Float64Array(points.length)
    points.forEach((point, i) => {
      const value = where && !where(point) ? NaN : line(point)
      values[i] = Math.abs(value) < TOLERANCE ? 0 : value
    })
    const isCrossed = (a: number, b: number) => values[a]! * values[b]! < 0
    const crossingPoint = (a: number, b: number) => {
      let [low, high, from, to] = [0, 1, values[a]!, values[b]!]
      let point = points[a]!
      for (let i = 0; i < 8; i++) {
        const t = low + (high - low) * clamp(from / (from - to), 0.004, 0.996)
        point = this.projectToSurface(lerpPoints(points[a]!, points[b]!, t), 2)
        const value = line(point)
        if (Math.abs(value) < TOLERANCE) break
        if (value * from > 0) [low, from] = [t, value]
        else [high, to] = [t, value]
      }
      return point
    }
    // Move points that are close to the line onto it, to avoid very thin triangles.
    for (const [a, b, c] of this.triangles) {
      if (!isCrossed(a, b) && !isCrossed(b, c) && !isCrossed(c, a)) continue
      for (const [from, to] of [
        [a, b],
        [b, c],
        [c, a],
      ] as const) {
        if (!isCrossed(from, to)) continue
        const fraction = values[from]! / (values[from]! - values[to]!)
        const near = fraction < 0.22 ? from : fraction > 0.78 ? to : -1
        if (near < 0 || this.locked.has(near) || points[near]![0] === 0) continue
        points[near] = crossingPoint(from, to)
        values[near] = 0
      }
    }
    const old = points.length
    this.split(crossingPoint, isCrossed)
    for (let i = old; i < points.length; i++) this.locked.add(i)
    values.forEach((value, i) => value === 0 && this.locked.add(i))
  }

  /** The direction along the surface in which `line` grows. */
  gradientAlongSurface(line: LineDistance, [x, y, z]: Point, normal: Point): Point {
    const e = 4e-4
    const slope: Point = [
      line([x + e, y, z]) - line([x - e, y, z]),
      line([x, y + e, z]) - line([x, y - e, z]),
      line([x, y, z + e]) - line([x, y, z - e]),
    ]
    return normalize(addScaled(slope, normal, -dot(slope, normal)))
  }

  /** The outer edges of some triangles. Each triangle is on the left of its edge. */
  boundaryEdges(triangles: Triangle[]): [from: number, to: number][] {
    const edges = new Map<number, [number, number]>()
    for (const [a, b, c] of triangles)
      for (const [from, to] of [
        [a, b],
        [b, c],
        [c, a],
      ] as const)
        if (!edges.delete(to * 2 ** 24 + from)) edges.set(from * 2 ** 24 + to, [from, to])
    return [...edges.values()].filter(([a, b]) => this.points[a]![0] !== 0 || this.points[b]![0] !== 0)
  }
}

/** Splits a triangle at the new points on its edges. `ab`, `bc` and `ca` are -1 if an edge has none. */
function divide(out: Triangle[], a: number, b: number, c: number, ab: number, bc: number, ca: number) {
  const count = Number(ab >= 0) + Number(bc >= 0) + Number(ca >= 0)
  if (count === 3) out.push([a, ab, ca], [ab, b, bc], [ca, bc, c], [ab, bc, ca])
  else if (count === 1) {
    if (ab >= 0) out.push([a, ab, c], [ab, b, c])
    else if (bc >= 0) out.push([a, b, bc], [a, bc, c])
    else out.push([a, b, ca], [ca, b, c])
  } else if (ab < 0) out.push([c, ca, bc], [ca, a, b], [ca, b, bc])
  else if (bc < 0) out.push([a, ab, ca], [ab, b, c], [ab, c, ca])
  else out.push([b, bc, ab], [bc, c, a], [bc, a, ab])
}
