import type { EditorShareContent, KitType } from '../content'
import { editorList } from '../editorLists'
import { type ListPicture, MARGIN } from '../app/drawCommands'

/** Sizes in pixels. "small" is for old iPads, which can't export large canvases. */
export const SIZES = {
  normal: { width: 984, textPx: 15, titlePx: 18, firstCellWidth: 200, cellWidth: 200, captionOffset: 160 },
  small: { width: 560, textPx: 12, titlePx: 14, firstCellWidth: 100, cellWidth: 140, captionOffset: 125 },
} as const
export type CanvasSize = keyof typeof SIZES
/** An iPad without a known iOS version gets the small canvas, because it may be an old one. */
export const canvasSizeFor = (system: string): CanvasSize =>
  /^iOS( 1[56]|$)/.test(system) ? 'small' : 'normal'

const ROW_HEIGHT = 80
const CELL_GAP = 8

/** Lays out the configuration list of second-generation editors: one row per part, below the picture of the look. */
export function layOutEditorList(
  look: EditorShareContent,
  type: KitType,
  picture: { width: number; height: number },
  size: CanvasSize,
): ListPicture {
  const { width, textPx, titlePx, firstCellWidth, cellWidth, captionOffset } = SIZES[size]
  const outerWidth = width + 2 * MARGIN
  const commands: ListPicture['commands'] = []
  const addText = (
    text: string,
    x: number,
    baseline: number,
    sizePx: number = textPx,
    maxWidth = Infinity,
  ) => {
    if (text)
      commands.push({
        kind: 'text',
        text,
        x,
        baseline,
        sizePx,
        maxWidth: Math.min(maxWidth, outerWidth - MARGIN - x),
      })
  }
  const addRule = (y: number) => commands.push({ kind: 'rule', y })
  const cellWidthFor = (value: string) => {
    const length = textPx * [...value].length
    return length > cellWidth ? length + 100 : cellWidth
  }

  const lookHeight = (width * picture.height) / picture.width
  commands.push({ kind: 'picture', name: 'look', x: MARGIN, y: MARGIN, width, height: lookHeight })
  addText(`个性化定制清单(${look.plan_title})`, MARGIN, lookHeight + 60, titlePx)
  addRule(lookHeight + 80)

  const { groups, total } = editorList(look, type, 'stored2')
  const rows = groups.flatMap((group) => group.rows)
  const isTrunk = type === 5
  let endY = lookHeight + 150
  if (isTrunk) {
    let x = MARGIN
    for (const { value } of rows[0]!) {
      addText(value, x, lookHeight + 120)
      x += cellWidthFor(value)
    }
  } else {
    const start = 2 * MARGIN + firstCellWidth
    const widest = Math.max(
      ...rows.map(([, ...cells]) => cells.reduce((sum, { value }) => sum + cellWidthFor(value), 0)),
    )
    // Narrows the cells if the widest row is too long. Otherwise its last cell, the price, would be squeezed too much.
    const scale = Math.min(1, (outerWidth - MARGIN - start) / widest)
    rows.forEach(([part, ...cells], row) => {
      const y = lookHeight + ROW_HEIGHT * (row + 1.5)
      addText(part!.value, 2 * MARGIN, y)
      let x = start
      for (const { label = '', value } of cells) {
        const scaledWidth = cellWidthFor(value) * scale
        addText(label, x, y - 10, textPx, scaledWidth - CELL_GAP)
        addText(value, x, y + 10, textPx, scaledWidth - CELL_GAP)
        x += scaledWidth
      }
    })
    // Short lists get some extra space below their last row.
    endY = lookHeight + Math.max(200 + 60 * rows.length, 60 + ROW_HEIGHT * rows.length)
  }
  addRule(endY)
  if (total) addText(total, width - 230, endY + 30, 20)

  const codeY = endY + 100
  const codeSize = width / 6
  commands.push({
    kind: 'picture',
    name: 'scanCode',
    x: width - width / 20 - codeSize,
    y: codeY,
    width: codeSize,
    height: codeSize,
  })
  addText('微信扫码查看详情', width - width / 24 - captionOffset, codeY + codeSize + 30, 18)
  return { width: outerWidth, height: Math.ceil(codeY + codeSize + 60), commands }
}
