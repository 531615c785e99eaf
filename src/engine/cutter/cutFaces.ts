import { freeCanvas, plainCanvas } from '../core/canvas'
import { FACES } from '../panorama/faces'
import { partOf, type FaceRequest, type PixelImage } from './sampleFace'

type Panorama = ReturnType<typeof plainCanvas>

/** Reads an equirectangular panorama; rejects when it can't be loaded. */
export async function loadPanorama(url: string): Promise<Panorama> {
  const answer = await fetch(url, { mode: 'cors', credentials: 'omit' })
  if (!answer.ok) throw new Error(`${url}: ${answer.status}`)
  // Neither colour profile nor alpha may change a pixel between the file and its cube.
  const picture = await createImageBitmap(await answer.blob(), {
    colorSpaceConversion: 'none',
    premultiplyAlpha: 'none',
  })
  const panorama = plainCanvas(picture.width, picture.height)
  panorama.context.drawImage(picture, 0, 0)
  picture.close()
  return panorama
}

/**
 * Cuts a panorama into its six faces, by face number, on six threads at once, and empties it. Each thread
 * gets only the part that its face is seen in: six copies of a large panorama fill a tablet's memory.
 */
export async function cutFaces({ canvas, context }: Panorama, transparent: boolean): Promise<PixelImage[]> {
  const of = { width: canvas.width, height: canvas.height }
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
        const { left, top, width, height } = partOf(face, of)
        const { data } = context.getImageData(left, top, width, height)
        const panorama = { width, height, data }
        const part = { of, left, top }
        const request: FaceRequest = { panorama, part, face, interpolation: 'lanczos', transparent }
        worker.postMessage(request, [data.buffer])
      })
    })
    freeCanvas(canvas)
    return await Promise.all(cuts)
  } finally {
    for (const worker of workers) worker.terminate()
  }
}
