// No page uses this file at present. It is kept on purpose.
import { type shareService, unwrap } from './service'
import type { ShareContent } from './content'
import { createCanvas, FONT, loadImage, toJpeg } from './app/pictures'

interface SharedLook {
  /** Address of the look's picture. */
  picture: string
  product_id: number | string
  content: ShareContent
}
type Shares = Pick<ReturnType<typeof shareService>, 'create' | 'scanCode'>

/** Stores the look and loads its scan code. Throws if a request fails. */
async function store(shares: Shares, { product_id, content }: SharedLook) {
  const share_id = unwrap(await shares.create({ product_id, plan_id: undefined, content }))
  const qrImg = unwrap(await shares.scanCode(share_id))
  return { share_id, qrImg, code: await loadImage(qrImg) }
}

function drawHelpers(canvas: CanvasRenderingContext2D) {
  return {
    text(text: string, x: number, y: number, sizePx: number, color: string, widthPx?: number) {
      canvas.fillStyle = color
      canvas.font = `${sizePx}px ${FONT}`
      canvas.fillText(text, x, y, widthPx)
    },
    /** Draws the picture in its own proportions. Returns the y position of its bottom edge. */
    picture(picture: HTMLImageElement, x: number, top: number | { middle: number }, width: number) {
      const height = heightAt(picture, width)
      const y = typeof top === 'number' ? top : top.middle - height / 2
      canvas.drawImage(picture, x, y, width, height)
      return y + height
    },
  }
}
const heightAt = ({ naturalWidth, naturalHeight }: HTMLImageElement, width: number) =>
  (width * naturalHeight) / naturalWidth

const POSTER_WIDTH = 900
/** Draws a poster: the look, and below it the shop's name, phone number and scan code. */
export async function canvasPoster(
  shares: Shares,
  look: SharedLook,
  shop: { company: string; phone: string; logo: string; icon: string },
) {
  const [picture, logo, icon] = await Promise.all([look.picture, shop.logo, shop.icon].map(loadImage))
  const lookHeight = heightAt(picture!, POSTER_WIDTH)
  const { canvas, context } = createCanvas(POSTER_WIDTH, Math.floor(lookHeight + 500))
  const draw = drawHelpers(context)
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  draw.picture(picture!, 0, 0, POSTER_WIDTH)
  draw.picture(logo!, 37.5, 37.5, POSTER_WIDTH / 7)
  draw.picture(icon!, 60, { middle: lookHeight + 300 }, 150)
  // A long name is drawn narrower, so that it doesn't overlap the scan code.
  draw.text(shop.company, 222, lookHeight + 275, 35, '#272727', 390)
  draw.text(shop.phone, 222, lookHeight + 350, 35, '#272727')
  draw.text('要改车，上沐岚！扫码查看方案详情', 90, lookHeight + 80, 46, '#484C56')
  context.fillStyle = '#e4e4e4'
  context.fillRect(20, lookHeight + 130, 860, 1)

  const { share_id, qrImg, code } = await store(shares, look)
  const codeEnd = draw.picture(code, 630, { middle: lookHeight + 300 }, 150)
  draw.text('微信扫码查看详情', 570, codeEnd + 40, 35, '#272727')
  return { imgCode: await toJpeg(canvas), share_id, qrImg }
}

/** The texts of a chosen part. */
interface ListedPart {
  type_named: string
  attr_title3: string
  attr_title4: string
  attr_title5?: string
}
const GROUPS = { jd: '脚垫', zd: '坐垫', bt: '把套' }
const LIST_WIDTH = 1400
const ROW_HEIGHT = 120
const CODE_WIDTH = LIST_WIDTH / 6

/** Returns the vertical positions of groups and rows, and the end of the last row. */
export function listRows(parts: ListedPart[], startY: number) {
  let y = startY
  const groups = Object.entries(GROUPS).flatMap(([named, title]) => {
    const groupParts = parts.filter(({ type_named }) => type_named === named)
    if (groupParts.length === 0) return []
    y += 40
    const group = { title, y, rows: groupParts.map((part, i) => ({ part, y: y + i * ROW_HEIGHT })) }
    y += groupParts.length * ROW_HEIGHT
    return [group]
  })
  return { groups, end: y }
}

/** Draws the look, and below it a list of mats, seats and steering wheel with material and color. */
export async function canvasList(shares: Shares, look: SharedLook, parts: ListedPart[]): Promise<Blob> {
  const [picture, { code }] = await Promise.all([loadImage(look.picture), store(shares, look)])
  const lookHeight = heightAt(picture, LIST_WIDTH)
  const { groups, end } = listRows(parts, lookHeight + 160)
  // Leaves space for the scan code and its caption below the last row.
  const { canvas, context } = createCanvas(LIST_WIDTH, Math.ceil(end + heightAt(code, CODE_WIDTH) + 100))
  const draw = drawHelpers(context)
  context.fillStyle = '#1d1e20'
  context.fillRect(0, 0, canvas.width, canvas.height)
  draw.picture(picture, 0, 0, LIST_WIDTH)
  for (const group of groups) {
    draw.text(group.title, 40, group.y, 35, '#fff')
    for (const { part, y } of group.rows) {
      const { attr_title3: title, attr_title4: material, attr_title5: color } = part
      draw.text(group.title + title, 240, y, 30, '#fff')
      draw.text(`${title}材质：`, 520, y - 20, 30, '#fff')
      draw.text(material, 520, y + 20, 30, '#fff')
      if (!color) continue
      draw.text(`${title}颜色：`, 800, y - 20, 30, '#fff')
      draw.text(color, 800, y + 20, 30, '#fff')
    }
  }
  const codeEnd = draw.picture(code, 980, end, CODE_WIDTH)
  draw.text('微信扫码查看详情', LIST_WIDTH - CODE_WIDTH - 210, codeEnd + 60, 35, '#fff')
  return toJpeg(canvas)
}
