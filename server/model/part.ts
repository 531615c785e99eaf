/*
 * Collects points, normals, texture places and light in parallel arrays and builds shapes from
 * them. Nets are the common base: lathes, blobs and bars only compute a spot for each row and
 * column and leave the indexing to the net. Nearly all triangles pass through one method that
 * picks their winding from the normals, so builders need not care about the order of corners. The
 * exception is the step that adds back faces, which has to come after any joining, because joining
 * would turn those faces to the front again.
 */
import { along, cross, dot, minus, mix, type Point, unit } from './blend'

/** A place on a surface with its direction. */
export type Spot = readonly [point: Point, normal: Point]

/** A mesh in the making. Triangles turn by themselves to the side to which their normals point. */
export class Part {
  readonly points: Point[] = []
  readonly normals: Point[] = []
  /** Place on the sheet of a picture, and how much light reaches the point. */
  readonly sheet: [number, number][] = []
  readonly light: number[] = []
  /**
   * Three point indexes per triangle, one after the other.
   */
  readonly triangles: number[] = []

  add([point, normal]: Spot, sheet: [number, number] = [0, 0], light = 1): number {
    this.normals.push(normal)
    this.sheet.push(sheet)
    this.light.push(light)
    // `push` returns the new length, so one less is the index of the added point.
    return this.points.push(point) - 1
  }

  triangle(a: number, b: number, c: number) {
    const [p, q, r] = [this.points[a]!, this.points[b]!, this.points[c]!]
    const face = cross(minus(q, p), minus(r, p))
    // The sum over all three corners decides, so one odd normal need not flip the triangle. If the
    // face points against the normals, b and c are swapped.
    const isOut = dot(face, this.normals[a]!) + dot(face, this.normals[b]!) + dot(face, this.normals[c]!) >= 0
    this.triangles.push(a, isOut ? b : c, isOut ? c : b)
  }

  /** Shows it from behind too. */
  bothSides() {
    // Runs backwards from the old end, so the triangles appended on the way are not visited. It
    // pushes directly because `triangle()` would undo the reversed order.
    for (let i = this.triangles.length - 3; i >= 0; i -= 3) {
      const [a, b, c] = this.triangles.slice(i, i + 3) as [number, number, number]
      this.triangles.push(a, c, b)
    }
    return this
  }

  /** A net of quads. */
  net(rows: number, columns: number, at: (row: number, column: number) => Spot, sheet?: typeof flatSheet) {
    // Nets can be added to a part that already has points, so indexes start here.
    const first = this.points.length
    for (let i = 0; i <= rows; i++)
      for (let j = 0; j <= columns; j++) this.add(at(i, j), sheet?.(i / rows, j / columns))
    for (let i = 0; i < rows; i++)
      for (let j = 0; j < columns; j++) {
        // Each row has `columns + 1` points. With 2 columns, row 1 and column 0 give a = first + 3
        // and b = first + 6.
        const a = first + i * (columns + 1) + j
        const b = a + columns + 1
        this.triangle(a, b, a + 1)
        this.triangle(a + 1, b, b + 1)
      }
    return this
  }

  /** Turns profiles [x, radius] around the x axis. Profiles are smooth; edges lie between them. */
  lathe(profiles: Profile[], sides = 72, from = 0, to = Math.PI * 2) {
    for (const profile of profiles) {
      // The normal is the direction between the neighbours, turned by a quarter. A profile of
      // constant radius that runs towards larger x gets [0, 1], away from the axis; run the other
      // way, it would face inwards. The `|| 1` covers neighbours at the same place.
      const normals = profile.map((_, i) => {
        const [ax, ar] = profile[Math.max(0, i - 1)]!
        const [bx, br] = profile[Math.min(profile.length - 1, i + 1)]!
        const length = Math.hypot(bx - ax, br - ar) || 1
        return [(ar - br) / length, (bx - ax) / length] as const
      })
      // Each profile gets its own net, so points where two profiles meet are not shared and the
      // edge stays sharp.
      this.net(sides, profile.length - 1, (i, j) => {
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

  /** A rounded block: `squareness` 2 is an egg, 8 nearly a box. `bend` moves its points. */
  blob(
    middle: Point,
    half: Point,
    squareness: number,
    bend = (point: Point) => point,
    columns = 20,
    rows = 12,
  ) {
    // The sign is taken apart because a negative number to a fractional power is NaN. For
    // squareness 8 the exponent is 0.25, so 0.5 becomes about 0.84 and moves towards the side of
    // the box.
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
    return this.net(rows, columns, (i, j) => {
      // At the poles all columns fall on one point and the surface has no direction across, so the
      // normal is measured slightly beside them. Since `at` includes `bend`, normals follow the
      // bent shape.
      const row = Math.min(Math.max(i, 0.15), rows - 0.15)
      const normal = unit(cross(minus(at(row + e, j), at(row - e, j)), minus(at(row, j + e), at(row, j - e))))
      const point = at(i, j)
      return [point, normal]
    })
  }

  /** A bar along a line, `wide` and `high` (upwards) across. */
  bar(line: Point[], wide: number, high = wide, sides = 8) {
    return this.net(line.length - 1, sides, (i, j) => {
      const ahead = unit(minus(line[Math.min(i + 1, line.length - 1)]!, line[Math.max(i - 1, 0)]!))
      // Horizontal and across the line. The line must not run straight up, as x and z of `ahead`
      // would then both be 0.
      const aside = unit([ahead[2], 0, -ahead[0]])
      const up = cross(ahead, aside)
      const turn = (Math.PI * 2 * j) / sides
      const [c, s] = [Math.cos(turn), Math.sin(turn)]
      const point = along(along(line[i]!, aside, c * wide), up, s * high)
      // `wide` and `high` change places against the point above, which gives the normal of an
      // ellipse.
      return [point, unit(along(along([0, 0, 0], aside, c * high), up, s * wide))]
    })
  }

  /** Takes another part over, moved. */
  join(other: Part, move: (spot: Spot) => Spot = (spot) => spot) {
    const first = this.points.length
    other.points.forEach((point, i) =>
      this.add(move([point, other.normals[i]!]), other.sheet[i], other.light[i]),
    )
    for (let i = 0; i < other.triangles.length; i += 3) {
      const [a, b, c] = other.triangles.slice(i, i + 3) as Point
      // The winding is chosen anew from the moved normals, so a mirroring `move` needs no special
      // care.
      this.triangle(first + a, first + b, first + c)
    }
    return this
  }
}

export type Profile = (readonly [x: number, radius: number])[]
export const flatSheet = (row: number, column: number): [number, number] => [column, row]

/** Cuts the corners of a profile, `times` over. */
export function soften(profile: Profile, times = 2): Profile {
  for (let pass = 0; pass < times; pass++) {
    const next: Profile = [profile[0]!]
    for (let i = 0; i + 1 < profile.length; i++) {
      const [[ax, ar], [bx, br]] = [profile[i]!, profile[i + 1]!]
      // A segment whose radius goes from 0 to 4 gives points at 1 and 3. With the kept ends each
      // pass doubles the number of points: 4 become 8, then 16.
      next.push([mix(ax, bx, 0.25), mix(ar, br, 0.25)], [mix(ax, bx, 0.75), mix(ar, br, 0.75)])
    }
    next.push(profile.at(-1)!)
    profile = next
  }
  return profile
}

export const mirrored = ([[x, y, z], [nx, ny, nz]]: Spot): Spot => [
  [-x, y, z],
  [-nx, ny, nz],
]
