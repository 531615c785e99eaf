export type PlainCanvas = OffscreenCanvas | HTMLCanvasElement

/**
 * Creates a 2D canvas outside the document. Works in workers and in web views without `OffscreenCanvas`. Its pixels
 * stay in main memory, because they are read back later and reading them from the GPU takes far longer.
 */
export function plainCanvas(width: number, height: number) {
  const canvas: PlainCanvas =
    typeof OffscreenCanvas === 'undefined'
      ? Object.assign(document.createElement('canvas'), { width, height })
      : new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true }) as
    OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D | null
  if (!context) throw new Error('not enough memory for another canvas')
  context.imageSmoothingQuality = 'high'
  return { canvas, context }
}

/**
 * Creates a WebGL context, which takes the GPU a moment. Call this early, so that it happens while the browser still
 * parses the script that renders.
 */
export function openCanvas(container: HTMLElement, antialias: boolean) {
  const canvas = document.createElement('canvas')
  // Set the final size now, because resizing takes the GPU a moment again.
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

/** Returns the content of a JPEG file with this picture, and closes the bitmap. */
export async function toJpeg(picture: ImageBitmap): Promise<ArrayBuffer> {
  const { canvas, context } = plainCanvas(picture.width, picture.height)
  context.drawImage(picture, 0, 0)
  picture.close()
  const file = await encode(canvas, 'image/jpeg')
  freeCanvas(canvas)
  return file.arrayBuffer()
}

/** Moves the canvas's pixels into an `ImageBitmap`, without a copy if the browser supports that. */
export async function toPicture(canvas: PlainCanvas): Promise<ImageBitmap> {
  const picture =
    'transferToImageBitmap' in canvas ? canvas.transferToImageBitmap() : await createImageBitmap(canvas)
  freeCanvas(canvas)
  return picture
}

/** Frees the canvas's memory now. Otherwise it stays in use until the next garbage collection. */
export function freeCanvas(canvas: PlainCanvas) {
  canvas.width = canvas.height = 0
}
