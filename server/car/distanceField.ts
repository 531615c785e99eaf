import { norm } from './shapes'

/** Seam patterns of the makers' seats. */
export const SEAM_PATTERNS = ['stripe', 'flutes', 'quilt'] as const
export interface Surface {
  id: number
  /** Texture position in metres. If it is NaN, the position in space is used. */
  u: number
  v: number
  /** Greater than 0 where the thread of a seam is visible. */
  thread: number
  /** Index in `SEAM_PATTERNS`. Covers with a pattern of their own don't show it. */
  seams: number
}

export interface Solid {
  distance(x: number, y: number, z: number): number
  /** Writes the material and the texture position of a point on the surface to `to`. */
  surface(x: number, y: number, z: number, to: Surface): void
  /**
   * Height of fine details such as seams above the surface, in metres. Only the normals depend on it, not the shape.
   */
  relief?(x: number, y: number, z: number): number
}

/** The surroundings of all other solids. They also light the scene. */
export interface Environment extends Solid {
  /** Light that arrives from a direction. */
  lightFrom(dx: number, dy: number, dz: number): number
  /** For blurred reflections: how much of what lies in a direction from a point is bright, from 0 to 1. */
  glossAt(x: number, y: number, z: number, dx: number, dy: number, dz: number): number
  /** The only lamp that casts shadows: the direction towards it, its brightness, and the softness of its shadows. */
  readonly keyLight: {
    direction: readonly [number, number, number]
    light: number
    softness: number
  }
  /** Signed distance to the edge of the windows, negative inside them. The key light enters only through windows. */
  window?(x: number, y: number, z: number): number
}

export interface Bounds {
  min: readonly [number, number, number]
  max: readonly [number, number, number]
}

const CELL = 0.05
const HALF_DIAGONAL = (CELL * Math.sqrt(3)) / 2
/** Farther than this from all surfaces, `distance()` returns only a lower bound. Shadows need the exact distance. */
const FAR = 5 * HALF_DIAGONAL
export const EXACT_DISTANCE = FAR - HALF_DIAGONAL
const overshoot = (place: number, cells: number) => (place < 0 ? -place : place > cells ? place - cells : 0)

export class DistanceField {
  private readonly nx: number
  private readonly ny: number
  private readonly nz: number
  private readonly x0: number
  private readonly y0: number
  private readonly z0: number
  private readonly cellDistances: Float32Array
  private readonly cellStarts: Uint32Array
  private readonly cellSolids: Uint8Array

  /** Index of the solid that was nearest in the last call of `distance()`. */
  nearestSolid = 0
  /** Distance to the nearest solid except the environment, from the last call of `distance()`. */
  solidDistance = 0

  readonly solids: readonly Solid[]

  constructor(
    readonly environment: Environment,
    otherSolids: readonly Solid[],
    readonly bounds: Bounds,
  ) {
    const solids = [environment, ...otherSolids]
    this.solids = solids
    const { min, max } = bounds
    ;[this.x0, this.y0, this.z0] = min
    const cells = (axis: 0 | 1 | 2) => Math.ceil((max[axis] - min[axis]) / CELL)
    this.nx = cells(0)
    this.ny = cells(1)
    this.nz = cells(2)
    const count = this.nx * this.ny * this.nz
    this.cellDistances = new Float32Array(count)
    this.cellStarts = new Uint32Array(count + 1)
    const list: number[] = []
    const distances = new Float64Array(solids.length)
    let cell = 0
    for (let k = 0; k < this.nz; k++)
      for (let j = 0; j < this.ny; j++)
        for (let i = 0; i < this.nx; i++, cell++) {
          const x = min[0] + (i + 0.5) * CELL
          const y = min[1] + (j + 0.5) * CELL
          const z = min[2] + (k + 0.5) * CELL
          let nearest = Infinity
          for (let s = 0; s < solids.length; s++) {
            const d = solids[s]!.distance(x, y, z)
            distances[s] = d
            if (d < nearest) nearest = d
          }
          this.cellDistances[cell] = nearest
          this.cellStarts[cell] = list.length
          // The distances of the solids aren't exact everywhere, so keep a margin.
          if (nearest < FAR)
            for (let s = 0; s < solids.length; s++)
              if (distances[s]! <= nearest + 2.6 * HALF_DIAGONAL) list.push(s)
        }
    this.cellStarts[count] = list.length
    this.cellSolids = Uint8Array.from(list)
  }

  /** Distance to the nearest surface, or a lower bound if that is far away. */
  distance(x: number, y: number, z: number): number {
    const gx = (x - this.x0) / CELL
    const gy = (y - this.y0) / CELL
    const gz = (z - this.z0) / CELL
    const i = gx | 0
    const j = gy | 0
    const k = gz | 0
    if (gx < 0 || gy < 0 || gz < 0 || i >= this.nx || j >= this.ny || k >= this.nz)
      return CELL * (0.2 + norm(overshoot(gx, this.nx), overshoot(gy, this.ny), overshoot(gz, this.nz)))
    const cell = (k * this.ny + j) * this.nx + i
    const near = this.cellDistances[cell]!
    if (near >= FAR) {
      const dx = gx - i - 0.5
      const dy = gy - j - 0.5
      const dz = gz - k - 0.5
      return (this.solidDistance = near - CELL * Math.sqrt(dx * dx + dy * dy + dz * dz))
    }
    let nearest = Infinity
    let inside = Infinity
    for (let at = this.cellStarts[cell]!, end = this.cellStarts[cell + 1]!; at < end; at++) {
      const s = this.cellSolids[at]!
      const d = this.solids[s]!.distance(x, y, z)
      if (s && d < inside) inside = d
      if (d < nearest) {
        nearest = d
        this.nearestSolid = s
      }
    }
    this.solidDistance = inside
    return nearest
  }

  contains(x: number, y: number, z: number): boolean {
    const { min, max } = this.bounds
    return x > min[0] && y > min[1] && z > min[2] && x < max[0] && y < max[1] && z < max[2]
  }

  /** Returns the length of a ray up to the first surface, by sphere tracing from the distance `start` on. */
  march(
    x: number,
    y: number,
    z: number,
    dx: number,
    dy: number,
    dz: number,
    precision: number,
    start = 0,
  ): number {
    let t = start
    for (let step = 0; step < 160 && t < 8; step++) {
      const d = this.distance(x + dx * t, y + dy * t, z + dz * t)
      if (d < precision * (0.3 + t)) return t
      t += d * 0.92
    }
    return t
  }
}
