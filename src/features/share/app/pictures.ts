import { elementReady } from '@/engine/core/pictures'

/**
 * Waits until an image can be drawn. Rejects if it fails to load or no more data arrives. An image that has failed before is
 * requested again, because browsers don't do this by themselves.
 */
export function imageReady(picture: HTMLImageElement): Promise<void> {
  const { src } = picture
  if (picture.complete && !picture.naturalWidth) picture.src = src
  return elementReady(picture)
}

/** Loads an image with CORS. Otherwise a canvas that contains it could not be exported. */
export async function loadImage(address: string): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.crossOrigin = 'anonymous'
  picture.src = address
  await imageReady(picture)
  return picture
}

export const FONT = "黑体, SimHei, 'PingFang SC', 'Noto Sans SC', 'Noto Sans CJK SC', sans-serif"

export function createCanvas(width: number, height: number) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  return { canvas, context }
}

export async function toJpeg(canvas: HTMLCanvasElement): Promise<Blob> {
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.92))
  if (!picture) throw new Error('The canvas is too large to be exported')
  return picture
}
