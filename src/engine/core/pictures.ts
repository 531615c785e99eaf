import { plainCanvas } from './canvas'

interface LoadOptions {
  signal?: AbortSignal
  /** Ask the server and not the browser's cache. */
  noCache?: boolean
  /** A file of which nothing has come for so long counts as missing: the page waits for it behind a cover. */
  idleTimeoutMs?: number
  /** Hears how many bytes have come. */
  received?(bytes: number): void
}

/** Rejects when the picture is missing or no longer wanted, like all that follow. */
export async function fetchFile(address: string, options: LoadOptions = {}): Promise<Blob> {
  const { signal, noCache, idleTimeoutMs = 30_000, received } = options
  const request = new AbortController()
  const end = () => request.abort(signal?.reason)
  signal?.throwIfAborted()
  signal?.addEventListener('abort', end)
  let silence: ReturnType<typeof setTimeout> | undefined
  const restartTimeout = () => {
    clearTimeout(silence)
    silence = setTimeout(() => request.abort(late(address)), idleTimeoutMs)
  }
  restartTimeout()
  try {
    const answer = await fetch(address, { signal: request.signal, cache: noCache ? 'no-store' : 'default' })
    if (!answer.ok) throw new Error(`${answer.status} for ${address}`)
    const parts: Uint8Array<ArrayBuffer>[] = []
    let bytes = 0
    const body = answer.body!.getReader()
    for (let part = await body.read(); !part.done; part = await body.read()) {
      parts.push(part.value)
      received?.((bytes += part.value.length))
      restartTimeout()
    }
    return new Blob(parts, { type: answer.headers.get('Content-Type') ?? '' })
  } finally {
    clearTimeout(silence)
    signal?.removeEventListener('abort', end)
  }
}

const late = (address: string) => new DOMException(`nothing comes of ${address}`, 'TimeoutError')

/** Decodes a picture off the page's thread. */
export async function decodePicture(file: Blob, signal?: AbortSignal): Promise<ImageBitmap> {
  const picture = await createImageBitmap(file, { colorSpaceConversion: 'none' })
  if (signal?.aborted) {
    picture.close()
    signal.throwIfAborted()
  }
  return picture
}

/** Pictures that were asked for while the script that shows them was still being read. */
const prefetched = new Map<string, Promise<ImageBitmap>>()

export function prefetchPicture(address: string): Promise<ImageBitmap> {
  const picture = loadPicture(address, { noCache: true })
  // Whoever shows it hears of a failure.
  picture.catch(() => {})
  prefetched.set(address, picture)
  return picture
}

/** Ready to be shown. */
export async function loadPicture(address: string, options: LoadOptions = {}): Promise<ImageBitmap> {
  const asked = prefetched.get(address)
  if (asked) {
    prefetched.delete(address)
    return asked
  }
  const file = await fetchFile(address, options)
  const picture = await decodePicture(file, options.signal)
  if (!isBlank(picture, file)) return picture
  picture.close()
  return createImageBitmap(new ImageData(1, 1))
}

/**
 * Most layers touch few faces of a car. The others come wholly transparent, and each would take up 4 MB of
 * graphics memory: with a hundred of them a tablet gives up.
 */
function isBlank(picture: ImageBitmap, file: Blob): boolean {
  const { width, height } = picture
  // Nothing compresses so well as nothing; a picture with something on it is seldom looked at here.
  if (file.type !== 'image/png' || file.size * 64 > width * height) return false
  const { canvas, context } = plainCanvas(width / 4, height / 4)
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const { data } = context.getImageData(0, 0, canvas.width, canvas.height)
  return new Uint32Array(data.buffer).every((pixel) => pixel === 0)
}

/** All or nothing: when one is missing the others are freed. */
export async function loadPictures(addresses: string[], options: LoadOptions = {}): Promise<ImageBitmap[]> {
  const settled = await Promise.allSettled(addresses.map((address) => loadPicture(address, options)))
  const missing = settled.find((one) => one.status === 'rejected')
  const pictures = settled.flatMap((one) => (one.status === 'fulfilled' ? [one.value] : []))
  if (!missing) return pictures
  for (const picture of pictures) picture.close()
  throw missing.reason
}
