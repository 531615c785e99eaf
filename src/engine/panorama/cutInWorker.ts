import { freeCanvas, type PlainCanvas } from '../core/canvas'
import { composeFace, type FaceRecipe, MissingPicture } from './composeFaces'
import type { CutAnswer, CutRequest } from './cutWorker'
import type { Face } from './faces'
import { cutFace } from './tileSet'

type Write = (name: string, file: Blob) => Promise<void>

/**
 * Cuts a face on a thread of its own and empties the canvas. A browser encodes a page's own pictures only when the
 * page has nothing else to do, so beside a moving panorama the same cut takes many times as long.
 */
export async function cutInWorker(face: Face, canvas: PlainCanvas, write: Write) {
  if (!('transferToImageBitmap' in canvas)) return cutFace(face, canvas, write)
  const picture = canvas.transferToImageBitmap()
  await runWorker({ face, picture }, write, { transfer: [picture] })
}

/** Flattens a face of a look and cuts it, both on a thread of its own. */
export async function composeAside(
  face: Face,
  recipe: FaceRecipe,
  sidePx: number,
  write: Write,
  signal: AbortSignal,
) {
  if (typeof OffscreenCanvas !== 'undefined')
    return runWorker({ face, picture: { recipe, sidePx } }, write, { signal })
  const canvas = await composeFace(recipe, sidePx, signal)
  await cutFace(face, canvas, write)
  freeCanvas(canvas)
}

/** Aborting ends the worker together with its downloads. */
async function runWorker(
  request: CutRequest,
  write: Write,
  { transfer = [], signal }: { transfer?: Transferable[]; signal?: AbortSignal },
) {
  signal?.throwIfAborted()
  const worker = new Worker(new URL('./cutWorker.ts', import.meta.url), { type: 'module' })
  try {
    const written: Promise<void>[] = []
    await new Promise<void>((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason))
      worker.onmessage = ({ data }: MessageEvent<CutAnswer>) => {
        if (!data) resolve()
        else if ('missing' in data) reject(new MissingPicture(data.missing))
        else written.push(write(data.name, data.file).catch(reject))
      }
      worker.onerror = (event) => reject(new Error(event.message || 'the cut failed'))
      worker.postMessage(request, transfer)
    })
    await Promise.all(written)
  } finally {
    worker.terminate()
  }
}
