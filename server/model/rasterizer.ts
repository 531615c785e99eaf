/*
 * Draws meshes into a PNG with a software rasterizer. Each mesh is projected once, then the
 * picture is worked through in horizontal bands that reuse the same buffers. Within a band, opaque
 * meshes first record only which triangle is nearest at each sample; shading follows, so hidden
 * surfaces cost no light calculation. Transparent meshes are blended over that result, and the
 * finished band is copied to the output. Shading passes its results through shared scratch arrays,
 * so a color must be used before the next one is computed.
 */
import sharp from 'sharp'
import type { FilmEffect, MaterialEntry } from '../../src/engine/model/types'
import { addScaled, clamp, cross, dot, subtract, type Point, normalize } from './math'
import type { ModelNode } from './glb'
import type { MeshBuilder } from './meshBuilder'
import type { CarScene } from './scenery'
import { applyFilmEffect } from './colorShifts'
import { SRGB_TO_LINEAR, type ShadingInput, MaterialShading } from './shading'

/** A camera. `fovDegrees` is its horizontal field of view. */
export interface Camera {
  from: Point
  to: Point
  fovDegrees: number
}
export interface PixelImage {
  /**
   * Four bytes per pixel, row by row, with the opacity last, as `shade()` reads it.
   */
  data: Buffer
  width: number
  height: number
}
/** How a mesh looks. `picture` lies over the color of the surface. */
export interface MeshMaterial {
  surface: MaterialEntry
  picture?: PixelImage
  /** A texture that is multiplied with the color of the surface. `surface` tells how often it repeats. */
  tiledTexture?: PixelImage
  filmEffect?: FilmEffect
}
export interface RenderedMesh extends MeshMaterial {
  part: MeshBuilder
  at: Point
}

/** The same tone mapping as in the browser: bright light fades to white. */
function toneMap(light: Float32Array) {
  // All three channels are read before any is overwritten. The weights of each sum add up to about
  // 1, so grey stays grey, while the mixing lets a strong single color spill into the others.
  // Texture coordinates behind the color are left alone.
  const [r, g, b] = [light[0]! / 0.6, light[1]! / 0.6, light[2]! / 0.6]
  const x = toneCurve(0.59719 * r + 0.35458 * g + 0.04823 * b)
  const y = toneCurve(0.076 * r + 0.90834 * g + 0.01566 * b)
  const z = toneCurve(0.0284 * r + 0.13383 * g + 0.83777 * b)
  light[0] = toSrgb(1.60475 * x - 0.53108 * y - 0.07367 * z)
  light[1] = toSrgb(-0.10208 * x + 1.10813 * y - 0.00605 * z)
  light[2] = toSrgb(-0.00327 * x - 0.07276 * y + 1.07602 * z)
}
const toneCurve = (x: number) =>
  (x * (x + 0.0245786) - 0.000090537) / (x * (0.983729 * x + 0.432951) + 0.238081)
/**
 * One entry more than 4096, so that light of exactly 1 still has its own entry.
 */
const SRGB_TABLE = Float32Array.from({ length: 4097 }, (_, i) => {
  const light = i / 4096
  return light < 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055
})
/**
 * Adding 0.5 before cutting off the fraction rounds to the nearest entry: 0.5 gives 2048.5 and so
 * entry 2048.
 */
const toSrgb = (light: number) => SRGB_TABLE[(clamp(light) * 4096 + 0.5) | 0]!

/** The axes of a camera: forward, right and up. */
export function cameraAxes({ from, to }: Camera) {
  const ahead = normalize(subtract(to, from))
  // The camera must not look straight up or down, because the cross product with the vertical
  // would be zero.
  const aside = normalize(cross(ahead, [0, 1, 0]))
  return { ahead, aside, up: cross(aside, ahead) }
}

/** Number of pixel rows that are rendered together, so that their data fits into the processor's cache. */
const BAND = 24
/** A pixel is shaded only once if the cosine between its normals is greater than this. */
const FLAT = 0.9999

/** A mesh, projected to the picture. */
interface ProjectedMesh extends RenderedMesh {
  shadingInput: ShadingInput
  /** For each point: x and y in the picture, in samples, and the distance from the camera. */
  places: Float32Array
  /** First and last row of each triangle. */
  rows: Int32Array
}

/**
 * Renders meshes in the light of a scene, on a transparent background. Each pixel has `samplesPerSide` by
 * `samplesPerSide` samples, for smooth edges.
 */
export function rasterize(
  shown: RenderedMesh[],
  camera: Camera,
  scene: CarScene,
  [width, height]: readonly [number, number],
  samplesPerSide = 3,
): Promise<Buffer> {
  const [columns, rows] = [width * samplesPerSide, height * samplesPerSide]
  const { from, fovDegrees } = camera
  const { ahead, aside, up } = cameraAxes(camera)
  // Distance of the picture plane in samples. At 1800 columns and 90 degrees, half the angle has a
  // tangent of 1, so the focus is 900.
  const focus = columns / 2 / Math.tan((fovDegrees * Math.PI) / 360)
  const shading = MaterialShading.forScene(scene)

  function project(mesh: RenderedMesh): ProjectedMesh {
    const { points, triangles } = mesh.part
    const places = new Float32Array(points.length * 3)
    // Moves points from the mesh's own space to an offset from the camera.
    const origin = subtract(mesh.at, from)
    points.forEach((point, i) => {
      const off = addScaled(point, origin, 1)
      // Depth along the viewing direction, not the straight distance. Nothing is clipped, so
      // points need a depth above 0.
      const far = dot(off, ahead)
      places[i * 3] = columns / 2 + (focus * dot(off, aside)) / far
      places[i * 3 + 1] = rows / 2 - (focus * dot(off, up)) / far
      places[i * 3 + 2] = far
    })
    const spans = new Int32Array((triangles.length / 3) * 2)
    for (let i = 0; i < triangles.length; i += 3) {
      const [a, b, c] = [0, 1, 2].map((k) => places[triangles[i + k]! * 3 + 1]!) as Point
      // Samples lie at the middle of their row. A triangle from y = 10.2 to 12.4 covers the
      // centers 10.5 and 11.5, so rows 10 and 11. One that lies between two centers gets a first
      // row after its last and is never drawn.
      spans[(i / 3) * 2] = Math.max(0, Math.ceil(Math.min(a, b, c) - 0.5))
      spans[(i / 3) * 2 + 1] = Math.min(rows - 1, Math.floor(Math.max(a, b, c) - 0.5))
    }
    return { ...mesh, places, rows: spans, shadingInput: shading.prepare(mesh.surface) }
  }
  const projected = shown.map(project)
  // Opaque meshes may come in any order, since depth sorts them. Transparent ones are blended in
  // the order of `shown`.
  const opaqueMeshes = projected.filter(({ surface }) => !surface.transparent)
  const transparentMeshes = projected.filter(({ surface }) => surface.transparent)

  const bandRows = BAND * samplesPerSide
  // Red, green, blue and cover per sample, with the color already weighted by the cover.
  const picture = new Float32Array(columns * bandRows * 4)
  const depths = new Float32Array(columns * bandRows)
  const meshIndexes = new Int32Array(columns * bandRows)
  // The position of a triangle's first index in `triangles`, so a multiple of 3.
  const triangleStarts = new Uint32Array(columns * bandRows)
  // Two weights per sample are enough, because the third is 1 - u - v.
  const barycentric = new Float32Array(columns * bandRows * 2)
  const pixels = Buffer.alloc(columns * rows * 4)

  /**
   * Calls `visit` for each sample of a mesh in a band that is nearer than what was drawn there, with its barycentric
   * coordinates.
   */
  function forEachPixel({ part, surface, places, rows: spans }: ProjectedMesh, first: number, visit: Visit) {
    const { triangles } = part
    const last = first + bandRows - 1
    for (let i = 0, at = 0; i < triangles.length; i += 3, at += 2) {
      // A triangle that crosses the edge of a band is visited in both bands, each time only for
      // the rows inside.
      if (spans[at]! > last || spans[at + 1]! < first) continue
      const [a, b, c] = [triangles[i]! * 3, triangles[i + 1]! * 3, triangles[i + 2]! * 3]
      const [ax, ay, az] = [places[a]!, places[a + 1]!, places[a + 2]!]
      const [bx, by, bz] = [places[b]!, places[b + 1]!, places[b + 2]!]
      const [cx, cy, cz] = [places[c]!, places[c + 1]!, places[c + 2]!]
      const area = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)
      // y runs downwards in the picture, so triangles that face the camera have a negative area.
      if (!area || (area > 0 && surface.side !== 2)) continue
      const left = Math.max(0, Math.ceil(Math.min(ax, bx, cx) - 0.5))
      const right = Math.min(columns - 1, Math.floor(Math.max(ax, bx, cx) - 0.5))
      const top = Math.max(first, spans[at]!)
      const bottom = Math.min(last, spans[at + 1]!)
      for (let y = top; y <= bottom; y++)
        for (let x = left; x <= right; x++) {
          const [px, py] = [x + 0.5, y + 0.5]
          // u is the weight of corner a and v that of b: at a itself, u is 1. Dividing by the
          // signed area makes the weights positive inside for both windings.
          const u = ((bx - px) * (cy - py) - (by - py) * (cx - px)) / area
          const v = ((cx - px) * (ay - py) - (cy - py) * (ax - px)) / area
          const w = 1 - u - v
          if (u < 0 || v < 0 || w < 0) continue
          const far = u * az + v * bz + w * cz
          const pixel = (y - first) * columns + x
          // At equal depth the mesh drawn first stays. The visitor decides whether to store the
          // depth.
          if (far < depths[pixel]!) visit(pixel, i, u, v, far)
        }
    }
  }

  const normal: Point = [0, 0, 0]
  const view: Point = [0, 0, 0]
  /** Writes the normal at a point of a triangle to `to`. */
  function normalAt(
    { part: { normals, triangles } }: ProjectedMesh,
    i: number,
    u: number,
    v: number,
    to: Point,
  ) {
    const [a, b, c] = [normals[triangles[i]!]!, normals[triangles[i + 1]!]!, normals[triangles[i + 2]!]!]
    const w = 1 - u - v
    const [x, y, z] = [
      a[0] * u + b[0] * v + c[0] * w,
      a[1] * u + b[1] * v + c[1] * w,
      a[2] * u + b[2] * v + c[2] * w,
    ]
    // Opposite normals can cancel out, and the 1 then avoids a division by zero.
    const length = Math.sqrt(x * x + y * y + z * z) || 1
    to[0] = x / length
    to[1] = y / length
    to[2] = z / length
  }
  /** Result of `shade()`: the color, followed by the texture coordinates. */
  const color = new Float32Array(5)
  const baseColor: Point = [0, 0, 0]
  function shade(mesh: ProjectedMesh, i: number, u: number, v: number, curvature = 0) {
    const { part, surface, picture: overlay, at, shadingInput } = mesh
    const { points, triangles } = part
    const [a, b, c] = [triangles[i]!, triangles[i + 1]!, triangles[i + 2]!]
    const [p, q, r] = [points[a]!, points[b]!, points[c]!]
    const w = 1 - u - v
    // Points from the camera to the surface, so its dot product with a normal facing the camera is
    // negative.
    for (let k = 0; k < 3; k++) view[k] = p[k]! * u + q[k]! * v + r[k]! * w + at[k]! - from[k]!
    const length = Math.sqrt(view[0] * view[0] + view[1] * view[1] + view[2] * view[2])
    for (let k = 0; k < 3; k++) view[k]! /= length
    normalAt(mesh, i, u, v, normal)
    // The back of a double-sided surface is lit as if its normal faced the camera.
    if (surface.side === 2 && dot(normal, view) > 0) for (let k = 0; k < 3; k++) normal[k] = -normal[k]!
    const occlusion =
      part.ambientOcclusion[a]! * u + part.ambientOcclusion[b]! * v + part.ambientOcclusion[c]! * w
    // Stored behind the color because the blending of shadows reads them after shading.
    for (let k = 0; k < 2; k++)
      color[3 + k] = part.uvs[a]![k]! * u + part.uvs[b]![k]! * v + part.uvs[c]![k]! * w
    for (let k = 0; k < 3; k++) baseColor[k] = shadingInput.color[k]!
    if (mesh.tiledTexture) {
      const { data, width: across, height: down } = mesh.tiledTexture
      // Only the fraction counts, which repeats the tile: 0.625 with 4 repeats is 2.5, so the
      // middle of the third tile. Coordinates must not be negative, as `%` keeps the sign.
      const [x, y] = [color[3]! * Number(surface.mapRepeatX), color[4]! * Number(surface.mapRepeatY)]
      const pixel = (Math.floor((y % 1) * down) * across + Math.floor((x % 1) * across)) * 4
      for (let k = 0; k < 3; k++) baseColor[k]! *= SRGB_TO_LINEAR[data[pixel + k]!]!
    }
    if (overlay) {
      const { data, width: across, height: down } = overlay
      // Unlike the tile, the overlay does not repeat. The limit of 0.9999 keeps the last pixel in
      // range: at a width of 1024, coordinate 1 reads column 1023.
      const [x, y] = [clamp(color[3]!, 0, 0.9999) * across, clamp(color[4]!, 0, 0.9999) * down]
      const pixel = (Math.floor(y) * across + Math.floor(x)) * 4
      const cover = data[pixel + 3]! / 255
      // Moves the base color towards the picture by its opacity: a quarter covered means a quarter
      // of the way.
      for (let k = 0; k < 3; k++) baseColor[k]! += (SRGB_TO_LINEAR[data[pixel + k]!]! - baseColor[k]!) * cover
    }
    shading.shade(shadingInput, baseColor, normal, view, occlusion, curvature, color)
    // Light is computed linearly and converted afterwards. The film effect therefore works on
    // screen colors; its second argument is 1 when looking straight at the surface and falls to 0
    // at its rim.
    toneMap(color)
    if (mesh.filmEffect) applyFilmEffect(mesh.filmEffect, clamp(-dot(normal, view)), color)
  }
  const normalOfPixel = (pixel: number, to: Point) =>
    normalAt(
      opaqueMeshes[meshIndexes[pixel]!]!,
      triangleStarts[pixel]!,
      barycentric[pixel * 2]!,
      barycentric[pixel * 2 + 1]!,
      to,
    )
  const shadePixel = (pixel: number, curvature = 0) =>
    shade(
      opaqueMeshes[meshIndexes[pixel]!]!,
      triangleStarts[pixel]!,
      barycentric[pixel * 2]!,
      barycentric[pixel * 2 + 1]!,
      curvature,
    )
  const storePixel = (pixel: number) => {
    for (let c = 0; c < 3; c++) picture[pixel * 4 + c] = color[c]!
    picture[pixel * 4 + 3] = 1
  }

  const firstNormal: Point = [0, 0, 0]
  const otherNormal: Point = [0, 0, 0]
  /** Whether all samples of a pixel show the same flat surface without textures. */
  function isUniform(first: number): boolean {
    const meshIndex = meshIndexes[first]!
    for (let y = 0; y < samplesPerSide; y++)
      for (let x = 0; x < samplesPerSide; x++)
        if (meshIndexes[first + y * columns + x] !== meshIndex) return false
    // Needs a sample that shows a mesh, which the caller checks beforehand.
    const mesh = opaqueMeshes[meshIndex]!
    if (mesh.picture || mesh.tiledTexture) return false
    normalOfPixel(first, firstNormal)
    // Compares the first sample with the opposite corner: for 3 samples per side, two rows down
    // and two columns right.
    normalOfPixel(first + (samplesPerSide - 1) * (columns + 1), otherNormal)
    return dot(firstNormal, otherNormal) > FLAT
  }
  /** How much the normal changes from one pixel of the finished picture to the next. */
  function curvatureAt(pixel: number): number {
    normalOfPixel(pixel, firstNormal)
    let curvature = 0
    for (const step of [1, columns]) {
      // Looks right and down, or left and up where the next sample shows another mesh or lies
      // outside the band. If neither side matches, that direction adds nothing.
      const other = meshIndexes[pixel + step] === meshIndexes[pixel] ? pixel + step : pixel - step
      if (meshIndexes[other] !== meshIndexes[pixel]) continue
      normalOfPixel(other, otherNormal)
      for (let k = 0; k < 3; k++) curvature = Math.max(curvature, Math.abs(otherNormal[k]! - firstNormal[k]!))
    }
    // Neighbours are one sample apart, so a change of 0.01 counts as 0.03 for a pixel with 3
    // samples per side.
    return curvature * samplesPerSide
  }

  for (let first = 0; first < rows; first += bandRows) {
    picture.fill(0)
    // Any real depth is nearer than Infinity, so the first mesh at a sample is accepted.
    depths.fill(Infinity)
    meshIndexes.fill(-1)
    opaqueMeshes.forEach((mesh, meshIndex) =>
      forEachPixel(mesh, first, (pixel, triangle, u, v, far) => {
        depths[pixel] = far
        meshIndexes[pixel] = meshIndex
        triangleStarts[pixel] = triangle
        barycentric[pixel * 2] = u
        barycentric[pixel * 2 + 1] = v
      }),
    )
    // Offset from a pixel's first sample to its middle one: one row and one column for 3 samples
    // per side.
    const middle = (samplesPerSide >> 1) * (columns + 1)
    for (let y = 0; y < bandRows; y += samplesPerSide)
      for (let x = 0; x < columns; x += samplesPerSide) {
        const start = y * columns + x
        // The first check has to stay in front, as `isUniform` looks up the mesh by this index and
        // -1 has none.
        const even = meshIndexes[start]! >= 0 && isUniform(start)
        // The color stays in the shared array, and `storePixel` below copies it to each sample of
        // the pixel.
        if (even) shadePixel(start + middle)
        for (let i = 0; i < samplesPerSide; i++)
          for (let j = 0; j < samplesPerSide; j++) {
            const pixel = start + i * columns + j
            if (meshIndexes[pixel]! < 0) continue
            if (!even) shadePixel(pixel, curvatureAt(pixel))
            storePixel(pixel)
          }
      }
    for (const mesh of transparentMeshes) {
      const isShadow = mesh.surface.userData?.map_img_id === 'shadow'
      const opacity = Number(mesh.surface.opacity ?? 1)
      // No depth is stored here, so transparent meshes do not hide each other, while opaque ones
      // in front still hide them.
      forEachPixel(mesh, first, (pixel, triangle, u, v) => {
        shade(mesh, triangle, u, v)
        // A shadow's cover comes from its texture coordinates: 0.95 in the middle, 0 at the edges.
        // At 0.15 across and 0.5 down the fades are 0.5 and 1, which gives about 0.41.
        const cover = isShadow
          ? 0.95 * (edgeFade(color[3]!, 0.3) * edgeFade(color[4]!, 0.16)) ** 1.2
          : opacity
        const at = pixel * 4
        // The cover weakens only what lies behind; the mesh's color is added as it is, without
        // being multiplied by the cover. A shadow adds nothing and so only darkens.
        for (let c = 0; c < 3; c++)
          picture[at + c] = picture[at + c]! * (1 - cover) + (isShadow ? 0 : color[c]!)
        // Over an opaque sample the cover stays 1; over an empty one it becomes that of the mesh.
        picture[at + 3] = picture[at + 3]! * (1 - cover) + cover
      })
    }
    const start = first * columns * 4
    // The last band may reach past the picture. With 300 rows and bands of 72, the band from row
    // 288 copies only 12 rows.
    const end = Math.min(picture.length, pixels.length - start)
    for (let i = 0; i < end; i += 4) {
      const cover = picture[i + 3]!
      // Untouched samples stay transparent, and the division below never meets a zero.
      if (!cover) continue
      // PNG stores colors without the weight of their opacity, so it is divided out. A buffer cuts
      // off fractions, hence the added 0.5 for rounding.
      for (let c = 0; c < 3; c++) pixels[start + i + c] = 255 * clamp(picture[i + c]! / cover) + 0.5
      pixels[start + i + 3] = 255 * Math.min(1, cover)
    }
  }
  // Scaling down merges the samples of each pixel, which smooths the edges.
  return sharp(pixels, { raw: { width: columns, height: rows, channels: 4 } })
    .resize(width, height, { kernel: 'linear' })
    .png()
    .toBuffer()
}
type Visit = (pixel: number, triangle: number, u: number, v: number, far: number) => void

/**
 * Rises from 0 at either edge to 1 at `width` inside: t = 0.15 with a width of 0.3 gives 0.5.
 */
const edgeFade = (t: number, width: number) => clamp(Math.min(t, 1 - t) / width)
/** All meshes of a node tree, with their materials and positions. */
export function meshesOf(
  nodes: ModelNode[],
  materialOf: (name: string) => MeshMaterial,
  from: Point = [0, 0, 0],
): RenderedMesh[] {
  return nodes.flatMap((node) => {
    // Offsets add up from the root downwards, so a child's position is relative to its parent.
    const at = addScaled(from, node.at ?? [0, 0, 0], 1)
    // Nodes whose name starts with `check` are not drawn themselves, but their children are still
    // visited.
    const mesh = node.part &&
      !node.name.startsWith('check') && { part: node.part, at, ...materialOf(node.name) }
    return [...(mesh ? [mesh] : []), ...meshesOf(node.children ?? [], materialOf, at)]
  })
}
