import { canvasOf, FONT, toJpeg } from './pictures'

/** A list that is laid out before it is drawn: the canvas can be made as tall as the list. */
export interface ListPicture {
  width: number
  height: number
  marks: Mark[]
}

type Mark =
  /** A text wider than its room is set narrower. */
  | { kind: 'text'; text: string; x: number; baseline: number; sizePx: number; room: number }
  | { kind: 'rule'; y: number }
  | { kind: 'picture'; name: 'look' | 'scanCode'; x: number; y: number; width: number; height: number }

/** Between a rule, or the longest text, and the picture's edge. */
export const MARGIN = 20

export async function drawMarks(
  { width, height, marks }: ListPicture,
  pictures: { look?: CanvasImageSource; scanCode: CanvasImageSource },
): Promise<Blob> {
  const { canvas, pen } = canvasOf(width, height)
  pen.fillStyle = '#1d1e20'
  pen.fillRect(0, 0, width, height)
  pen.fillStyle = '#ffffff'
  pen.strokeStyle = '#e4e4e4'
  for (const mark of marks) {
    if (mark.kind === 'picture') {
      pen.drawImage(pictures[mark.name]!, mark.x, mark.y, mark.width, mark.height)
    } else if (mark.kind === 'text') {
      pen.font = `${mark.sizePx}px ${FONT}`
      pen.fillText(mark.text, mark.x, mark.baseline, mark.room)
    } else {
      pen.beginPath()
      pen.moveTo(MARGIN, mark.y)
      pen.lineTo(width - MARGIN, mark.y)
      pen.stroke()
    }
  }
  return toJpeg(canvas)
}
