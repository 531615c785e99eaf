import { composeFace, type FaceRecipe, MissingPicture } from './composeFaces'
import type { Face } from './faces'
import { cutFace } from './tileSet'

/** A face to cut: a finished picture, or the addresses from which the worker composes it first. */
export interface CutRequest {
  face: Face
  picture: ImageBitmap | { recipe: FaceRecipe; sidePx: number }
}
/** The worker sends one message per file. The last message is null, or says which kind of picture is missing. */
export type CutMessage = { name: string; file: Blob } | { missing: MissingPicture['part'] } | null

/**
 * All workers and the page share the browser's connections, but a worker only notices the data of its own downloads. So its
 * downloads may wait longer than those of the page.
 */
const IDLE_TIMEOUT_MS = 120_000

const send = (message: CutMessage) => self.postMessage(message)

self.onmessage = async ({ data: { face, picture } }: MessageEvent<CutRequest>) => {
  try {
    const whole =
      'recipe' in picture
        ? await composeFace(picture.recipe, picture.sidePx, { idleTimeoutMs: IDLE_TIMEOUT_MS })
        : picture
    await cutFace(face, whole, (name, file) => send({ name, file }))
    send(null)
  } catch (error) {
    if (error instanceof MissingPicture) return send({ missing: error.part })
    // Throw outside the promise, because only uncaught errors reach the page's `onerror`, not rejected promises.
    setTimeout(() => {
      throw error
    })
  }
}
