import { cdnAddress } from '@/net/address'
import { createCanvas, FONT, loadImage, toJpeg } from './pictures'

interface PosterTemplate {
  /** Background, drawn below the look. */
  bg: string
  /** Foreground with frames, texts and logos, drawn above the look. */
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

/** Draws a poster from a template, with the look, the scan code, and the shop's name and phone number. */
export async function drawPoster(
  template: PosterTemplate,
  shop: { look: string; scanCode: Promise<string>; company: string; phone: string },
): Promise<Blob> {
  const [scanCode, bg, look, fg] = await Promise.all([
    shop.scanCode.then(loadImage),
    ...[cdnAddress(template.bg), shop.look, cdnAddress(template.fg)].map(loadImage),
  ])
  const { canvas, context } = createCanvas(WIDTH, Math.round((WIDTH * bg!.naturalHeight) / bg!.naturalWidth))
  context.drawImage(bg!, 0, 0, canvas.width, canvas.height)
  const lookWidth = WIDTH / 1.695
  context.drawImage(look!, 68, 85, lookWidth, (lookWidth * look!.naturalHeight) / look!.naturalWidth)
  context.drawImage(fg!, 0, 0, canvas.width, canvas.height)
  context.drawImage(scanCode, 787, 409, 115, 115)
  context.fillStyle = template.font_color
  context.font = `bold 22px ${FONT}`
  // A long name is drawn narrower, so that it ends before the scan code.
  context.fillText(shop.company, 126, 497, 630)
  context.fillText(shop.phone, 126, 547, 630)
  return toJpeg(canvas)
}
