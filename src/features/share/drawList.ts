/*
 * Paints the marks of a finished layout onto a canvas in the order in which they are listed, then
 * hands the canvas to `toJpeg`; positions and sizes all come from the layout.
 */
import type { ListPicture } from './listPicture'
import { canvasOf, FONT, toJpeg } from './pictures'

/** Draws a configuration list that `layOutList` has laid out. */
export function drawList(
  list: ListPicture,
  pictures: { look: CanvasImageSource; scanCode: CanvasImageSource },
) {
  const { canvas, pen } = canvasOf(list.width, list.height)
  pen.fillStyle = '#1d1e20'
  pen.fillRect(0, 0, list.width, list.height)
  // White is set after the background is filled and stays the color of the texts.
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
