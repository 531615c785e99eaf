import { norm } from './shapes'

/**
 * The scene as one distance field. A coarse grid remembers for each cell how far the nearest surface is and which
 * bodies can matter there, so that a ray asks two or three of some sixty bodies, and only near a surface.
 */
export const SEAMS = ['stripe', 'flutes', 'quilt'] as const
export interface Surface {
  zone: number
  /** Place on the covering, in metres; NaN: taken from the position. */
  u: number
  v: number
  /** 0 to 1: a seam's thread shows. */
  thread: number
  /** How the maker quilts what lies here: a place in `SEAMS`. Covers with a pattern of their own don't show it. */
  seams: number
}

export interface Solid {
  distance(x: number, y: number, z: number): number
  /** Names what the surface is made of at a point. */
  surface(x: number, y: number, z: number, to: Surface): void
  /** Seams, slots and folds that are too fine to be carved: metres above the surface. */
  relief?(x: number, y: number, z: number): number
}

/** What stands around everything else, and lights it. */
export interface Room extends Solid {
  /** Light that comes in from a direction. */
  lamp(dx: number, dy: number, dz: number): number
  /** How much of a blurred look from a point along a direction ends in light: 0 to 1. */
  glance(x: number, y: number, z: number, dx: number, dy: number, dz: number): number
  /** One lamp that throws shadows: towards it, and its light on what faces it. */
  readonly key: {
    direction: readonly [number, number, number]
    light: number
    softness: number
  }
  /** Distance to the edge of the openings that let its light in, negative within them. */
  window?(x: number, y: number, z: number): number
}

export interface Bounds {
  min: readonly [number, number, number]
  max: readonly [number, number, number]
}

const CELL = 0.05
const HALF_DIAGONAL = (CELL * Math.sqrt(3)) / 2
/** Farther than this from all surfaces a distance is only a safe part of the true one, which shadows must not read. */
const FAR = 5 * HALF_DIAGONAL
export const EXACT = FAR - HALF_DIAGONAL
const beyond = (place: number, cells: number) => (place < 0 ? -place : place > cells ? place - cells : 0)

export class Field {
  private readonly nx: number
  private readonly ny: number
  private readonly nz: number
  private readonly x0: number
  private readonly y0: number
  private readonly z0: number
  private readonly near: Float32Array
  private readonly start: Uint32Array
  private readonly list: Uint8Array

  /** Index of the body that answered the last `distance`. */
  nearest = 0
  /** Distance to the nearest body but the room itself, from the point of the last `distance`. */
  inside = 0

  readonly solids: readonly Solid[]

  constructor(
    readonly room: Room,
    things: readonly Solid[],
    readonly bounds: Bounds,
  ) {
    const solids = [room, ...things]
    this.solids = solids
    const { min, max } = bounds
    ;[this.x0, this.y0, this.z0] = min
    const cells = (axis: 0 | 1 | 2) => Math.ceil((max[axis] - min[axis]) / CELL)
    this.nx = cells(0)
    this.ny = cells(1)
    this.nz = cells(2)
    const count = this.nx * this.ny * this.nz
    this.near = new Float32Array(count)
    this.start = new Uint32Array(count + 1)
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
          this.near[cell] = nearest
          this.start[cell] = list.length
          // The bodies are not exact distances everywhere: a margin keeps a stretched one in the list.
          if (nearest < FAR)
            for (let s = 0; s < solids.length; s++)
              if (distances[s]! <= nearest + 2.6 * HALF_DIAGONAL) list.push(s)
        }
    this.start[count] = list.length
    this.list = Uint8Array.from(list)
  }

  /** Distance to the nearest surface, or a safe part of it when it is far. */
  distance(x: number, y: number, z: number): number {
    const gx = (x - this.x0) / CELL
    const gy = (y - this.y0) / CELL
    const gz = (z - this.z0) / CELL
    const i = gx | 0
    const j = gy | 0
    const k = gz | 0
    if (gx < 0 || gy < 0 || gz < 0 || i >= this.nx || j >= this.ny || k >= this.nz)
      return CELL * (0.2 + norm(beyond(gx, this.nx), beyond(gy, this.ny), beyond(gz, this.nz)))
    const cell = (k * this.ny + j) * this.nx + i
    const near = this.near[cell]!
    if (near >= FAR) {
      const dx = gx - i - 0.5
      const dy = gy - j - 0.5
      const dz = gz - k - 0.5
      return (this.inside = near - CELL * Math.sqrt(dx * dx + dy * dy + dz * dz))
    }
    let nearest = Infinity
    let inside = Infinity
    for (let at = this.start[cell]!, end = this.start[cell + 1]!; at < end; at++) {
      const s = this.list[at]!
      const d = this.solids[s]!.distance(x, y, z)
      if (s && d < inside) inside = d
      if (d < nearest) {
        nearest = d
        this.nearest = s
      }
    }
    this.inside = inside
    return nearest
  }

  contains(x: number, y: number, z: number): boolean {
    const { min, max } = this.bounds
    return x > min[0] && y > min[1] && z > min[2] && x < max[0] && y < max[1] && z < max[2]
  }

  /** Length of a ray up to the first surface; nothing is met before `start`. */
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
