import { freeCanvas, plainCanvas } from '../core/canvas'
import { fetchFile } from '../core/pictures'
import { FACES } from '../panorama/faces'
import { partOf, type FaceRequest, type Part, type PixelImage } from './sampleFace'

/** Panoramas are read in strips, because on iPads a canvas of more than 16 million pixels stays blank. */
const STRIP_PX = 1024

/** Loads an equirectangular panorama. Rejects if it is missing or the download stalls. */
export async function loadPanorama(url: string): Promise<ImageBitmap> {
  const file = await fetchFile(url)
  // Keep the pixel values of the file: no color conversion and no premultiplied alpha.
  return createImageBitmap(file, {
    colorSpaceConversion: 'none',
    premultiplyAlpha: 'none',
  })
}

function pixelsOf(panorama: ImageBitmap, { left, top, width, height }: Part): PixelImage {
  const { canvas, context } = plainCanvas(width, STRIP_PX)
  const data = new Uint8ClampedArray(4 * width * height)
  for (let y = 0; y < height; y += STRIP_PX) {
    context.clearRect(0, 0, width, STRIP_PX)
    context.drawImage(panorama, -left, -top - y)
    data.set(context.getImageData(0, 0, width, Math.min(STRIP_PX, height - y)).data, 4 * width * y)
  }
  freeCanvas(canvas)
  return { width, height, data }
}

/**
 * Cuts a panorama into its six cube faces, each in its own worker, and closes the bitmap. Each worker gets only the part of
 * the panorama that it needs, because six copies of a large panorama would need too much memory.
 */
export async function cutFaces(picture: ImageBitmap, transparent: boolean): Promise<PixelImage[]> {
  const of = { width: picture.width, height: picture.height }
  const workers: Worker[] = []
  try {
    const cuts = FACES.map((face) => {
      const worker = new Worker(new URL('./faceWorker.ts', import.meta.url), { type: 'module' })
      workers.push(worker)
      return new Promise<PixelImage>((resolve, reject) => {
        worker.onmessage = ({ data }: MessageEvent<PixelImage>) => {
          worker.terminate()
          resolve(data)
        }
        worker.onerror = (event) => reject(new Error(event.message || 'face worker failed'))
        const place = partOf(face, of)
        const panorama = pixelsOf(picture, place)
        const part = { of, left: place.left, top: place.top }
        const request: FaceRequest = { panorama, part, face, interpolation: 'lanczos', transparent }
        worker.postMessage(request, [panorama.data.buffer])
      })
    })
    picture.close()
    return await Promise.all(cuts)
  } finally {
    for (const worker of workers) worker.terminate()
  }
}
