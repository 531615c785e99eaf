import { Archive } from '../core/archive'
import { encode, freeCanvas, plainCanvas, type PlainCanvas } from '../core/canvas'
import { FACES } from '../panorama/faces'
import { cutInWorker } from '../panorama/cutInWorker'
import type { PixelImage } from './sampleFace'

export interface CutTarget {
  product_id: number | string
  plan_id: number | string
  color_id: number | string
  /** Index of the view in the color's list. It is the name of the view's folder. */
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

/** Packs one view of a color scheme as panorama tiles. `packed` is called after each face. */
export async function packColorCube(
  faces: PixelImage[],
  { product_id, plan_id, color_id, views_index }: CutTarget,
  packed: (count: number) => void,
): Promise<Blob> {
  const archive = new Archive()
  // These empty folders tell the server which product, plan and color the view belongs to.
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

/** Packs the floor-mat layer (folder 0) and the seat layer (folder 1) of a color as whole transparent faces. */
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
