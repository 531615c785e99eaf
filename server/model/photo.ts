import sharp from 'sharp'
import type { MaterialEntry } from '../../src/engine/model/materialFile'
import { along, clamp, cross, dot, minus, type Point, unit } from './blend'
import type { ModelNode } from './glb'
import type { Part } from './part'
import type { CarScene } from './scenery'
import { LIGHT_OF, Shine } from './shine'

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
}
export interface Shown extends Dress {
  part: Part
  at: Point
}

/** The film on which the browser shows the models, near enough. */
const FILM = Uint8ClampedArray.from({ length: 4096 }, (_, i) => {
  const x = i / 512 / 0.6
  const curve = (x * (x + 0.0245786) - 0.000090537) / (x * (0.983729 * x + 0.432951) + 0.238081)
  return 255 * (1.055 * Math.max(curve, 0) ** (1 / 2.4) - 0.055)
})

/** The rays of a camera: ahead, aside and up. */
export function raysOf({ from, to }: Camera) {
  const ahead = unit(minus(to, from))
  const aside = unit(cross(ahead, [0, 1, 0]))
  return { ahead, aside, up: cross(aside, ahead) }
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
  const picture = new Float32Array(columns * rows * 4)
  const depths = new Float32Array(columns * rows).fill(Infinity)

  /** Calls `visit` for the pixels of a mesh that are nearer than what is there, with the shares of a triangle's corners. */
  function walk({ part, surface, at }: Shown, visit: Visit) {
    const { points, triangles } = part
    const places = new Float64Array(points.length * 3)
    const origin = minus(at, from)
    points.forEach((point, i) => {
      const off = along(point, origin, 1)
      const far = dot(off, ahead)
      places[i * 3] = columns / 2 + (focus * dot(off, aside)) / far
      places[i * 3 + 1] = rows / 2 - (focus * dot(off, up)) / far
      places[i * 3 + 2] = far
    })
    for (let i = 0; i < triangles.length; i += 3) {
      const [a, b, c] = [triangles[i]! * 3, triangles[i + 1]! * 3, triangles[i + 2]! * 3]
      const [ax, ay, az] = [places[a]!, places[a + 1]!, places[a + 2]!]
      const [bx, by, bz] = [places[b]!, places[b + 1]!, places[b + 2]!]
      const [cx, cy, cz] = [places[c]!, places[c + 1]!, places[c + 2]!]
      const area = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)
      // On the screen y runs down: what faces the camera turns the other way.
      if (!area || (area > 0 && surface.side !== 2)) continue
      const left = Math.max(0, Math.ceil(Math.min(ax, bx, cx) - 0.5))
      const right = Math.min(columns - 1, Math.floor(Math.max(ax, bx, cx) - 0.5))
      const top = Math.max(0, Math.ceil(Math.min(ay, by, cy) - 0.5))
      const bottom = Math.min(rows - 1, Math.floor(Math.max(ay, by, cy) - 0.5))
      for (let y = top; y <= bottom; y++)
        for (let x = left; x <= right; x++) {
          const [px, py] = [x + 0.5, y + 0.5]
          const u = ((bx - px) * (cy - py) - (by - py) * (cx - px)) / area
          const v = ((cx - px) * (ay - py) - (cy - py) * (ax - px)) / area
          const w = 1 - u - v
          if (u < 0 || v < 0 || w < 0) continue
          const far = u * az + v * bz + w * cz
          const pixel = y * columns + x
          if (far < depths[pixel]!) visit(pixel, i, u, v, far)
        }
    }
  }

  /** The light of a mesh's pixel, its place on the mesh's sheet behind it. */
  const found = new Float32Array(5)
  function look(
    { part, surface, picture: sheet, at }: Shown,
    polish: Polished,
    i: number,
    u: number,
    v: number,
  ) {
    const { points, normals, triangles } = part
    const [a, b, c] = [triangles[i]!, triangles[i + 1]!, triangles[i + 2]!]
    const w = 1 - u - v
    const view = unit(minus(along(blended(points[a]!, points[b]!, points[c]!, u, v, w), at, 1), from))
    let normal = unit(blended(normals[a]!, normals[b]!, normals[c]!, u, v, w))
    if (surface.side === 2 && dot(normal, view) > 0) normal = [-normal[0], -normal[1], -normal[2]]
    const shade = part.light[a]! * u + part.light[b]! * v + part.light[c]! * w
    for (let k = 0; k < 2; k++)
      found[3 + k] = part.sheet[a]![k]! * u + part.sheet[b]![k]! * v + part.sheet[c]![k]! * w
    let own = polish.colour
    if (sheet) {
      const { data, width: across, height: down } = sheet
      const [x, y] = [clamp(found[3]!, 0, 0.9999) * across, clamp(found[4]!, 0, 0.9999) * down]
      const pixel = (Math.floor(y) * across + Math.floor(x)) * 4
      const cover = data[pixel + 3]! / 255
      own = [0, 1, 2].map((k) => own[k]! + (LIGHT_OF[data[pixel + k]!]! - own[k]!) * cover) as Point
    }
    shine.light(polish, own, normal, view, shade, found)
  }

  const solid = shown.filter(({ surface }) => !surface.transparent)
  const owners = new Int32Array(columns * rows).fill(-1)
  const triangles = new Uint32Array(columns * rows)
  const shares = new Float32Array(columns * rows * 2)
  solid.forEach((one, owner) =>
    walk(one, (pixel, triangle, u, v, far) => {
      depths[pixel] = far
      owners[pixel] = owner
      triangles[pixel] = triangle
      shares[pixel * 2] = u
      shares[pixel * 2 + 1] = v
    }),
  )
  const polishes = solid.map(({ surface }) => shine.polish(surface))
  for (let pixel = 0; pixel < owners.length; pixel++) {
    const owner = owners[pixel]!
    if (owner < 0) continue
    look(solid[owner]!, polishes[owner]!, triangles[pixel]!, shares[pixel * 2]!, shares[pixel * 2 + 1]!)
    for (let c = 0; c < 3; c++) picture[pixel * 4 + c] = found[c]!
    picture[pixel * 4 + 3] = 1
  }
  for (const one of shown.filter(({ surface }) => surface.transparent)) {
    const polish = shine.polish(one.surface)
    const isShadow = one.surface.userData?.map_img_id === 'shadow'
    const opacity = Number(one.surface.opacity ?? 1)
    walk(one, (pixel, triangle, u, v) => {
      look(one, polish, triangle, u, v)
      const cover = isShadow ? 0.95 * (fading(found[3]!, 0.3) * fading(found[4]!, 0.16)) ** 1.2 : opacity
      const at = pixel * 4
      for (let c = 0; c < 3; c++)
        picture[at + c] = picture[at + c]! * (1 - cover) + (isShadow ? 0 : found[c]!)
      picture[at + 3] = picture[at + 3]! * (1 - cover) + cover
    })
  }

  const pixels = Buffer.alloc(columns * rows * 4)
  for (let i = 0; i < pixels.length; i += 4) {
    const cover = picture[i + 3]!
    if (!cover) continue
    for (let c = 0; c < 3; c++) pixels[i + c] = FILM[Math.min(4095, (picture[i + c]! / cover) * 512) | 0]!
    pixels[i + 3] = 255 * Math.min(1, cover)
  }
  return sharp(pixels, { raw: { width: columns, height: rows, channels: 4 } })
    .resize(width, height, { kernel: 'linear' })
    .png()
    .toBuffer()
}
type Visit = (pixel: number, triangle: number, u: number, v: number, far: number) => void
type Polished = ReturnType<Shine['polish']>

const fading = (t: number, width: number) => clamp(Math.min(t, 1 - t) / width)
const blended = (a: Point, b: Point, c: Point, u: number, v: number, w: number): Point => [
  a[0] * u + b[0] * v + c[0] * w,
  a[1] * u + b[1] * v + c[1] * w,
  a[2] * u + b[2] * v + c[2] * w,
]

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
