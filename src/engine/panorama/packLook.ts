import { Archive } from '../core/archive'
import type { FaceRecipe } from './composeFaces'
import { composeAside } from './cutInWorker'
import { type Face, HD_SIDES, type HdSize } from './faces'

/** Flattens a look and packs it as the tiles of one view, in a folder that ends with "/"; `cut` follows each tile. */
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
      await composeAside(face, recipes[face]!, HD_SIDES[size], write, signal)
    }
  }
  // One face is fetched while another is cut; six large canvases at once are too many for a tablet.
  await Promise.all([pack([0, 2, 4]), pack([1, 3, 5])])
  return archive.finish()
}
