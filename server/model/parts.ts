import { addScaled, findRoot, type Point } from './math'
import { mirrored, MeshBuilder } from './meshBuilder'
import type { Shape } from './shape'
import { SurfaceMesh } from './surfaceMesh'

/** Meshes of parts by "node/mesh", for example "lamps/lens". */
export type Parts = Map<string, MeshBuilder>

export const samplePoints = (count: number, at: (t: number) => Point) =>
  Array.from({ length: count + 1 }, (_, i) => at(i / count))

/** Functions that find positions on a body for attaching parts. */
export function bodyPositions({ surface, design, roof, tail }: Shape) {
  const { normal } = new SurfaceMesh(surface)
  return {
    normal,
    /**
     * A point on the nose (-1) or the tail (1), by its distance from the middle, measured around the car, and its
     * height.
     */
    pointAround(place: number, y: number, end: -1 | 1): Point {
      const [s, c] = [Math.sin(place / 1.1), Math.cos(place / 1.1) * end]
      const far = findRoot((r) => surface(s * r, y, 1.2 * end + c * r), 0, 2)
      return [s * far, y, 1.2 * end + c * far]
    },
    /** A point below the surface, more inwards than downwards. */
    pointBelow(point: Point, depth: number): Point {
      const [x, y, z] = normal(point)
      return addScaled(point, [x, y * 0.3, z], -depth)
    },
    /** A point on the upper edge of the tail: of the boot, or of the roof if the tail is upright. */
    tailEdge(x: number): Point {
      if (design.isUpright) {
        x *= 0.78
        const z = -tail(x, roof(2.1) - 0.02, 0) - 0.065
        return [x, findRoot((y) => surface(x, y, z), 1.3, 1.9), z]
      }
      const z = 2.375 - 0.12 * x * x - 0.22 * x ** 4
      return [x, findRoot((y) => surface(x, y, z), 0.9, 1.3), z]
    },
  }
}

/** Completes parts that were built for the right half of a car with their mirrored left half. */
export function withMirroredHalf(half: Parts): Parts {
  const all: Parts = new Map()
  for (const [name, one] of half) {
    const other = new MeshBuilder().append(one, mirrored)
    other.uvs.forEach(([u, v], i) => u && (other.uvs[i] = [u, 1 - v]))
    all.set(name, new MeshBuilder().append(one).append(other))
  }
  return all
}
export const partGetter = (parts: Parts) => (name: string) => {
  let part = parts.get(name)
  if (!part) parts.set(name, (part = new MeshBuilder()))
  return part
}
