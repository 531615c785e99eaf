import { encode, freeCanvas, plainCanvas, type PlainCanvas } from '../core/canvas'
import { TILES_PER_SIDE, tileName, type Face } from './faces'

export const TILES_PER_VIEW = 6 * TILES_PER_SIDE ** 2

/**
 * Cuts a whole face into the files that a tiled panorama is read from: the reduced face at a quarter of
 * its side, and its tiles row by row. `write` gets each file by its name.
 */
export async function cutFace(
  face: Face,
  picture: PlainCanvas | ImageBitmap,
  write: (name: string, file: Blob) => void | Promise<void>,
) {
  const side = picture.width
  const cut = async (name: string, size: number, x: number, y: number, from: number) => {
    const { canvas, context } = plainCanvas(size, size)
    // Smoothing would work through the whole face for every tile that is only copied.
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
