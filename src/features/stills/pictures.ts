import { limited } from '@/base/limited'

const WAIT_MS = 15_000

function load(address: string): Promise<boolean> {
  const picture = new Image()
  picture.src = address
  let timer: ReturnType<typeof setTimeout>
  const tooLate = new Promise<false>((resolve) => (timer = setTimeout(resolve, WAIT_MS, false)))
  const decoded = picture.decode().then(
    () => true,
    // Safari won't decode some large pictures ahead that it shows all the same.
    () => picture.complete && picture.naturalWidth > 0,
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
      const came = await load(address)
      onProgress?.(++ended, addresses.length)
      return came
    }),
  )
}

/** Whether the CDN has a file. A page that says "not found" is an answer too, so only status 200 counts. */
export const probe = (address: string, signal?: AbortSignal): Promise<boolean> =>
  limited({ timeoutMs: WAIT_MS, signal }, async (signal) => {
    const answer = await fetch(address, { signal })
    await answer.blob()
    return answer.status === 200
  }).catch(() => false)
