import { plainCanvas, type PlainCanvas } from '../core/canvas'
import { decodePicture, fetchFile, type LoadOptions } from '../core/pictures'
import { type Face, facePicture, type HdSize } from './faces'
import type { LayeredLook } from './types'

/** Addresses of the pictures that form one face of a look. Layers are listed from bottom to top. */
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

interface ComposeOptions extends Pick<LoadOptions, 'signal' | 'idleTimeoutMs'> {
  /** Called after each layer. */
  drawn?(): void
}

/**
 * Draws all pictures of one face on a canvas. The files are downloaded in parallel. Only the next picture is decoded while
 * one is drawn, so that at most two are in memory.
 */
export async function composeFace(
  { base, layers }: FaceRecipe,
  sidePx: number,
  { drawn, ...options }: ComposeOptions = {},
): Promise<PlainCanvas> {
  const { signal } = options
  // A later download may fail before it is awaited. Avoid the warning about an unhandled rejection; the `await` below throws.
  const later = <T>(result: Promise<T>) => {
    result.catch(() => {})
    return result
  }
  const files = [base, ...layers].map((address) => later(fetchFile(address, options)))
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
