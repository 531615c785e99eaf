import { withTimeout } from '@/base/withTimeout'
import { noResponse, type ApiResult } from '@/net/apiResult'

/** One picture of a stack: the first of a list lies lowest. */
export interface ImageLayer {
  /** Address, or the path of a saved file. */
  src: string
  hidden?: boolean
  /**
   * "cover" fills the stage; "height" takes the stage's height, however wide the picture then is. "ground" lies below
   * all of it, in whatever proportions it comes.
   */
  fit?: 'cover' | 'height' | 'ground'
}

const TIMEOUT_MS = 15_000

/** A picture that can be drawn at once; nothing where it didn't come. One that is readable may tell its pixels. */
export function loadImage(
  address: string,
  { isReadable = false } = {},
): Promise<HTMLImageElement | undefined> {
  const picture = new Image()
  if (isReadable) picture.crossOrigin = 'anonymous'
  picture.src = address
  let timer: number
  const tooLate = new Promise<undefined>((resolve) => (timer = window.setTimeout(resolve, TIMEOUT_MS)))
  const decoded = picture.decode().then(
    () => picture,
    // Safari won't decode some large pictures ahead that it shows all the same.
    () => (picture.complete && picture.naturalWidth > 0 ? picture : undefined),
  )
  return Promise.race([decoded, tooLate]).finally(() => clearTimeout(timer))
}

/**
 * Brings pictures into memory, ready to be drawn at once. Always settles, with what became of each; `onProgress` hears
 * how many have ended, whether they came or not.
 */
export function loadImages(
  addresses: readonly string[],
  onProgress?: (ended: number, all: number) => void,
): Promise<boolean[]> {
  let ended = 0
  return Promise.all(
    addresses.map(async (address) => {
      const came = !!(await loadImage(address))
      onProgress?.(++ended, addresses.length)
      return came
    }),
  )
}

/**
 * Asks the CDN whether it has a file. A page that says "not found" is an answer too, so only status 200 means yes. No
 * answer, or one of a server in trouble, says nothing about the file.
 */
export const fileExists = (address: string, signal?: AbortSignal): Promise<ApiResult<boolean>> =>
  withTimeout({ timeoutMs: TIMEOUT_MS, signal }, async (signal): Promise<ApiResult<boolean>> => {
    const answer = await fetch(address, { signal })
    await answer.blob()
    const { status } = answer
    return status < 500 ? { ok: true, data: status === 200, msg: '' } : noResponse({ status })
  }).catch(() => noResponse())
