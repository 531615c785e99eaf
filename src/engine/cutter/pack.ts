import { Archive } from '../core/archive'
import { encode, freeCanvas, plainCanvas, type PlainCanvas } from '../core/canvas'
import { FACES } from '../panorama/faces'
import { cutInWorker } from '../panorama/cutInWorker'
import type { PixelImage } from './sampleFace'

export interface CutTarget {
  product_id: number | string
  plan_id: number | string
  color_id: number | string
  /** The view's place in the colour's list, which names its folder. */
  views_index?: number
}

async function withCanvas(face: PixelImage, use: (canvas: PlainCanvas) => Promise<void>) {
  const { canvas, context } = plainCanvas(face.width, face.height)
  context.putImageData(new ImageData(face.data as Uint8ClampedArray<ArrayBuffer>, face.width), 0, 0)
  try {
    await use(canvas)
  } finally {
    freeCanvas(canvas)
  }
}

/** One view of a colour scheme, as the tiles that the panorama is read from. `packed` follows each face. */
export async function packColorCube(
  faces: PixelImage[],
  { product_id, plan_id, color_id, views_index }: CutTarget,
  packed: (count: number) => void,
): Promise<Blob> {
  const archive = new Archive()
  // The server learns from this empty chain where the view belongs.
  archive.folder(`${product_id}/${plan_id}/${color_id}/`)
  const view = `${views_index || 0}/`
  archive.folder(view)
  for (const face of FACES) {
    await withCanvas(faces[face]!, (canvas) =>
      cutInWorker(face, canvas, (name, file) => archive.file(view + name, file)),
    )
    packed(face + 1)
  }
  return archive.finish()
}

/** Floor-mat and seat layers of a colour, whole and transparent: the first panorama in 0/, the second in 1/. */
export function footCubePacker(packed: (count: number) => void) {
  const archive = new Archive()
  let count = 0
  return {
    async add(folder: 0 | 1, faces: PixelImage[]) {
      archive.folder(`${folder}/`)
      for (const face of FACES) {
        await withCanvas(faces[face]!, async (canvas) =>
          archive.file(`${folder}/cube${face}.png`, await encode(canvas, 'image/png')),
        )
        packed(++count)
      }
    },
    finish: () => archive.finish(),
  }
}
