/** Renders pictures from G-buffers, in the same worker threads that trace these. */
import sharp from 'sharp'
import type { OriginalColors } from '../shop/cars'
import type { Look, SubPartKey } from '../shop/parts'
import { renderOpaque, renderLayer, renderWithShadow, renderUncovered, visibleRows } from './render'
import { palette } from './materials'
import type { Area, GBuffer } from './traceArea'
import { type SurfaceName, surfaceIdsOf } from './surfaceIds'

export interface Picture {
  body: Buffer
  type: string
}

export type RenderJob = { gBuffer: GBuffer; originalColors: OriginalColors; look: Look } & (
  | { kind: 'opaque' }
  /** Only some sub-parts, on a transparent background. */
  | { kind: 'layer'; subParts: SubPartKey[]; frame?: Area }
  /** Some sub-parts, or everything that is missing in another G-buffer, with the shadow that it casts there. */
  | { kind: 'withShadow'; subParts?: SurfaceName[]; without: GBuffer }
  /** Some sub-parts, and everything that is hidden in another G-buffer. */
  | { kind: 'uncovered'; subParts: SubPartKey[]; covered: GBuffer }
)

export async function renderPicture(job: RenderJob): Promise<Picture> {
  const { gBuffer, originalColors, look } = job
  const colors = palette(originalColors, look)
  if (job.kind === 'opaque') return encodeJpeg(renderOpaque(gBuffer, colors), gBuffer)
  if (job.kind === 'withShadow') {
    const surfaceIds = job.subParts && surfaceIdsOf(job.subParts)
    return encodePng(renderWithShadow(gBuffer, job.without, colors, surfaceIds), gBuffer)
  }
  const surfaceIds = surfaceIdsOf(job.subParts)
  if (job.kind === 'uncovered')
    return encodePng(
      renderUncovered(gBuffer, job.covered, colors, palette(originalColors, {}), surfaceIds),
      gBuffer,
    )
  if (!visibleRows(gBuffer, surfaceIds)) return emptyPicture()
  return encodePng(
    renderLayer(gBuffer, colors, palette(originalColors, {}), surfaceIds, job.frame),
    job.frame ?? gBuffer,
  )
}

interface Size {
  width: number
  height: number
}
async function encodeJpeg(rgb: Buffer, { width, height }: Size): Promise<Picture> {
  const picture = sharp(rgb, { raw: { width, height, channels: 3 } })
  const body = await picture.jpeg({ quality: 88, chromaSubsampling: '4:4:4' }).toBuffer()
  return { body, type: 'image/jpeg' }
}
export async function encodePng(rgba: Buffer, { width, height }: Size): Promise<Picture> {
  const picture = sharp(rgba, { raw: { width, height, channels: 4 } })
  return { body: await picture.png({ compressionLevel: 4 }).toBuffer(), type: 'image/png' }
}

/** A fully transparent picture. One pixel is enough, because clients stretch it. */
export const emptyPicture = () => encodePng(Buffer.alloc(4), { width: 1, height: 1 })
