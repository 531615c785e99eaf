import { limited } from '@/base/limited'
import { noReply, type Reply } from '@/net/reply'

/** One picture of a stack: the first of a list lies lowest. */
export interface StillLayer {
  /** Address, or the path of a saved file. */
  src: string
  hidden?: boolean
  /**
   * "cover" fills the stage; "height" takes the stage's height, however wide the picture then is. "ground" lies below
   * all of it, in whatever proportions it comes.
   */
  fit?: 'cover' | 'height' | 'ground'
}

const WAIT_MS = 15_000

/** A picture that can be drawn at once; nothing where it didn't come. One that is readable may tell its pixels. */
export function load(address: string, { isReadable = false } = {}): Promise<HTMLImageElement | undefined> {
  const picture = new Image()
  if (isReadable) picture.crossOrigin = 'anonymous'
  picture.src = address
  let timer: number
  const tooLate = new Promise<undefined>((resolve) => (timer = window.setTimeout(resolve, WAIT_MS)))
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
export function loadAll(
  addresses: readonly string[],
  onProgress?: (ended: number, all: number) => void,
): Promise<boolean[]> {
  let ended = 0
  return Promise.all(
    addresses.map(async (address) => {
      const came = !!(await load(address))
      onProgress?.(++ended, addresses.length)
      return came
    }),
  )
}

/**
 * Asks the CDN whether it has a file. A page that says "not found" is an answer too, so only status 200 means yes. No
 * answer, or one of a server in trouble, says nothing about the file.
 */
export const probe = (address: string, signal?: AbortSignal): Promise<Reply<boolean>> =>
  limited({ timeoutMs: WAIT_MS, signal }, async (signal): Promise<Reply<boolean>> => {
    const answer = await fetch(address, { signal })
    await answer.blob()
    const { status } = answer
    return status < 500 ? { ok: true, data: status === 200, msg: '' } : noReply({ status })
  }).catch(() => noReply())
