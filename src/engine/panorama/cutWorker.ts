import type { Face } from './faces'
import { cutFace } from './tileSet'

export interface CutRequest {
  face: Face
  picture: ImageBitmap
}
/** One for each file; the last message is null. */
export type CutAnswer = { name: string; file: Blob } | null

self.onmessage = async ({ data: { face, picture } }: MessageEvent<CutRequest>) => {
  try {
    await cutFace(face, picture, (name, file) => self.postMessage({ name, file } satisfies CutAnswer))
    self.postMessage(null satisfies CutAnswer)
  } catch (error) {
    // The page hears of errors, not of broken promises.
    setTimeout(() => {
      throw error
    })
  }
}
