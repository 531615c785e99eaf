import { composeFace, type FaceRecipe, MissingPicture } from './composeFaces'
import type { Face } from './faces'
import { cutFace } from './tileSet'

/** A face to be cut: a finished picture, or what it is put together from first. */
export interface CutRequest {
  face: Face
  picture: ImageBitmap | { recipe: FaceRecipe; sidePx: number }
}
/** One for each file. The last message is null, or tells which picture is missing. */
export type CutAnswer = { name: string; file: Blob } | { missing: MissingPicture['part'] } | null

const answer = (message: CutAnswer) => self.postMessage(message)

self.onmessage = async ({ data: { face, picture } }: MessageEvent<CutRequest>) => {
  try {
    const whole = 'recipe' in picture ? await composeFace(picture.recipe, picture.sidePx) : picture
    await cutFace(face, whole, (name, file) => answer({ name, file }))
    answer(null)
  } catch (error) {
    if (error instanceof MissingPicture) return answer({ missing: error.part })
    // The page hears of errors, not of broken promises.
    setTimeout(() => {
      throw error
    })
  }
}
