/*
 * Turns a look's parts, options and prices into drawing commands with fixed positions. A cursor
 * moves down through the groups, and within a group another one moves right from cell to cell.
 * Text widths are estimated from the number of characters, so no canvas is needed, and the final
 * cursor position gives the height of the picture.
 */
import { hasPrice } from '@/net/price'
import type { PartGroup } from '../content'
import { INTERIOR_LIST, type ListCell, listRow } from '../listRows'
import { type ListPicture, MARGIN } from './drawCommands'

const WIDTH = 984
const CELL_WIDTH = 160
const TEXT_PX = 15

/**
 * Counts each character as a full square, so four characters take 60 px. The spread counts code
 * points, not UTF-16 units.
 */
const textWidth = (text = '') => TEXT_PX * [...text].length
const textWidthOf = ({ label, value }: ListCell) => Math.max(textWidth(label), textWidth(value))
/**
 * A value of 10 characters (150 px) keeps the normal 160 px; one of 11 (165 px) gets 245 px. A
 * long label widens the cell, too.
 */
const cellWidthFor = ({ label, value }: ListCell) =>
  Math.max(textWidth(value) > CELL_WIDTH ? textWidth(value) + 80 : CELL_WIDTH, textWidth(label) + MARGIN)

interface ListedLook {
  plan_title: string
  list_arr: PartGroup[]
  price?: number | string | false
}

/** `look` is the size of the picture above the list. Without it the list starts with its title. */
export function layOutList(list: ListedLook, look?: { width: number; height: number }): ListPicture {
  const commands: ListPicture['commands'] = []
  const addText = (
    text: string,
    x: number,
    baseline: number,
    sizePx = TEXT_PX,
    maxWidth = WIDTH - MARGIN - x,
  ) => commands.push({ kind: 'text', text: text.trim(), x, baseline, sizePx, maxWidth })
  const addRule = (y: number) => commands.push({ kind: 'rule', y })

  // Scaled to the full width: a look of 1600 × 900 becomes 553.5 px high.
  const lookHeight = look ? (WIDTH * look.height) / look.width : 0
  if (look) commands.push({ kind: 'picture', name: 'look', x: 0, y: 0, width: WIDTH, height: lookHeight })
  addText(`个性化定制清单(${list.plan_title})`, MARGIN, lookHeight + 50, 18)
  addRule(lookHeight + 75)

  let y = lookHeight + 80
  for (const group of list.list_arr.filter((entry) => entry.show)) {
    const title = group.title ?? ''
    y += 40
    // The limit of 130 px ends the title at x = 150, before the first column at 160.
    addText(title, MARGIN, y, TEXT_PX, CELL_WIDTH - 1.5 * MARGIN)
    let x = CELL_WIDTH
    // Starts as true, so that a group without choices still gets the height of one row for its
    // title.
    let isRowOpen = true
    const endRow = () => {
      x = CELL_WIDTH
      y += 80
      isRowOpen = false
    }

    for (const choice of (group.child ?? []).filter((child) => child.attr_title3)) {
      const cells = listRow(choice, INTERIOR_LIST)
      // Choices without a color share a row, as long as they fit into the width of the picture.
      const endX =
        x + cells.slice(0, -1).reduce((sum, cell) => sum + cellWidthFor(cell), textWidthOf(cells.at(-1)!))
      // A choice already in the first column stays there, because a new row would give it no more
      // room.
      if (x > CELL_WIDTH && endX > WIDTH - MARGIN) endRow()
      for (const cell of cells) {
        // Breaks a choice that is too wide for one row. At x = 800 a text of 150 px still fits
        // below the limit of 964, one of 165 px doesn't.
        if (x > CELL_WIDTH && x + textWidthOf(cell) > WIDTH - MARGIN) endRow()
        isRowOpen = true
        const { label, value } = cell
        if (label && value) addText(label, x, y - 10)
        addText(value, x, label ? y + 10 : y)
        x += cellWidthFor(cell)
      }
      if (choice.attr_title5) endRow()
    }
    // Otherwise the rule and the price would be drawn over the last row.
    if (isRowOpen) endRow()

    // `y` is now 80 px below the last row. If that is 280, a price stands at 280 with its rule at
    // 300, and the next title follows at 380. Without a price the rule is at 260 and the next
    // title at 320.
    if (hasPrice(group.price)) {
      addText(`${title}价格：￥${group.price}`, MARGIN, y)
      addRule(y + 20)
      y += 60
    } else {
      addRule(y - 20)
    }
  }

  if (hasPrice(list.price)) addText(`参考总价：￥${list.price}`, WIDTH - 300, y + 30, 20)
  const codeSize = WIDTH / 6
  // The total price at `y + 30` lies within this gap, so the scan code keeps its distance with or
  // without it.
  y += 100
  commands.push({
    kind: 'picture',
    name: 'scanCode',
    x: WIDTH - 1.8 * codeSize,
    y,
    width: codeSize,
    height: codeSize,
  })
  addText('微信扫码查看详情', WIDTH - codeSize - 120, y + codeSize + 30, 18)
  // Rounded up, because the scaled look can make `y` fractional and a canvas has whole pixels.
  return { width: WIDTH, height: Math.ceil(y + codeSize + 100), commands }
}
