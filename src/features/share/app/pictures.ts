/** Long enough for a slow network, short enough for a customer. */
const TIMEOUT_MS = 30_000

/**
 * Settles when a picture can be drawn; one that is missing, or doesn't come, is an error. What failed before is asked
 * for again: by itself a browser never does.
 */
export function imageReady(picture: HTMLImageElement): Promise<void> {
  const { src } = picture
  if (picture.complete && !picture.naturalWidth) picture.src = src
  return Promise.race([
    picture.decode(),
    new Promise<never>((_, reject) =>
      setTimeout(() => reject(new Error(`No picture from ${src}`)), TIMEOUT_MS),
    ),
  ])
}

/** A picture that a canvas may draw and give out again. */
export async function loadPicture(address: string): Promise<HTMLImageElement> {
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
