import type { PlainCanvas } from '../core/canvas'
import type { CutAnswer, CutRequest } from './cutWorker'
import type { Face } from './faces'
import { cutFace } from './tileSet'

/**
 * Cuts a face on a thread of its own and empties the canvas. A browser encodes a page's own pictures only when the
 * page has nothing else to do, so beside a moving panorama the same cut takes many times as long.
 */
export async function cutAside(
  face: Face,
  canvas: PlainCanvas,
  write: (name: string, file: Blob) => Promise<void>,
) {
  if (!('transferToImageBitmap' in canvas)) return cutFace(face, canvas, write)
  const worker = new Worker(new URL('./cutWorker.ts', import.meta.url), { type: 'module' })
  try {
    const written: Promise<void>[] = []
    await new Promise<void>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<CutAnswer>) => {
        if (data) written.push(write(data.name, data.file).catch(reject))
        else resolve()
      }
      worker.onerror = (event) => reject(new Error(event.message || 'the cut failed'))
      const picture = canvas.transferToImageBitmap()
      worker.postMessage({ face, picture } satisfies CutRequest, [picture])
    })
    await Promise.all(written)
  } finally {
    worker.terminate()
  }
}
