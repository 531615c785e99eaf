import { toJpeg } from './canvas'
import type { FileBytes } from './pictures'

/** Encodes a picture as JPEG in a worker, so that the page can draw others meanwhile. The bitmap can't be used afterwards. */
export async function toJpegInWorker(picture: ImageBitmap): Promise<FileBytes> {
  const content = typeof OffscreenCanvas === 'undefined' ? toJpeg(picture) : runWorker(picture)
  return { parts: [await content], type: 'image/jpeg' }
}

async function runWorker(picture: ImageBitmap): Promise<ArrayBuffer> {
  const worker = new Worker(new URL('./jpegWorker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise((resolve, reject) => {
      const failed = () => reject(new Error('the picture could not be encoded'))
      worker.onmessage = ({ data }: MessageEvent<ArrayBuffer | null>) => (data ? resolve(data) : failed())
      worker.onerror = failed
      worker.postMessage(picture, [picture])
    })
  } finally {
    worker.terminate()
  }
}
