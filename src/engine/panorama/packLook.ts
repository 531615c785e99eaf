import { Archive } from '../core/archive'
import type { FaceRecipe } from './composeFaces'
import { composeAndCut } from './cutInWorker'
import { type Face, HD_SIDES, type HdSize } from './faces'

/** Composes a look, cuts it into the tiles of one view and returns them as a zip archive. `folder` ends with "/". `cut` is called after each tile. */
export async function packFaces(
  recipes: FaceRecipe[],
  folder: string,
  size: HdSize,
  signal: AbortSignal,
  cut: () => void,
): Promise<Blob> {
  const archive = new Archive()
  archive.folder(folder)
  const pack = async (faces: Face[]) => {
    for (const face of faces) {
      const write = async (name: string, file: Blob) => {
        signal.throwIfAborted()
        await archive.file(folder + name, file)
        if (name.startsWith('cube_')) cut()
      }
      await composeAndCut(face, recipes[face]!, HD_SIDES[size], write, signal)
    }
  }
  // Process two faces in parallel. More large canvases would need too much memory on a tablet.
  await Promise.all([pack([0, 2, 4]), pack([1, 3, 5])])
  return archive.finish()
}
