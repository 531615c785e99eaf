import { freeCanvas } from '../core/canvas'

/** Where a picture of w x h lies on a sheet of W x H that it covers whole, cut evenly on two sides. */
export function coverCrop(w: number, h: number, W: number, H: number) {
  const width = Math.round(w / (h / H))
  if (width >= W) return { x: (W - width) / 2, y: 0, width, height: H }
  const height = Math.round(h / (w / W))
  return { x: 0, y: (H - height) / 2, width: W, height }
}

/** A JPEG of exactly W x H. Call it in the turn that drew the canvas: afterwards the canvas reads blank. */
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
