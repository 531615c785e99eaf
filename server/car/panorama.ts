import { setImmediate as breathe } from 'node:timers/promises'
import sharp from 'sharp'
import { type Face, FACES } from '../../src/engine/panorama/faces'
import type { Look, SubPartKey } from '../shop/parts'
import { type Cabin, cabinFrom } from './cabins'
import { develop, developLayer } from './develop'
import { dressed, palette } from './paint'
import { type Picture, png } from './prints'
import type { Scenery } from './scene'
import type { Studio } from './studio'
import { onFace } from './onFace'
import { zonesOf } from './zones'

/** A part of an unrolled picture: the whole is `width` pixels wide and half as high. */
export interface Unrolled {
  width: number
  area?: { x: number; y: number; width: number; height: number }
  /** Only these pieces, transparent elsewhere. */
  pieces?: SubPartKey[]
  /** In place of the whole cabin. */
  scenery?: Scenery
}

/** The view all around as one picture: ahead in its middle, straight up at its top edge. */
export const panorama = (studio: Studio, car: Cabin, look: Look, view: number, part: Unrolled) =>
  studio.kept(
    ['panorama', cabinFrom(car, view), car.originalColors, dressed(look), studio.side('screen'), part],
    () => unroll(studio, car, look, view, part),
  )

async function unroll(
  studio: Studio,
  car: Cabin,
  look: Look,
  view: number,
  { width, area = { x: 0, y: 0, width, height: width / 2 }, pieces, scenery }: Unrolled,
): Promise<Picture> {
  const shots = await Promise.all(
    FACES.map((face) =>
      studio.shots.get({ ...studio.faceOrder(car, view, face), ...(scenery && { scenery }) }),
    ),
  )
  const side = shots[0]!.width
  const channels = pieces ? 4 : 3
  const zones = zonesOf(pieces ?? [])
  const colours = palette(car.originalColors, look)
  const faces: (Buffer | undefined)[] = []
  const faceAt = (face: Face) =>
    (faces[face] ??= pieces
      ? developLayer(shots[face]!, colours, palette(car.originalColors, {}), zones)
      : develop(shots[face]!, colours))

  const result = Buffer.alloc(area.width * area.height * channels)
  const colour = [0, 0, 0, 0]
  for (let row = 0, to = 0; row < area.height; row++) {
    if (row % 64 === 0) await breathe()
    const rise = Math.PI * (0.5 - (area.y + row + 0.5) / (width / 2))
    const [high, flat] = [Math.sin(rise), Math.cos(rise)]
    for (let column = 0; column < area.width; column++, to += channels) {
      const turn = 2 * Math.PI * ((area.x + column + 0.5) / width - 0.5)
      const [face, a, b] = onFace(Math.sin(turn) * flat, high, -Math.cos(turn) * flat)
      const pixels = faceAt(face)
      const px = Math.min(side - 1, Math.max(0, ((a + 1) / 2) * side - 0.5))
      const py = Math.min(side - 1, Math.max(0, ((b + 1) / 2) * side - 0.5))
      const [i, j] = [px | 0, py | 0]
      const [fx, fy] = [px - i, py - j]
      colour.fill(0)
      for (let corner = 0; corner < 4; corner++) {
        const [dx, dy] = [corner & 1, corner >> 1]
        const weight = (dx ? fx : 1 - fx) * (dy ? fy : 1 - fy)
        if (!weight) continue
        const from = ((j + dy) * side + i + dx) * channels
        const cover = pieces ? (weight * pixels[from + 3]!) / 255 : weight
        for (let c = 0; c < 3; c++) colour[c]! += cover * pixels[from + c]!
        colour[3]! += cover
      }
      if (!colour[3]) continue
      for (let c = 0; c < 3; c++) result[to + c] = Math.round(colour[c]! / colour[3]!)
      if (pieces) result[to + 3] = Math.round(colour[3]! * 255)
    }
  }
  if (pieces) return png(result, area)
  const body = await sharp(result, { raw: { width: area.width, height: area.height, channels: 3 } })
    .jpeg({ quality: 90, chromaSubsampling: '4:4:4' })
    .toBuffer()
  return { body, type: 'image/jpeg' }
}
