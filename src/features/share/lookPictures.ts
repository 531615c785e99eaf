// No page uses the pictures of this file; they are kept on purpose.
import { type shareService, unwrap } from './service'
import type { ShareContent } from './content'
import { createCanvas, FONT, loadPicture, toJpeg } from './app/pictures'

interface SharedLook {
  /** Address of the look's picture. */
  picture: string
  product_id: number | string
  content: ShareContent
}
type Shares = Pick<ReturnType<typeof shareService>, 'create' | 'scanCode'>

/** Stores the look and fetches the code that opens it; a refusal ends the drawing. */
async function store(shares: Shares, { product_id, content }: SharedLook) {
  const share_id = unwrap(await shares.create({ product_id, plan_id: undefined, content }))
  const qrImg = unwrap(await shares.scanCode(share_id))
  return { share_id, qrImg, code: await loadPicture(qrImg) }
}

function drawHelpers(canvas: CanvasRenderingContext2D) {
  return {
    text(text: string, x: number, y: number, sizePx: number, color: string, widthPx?: number) {
      canvas.fillStyle = color
      canvas.font = `${sizePx}px ${FONT}`
      canvas.fillText(text, x, y, widthPx)
    },
    /** As high as the picture wants at this width; gives that height. */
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

const POSTER = 900
/** The look over the shop's name, its phone and the code that opens the look. */
export async function canvasPoster(
  shares: Shares,
  look: SharedLook,
  shop: { company: string; phone: string; logo: string; icon: string },
) {
  const [picture, logo, icon] = await Promise.all([look.picture, shop.logo, shop.icon].map(loadPicture))
  const below = heightAt(picture!, POSTER)
  const { canvas, context } = createCanvas(POSTER, Math.floor(below + 500))
  const draw = drawHelpers(context)
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  draw.picture(picture!, 0, 0, POSTER)
  draw.picture(logo!, 37.5, 37.5, POSTER / 7)
  draw.picture(icon!, 60, { middle: below + 300 }, 150)
  // A long name is drawn narrower: nothing may run into the code.
  draw.text(shop.company, 222, below + 275, 35, '#272727', 390)
  draw.text(shop.phone, 222, below + 350, 35, '#272727')
  draw.text('要改车，上沐岚！扫码查看方案详情', 90, below + 80, 46, '#484C56')
  context.fillStyle = '#e4e4e4'
  context.fillRect(20, below + 130, 860, 1)

  const { share_id, qrImg, code } = await store(shares, look)
  const codeEnd = draw.picture(code, 630, { middle: below + 300 }, 150)
  draw.text('微信扫码查看详情', 570, codeEnd + 40, 35, '#272727')
  return { imgCode: await toJpeg(canvas), share_id, qrImg }
}

/** A chosen part as the list names it. */
interface ListedPart {
  type_named: string
  attr_title3: string
  attr_title4: string
  attr_title5?: string
}
const GROUPS = { jd: '脚垫', zd: '坐垫', bt: '把套' }
const LIST = 1400
const ROW = 120
const CODE = LIST / 6

/** Where groups and rows stand below the look, and where they end. */
export function listRows(parts: ListedPart[], from: number) {
  let y = from
  const groups = Object.entries(GROUPS).flatMap(([named, title]) => {
    const own = parts.filter(({ type_named }) => type_named === named)
    if (own.length === 0) return []
    y += 40
    const group = { title, y, rows: own.map((part, i) => ({ part, y: y + i * ROW })) }
    y += own.length * ROW
    return [group]
  })
  return { groups, end: y }
}

/** The look over its mats, seats and steering wheel, each with material and colour. */
export async function canvasList(shares: Shares, look: SharedLook, parts: ListedPart[]): Promise<Blob> {
  const [picture, { code }] = await Promise.all([loadPicture(look.picture), store(shares, look)])
  const below = heightAt(picture, LIST)
  const { groups, end } = listRows(parts, below + 160)
  // The code and its caption stand under the last row, whatever the list's length.
  const { canvas, context } = createCanvas(LIST, Math.ceil(end + heightAt(code, CODE) + 100))
  const draw = drawHelpers(context)
  context.fillStyle = '#1d1e20'
  context.fillRect(0, 0, canvas.width, canvas.height)
  draw.picture(picture, 0, 0, LIST)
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
  const codeEnd = draw.picture(code, 980, end, CODE)
  draw.text('微信扫码查看详情', LIST - CODE - 210, codeEnd + 60, 35, '#fff')
  return toJpeg(canvas)
}
