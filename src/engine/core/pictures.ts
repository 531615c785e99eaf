import pLimit from 'p-limit'
import { readBody, restartIdleTimeouts, startIdleTimeout } from '@/base/idleTimeout'
import { plainCanvas } from './canvas'

export interface LoadOptions {
  signal?: AbortSignal
  /** Bypasses the browser's HTTP cache. */
  noCache?: boolean
  /** The download fails if the page receives no data for this time, because a loading overlay blocks it meanwhile. */
  idleTimeoutMs?: number
  /** "low": the browser requests other files first. */
  priority?: RequestPriority
  /** Called with the number of bytes received so far. */
  received?(bytes: number): void
}

/** Downloads a file. Like the other loading functions here, it rejects if the file is missing or `signal` is aborted. */
export const fetchFile = async (address: string, options?: LoadOptions): Promise<Blob> =>
  toBlob(await fetchBytes(address, options))

/**
 * The content of a file, as bytes in the page's own memory. A `Blob` isn't enough: iPads may drop its data while the app is in
 * the background.
 */
export interface FileBytes {
  parts: BlobPart[]
  type: string
}
const toBlob = ({ parts, type }: FileBytes) => new Blob(parts, { type })

async function fetchBytes(address: string, options: LoadOptions = {}): Promise<FileBytes> {
  const { signal, noCache, idleTimeoutMs = 30_000, priority, received } = options
  // With an empty address the browser would load the page itself.
  if (!address) throw new DOMException('the file has no address', 'NotFoundError')
  const request = new AbortController()
  const end = () => request.abort(signal?.reason)
  signal?.throwIfAborted()
  signal?.addEventListener('abort', end)
  const cancelTimeout = startIdleTimeout(idleTimeoutMs, () => request.abort(late(address)))
  try {
    const cache = noCache ? 'no-store' : 'default'
    const answer = await fetch(address, { signal: request.signal, cache, priority })
    if (!answer.ok) {
      restartIdleTimeouts()
      throw new DOMException(
        `${answer.status} for ${address}`,
        answer.status < 500 ? 'NotFoundError' : 'NetworkError',
      )
    }
    return { parts: await readBody(answer, { received }), type: answer.headers.get('Content-Type') ?? '' }
  } catch (error) {
    // Safari rejects aborted requests with an AbortError, whatever the signal's reason is.
    if (request.signal.aborted) throw request.signal.reason
    // Without a connection, browsers reject with a TypeError.
    throw error instanceof TypeError ? new DOMException(error.message, 'NetworkError') : error
  } finally {
    cancelTimeout()
    signal?.removeEventListener('abort', end)
  }
}

/**
 * Returns whether a file is missing because the server failed to send it: no response, no connection or an error of the
 * server. False if the server doesn't have the file, or if it can't be decoded.
 */
export const isServerFailure = (error: unknown) =>
  error instanceof DOMException && ['TimeoutError', 'NetworkError'].includes(error.name)

/** Returns whether a download failed because the server doesn't have the file. */
export const isNotFound = (error: unknown) => error instanceof DOMException && error.name === 'NotFoundError'

const late = (address: string) => new DOMException(`no more data arrives for ${address}`, 'TimeoutError')

const ELEMENT_TIMEOUT_MS = 15_000

/**
 * Waits until the picture of an <img> element can be drawn. Rejects if it is missing, or if no more data arrives. An element
 * doesn't report its data. So if it seems to get none, the file is downloaded with `fetchFile`, and the element then takes it
 * from the browser's cache. WebKit doesn't use its cache if the page has a service worker, so there the element downloads the
 * file once more, and has twice the time that `fetchFile` needed.
 */
export async function elementReady(element: HTMLImageElement, signal?: AbortSignal): Promise<void> {
  const { src } = element
  if (await isDecoded(element, ELEMENT_TIMEOUT_MS)) return
  // Setting the same address again would not end the running request.
  element.removeAttribute('src')
  const startMs = Date.now()
  await fetchFile(src, { idleTimeoutMs: ELEMENT_TIMEOUT_MS, signal }).finally(() => {
    if (!signal?.aborted) element.src = src
  })
  const downloadMs = Date.now() - startMs
  if (!(await isDecoded(element, Math.max(ELEMENT_TIMEOUT_MS, 2 * downloadMs)))) throw late(src)
}

/** Resolves with false when no more data seems to arrive. */
function isDecoded(element: HTMLImageElement, idleTimeoutMs: number): Promise<boolean> {
  let cancelTimeout = () => {}
  const timeout = new Promise<boolean>((resolve) => {
    cancelTimeout = startIdleTimeout(idleTimeoutMs, () => resolve(false))
  })
  return Promise.race([decodeElement(element).then(() => true), timeout]).finally(cancelTimeout)
}

/** Like `decode()` of the element. But Safari rejects that for some large pictures, although it can show and draw them. */
export const decodeElement = (element: HTMLImageElement): Promise<void> =>
  element.decode().catch((error: unknown) => {
    if (!element.complete || !element.naturalWidth) throw error
  })

/** Decodes a picture outside the main thread. */
export async function decodePicture(file: Blob, signal?: AbortSignal): Promise<ImageBitmap> {
  const picture = await createImageBitmap(file, { colorSpaceConversion: 'none' })
  if (signal?.aborted) {
    picture.close()
    signal.throwIfAborted()
  }
  return picture
}

/** Runs a few functions at a time. For pictures that are in main memory: a look has up to a hundred, and each takes 4 MB when it is decoded. */
export const decodeInTurn = pLimit(4)

export type Decode = () => Promise<ImageBitmap>
const decoders = new WeakMap<ImageBitmap, Decode>()

/** Returns a function that decodes a picture again. Bitmaps are closed when they are on the GPU, which may lose them. */
export const decoderOf = (picture: ImageBitmap): Decode =>
  decoders.get(picture) ?? (() => Promise.reject(new Error('this picture has no file')))

export const hasFile = (picture: ImageBitmap) => decoders.has(picture)

/** Keeps the compressed file of a picture in memory, so that it can be decoded again. */
export function keepFile(picture: ImageBitmap, file: FileBytes | Promise<FileBytes>): ImageBitmap {
  // An error matters only when the picture is decoded again. This avoids the warning about an unhandled rejection.
  if (file instanceof Promise) file.catch(() => {})
  decoders.set(picture, async () => keepFile(await decodePicture(toBlob(await file)), file))
  return picture
}

/** Pictures whose download began before the script that shows them was parsed. */
const prefetched = new Map<string, Promise<ImageBitmap>>()

export function prefetchPicture(address: string): Promise<ImageBitmap> {
  const picture = loadPicture(address, { noCache: true })
  // `loadPicture` reports a failure; this only avoids the warning about an unhandled rejection.
  picture.catch(() => {})
  prefetched.set(address, picture)
  return picture
}

/** Downloads and decodes a picture. A fully transparent one is replaced by a single transparent pixel. */
export async function loadPicture(address: string, options: LoadOptions = {}): Promise<ImageBitmap> {
  const asked = prefetched.get(address)
  if (asked) {
    prefetched.delete(address)
    return asked
  }
  const bytes = await fetchBytes(address, options)
  const file = toBlob(bytes)
  const picture = await decodePicture(file, options.signal)
  if (!isBlank(picture, file)) return keepFile(picture, bytes)
  picture.close()
  return transparentPixel()
}

async function transparentPixel(): Promise<ImageBitmap> {
  const pixel = await createImageBitmap(new ImageData(1, 1))
  decoders.set(pixel, transparentPixel)
  return pixel
}

/**
 * Returns true if a picture is fully transparent. Most layers show something on a few cube faces only. Each of the other
 * faces would take 4 MB of GPU memory, and a hundred of them are too much for a tablet.
 */
function isBlank(picture: ImageBitmap, file: Blob): boolean {
  const { width, height } = picture
  // Only a file that is very small for its size in pixels can be empty, so other pictures needn't be checked.
  if (file.type !== 'image/png' || file.size * 64 > width * height) return false
  const { canvas, context } = plainCanvas(width / 4, height / 4)
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const { data } = context.getImageData(0, 0, canvas.width, canvas.height)
  return new Uint32Array(data.buffer).every((pixel) => pixel === 0)
}

/** Loads several pictures. If one fails, the others are freed and the promise rejects. */
export const loadPictures = (addresses: string[], options: LoadOptions = {}): Promise<ImageBitmap[]> =>
  allPictures(addresses.map((address) => loadPicture(address, options)))

/** Like `Promise.all`, but if one picture fails, the others are freed. */
export async function allPictures(loading: Promise<ImageBitmap>[]): Promise<ImageBitmap[]> {
  const settled = await Promise.allSettled(loading)
  const missing = settled.find((one) => one.status === 'rejected')
  const pictures = settled.flatMap((one) => (one.status === 'fulfilled' ? [one.value] : []))
  if (!missing) return pictures
  for (const picture of pictures) picture.close()
  throw missing.reason
}
