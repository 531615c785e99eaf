import sharp from 'sharp'
import type { MaterialEntry } from '../../src/engine/model/materialFile'
import { along, clamp, cross, dot, minus, mix, type Point, unit } from './blend'
import type { ModelNode } from './glb'
import { Part } from './part'
import type { CarScene, Colour } from './scenery'

/** Where a photograph is taken from; `wide` is the lens's angle across in degrees. */
export interface Camera {
  from: Point
  to: Point
  wide: number
}
export interface Shown {
  part: Part
  surface: MaterialEntry
}

/** Every edge is looked at so many times across and down. */
const FINE = 3

const linear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
export function colourOf(value: unknown): Colour {
  const bits = parseInt(String(value ?? '#ffffff').replace('#', ''), 16)
  return [linear((bits >> 16) / 255), linear(((bits >> 8) & 255) / 255), linear((bits & 255) / 255)]
}
/** The film on which the browser shows the models, near enough. */
function film(light: number): number {
  const x = light / 0.6
  const curve = (x * (x + 0.0245786) - 0.000090537) / (x * (0.983729 * x + 0.432951) + 0.238081)
  return clamp(1.055 * Math.max(curve, 0) ** (1 / 2.4) - 0.055)
}

/** Light from all over, by the direction of what it falls on. */
function softLight({ light }: CarScene) {
  const rays = Array.from({ length: 600 }, (_, i) => {
    const y = 1 - (2 * (i + 0.5)) / 600
    const turn = i * 2.399963
    const flat = Math.sqrt(1 - y * y)
    const direction: Point = [flat * Math.cos(turn), y, flat * Math.sin(turn)]
    return { direction, colour: light(direction) }
  })
  const known = new Map<number, Colour>()
  return ([x, y, z]: Point): Colour => {
    const name = Math.round(x * 12 + 12) * 625 + Math.round(y * 12 + 12) * 25 + Math.round(z * 12 + 12)
    let found = known.get(name)
    if (!found) {
      const sum = [0, 0, 0]
      for (const { direction, colour } of rays) {
        const share = Math.max(0, x * direction[0] + y * direction[1] + z * direction[2])
        for (let c = 0; c < 3; c++) sum[c]! += (colour[c]! * share * 4) / rays.length
      }
      known.set(name, (found = sum as unknown as Colour))
    }
    return found
  }
}

/** A picture of the light all around, to be read between its pixels. */
class LightMap {
  private readonly values: Float32Array
  private readonly high: number
  constructor(
    private readonly wide: number,
    light: (direction: Point) => Colour,
  ) {
    this.high = wide / 2
    this.values = new Float32Array(wide * this.high * 3)
    for (let i = 0; i < wide * this.high; i++) {
      const turn = (((i % wide) + 0.5) / wide) * 2 * Math.PI
      const up = (0.5 - (Math.floor(i / wide) + 0.5) / this.high) * Math.PI
      this.values.set(
        light([Math.cos(up) * Math.cos(turn), Math.sin(up), Math.cos(up) * Math.sin(turn)]),
        i * 3,
      )
    }
  }
  at = ([x, y, z]: Point): Colour => {
    const u = ((Math.atan2(z, x) / (2 * Math.PI) + 1) % 1) * this.wide - 0.5
    const v = clamp((0.5 - Math.asin(clamp(y, -1, 1)) / Math.PI) * this.high - 0.5, 0, this.high - 1.001)
    const [i, j] = [Math.floor(u), Math.floor(v)]
    const [a, b] = [u - i, v - j]
    const left = (i + this.wide) % this.wide
    const right = (i + 1) % this.wide
    const read = (column: number, row: number, c: number) => this.values[(row * this.wide + column) * 3 + c]!
    const channel = (c: number) =>
      mix(mix(read(left, j, c), read(right, j, c), a), mix(read(left, j + 1, c), read(right, j + 1, c), a), b)
    return [channel(0), channel(1), channel(2)]
  }
}

/** The light that a surface sends back to the eye. */
function shader(scene: CarScene) {
  const soft = softLight(scene)
  const clear = new LightMap(1024, scene.light)
  const blurred = new Map<number, LightMap>()
  /** What rough surfaces mirror: all that lies around a direction. */
  function blurredBy(roughness: number): LightMap {
    const level = Math.round(roughness * 12) / 12
    let map = blurred.get(level)
    if (!map) {
      const spread = level * level * 1.5
      map = new LightMap(192, (ray) => {
        const aside = unit(cross(ray, Math.abs(ray[1]) > 0.9 ? [1, 0, 0] : [0, 1, 0]))
        const up = cross(aside, ray)
        const sum = [0, 0, 0]
        for (let i = 0; i < 90; i++) {
          const r = spread * Math.sqrt((i + 0.5) / 90)
          const turn = i * 2.399963
          const near = unit(along(along(ray, aside, r * Math.cos(turn)), up, r * Math.sin(turn)))
          clear.at(near).forEach((value, c) => (sum[c]! += value / 90))
        }
        return sum as unknown as Colour
      })
      blurred.set(level, map)
    }
    return map
  }
  const mirrored = (normal: Point, view: Point, roughness: number): Colour => {
    const ray = unit(along(view, normal, -2 * dot(view, normal)))
    return (roughness < 0.1 ? clear : blurredBy(roughness)).at(ray)
  }
  return (surface: MaterialEntry, base: Colour, normal: Point, view: Point, shade: number): Colour => {
    const number = (name: string, or: number) => Number(surface[name] ?? or)
    const facing = clamp(-dot(normal, view))
    const edge = (1 - facing) ** 5
    const metal = number('metalness', 0)
    const strength = number('envMapIntensity', 1) * shade
    const diffuse = soft(normal)
    const gloss = mirrored(normal, view, number('roughness', 1))
    const coat = number('clearcoat', 0) * (0.04 + 0.96 * edge)
    const lacquer = coat > 0.002 ? mirrored(normal, view, 0) : gloss
    const glow = colourOf(surface.emissive ?? '#000000')
    return [0, 1, 2].map((c) => {
      const own = base[c]!
      const mirror = mix(0.04 * number('specularIntensity', 1), own, metal)
      const light =
        strength *
        (diffuse[c]! * own * (1 - metal) + gloss[c]! * mix(mirror, 1, edge * (1 - number('roughness', 1))))
      return light * (1 - coat) + coat * strength * lacquer[c]! + glow[c]! * number('emissiveIntensity', 1)
    }) as unknown as Colour
  }
}

const shaders = new Map<CarScene, ReturnType<typeof shader>>()

export interface Sheet {
  data: Buffer
  width: number
  height: number
}

/** Photographs models in a scene's light, on transparent ground. A livery's sheet lies over the body. */
export async function photograph(
  shown: Shown[],
  { from, to, wide }: Camera,
  scene: CarScene,
  [width, height]: readonly [number, number],
  livery?: Sheet,
): Promise<Buffer> {
  const [columns, rows] = [width * FINE, height * FINE]
  const ahead = unit(minus(to, from))
  const aside = unit(cross(ahead, [0, 1, 0]))
  const up = cross(aside, ahead)
  const focus = columns / 2 / Math.tan((wide * Math.PI) / 360)
  const shine = shaders.get(scene) ?? shader(scene)
  shaders.set(scene, shine)
  const picture = new Float32Array(columns * rows * 4)
  const depths = new Float32Array(columns * rows).fill(Infinity)

  const project = (point: Point): Point => {
    const off = minus(point, from)
    const far = dot(off, ahead)
    return [columns / 2 + (focus * dot(off, aside)) / far, rows / 2 - (focus * dot(off, up)) / far, far]
  }
  /** Walks the pixels of a part's triangles that are nearer than what is there. */
  function walk(
    { part, surface }: Shown,
    visit: (pixel: number, corners: Point, shares: Point, far: number) => void,
  ) {
    const places = part.points.map(project)
    for (let i = 0; i < part.triangles.length; i += 3) {
      const corners = part.triangles.slice(i, i + 3) as Point
      const [a, b, c] = corners.map((corner) => places[corner]!) as [Point, Point, Point]
      const area = (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])
      // On the screen y runs down: what faces the camera turns the other way.
      if (!area || (area > 0 && surface.side !== 2)) continue
      const left = Math.max(0, Math.ceil(Math.min(a[0], b[0], c[0]) - 0.5))
      const right = Math.min(columns - 1, Math.floor(Math.max(a[0], b[0], c[0]) - 0.5))
      const top = Math.max(0, Math.ceil(Math.min(a[1], b[1], c[1]) - 0.5))
      const bottom = Math.min(rows - 1, Math.floor(Math.max(a[1], b[1], c[1]) - 0.5))
      for (let y = top; y <= bottom; y++)
        for (let x = left; x <= right; x++) {
          const [px, py] = [x + 0.5, y + 0.5]
          const u = ((b[0] - px) * (c[1] - py) - (b[1] - py) * (c[0] - px)) / area
          const v = ((c[0] - px) * (a[1] - py) - (c[1] - py) * (a[0] - px)) / area
          const w = 1 - u - v
          if (u < 0 || v < 0 || w < 0) continue
          const far = u * a[2] + v * b[2] + w * c[2]
          const pixel = y * columns + x
          if (far < depths[pixel]!) visit(pixel, corners, [u, v, w], far)
        }
    }
  }
  const blended = (values: Point[], corners: Point, shares: Point): Point => {
    const [a, b, c] = corners.map((corner) => values[corner]!) as [Point, Point, Point]
    return [0, 1, 2].map((k) => a[k]! * shares[0] + b[k]! * shares[1] + c[k]! * shares[2]) as Point
  }
  function lightOf(
    { part, surface }: Shown,
    corners: Point,
    shares: Point,
  ): { colour: Colour; sheet: Point } {
    const point = blended(part.points, corners, shares)
    const view = unit(minus(point, from))
    let normal = unit(blended(part.normals, corners, shares))
    if (dot(normal, view) > 0 && surface.side === 2) normal = along([0, 0, 0], normal, -1)
    const shade = corners.reduce((sum, corner, i) => sum + part.light[corner]! * shares[i]!, 0)
    const [u, v] = [0, 1].map((k) =>
      corners.reduce((sum, corner, i) => sum + part.sheet[corner]![k]! * shares[i]!, 0),
    ) as [number, number]
    let base = colourOf(surface.color)
    if (livery && surface.isBody) {
      const at =
        (Math.floor(clamp(v, 0, 0.9999) * livery.height) * livery.width +
          Math.floor(clamp(u, 0, 0.9999) * livery.width)) *
        4
      const share = livery.data[at + 3]! / 255
      base = base.map((own, c) => mix(own, linear(livery.data[at + c]! / 255), share)) as unknown as Colour
    }
    return { colour: shine(surface, base, normal, view, shade), sheet: [u, v, 0] }
  }

  const solid = shown.filter(({ surface }) => !surface.transparent)
  const owners = new Int32Array(columns * rows).fill(-1)
  const corner = new Int32Array(columns * rows * 3)
  const share = new Float32Array(columns * rows * 3)
  solid.forEach((one, i) =>
    walk(one, (pixel, corners, shares, far) => {
      depths[pixel] = far
      owners[pixel] = i
      corner.set(corners, pixel * 3)
      share.set(shares, pixel * 3)
    }),
  )
  owners.forEach((owner, pixel) => {
    if (owner < 0) return
    const at = pixel * 3
    const corners = [...corner.subarray(at, at + 3)] as Point
    const { colour } = lightOf(solid[owner]!, corners, [...share.subarray(at, at + 3)] as Point)
    picture.set([...colour, 1], pixel * 4)
  })
  for (const one of shown.filter(({ surface }) => surface.transparent))
    walk(one, (pixel, corners, shares) => {
      const { colour, sheet } = lightOf(one, corners, shares)
      const isShadow = one.surface.userData?.map_img_id === 'shadow'
      const edge = (t: number, width: number) => clamp(Math.min(t, 1 - t) / width)
      const cover = isShadow
        ? 0.95 * (edge(sheet[0], 0.3) * edge(sheet[1], 0.16)) ** 1.2
        : Number(one.surface.opacity ?? 1)
      const at = pixel * 4
      for (let c = 0; c < 3; c++)
        picture[at + c] = picture[at + c]! * (1 - cover) + (isShadow ? 0 : colour[c]!)
      picture[at + 3] = picture[at + 3]! * (1 - cover) + cover
    })

  const pixels = Buffer.alloc(columns * rows * 4)
  for (let i = 0; i < columns * rows; i++) {
    const cover = picture[i * 4 + 3]!
    for (let c = 0; c < 3; c++) pixels[i * 4 + c] = 255 * film(picture[i * 4 + c]! / (cover || 1))
    pixels[i * 4 + 3] = 255 * clamp(cover)
  }
  return sharp(pixels, { raw: { width: columns, height: rows, channels: 4 } })
    .resize(width, height)
    .png()
    .toBuffer()
}

/** The meshes of a model with their surfaces, where their nodes stand. */
export function meshesOf(
  nodes: ModelNode[],
  surfaceOf: (name: string) => MaterialEntry,
  at: Point = [0, 0, 0],
): Shown[] {
  return nodes.flatMap((node) => {
    const [x, y, z] = along(at, node.at ?? [0, 0, 0], 1)
    const own = node.part &&
      !node.name.startsWith('check') && { part: node.part, surface: surfaceOf(node.name) }
    if (own && (x || y || z))
      own.part = new Part().join(own.part, ([p, n]) => [[p[0] + x, p[1] + y, p[2] + z], n])
    return [...(own ? [own] : []), ...meshesOf(node.children ?? [], surfaceOf, [x, y, z])]
  })
}
