import type { VrShareContent } from '../content'
import { layOutList } from './listPicture'
import { canvasOf, FONT, loadPicture, toJpeg } from './pictures'

/** The configuration list of a look as one picture: what was chosen for each part, the price and the scan code. */
export async function drawList(
  content: VrShareContent,
  plan_title: string,
  code: Promise<string>,
): Promise<Blob> {
  const [look, scanCode] = await Promise.all([loadPicture(content.merge_img || ''), code.then(loadPicture)])
  const pictures = { look, scanCode }
  const list = layOutList({ ...content, plan_title }, look)
  const { canvas, pen } = canvasOf(list.width, list.height)
  pen.fillStyle = '#1d1e20'
  pen.fillRect(0, 0, list.width, list.height)
  pen.fillStyle = '#ffffff'
  pen.strokeStyle = '#e4e4e4'
  for (const mark of list.marks) {
    if (mark.kind === 'picture') {
      pen.drawImage(pictures[mark.name], mark.x, mark.y, mark.width, mark.height)
    } else if (mark.kind === 'text') {
      pen.font = `${mark.sizePx}px ${FONT}`
      pen.fillText(mark.text, mark.x, mark.baseline, mark.room)
    } else {
      pen.beginPath()
      pen.moveTo(20, mark.y)
      pen.lineTo(list.width - 20, mark.y)
      pen.stroke()
    }
  }
  return toJpeg(canvas)
}
