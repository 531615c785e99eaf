export type PlainCanvas = OffscreenCanvas | HTMLCanvasElement

/**
 * A canvas that nobody sees. Works in workers, and in web views without off-screen canvases. Its pixels stay
 * in main memory: all of them are read again, and fetching them from the graphics card takes far longer.
 */
export function plainCanvas(width: number, height: number) {
  const canvas: PlainCanvas =
    typeof OffscreenCanvas === 'undefined'
      ? Object.assign(document.createElement('canvas'), { width, height })
      : new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true }) as
    OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D | null
  if (!context) throw new Error('no room for another canvas')
  context.imageSmoothingQuality = 'high'
  return { canvas, context }
}

/**
 * A canvas for the graphics card, which needs a moment to get ready for it. Opened early, it does so while the
 * script that draws is still being read.
 */
export function openCanvas(container: HTMLElement, antialias: boolean) {
  const canvas = document.createElement('canvas')
  // Another size later would take a moment again.
  canvas.width = Math.floor(container.offsetWidth * devicePixelRatio)
  canvas.height = Math.floor(container.offsetHeight * devicePixelRatio)
  canvas.style.cssText = 'display: block; width: 100%; height: 100%'
  return canvas.getContext('webgl2', { antialias }) ?? undefined
}

export function encode(canvas: PlainCanvas, type: 'image/jpeg' | 'image/png'): Promise<Blob> {
  if ('convertToBlob' in canvas) return canvas.convertToBlob({ type })
  return new Promise((resolve, reject) =>
    canvas.toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('the picture could not be encoded'))),
      type,
    ),
  )
}

/** Empties the canvas into a picture, without a copy where the browser can do that. */
export async function toPicture(canvas: PlainCanvas): Promise<ImageBitmap> {
  const picture =
    'transferToImageBitmap' in canvas ? canvas.transferToImageBitmap() : await createImageBitmap(canvas)
  freeCanvas(canvas)
  return picture
}

/** Gives the memory back now; the browser would wait until it tidies up. */
export function freeCanvas(canvas: PlainCanvas) {
  canvas.width = canvas.height = 0
}
