import { createCanvas, FONT, toJpeg } from './pictures'

/** Layout of a list picture. It is complete before drawing starts, because the canvas needs the height of the list. */
export interface ListPicture {
  width: number
  height: number
  commands: DrawCommand[]
}

type DrawCommand =
  /** Text that is wider than `maxWidth` is drawn narrower. */
  | { kind: 'text'; text: string; x: number; baseline: number; sizePx: number; maxWidth: number }
  | { kind: 'rule'; y: number }
  | { kind: 'picture'; name: 'look' | 'scanCode'; x: number; y: number; width: number; height: number }

/** Between the content and the edge of the picture. */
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
  for (const command of commands) {
    if (command.kind === 'picture') {
      context.drawImage(pictures[command.name]!, command.x, command.y, command.width, command.height)
    } else if (command.kind === 'text') {
      context.font = `${command.sizePx}px ${FONT}`
      context.fillText(command.text, command.x, command.baseline, command.maxWidth)
    } else {
      context.beginPath()
      context.moveTo(MARGIN, command.y)
      context.lineTo(width - MARGIN, command.y)
      context.stroke()
    }
  }
  return toJpeg(canvas)
}
