import { freeCanvas, type PlainCanvas } from '../core/canvas'
import { composeFace, type FaceRecipe, MissingPicture } from './composeFaces'
import type { CutMessage, CutRequest } from './cutWorker'
import type { Face } from './faces'
import { cutFace } from './tileSet'

type Write = (name: string, file: Blob) => Promise<void>

/**
 * Cuts a face into tiles in a worker. The canvas is empty afterwards. In the page it would take many times as long, because
 * browsers encode a page's pictures only while the page is idle.
 */
export async function cutInWorker(face: Face, canvas: PlainCanvas, write: Write) {
  if (!('transferToImageBitmap' in canvas)) return cutFace(face, canvas, write)
  const picture = canvas.transferToImageBitmap()
  await runWorker({ face, picture }, write, { transfer: [picture] })
}

/** Composes a face of a look and cuts it into tiles, both in a worker if the browser supports that. */
export async function composeAndCut(
  face: Face,
  recipe: FaceRecipe,
  sidePx: number,
  write: Write,
  signal: AbortSignal,
) {
  if (typeof OffscreenCanvas !== 'undefined')
    return runWorker({ face, picture: { recipe, sidePx } }, write, { signal })
  const canvas = await composeFace(recipe, sidePx, { signal })
  await cutFace(face, canvas, write)
  freeCanvas(canvas)
}

/** Runs one request in a new worker. Aborting terminates the worker and its downloads. */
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
      worker.onmessage = ({ data }: MessageEvent<CutMessage>) => {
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
