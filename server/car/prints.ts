/** Paints pictures from traced shots, in the threads that trace them. */
import sharp from 'sharp'
import type { OriginalColors } from '../shop/cars'
import type { Look, SubPartKey } from '../shop/parts'
import { develop, developLayer, developStanding, developUncovered, rowsOf } from './develop'
import { palette } from './paint'
import type { Area, Shot } from './scan'
import { type ZoneName, zonesOf } from './zones'

export interface Picture {
  body: Buffer
  type: string
}

export type PrintOrder = { shot: Shot; originalColors: OriginalColors; look: Look } & (
  | { print: 'whole' }
  /** Nothing but some pieces, on transparent ground. */
  | { print: 'layer'; pieces: SubPartKey[]; frame?: Area }
  /** Some pieces, or all that is missing in another shot, with the shadow that they throw there. */
  | { print: 'standing'; pieces?: ZoneName[]; without: Shot }
  /** Some pieces, and what another shot hides. */
  | { print: 'uncovered'; pieces: SubPartKey[]; covered: Shot }
)

export async function print(order: PrintOrder): Promise<Picture> {
  const { shot, originalColors, look } = order
  const colours = palette(originalColors, look)
  if (order.print === 'whole') return jpeg(develop(shot, colours), shot)
  if (order.print === 'standing') {
    const zones = order.pieces && zonesOf(order.pieces)
    return png(developStanding(shot, order.without, colours, zones), shot)
  }
  const zones = zonesOf(order.pieces)
  if (order.print === 'uncovered')
    return png(developUncovered(shot, order.covered, colours, palette(originalColors, {}), zones), shot)
  if (!rowsOf(shot, zones)) return clear()
  return png(
    developLayer(shot, colours, palette(originalColors, {}), zones, order.frame),
    order.frame ?? shot,
  )
}

interface Size {
  width: number
  height: number
}
async function jpeg(rgb: Buffer, { width, height }: Size): Promise<Picture> {
  const picture = sharp(rgb, { raw: { width, height, channels: 3 } })
  const body = await picture.jpeg({ quality: 88, chromaSubsampling: '4:4:4' }).toBuffer()
  return { body, type: 'image/jpeg' }
}
export async function png(rgba: Buffer, { width, height }: Size): Promise<Picture> {
  const picture = sharp(rgba, { raw: { width, height, channels: 4 } })
  return { body: await picture.png({ compressionLevel: 4 }).toBuffer(), type: 'image/png' }
}

/** A picture on which nothing shows: one pixel, which every reader stretches over it in no time. */
export const clear = () => png(Buffer.alloc(4), { width: 1, height: 1 })
