import { CubeTexture, LinearFilter, Texture, type WebGLRenderer } from 'three'
import { plainCanvas } from './canvas'

interface LoadOptions {
  signal?: AbortSignal
  /** Ask the server and not the browser's cache. */
  fresh?: boolean
}

/** A picture of which nothing has come for so long counts as missing: the page waits for it behind a cover. */
const SILENCE_MS = 30_000

/** Rejects when the picture is missing or no longer wanted, like all that follow. */
export async function fetchPicture(address: string, { signal, fresh }: LoadOptions = {}): Promise<Blob> {
  const request = new AbortController()
  const end = () => request.abort(signal?.reason)
  signal?.throwIfAborted()
  signal?.addEventListener('abort', end)
  let silence: ReturnType<typeof setTimeout> | undefined
  const listen = () => {
    clearTimeout(silence)
    silence = setTimeout(() => request.abort(new Error(`nothing comes of ${address}`)), SILENCE_MS)
  }
  listen()
  try {
    const answer = await fetch(address, { signal: request.signal, cache: fresh ? 'no-store' : 'default' })
    if (!answer.ok) throw new Error(`${answer.status} for ${address}`)
    const parts: Uint8Array<ArrayBuffer>[] = []
    const body = answer.body!.getReader()
    for (let part = await body.read(); !part.done; part = await body.read()) {
      parts.push(part.value)
      listen()
    }
    return new Blob(parts, { type: answer.headers.get('Content-Type') ?? '' })
  } finally {
    clearTimeout(silence)
    signal?.removeEventListener('abort', end)
  }
}

/** Decodes a picture off the page's thread. */
export async function decodePicture(file: Blob, signal?: AbortSignal): Promise<ImageBitmap> {
  const picture = await createImageBitmap(file, { colorSpaceConversion: 'none' })
  if (signal?.aborted) {
    picture.close()
    signal.throwIfAborted()
  }
  return picture
}

/** Ready to be shown. */
export async function loadPicture(address: string, options: LoadOptions = {}): Promise<ImageBitmap> {
  const file = await fetchPicture(address, options)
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

/** Moves a picture to the graphics card; nothing of it stays behind. */
export function pictureTexture(renderer: WebGLRenderer, picture: ImageBitmap): Texture {
  const texture = new Texture(picture)
  texture.generateMipmaps = false
  texture.minFilter = LinearFilter
  return upload(renderer, texture, [picture])
}

/** The same for six faces in the order +x, -x, +y, -y, +z, -z; `prefix` is what their addresses share. */
export function cubeTexture(renderer: WebGLRenderer, faces: ImageBitmap[], prefix: string): CubeTexture {
  const texture = new CubeTexture(faces)
  texture.userData.sidePx = faces[0]!.width
  texture.userData.prefix = prefix
  return upload(renderer, texture, faces)
}

function upload<T extends Texture>(renderer: WebGLRenderer, texture: T, pictures: ImageBitmap[]): T {
  // Bitmaps can't be turned over while they are uploaded; planes that show them have their v turned over.
  texture.flipY = false
  texture.needsUpdate = true
  renderer.initTexture(texture)
  for (const picture of pictures) picture.close()
  return texture
}

export const prefixOf = (texture: CubeTexture | null) => texture?.userData.prefix as string | undefined
