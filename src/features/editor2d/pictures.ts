import { withTimeout } from '@/base/withTimeout'
import { noResponse, type ApiResult } from '@/net/apiResult'

/** One picture of a stack. The first layer of a list is at the bottom. */
export interface ImageLayer {
  /** Address, or the path of a saved file. */
  src: string
  hidden?: boolean
  /**
   * "cover" fills the stage. "height" scales the picture to the height of the stage. "ground" is a background that
   * fills the stage; its aspect ratio doesn't influence the other layers.
   */
  fit?: 'cover' | 'height' | 'ground'
}

const TIMEOUT_MS = 15_000

/** Loads and decodes a picture. Returns undefined if that failed. With `isReadable`, a canvas may read its pixels. */
export function loadImage(
  address: string,
  { isReadable = false } = {},
): Promise<HTMLImageElement | undefined> {
  const picture = new Image()
  if (isReadable) picture.crossOrigin = 'anonymous'
  picture.src = address
  let timer: number
  const timeout = new Promise<undefined>((resolve) => (timer = window.setTimeout(resolve, TIMEOUT_MS)))
  const decoded = picture.decode().then(
    () => picture,
    // Safari rejects `decode()` for some large pictures, although it can show them.
    () => (picture.complete && picture.naturalWidth > 0 ? picture : undefined),
  )
  return Promise.race([decoded, timeout]).finally(() => clearTimeout(timer))
}

/**
 * Loads and decodes pictures. Never rejects: returns for each picture whether it was loaded. `onProgress` gets the
 * number of pictures that have finished, including failed ones.
 */
export function loadImages(
  addresses: readonly string[],
  onProgress?: (settled: number, all: number) => void,
): Promise<boolean[]> {
  let settled = 0
  return Promise.all(
    addresses.map(async (address) => {
      const isLoaded = !!(await loadImage(address))
      onProgress?.(++settled, addresses.length)
      return isLoaded
    }),
  )
}

/**
 * Returns whether the CDN has a file. Only status 200 means yes, because the CDN sends a page for a missing file, too.
 * Returns a failure if there is no response, or a server error.
 */
export const fileExists = (address: string, signal?: AbortSignal): Promise<ApiResult<boolean>> =>
  withTimeout({ timeoutMs: TIMEOUT_MS, signal }, async (signal): Promise<ApiResult<boolean>> => {
    const response = await fetch(address, { signal })
    await response.blob()
    const { status } = response
    return status < 500 ? { ok: true, data: status === 200, msg: '' } : noResponse({ status })
  }).catch(() => noResponse())
