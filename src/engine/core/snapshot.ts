import { freeCanvas } from '../core/canvas'

/** Position and size of a picture of w x h that fills an area of W x H, centered and cropped, like CSS `object-fit: cover`. */
export function coverCrop(w: number, h: number, W: number, H: number) {
  const width = Math.round(w / (h / H))
  if (width >= W) return { x: (W - width) / 2, y: 0, width, height: H }
  const height = Math.round(h / (w / W))
  return { x: 0, y: (H - height) / 2, width: W, height }
}

/**
 * Returns the canvas as a JPEG data address of W x H pixels. Call this in the same task that rendered the canvas, because
 * WebGL clears it afterwards.
 */
export function snapshotOf(canvas: HTMLCanvasElement, W: number, H: number): string {
  const sheet = Object.assign(document.createElement('canvas'), { width: W, height: H })
  const context = sheet.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  const { x, y, width, height } = coverCrop(canvas.width, canvas.height, W, H)
  context.drawImage(canvas, x, y, width, height)
  const picture = sheet.toDataURL('image/jpeg')
  freeCanvas(sheet)
  return picture
}
