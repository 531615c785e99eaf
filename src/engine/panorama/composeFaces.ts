import { plainCanvas, type PlainCanvas } from '../core/canvas'
import { decodePicture, fetchFile } from '../core/pictures'
import { type Face, facePicture, type HdSize } from './faces'
import type { LayeredLook } from './types'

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

export const recipe = ({ base = '', layers }: LayeredLook, face: Face, size?: HdSize): FaceRecipe => ({
  base: facePicture({ prefix: base, type: 'jpg' }, face),
  layers: layers.map((layer) => facePicture(layer, face, size)),
})

/**
 * Flattens one face of a look. Its files come all at once; the next one is decoded while one is drawn, so at most
 * two pictures are held at a time. `drawn` follows each layer.
 */
export async function composeFace(
  { base, layers }: FaceRecipe,
  sidePx: number,
  signal?: AbortSignal,
  drawn?: () => void,
): Promise<PlainCanvas> {
  // One may fail while another is still awaited; whoever awaits it hears of it then.
  const later = <T>(result: Promise<T>) => {
    result.catch(() => {})
    return result
  }
  const files = [base, ...layers].map((address) => later(fetchFile(address, { signal })))
  const decode = (i: number) => files[i] && later(files[i].then((file) => decodePicture(file, signal)))
  const { canvas, context } = plainCanvas(sidePx, sidePx)
  let next = decode(0)
  for (let i = 0; i < files.length; i++) {
    const picture = await next!.catch((cause: unknown) => {
      signal?.throwIfAborted()
      throw new MissingPicture(i ? 'layer' : 'base', { cause })
    })
    next = decode(i + 1)
    context.drawImage(picture, 0, 0, sidePx, sidePx)
    picture.close()
    if (i) drawn?.()
  }
  return canvas
}
