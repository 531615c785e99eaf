import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import sharp from 'sharp'
import { type Face, FACES } from '../../src/engine/panorama/faces'
import type { Look, SubPartKey } from '../shop/parts'
import { type CabinCar, cabinViewpoint } from './cabinViewpoint'
import { renderOpaque, renderLayer } from './render'
import { lookKey, palette } from './materials'
import { type Picture, encodePng } from './renderJobs'
import type { Scenery } from './scene'
import type { CarRenderer } from './carRenderer'
import { directionToFace } from './directionToFace'
import { surfaceIdsOf } from './surfaceIds'

/** Options for a panorama picture, which is `width` pixels wide and half as high. `area` selects a part of it. */
export interface PanoramaPart {
  width: number
  area?: { x: number; y: number; width: number; height: number }
  /** Draws only these sub-parts and leaves the rest transparent. */
  subParts?: SubPartKey[]
  /** Replaces the default scene, the whole cabin. */
  scenery?: Scenery
}

/** Draws the view in all directions as one equirectangular picture. Its center shows what is straight ahead. */
export const renderPanorama = (
  renderer: CarRenderer,
  car: CabinCar,
  look: Look,
  view: number,
  part: PanoramaPart,
) =>
  renderer.cached(
    [
      'panorama',
      cabinViewpoint(car, view),
      car.originalColors,
      lookKey(look),
      renderer.facePx('screen'),
      part,
    ],
    () => toEquirectangular(renderer, car, look, view, part),
  )

async function toEquirectangular(
  renderer: CarRenderer,
  car: CabinCar,
  look: Look,
  view: number,
  { width, area = { x: 0, y: 0, width, height: width / 2 }, subParts, scenery }: PanoramaPart,
): Promise<Picture> {
  const gBuffers = await Promise.all(
    FACES.map((face) =>
      renderer.gBuffers.get({ ...renderer.faceJob(car, view, face), ...(scenery && { scenery }) }),
    ),
  )
  const side = gBuffers[0]!.width
  const channels = subParts ? 4 : 3
  const surfaceIds = surfaceIdsOf(subParts ?? [])
  const colors = palette(car.originalColors, look)
  const faces: (Buffer | undefined)[] = []
  const faceAt = (face: Face) =>
    (faces[face] ??= subParts
      ? renderLayer(gBuffers[face]!, colors, palette(car.originalColors, {}), surfaceIds)
      : renderOpaque(gBuffers[face]!, colors))

  const result = Buffer.alloc(area.width * area.height * channels)
  const color = [0, 0, 0, 0]
  for (let row = 0, to = 0; row < area.height; row++) {
    if (row % 64 === 0) await yieldToEventLoop()
    const rise = Math.PI * (0.5 - (area.y + row + 0.5) / (width / 2))
    const [high, flat] = [Math.sin(rise), Math.cos(rise)]
    for (let column = 0; column < area.width; column++, to += channels) {
      const turn = 2 * Math.PI * ((area.x + column + 0.5) / width - 0.5)
      const [face, a, b] = directionToFace(Math.sin(turn) * flat, high, -Math.cos(turn) * flat)
      const pixels = faceAt(face)
      const px = Math.min(side - 1, Math.max(0, ((a + 1) / 2) * side - 0.5))
      const py = Math.min(side - 1, Math.max(0, ((b + 1) / 2) * side - 0.5))
      const [i, j] = [px | 0, py | 0]
      const [fx, fy] = [px - i, py - j]
      color.fill(0)
      for (let corner = 0; corner < 4; corner++) {
        const [dx, dy] = [corner & 1, corner >> 1]
        const weight = (dx ? fx : 1 - fx) * (dy ? fy : 1 - fy)
        if (!weight) continue
        const from = ((j + dy) * side + i + dx) * channels
        const cover = subParts ? (weight * pixels[from + 3]!) / 255 : weight
        for (let c = 0; c < 3; c++) color[c]! += cover * pixels[from + c]!
        color[3]! += cover
      }
      if (!color[3]) continue
      for (let c = 0; c < 3; c++) result[to + c] = Math.round(color[c]! / color[3]!)
      if (subParts) result[to + 3] = Math.round(color[3]! * 255)
    }
  }
  if (subParts) return encodePng(result, area)
  const body = await sharp(result, { raw: { width: area.width, height: area.height, channels: 3 } })
    .jpeg({ quality: 90, chromaSubsampling: '4:4:4' })
    .toBuffer()
  return { body, type: 'image/jpeg' }
}
