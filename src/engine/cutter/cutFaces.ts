import { FACES } from '../panorama/faces'
import type { FaceRequest, PixelImage } from './sampleFace'

/** Reads an equirectangular panorama's pixels; rejects when it can't be loaded. */
export async function loadPanorama(url: string, signal?: AbortSignal): Promise<PixelImage> {
  const answer = await fetch(url, { mode: 'cors', credentials: 'omit', signal })
  if (!answer.ok) throw new Error(`${url}: ${answer.status}`)
  // Neither colour profile nor alpha may change a pixel between the file and its cube.
  const bitmap = await createImageBitmap(await answer.blob(), {
    colorSpaceConversion: 'none',
    premultiplyAlpha: 'none',
  })
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.drawImage(bitmap, 0, 0)
  bitmap.close()
  return context.getImageData(0, 0, canvas.width, canvas.height)
}

/** Cuts a panorama into its six faces, by face number, on six threads at once. */
export async function cutFaces(
  panorama: PixelImage,
  options: Pick<FaceRequest, 'transparent' | 'interpolation'> & { signal?: AbortSignal },
): Promise<PixelImage[]> {
  const { signal, interpolation = 'lanczos', transparent } = options
  signal?.throwIfAborted()
  const workers: Worker[] = []
  const end = () => workers.forEach((worker) => worker.terminate())
  try {
    return await new Promise<PixelImage[]>((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason), { once: true })
      const cuts = FACES.map((face) => {
        const worker = new Worker(new URL('./faceWorker.ts', import.meta.url), { type: 'module' })
        workers.push(worker)
        return new Promise<PixelImage>((done, failed) => {
          worker.onmessage = ({ data }: MessageEvent<PixelImage>) => {
            worker.terminate()
            done(data)
          }
          worker.onerror = (event) => failed(new Error(event.message || 'face worker failed'))
          worker.postMessage({ panorama, face, interpolation, transparent } satisfies FaceRequest)
        })
      })
      Promise.all(cuts).then(resolve, reject)
    })
  } finally {
    end()
  }
}
