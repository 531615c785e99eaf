import { addScaled, cross, dot, subtract, mix, type Point, normalize } from './math'

/** A point on a surface with its normal. */
export type Vertex = readonly [point: Point, normal: Point]

/** Builds a mesh. Each triangle is oriented automatically, so that it faces the side of its normals. */
export class MeshBuilder {
  readonly points: Point[] = []
  readonly normals: Point[] = []
  /** Texture coordinates and ambient occlusion of the points. */
  readonly uvs: [number, number][] = []
  readonly ambientOcclusion: number[] = []
  readonly triangles: number[] = []

  add([point, normal]: Vertex, uv: [number, number] = [0, 0], ambientOcclusion = 1): number {
    this.normals.push(normal)
    this.uvs.push(uv)
    this.ambientOcclusion.push(ambientOcclusion)
    return this.points.push(point) - 1
  }

  triangle(a: number, b: number, c: number) {
    const [p, q, r] = [this.points[a]!, this.points[b]!, this.points[c]!]
    const face = cross(subtract(q, p), subtract(r, p))
    const isOut = dot(face, this.normals[a]!) + dot(face, this.normals[b]!) + dot(face, this.normals[c]!) >= 0
    this.triangles.push(a, isOut ? b : c, isOut ? c : b)
  }

  /** Makes the mesh visible from both sides. */
  makeTwoSided() {
    for (let i = this.triangles.length - 3; i >= 0; i -= 3) {
      const [a, b, c] = this.triangles.slice(i, i + 3) as [number, number, number]
      this.triangles.push(a, c, b)
    }
    return this
  }

  /** Adds a grid of quads. */
  grid(rows: number, columns: number, at: (row: number, column: number) => Vertex, uv?: typeof planarUv) {
    const first = this.points.length
    for (let i = 0; i <= rows; i++)
      for (let j = 0; j <= columns; j++) this.add(at(i, j), uv?.(i / rows, j / columns))
    for (let i = 0; i < rows; i++)
      for (let j = 0; j < columns; j++) {
        const a = first + i * (columns + 1) + j
        const b = a + columns + 1
        this.triangle(a, b, a + 1)
        this.triangle(a + 1, b, b + 1)
      }
    return this
  }

  /**
   * Adds surfaces of revolution: rotates profiles of [x, radius] around the x axis. A profile is shaded smoothly, with
   * sharp edges between profiles.
   */
  lathe(profiles: Profile[], sides = 72, from = 0, to = Math.PI * 2) {
    for (const profile of profiles) {
      const normals = profile.map((_, i) => {
        const [ax, ar] = profile[Math.max(0, i - 1)]!
        const [bx, br] = profile[Math.min(profile.length - 1, i + 1)]!
        const length = Math.hypot(bx - ax, br - ar) || 1
        return [(ar - br) / length, (bx - ax) / length] as const
      })
      this.grid(sides, profile.length - 1, (i, j) => {
        const turn = mix(from, to, i / sides)
        const [c, s] = [Math.cos(turn), Math.sin(turn)]
        const [x, radius] = profile[j]!
        const [nx, nr] = normals[j]!
        return [
          [x, radius * c, radius * s],
          [nx, nr * c, nr * s],
        ]
      })
    }
    return this
  }

  /**
   * Adds a rounded block. With a `squareness` of 2 it is an ellipsoid, with 8 almost a box. `bend` moves its points.
   */
  roundedBlock(
    middle: Point,
    half: Point,
    squareness: number,
    bend = (point: Point) => point,
    columns = 20,
    rows = 12,
  ) {
    const power = (value: number) => Math.sign(value) * Math.abs(value) ** (2 / squareness)
    const at = (row: number, column: number) => {
      const around = (Math.PI * 2 * column) / columns
      const up = Math.PI * (row / rows - 0.5)
      const wide = power(Math.cos(up))
      return bend([
        middle[0] + half[0] * wide * power(Math.cos(around)),
        middle[1] + half[1] * power(Math.sin(up)),
        middle[2] + half[2] * wide * power(Math.sin(around)),
      ])
    }
    const e = 0.02
    return this.grid(rows, columns, (i, j) => {
      const row = Math.min(Math.max(i, 0.15), rows - 0.15)
      const normal = normalize(
        cross(subtract(at(row + e, j), at(row - e, j)), subtract(at(row, j + e), at(row, j - e))),
      )
      const point = at(i, j)
      return [point, normal]
    })
  }

  /** Adds a bar along a line. `wide` and `high` are half its width and height. */
  bar(line: Point[], wide: number, high = wide, sides = 8) {
    return this.grid(line.length - 1, sides, (i, j) => {
      const ahead = normalize(subtract(line[Math.min(i + 1, line.length - 1)]!, line[Math.max(i - 1, 0)]!))
      const aside = normalize([ahead[2], 0, -ahead[0]])
      const up = cross(ahead, aside)
      const turn = (Math.PI * 2 * j) / sides
      const [c, s] = [Math.cos(turn), Math.sin(turn)]
      const point = addScaled(addScaled(line[i]!, aside, c * wide), up, s * high)
      return [point, normalize(addScaled(addScaled([0, 0, 0], aside, c * high), up, s * wide))]
    })
  }

  /** Adds a copy of another mesh, transformed by `move`. */
  append(other: MeshBuilder, move: (spot: Vertex) => Vertex = (spot) => spot) {
    const first = this.points.length
    other.points.forEach((point, i) =>
      this.add(move([point, other.normals[i]!]), other.uvs[i], other.ambientOcclusion[i]),
    )
    for (let i = 0; i < other.triangles.length; i += 3) {
      const [a, b, c] = other.triangles.slice(i, i + 3) as Point
      this.triangle(first + a, first + b, first + c)
    }
    return this
  }
}

export type Profile = (readonly [x: number, radius: number])[]
export const planarUv = (row: number, column: number): [number, number] => [column, row]

/** Rounds the corners of a profile. Each pass cuts them off once more. */
export function roundProfile(profile: Profile, times = 2): Profile {
  for (let pass = 0; pass < times; pass++) {
    const next: Profile = [profile[0]!]
    for (let i = 0; i + 1 < profile.length; i++) {
      const [[ax, ar], [bx, br]] = [profile[i]!, profile[i + 1]!]
      next.push([mix(ax, bx, 0.25), mix(ar, br, 0.25)], [mix(ax, bx, 0.75), mix(ar, br, 0.75)])
    }
    next.push(profile.at(-1)!)
    profile = next
  }
  return profile
}

export const mirrored = ([[x, y, z], [nx, ny, nz]]: Vertex): Vertex => [
  [-x, y, z],
  [-nx, ny, nz],
]
