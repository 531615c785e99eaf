import { createCanvas, FONT, toJpeg } from './pictures'

/** A list that is laid out before it is drawn: the canvas can be made as tall as the list. */
export interface ListPicture {
  width: number
  height: number
  commands: DrawCommand[]
}

type DrawCommand =
  /** A text wider than its room is set narrower. */
  | { kind: 'text'; text: string; x: number; baseline: number; sizePx: number; room: number }
  | { kind: 'rule'; y: number }
  | { kind: 'picture'; name: 'look' | 'scanCode'; x: number; y: number; width: number; height: number }

/** Between a rule, or the longest text, and the picture's edge. */
export const MARGIN = 20

export async function drawListPicture(
  { width, height, commands }: ListPicture,
  pictures: { look?: CanvasImageSource; scanCode: CanvasImageSource },
): Promise<Blob> {
  const { canvas, context } = createCanvas(width, height)
  context.fillStyle = '#1d1e20'
  context.fillRect(0, 0, width, height)
  context.fillStyle = '#ffffff'
  context.strokeStyle = '#e4e4e4'
  for (const mark of commands) {
    if (mark.kind === 'picture') {
      context.drawImage(pictures[mark.name]!, mark.x, mark.y, mark.width, mark.height)
    } else if (mark.kind === 'text') {
      context.font = `${mark.sizePx}px ${FONT}`
      context.fillText(mark.text, mark.x, mark.baseline, mark.room)
    } else {
      context.beginPath()
      context.moveTo(MARGIN, mark.y)
      context.lineTo(width - MARGIN, mark.y)
      context.stroke()
    }
  }
  return toJpeg(canvas)
}
