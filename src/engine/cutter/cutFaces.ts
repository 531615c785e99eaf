import { freeCanvas, plainCanvas } from '../core/canvas'
import { fetchFile } from '../core/pictures'
import { FACES } from '../panorama/faces'
import { partOf, type FaceRequest, type Part, type PixelImage } from './sampleFace'

/** iPads leave a canvas of more than 16 million pixels blank, and a panorama may have twice as many. */
const STRIP_PX = 1024

/** Reads an equirectangular panorama; rejects when it can't be loaded, or when nothing more comes of it. */
export async function loadPanorama(url: string): Promise<ImageBitmap> {
  const file = await fetchFile(url)
  // Neither colour profile nor alpha may change a pixel between the file and its cube.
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
 * Cuts a panorama into its six faces, by face number, on six threads at once, and closes it. Each thread
 * gets only the part that its face is seen in: six copies of a large panorama fill a tablet's memory.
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
