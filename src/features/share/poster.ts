import { cdnAddress } from './service'

export interface PosterTemplate {
  /** Below the look. */
  bg: string
  /** Above it: frames, words, marks. */
  fg: string
  font_color: string
  /** Thumbnail. */
  diagram_path: string
}

export const POSTERS: readonly PosterTemplate[] = [
  {
    bg: '/appimg/posters_bg_1.jpg',
    fg: '/appimg/posters_fg_1.png',
    font_color: '#1b1f8b',
    diagram_path: '/appimg/muban_1.jpg',
  },
  {
    bg: '/appimg/posters_bg_2.jpg',
    fg: '/appimg/posters_fg_2.png',
    font_color: '#221816',
    diagram_path: '/appimg/muban_2.jpg',
  },
]

const WIDTH = 1024
export const FONT = "黑体, SimHei, 'PingFang SC', 'Noto Sans SC', 'Noto Sans CJK SC', sans-serif"

/** A picture that a canvas may draw and give out again. */
export async function loadPicture(address: string): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.crossOrigin = 'anonymous'
  picture.src = address
  await picture.decode()
  return picture
}

export function canvasOf(width: number, height: number) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  return { canvas, pen: canvas.getContext('2d')! }
}

export async function toJpeg(canvas: HTMLCanvasElement): Promise<Blob> {
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.92))
  if (!picture) throw new Error('The canvas is too large to be exported')
  return picture
}

/** One picture for the customer: template, look, scan code, and whom to call. */
export async function drawPoster(
  template: PosterTemplate,
  shop: { look: string; scanCode: string; company: string; phone: string },
): Promise<Blob> {
  const [bg, look, fg, scanCode] = await Promise.all(
    [cdnAddress(template.bg), shop.look, cdnAddress(template.fg), shop.scanCode].map(loadPicture),
  )
  const { canvas, pen } = canvasOf(WIDTH, Math.round((WIDTH * bg!.naturalHeight) / bg!.naturalWidth))
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(bg!, 0, 0, canvas.width, canvas.height)
  const lookWidth = WIDTH / 1.695
  pen.drawImage(look!, 68, 85, lookWidth, (lookWidth * look!.naturalHeight) / look!.naturalWidth)
  pen.drawImage(fg!, 0, 0, canvas.width, canvas.height)
  pen.drawImage(scanCode!, 787, 409, 115, 115)
  pen.fillStyle = template.font_color
  pen.font = `bold 22px ${FONT}`
  // A long name is set narrower, so that it ends before the scan code.
  pen.fillText(shop.company, 126, 497, 630)
  pen.fillText(shop.phone, 126, 547, 630)
  return toJpeg(canvas)
}
