import type { EditorShareContent, KitType } from '../content'
import { editorList } from '../editorLists'
import { type ListPicture, MARGIN } from '../app/drawCommands'

/** Old iPads refuse to export large canvases. */
export const SIZES = {
  normal: { width: 984, rowPx: 15, titlePx: 18, firstStep: 200, step: 200, captionOffset: 160 },
  small: { width: 560, rowPx: 12, titlePx: 14, firstStep: 100, step: 140, captionOffset: 125 },
} as const
export type CanvasSize = keyof typeof SIZES
/** An iPad that doesn't tell its version may be an old one. */
export const canvasSizeFor = (system: string): CanvasSize =>
  /^iOS( 1[56]|$)/.test(system) ? 'small' : 'normal'

const ROW = 80
/** Between two cells. */
const GAP = 8

/** The configuration list of second-generation editors: one row for each part, below the picture of the look. */
export function layOutEditorList(
  look: EditorShareContent,
  type: KitType,
  picture: { width: number; height: number },
  size: CanvasSize,
): ListPicture {
  const { width, rowPx, titlePx, firstStep, step, captionOffset } = SIZES[size]
  const outer = width + 2 * MARGIN
  const commands: ListPicture['commands'] = []
  const write = (text: string, x: number, baseline: number, sizePx: number = rowPx, room = Infinity) => {
    if (text)
      commands.push({ kind: 'text', text, x, baseline, sizePx, room: Math.min(room, outer - MARGIN - x) })
  }
  const rule = (y: number) => commands.push({ kind: 'rule', y })
  /** From one cell to the next. */
  const stepOf = (value: string) => {
    const length = rowPx * [...value].length
    return length > step ? length + 100 : step
  }

  const lookHeight = (width * picture.height) / picture.width
  commands.push({ kind: 'picture', name: 'look', x: MARGIN, y: MARGIN, width, height: lookHeight })
  write(`个性化定制清单(${look.plan_title})`, MARGIN, lookHeight + 60, titlePx)
  rule(lookHeight + 80)

  const { groups, total } = editorList(look, type, 'stored2')
  const rows = groups.flatMap((group) => group.rows)
  const isTrunk = type === 5
  let end = lookHeight + 150
  if (isTrunk) {
    let x = MARGIN
    for (const { value } of rows[0]!) {
      write(value, x, lookHeight + 120)
      x += stepOf(value)
    }
  } else {
    const start = 2 * MARGIN + firstStep
    const widest = Math.max(
      ...rows.map(([, ...cells]) => cells.reduce((sum, { value }) => sum + stepOf(value), 0)),
    )
    // Cells move together where a row is full: its last one, the price, would be set too narrow to read.
    const scale = Math.min(1, (outer - MARGIN - start) / widest)
    rows.forEach(([part, ...cells], row) => {
      const y = lookHeight + ROW * (row + 1.5)
      write(part!.value, 2 * MARGIN, y)
      let x = start
      for (const { label = '', value } of cells) {
        const own = stepOf(value) * scale
        write(label, x, y - 10, rowPx, own - GAP)
        write(value, x, y + 10, rowPx, own - GAP)
        x += own
      }
    })
    // The end of a short list has a fixed rhythm; a long one pushes it down.
    end = lookHeight + Math.max(200 + 60 * rows.length, 60 + ROW * rows.length)
  }
  rule(end)
  if (total) write(total, width - 230, end + 30, 20)

  const codeY = end + 100
  const side = width / 6
  commands.push({
    kind: 'picture',
    name: 'scanCode',
    x: width - width / 20 - side,
    y: codeY,
    width: side,
    height: side,
  })
  write('微信扫码查看详情', width - width / 24 - captionOffset, codeY + side + 30, 18)
  return { width: outer, height: Math.ceil(codeY + side + 60), commands }
}
