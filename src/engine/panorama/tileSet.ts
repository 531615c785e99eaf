import { encode, freeCanvas, plainCanvas, type PlainCanvas } from '../core/canvas'
import { TILES_PER_SIDE, tileName, type Face } from './faces'

export const TILES_PER_VIEW = 6 * TILES_PER_SIDE ** 2

/**
 * Cuts a face into the files of a tiled panorama: the face at a quarter of its size, and its tiles row by row. `write` is
 * called with the name and content of each file.
 */
export async function cutFace(
  face: Face,
  picture: PlainCanvas | ImageBitmap,
  write: (name: string, file: Blob) => void | Promise<void>,
) {
  const side = picture.width
  const cut = async (name: string, size: number, x: number, y: number, from: number) => {
    const { canvas, context } = plainCanvas(size, size)
    // Tiles are copied without scaling. With smoothing enabled, the browser would process the whole face for each of them.
    context.imageSmoothingEnabled = from !== size
    context.drawImage(picture, x, y, from, from, 0, 0, size, size)
    const file = await encode(canvas, 'image/jpeg')
    freeCanvas(canvas)
    await write(name, file)
  }
  await cut(`vague_${face}.jpg`, Math.round(side / 4), 0, 0, side)
  const tile = side / TILES_PER_SIDE
  const columns = Array.from({ length: TILES_PER_SIDE }, (_, column) => column)
  for (let row = 0; row < TILES_PER_SIDE; row++)
    await Promise.all(
      columns.map((column) =>
        cut(`cube_${tileName(face, row, column)}`, Math.round(tile), column * tile, row * tile, tile),
      ),
    )
}
