import { along, crossing, type Point } from './blend'
import { mirrored, Part } from './part'
import type { Shape } from './shape'
import { Skin } from './skin'

/** Meshes by node and surface: "lamps/lens". */
export type Parts = Map<string, Part>

export const row = (count: number, at: (t: number) => Point) =>
  Array.from({ length: count + 1 }, (_, i) => at(i / count))

/** Finds places on a body to which parts are fixed. */
export function tapeFor({ surface, design, roof, tail }: Shape) {
  const { normal } = new Skin(surface)
  return {
    normal,
    /** A point of the surface ahead (-1) or behind (1) the pivot, by its place around the nose or tail. */
    around(place: number, y: number, end: -1 | 1): Point {
      const [s, c] = [Math.sin(place / 1.1), Math.cos(place / 1.1) * end]
      const far = crossing((r) => surface(s * r, y, 1.2 * end + c * r), 0, 2)
      return [s * far, y, 1.2 * end + c * far]
    },
    /** Below the surface, more inwards than down. */
    sunk(point: Point, depth: number): Point {
      const [x, y, z] = normal(point)
      return along(point, [x, y * 0.3, z], -depth)
    },
    /** The upper edge of the tail: of the boot, or of the roof where the tail is upright. */
    edge(x: number): Point {
      if (design.isUpright) {
        x *= 0.78
        const z = -tail(x, roof(2.1) - 0.02, 0) - 0.065
        return [x, crossing((y) => surface(x, y, z), 1.3, 1.9), z]
      }
      const z = 2.375 - 0.12 * x * x - 0.22 * x ** 4
      return [x, crossing((y) => surface(x, y, z), 0.9, 1.3), z]
    },
  }
}

/** Makes both halves of what was made of the right one. */
export function completed(half: Parts): Parts {
  const all: Parts = new Map()
  for (const [name, one] of half) {
    const other = new Part().join(one, mirrored)
    other.sheet.forEach(([u, v], i) => u && (other.sheet[i] = [u, 1 - v]))
    all.set(name, new Part().join(one).join(other))
  }
  return all
}
export const into = (parts: Parts) => (name: string) => {
  let part = parts.get(name)
  if (!part) parts.set(name, (part = new Part()))
  return part
}
