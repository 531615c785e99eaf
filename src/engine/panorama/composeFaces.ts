import { plainCanvas, type PlainCanvas } from '../core/canvas'
import { loadPicture } from '../core/pictures'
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
 * Flattens one face of a look. The next picture loads while one is drawn, so at most two are held at a
 * time. `drawn` follows each layer.
 */
export async function composeFace(
  { base, layers }: FaceRecipe,
  sidePx: number,
  signal: AbortSignal,
  drawn?: () => void,
): Promise<PlainCanvas> {
  const addresses = [base, ...layers]
  const load = (i: number) => {
    const address = addresses[i]
    const loading = address === undefined ? undefined : loadPicture(address, { signal })
    // It may fail while the picture before it is still awaited; whoever awaits it hears of it then.
    loading?.catch(() => {})
    return loading
  }
  const { canvas, context } = plainCanvas(sidePx, sidePx)
  let next = load(0)
  for (let i = 0; i < addresses.length; i++) {
    const picture = await next!.catch((cause: unknown) => {
      signal.throwIfAborted()
      throw new MissingPicture(i ? 'layer' : 'base', { cause })
    })
    next = load(i + 1)
    context.drawImage(picture, 0, 0, sidePx, sidePx)
    picture.close()
    if (i) drawn?.()
  }
  return canvas
}
