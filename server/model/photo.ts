import sharp from 'sharp'
import type { FilmEffect, MaterialEntry } from '../../src/engine/model/types'
import { along, clamp, cross, dot, minus, type Point, unit } from './blend'
import type { ModelNode } from './glb'
import type { Part } from './part'
import type { CarScene } from './scenery'
import { laySheen } from './sheens'
import { LIGHT_OF, type Polish, Shine } from './shine'

/** Where a photograph is taken from; `wide` is the lens's angle across in degrees. */
export interface Camera {
  from: Point
  to: Point
  wide: number
}
export interface Sheet {
  data: Buffer
  width: number
  height: number
}
/** What a mesh wears: a picture lies over the surface's own colour. */
export interface Dress {
  surface: MaterialEntry
  picture?: Sheet
  /** It tints the surface's own colour, as often as the surface tells. */
  weave?: Sheet
  sheen?: FilmEffect
}
export interface Shown extends Dress {
  part: Part
  at: Point
}

/** Light as the browser shows it: bright light fades to white, and nothing is brighter than the screen. */
function develop(light: Float32Array) {
  const [r, g, b] = [light[0]! / 0.6, light[1]! / 0.6, light[2]! / 0.6]
  const x = curve(0.59719 * r + 0.35458 * g + 0.04823 * b)
  const y = curve(0.076 * r + 0.90834 * g + 0.01566 * b)
  const z = curve(0.0284 * r + 0.13383 * g + 0.83777 * b)
  light[0] = screenOf(1.60475 * x - 0.53108 * y - 0.07367 * z)
  light[1] = screenOf(-0.10208 * x + 1.10813 * y - 0.00605 * z)
  light[2] = screenOf(-0.00327 * x - 0.07276 * y + 1.07602 * z)
}
const curve = (x: number) => (x * (x + 0.0245786) - 0.000090537) / (x * (0.983729 * x + 0.432951) + 0.238081)
const SCREEN = Float32Array.from({ length: 4097 }, (_, i) => {
  const light = i / 4096
  return light < 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055
})
const screenOf = (light: number) => SCREEN[(clamp(light) * 4096 + 0.5) | 0]!

/** The rays of a camera: ahead, aside and up. */
export function raysOf({ from, to }: Camera) {
  const ahead = unit(minus(to, from))
  const aside = unit(cross(ahead, [0, 1, 0]))
  return { ahead, aside, up: cross(aside, ahead) }
}

/** Rows that are worked on together: what is known of their pixels fits into the processor's memory. */
const BAND = 24
/** Cosine between neighbouring normals up to which one look is enough for a pixel. */
const FLAT = 0.9999

/** A mesh where the camera sees it. */
interface Seen extends Shown {
  polish: Polish
  /** Places on the picture, in its fine pixels, and distances. */
  places: Float32Array
  /** First and last row of each triangle. */
  rows: Int32Array
}

/** Photographs models in a scene's light, on transparent ground. Every edge is looked at `fine` times across and down. */
export function photograph(
  shown: Shown[],
  camera: Camera,
  scene: CarScene,
  [width, height]: readonly [number, number],
  fine = 3,
): Promise<Buffer> {
  const [columns, rows] = [width * fine, height * fine]
  const { from, wide } = camera
  const { ahead, aside, up } = raysOf(camera)
  const focus = columns / 2 / Math.tan((wide * Math.PI) / 360)
  const shine = Shine.in(scene)

  function see(one: Shown): Seen {
    const { points, triangles } = one.part
    const places = new Float32Array(points.length * 3)
    const origin = minus(one.at, from)
    points.forEach((point, i) => {
      const off = along(point, origin, 1)
      const far = dot(off, ahead)
      places[i * 3] = columns / 2 + (focus * dot(off, aside)) / far
      places[i * 3 + 1] = rows / 2 - (focus * dot(off, up)) / far
      places[i * 3 + 2] = far
    })
    const spans = new Int32Array((triangles.length / 3) * 2)
    for (let i = 0; i < triangles.length; i += 3) {
      const [a, b, c] = [0, 1, 2].map((k) => places[triangles[i + k]! * 3 + 1]!) as Point
      spans[(i / 3) * 2] = Math.max(0, Math.ceil(Math.min(a, b, c) - 0.5))
      spans[(i / 3) * 2 + 1] = Math.min(rows - 1, Math.floor(Math.max(a, b, c) - 0.5))
    }
    return { ...one, places, rows: spans, polish: shine.polish(one.surface) }
  }
  const seen = shown.map(see)
  const solid = seen.filter(({ surface }) => !surface.transparent)
  const clear = seen.filter(({ surface }) => surface.transparent)

  const deep = BAND * fine
  const picture = new Float32Array(columns * deep * 4)
  const depths = new Float32Array(columns * deep)
  const owners = new Int32Array(columns * deep)
  const corners = new Uint32Array(columns * deep)
  const shares = new Float32Array(columns * deep * 2)
  const pixels = Buffer.alloc(columns * rows * 4)

  /** Calls `visit` for a mesh's pixels in a band that are nearer than what is there, with the shares of a triangle's corners. */
  function walk({ part, surface, places, rows: spans }: Seen, first: number, visit: Visit) {
    const { triangles } = part
    const last = first + deep - 1
    for (let i = 0, at = 0; i < triangles.length; i += 3, at += 2) {
      if (spans[at]! > last || spans[at + 1]! < first) continue
      const [a, b, c] = [triangles[i]! * 3, triangles[i + 1]! * 3, triangles[i + 2]! * 3]
      const [ax, ay, az] = [places[a]!, places[a + 1]!, places[a + 2]!]
      const [bx, by, bz] = [places[b]!, places[b + 1]!, places[b + 2]!]
      const [cx, cy, cz] = [places[c]!, places[c + 1]!, places[c + 2]!]
      const area = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)
      // On the screen y runs down: what faces the camera turns the other way.
      if (!area || (area > 0 && surface.side !== 2)) continue
      const left = Math.max(0, Math.ceil(Math.min(ax, bx, cx) - 0.5))
      const right = Math.min(columns - 1, Math.floor(Math.max(ax, bx, cx) - 0.5))
      const top = Math.max(first, spans[at]!)
      const bottom = Math.min(last, spans[at + 1]!)
      for (let y = top; y <= bottom; y++)
        for (let x = left; x <= right; x++) {
          const [px, py] = [x + 0.5, y + 0.5]
          const u = ((bx - px) * (cy - py) - (by - py) * (cx - px)) / area
          const v = ((cx - px) * (ay - py) - (cy - py) * (ax - px)) / area
          const w = 1 - u - v
          if (u < 0 || v < 0 || w < 0) continue
          const far = u * az + v * bz + w * cz
          const pixel = (y - first) * columns + x
          if (far < depths[pixel]!) visit(pixel, i, u, v, far)
        }
    }
  }

  const normal: Point = [0, 0, 0]
  const view: Point = [0, 0, 0]
  /** Which way a mesh looks at a place of a triangle. */
  function turn({ part: { normals, triangles } }: Seen, i: number, u: number, v: number, to: Point) {
    const [a, b, c] = [normals[triangles[i]!]!, normals[triangles[i + 1]!]!, normals[triangles[i + 2]!]!]
    const w = 1 - u - v
    const [x, y, z] = [
      a[0] * u + b[0] * v + c[0] * w,
      a[1] * u + b[1] * v + c[1] * w,
      a[2] * u + b[2] * v + c[2] * w,
    ]
    const length = Math.sqrt(x * x + y * y + z * z) || 1
    to[0] = x / length
    to[1] = y / length
    to[2] = z / length
  }
  /** The colour of a mesh's pixel, its place on the mesh's sheet behind it. */
  const found = new Float32Array(5)
  const own: Point = [0, 0, 0]
  function look(one: Seen, i: number, u: number, v: number, bend = 0) {
    const { part, surface, picture: sheet, at, polish } = one
    const { points, triangles } = part
    const [a, b, c] = [triangles[i]!, triangles[i + 1]!, triangles[i + 2]!]
    const [p, q, r] = [points[a]!, points[b]!, points[c]!]
    const w = 1 - u - v
    for (let k = 0; k < 3; k++) view[k] = p[k]! * u + q[k]! * v + r[k]! * w + at[k]! - from[k]!
    const length = Math.sqrt(view[0] * view[0] + view[1] * view[1] + view[2] * view[2])
    for (let k = 0; k < 3; k++) view[k]! /= length
    turn(one, i, u, v, normal)
    if (surface.side === 2 && dot(normal, view) > 0) for (let k = 0; k < 3; k++) normal[k] = -normal[k]!
    const shade = part.light[a]! * u + part.light[b]! * v + part.light[c]! * w
    for (let k = 0; k < 2; k++)
      found[3 + k] = part.sheet[a]![k]! * u + part.sheet[b]![k]! * v + part.sheet[c]![k]! * w
    for (let k = 0; k < 3; k++) own[k] = polish.colour[k]!
    if (one.weave) {
      const { data, width: across, height: down } = one.weave
      const [x, y] = [found[3]! * Number(surface.mapRepeatX), found[4]! * Number(surface.mapRepeatY)]
      const pixel = (Math.floor((y % 1) * down) * across + Math.floor((x % 1) * across)) * 4
      for (let k = 0; k < 3; k++) own[k]! *= LIGHT_OF[data[pixel + k]!]!
    }
    if (sheet) {
      const { data, width: across, height: down } = sheet
      const [x, y] = [clamp(found[3]!, 0, 0.9999) * across, clamp(found[4]!, 0, 0.9999) * down]
      const pixel = (Math.floor(y) * across + Math.floor(x)) * 4
      const cover = data[pixel + 3]! / 255
      for (let k = 0; k < 3; k++) own[k]! += (LIGHT_OF[data[pixel + k]!]! - own[k]!) * cover
    }
    shine.light(polish, own, normal, view, shade, bend, found)
    develop(found)
    if (one.sheen) laySheen(one.sheen, clamp(-dot(normal, view)), found)
  }
  const turnAt = (pixel: number, to: Point) =>
    turn(solid[owners[pixel]!]!, corners[pixel]!, shares[pixel * 2]!, shares[pixel * 2 + 1]!, to)
  const lookAt = (pixel: number, bend = 0) =>
    look(solid[owners[pixel]!]!, corners[pixel]!, shares[pixel * 2]!, shares[pixel * 2 + 1]!, bend)
  const put = (pixel: number) => {
    for (let c = 0; c < 3; c++) picture[pixel * 4 + c] = found[c]!
    picture[pixel * 4 + 3] = 1
  }

  const atStart: Point = [0, 0, 0]
  const atEnd: Point = [0, 0, 0]
  /** Whether a pixel of the finished picture shows one plain and even surface. */
  function isEven(first: number): boolean {
    const owner = owners[first]!
    for (let y = 0; y < fine; y++)
      for (let x = 0; x < fine; x++) if (owners[first + y * columns + x] !== owner) return false
    const one = solid[owner]!
    if (one.picture || one.weave) return false
    turnAt(first, atStart)
    turnAt(first + (fine - 1) * (columns + 1), atEnd)
    return dot(atStart, atEnd) > FLAT
  }
  /** How much a surface turns from one pixel of the finished picture to the next. */
  function bendAt(pixel: number): number {
    turnAt(pixel, atStart)
    let bend = 0
    for (const step of [1, columns]) {
      const other = owners[pixel + step] === owners[pixel] ? pixel + step : pixel - step
      if (owners[other] !== owners[pixel]) continue
      turnAt(other, atEnd)
      for (let k = 0; k < 3; k++) bend = Math.max(bend, Math.abs(atEnd[k]! - atStart[k]!))
    }
    return bend * fine
  }

  for (let first = 0; first < rows; first += deep) {
    picture.fill(0)
    depths.fill(Infinity)
    owners.fill(-1)
    solid.forEach((one, owner) =>
      walk(one, first, (pixel, triangle, u, v, far) => {
        depths[pixel] = far
        owners[pixel] = owner
        corners[pixel] = triangle
        shares[pixel * 2] = u
        shares[pixel * 2 + 1] = v
      }),
    )
    const middle = (fine >> 1) * (columns + 1)
    for (let y = 0; y < deep; y += fine)
      for (let x = 0; x < columns; x += fine) {
        const start = y * columns + x
        const even = owners[start]! >= 0 && isEven(start)
        if (even) lookAt(start + middle)
        for (let i = 0; i < fine; i++)
          for (let j = 0; j < fine; j++) {
            const pixel = start + i * columns + j
            if (owners[pixel]! < 0) continue
            if (!even) lookAt(pixel, bendAt(pixel))
            put(pixel)
          }
      }
    for (const one of clear) {
      const isShadow = one.surface.userData?.map_img_id === 'shadow'
      const opacity = Number(one.surface.opacity ?? 1)
      walk(one, first, (pixel, triangle, u, v) => {
        look(one, triangle, u, v)
        const cover = isShadow ? 0.95 * (fading(found[3]!, 0.3) * fading(found[4]!, 0.16)) ** 1.2 : opacity
        const at = pixel * 4
        for (let c = 0; c < 3; c++)
          picture[at + c] = picture[at + c]! * (1 - cover) + (isShadow ? 0 : found[c]!)
        picture[at + 3] = picture[at + 3]! * (1 - cover) + cover
      })
    }
    const start = first * columns * 4
    const end = Math.min(picture.length, pixels.length - start)
    for (let i = 0; i < end; i += 4) {
      const cover = picture[i + 3]!
      if (!cover) continue
      for (let c = 0; c < 3; c++) pixels[start + i + c] = 255 * clamp(picture[i + c]! / cover) + 0.5
      pixels[start + i + 3] = 255 * Math.min(1, cover)
    }
  }
  return sharp(pixels, { raw: { width: columns, height: rows, channels: 4 } })
    .resize(width, height, { kernel: 'linear' })
    .png()
    .toBuffer()
}
type Visit = (pixel: number, triangle: number, u: number, v: number, far: number) => void

const fading = (t: number, width: number) => clamp(Math.min(t, 1 - t) / width)
/** The meshes of a model in their dress, where their nodes stand. */
export function meshesOf(
  nodes: ModelNode[],
  dress: (name: string) => Dress,
  from: Point = [0, 0, 0],
): Shown[] {
  return nodes.flatMap((node) => {
    const at = along(from, node.at ?? [0, 0, 0], 1)
    const own = node.part && !node.name.startsWith('check') && { part: node.part, at, ...dress(node.name) }
    return [...(own ? [own] : []), ...meshesOf(node.children ?? [], dress, at)]
  })
}
