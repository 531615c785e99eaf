import { readBody } from '@/base/idleTimeout'
import { withTimeout } from '@/base/withTimeout'
import { decodeElement, elementReady } from '@/engine/core/pictures'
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

interface ImageOptions {
  isReadable?: boolean
  /** Ends the download. */
  signal?: AbortSignal
}

const FILE_TIMEOUT_MS = 60_000
/** Timeout for requesting a picture again that just failed to load. Loading has waited for its data already. */
export const FAILED_FILE_TIMEOUT_MS = 10_000

/**
 * Pictures that failed to load. The browser may have a damaged file in its cache, so `fileExists` requests them from the
 * server.
 */
const failed = new Set<string>()

/** Loads and decodes a picture. Returns undefined if that failed. With `isReadable`, a canvas may read its pixels. */
export const loadImage = (address: string, options?: ImageOptions) => load(address, options, elementReady)

/** The same for pictures that nothing waits for. */
export const loadImageWithoutTimeout = (address: string, options?: ImageOptions) =>
  load(address, options, decodeElement)

async function load(
  address: string,
  { isReadable, signal }: ImageOptions = {},
  decode: (picture: HTMLImageElement, signal?: AbortSignal) => Promise<void>,
): Promise<HTMLImageElement | undefined> {
  const picture = new Image()
  if (isReadable) picture.crossOrigin = 'anonymous'
  picture.src = address
  const end = () => picture.removeAttribute('src')
  signal?.addEventListener('abort', end)
  return decode(picture, signal)
    .then(
      () => {
        failed.delete(address)
        return picture
      },
      () => {
        if (!signal?.aborted) failed.add(address)
        return undefined
      },
    )
    .finally(() => signal?.removeEventListener('abort', end))
}

/**
 * Loads and decodes pictures. Never rejects: returns for each picture whether it was loaded. `onProgress` gets the
 * number of pictures that have finished, including failed ones.
 */
export function loadImages(
  addresses: readonly string[],
  { onProgress, signal }: { onProgress?(settled: number, all: number): void; signal?: AbortSignal } = {},
): Promise<boolean[]> {
  let settled = 0
  return Promise.all(
    addresses.map(async (address) => {
      const isLoaded = !!(await loadImage(address, { signal }))
      onProgress?.(++settled, addresses.length)
      return isLoaded
    }),
  )
}

/**
 * Returns whether the CDN has a file. Only status 200 means yes, because the CDN sends a page for a missing file, too.
 * Returns a failure if there is no response, or a server error.
 */
export const fileExists = (
  address: string,
  signal?: AbortSignal,
  timeoutMs = FILE_TIMEOUT_MS,
): Promise<ApiResult<boolean>> =>
  withTimeout({ timeoutMs, isIdleTimeout: true, signal }, async (signal): Promise<ApiResult<boolean>> => {
    const response = await fetch(address, { signal, cache: failed.has(address) ? 'reload' : 'default' })
    await readBody(response)
    const { status } = response
    return status < 500 ? { ok: true, data: status === 200, msg: '' } : noResponse({ status })
  }).catch(() => noResponse())
