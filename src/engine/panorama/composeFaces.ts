import { plainCanvas, type PlainCanvas } from '../core/canvas'
import { decodePicture, fetchPicture } from '../core/pictures'
import { facePicture, layerFiles, type Face } from './faces'
import type { HdSize, LayerList } from './types'

/** Addresses of one face of a look, its base and the layers over it, the lowest first. */
export interface FaceRecipe {
  base: string
  layers: string[]
}

export class MissingPicture extends Error {
  constructor(
    readonly part: 'base' | 'layer',
    options?: ErrorOptions,
  ) {
    super(`a ${part} picture is missing`, options)
  }
}

export const hdSide = (size: HdSize) => (size === '6k' ? 1536 : 2048)

/** The same layer in high definition; folders without a size in their path exist only once. */
export const hdAddress = (address: string, size: HdSize) => address.replace('pngImgs_2k', `pngImgs_${size}`)

export function layerAddresses([, ...layers]: LayerList, face: Face): string[] {
  return layers.map(({ key, value }) => {
    const { name, type } = layerFiles(key, layers.length === 1)
    return facePicture(value + name, face, type)
  })
}

/**
 * Flattens one face of a look. Its files come all at once; the next one is decoded while one is drawn, so at most
 * two pictures are held at a time. `drawn` follows each layer.
 */
export async function composeFace(
  { base, layers }: FaceRecipe,
  sidePx: number,
  signal: AbortSignal,
  drawn?: () => void,
): Promise<PlainCanvas> {
  // One may fail while another is still awaited; whoever awaits it hears of it then.
  const later = <T>(result: Promise<T>) => {
    result.catch(() => {})
    return result
  }
  const files = [base, ...layers].map((address) => later(fetchPicture(address, { signal })))
  const decode = (i: number) => files[i] && later(files[i].then((file) => decodePicture(file, signal)))
  const { canvas, context } = plainCanvas(sidePx, sidePx)
  let next = decode(0)
  for (let i = 0; i < files.length; i++) {
    const picture = await next!.catch((cause: unknown) => {
      signal.throwIfAborted()
      throw new MissingPicture(i ? 'layer' : 'base', { cause })
    })
    next = decode(i + 1)
    context.drawImage(picture, 0, 0, sidePx, sidePx)
    picture.close()
    if (i) drawn?.()
  }
  return canvas
}
