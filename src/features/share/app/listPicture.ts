import type { PartGroup } from '../content'
import { INTERIOR_LIST, type ListCell, listRow } from '../listRows'
import { type ListPicture, MARGIN } from './drawCommands'

const WIDTH = 984
const CELL = 160
const CHAR = 15

const textWidth = (text = '') => CHAR * [...text].length
const widthOf = ({ label, value }: ListCell) => Math.max(textWidth(label), textWidth(value))
/** From one cell to the next. */
const step = ({ label, value }: ListCell) =>
  Math.max(textWidth(value) > CELL ? textWidth(value) + 80 : CELL, textWidth(label) + MARGIN)

interface Listed {
  plan_title: string
  list_arr: PartGroup[]
  price?: number | string | false
}

/** Without a `look` the list begins with its title. */
export function layOutList(list: Listed, look?: { width: number; height: number }): ListPicture {
  const commands: ListPicture['commands'] = []
  const write = (text: string, x: number, baseline: number, sizePx = CHAR, room = WIDTH - MARGIN - x) =>
    commands.push({ kind: 'text', text: text.trim(), x, baseline, sizePx, room })
  const rule = (y: number) => commands.push({ kind: 'rule', y })

  const lookHeight = look ? (WIDTH * look.height) / look.width : 0
  if (look) commands.push({ kind: 'picture', name: 'look', x: 0, y: 0, width: WIDTH, height: lookHeight })
  write(`个性化定制清单(${list.plan_title})`, MARGIN, lookHeight + 50, 18)
  rule(lookHeight + 75)

  let y = lookHeight + 80
  for (const group of list.list_arr.filter((entry) => entry.show)) {
    const title = group.title ?? ''
    y += 40
    write(title, MARGIN, y, CHAR, CELL - 1.5 * MARGIN)
    let x = CELL
    let rowOpen = true
    const endRow = () => {
      x = CELL
      y += 80
      rowOpen = false
    }

    for (const choice of (group.child ?? []).filter((child) => child.attr_title3)) {
      const cells = listRow(choice, INTERIOR_LIST)
      // Choices without a colour share a row, as long as they fit: the rest would be lost beyond the picture's edge.
      const end = x + cells.slice(0, -1).reduce((sum, cell) => sum + step(cell), widthOf(cells.at(-1)!))
      if (x > CELL && end > WIDTH - MARGIN) endRow()
      for (const cell of cells) {
        if (x > CELL && x + widthOf(cell) > WIDTH - MARGIN) endRow()
        rowOpen = true
        const { label, value } = cell
        if (label && value) write(label, x, y - 10)
        write(value, x, label ? y + 10 : y)
        x += step(cell)
      }
      if (choice.attr_title5) endRow()
    }
    // The rule and the price would otherwise run through the last row.
    if (rowOpen) endRow()

    if (group.price) {
      write(`${title}价格：￥${group.price}`, MARGIN, y)
      rule(y + 20)
      y += 60
    } else {
      rule(y - 20)
    }
  }

  if (list.price) write(`参考总价：￥${list.price}`, WIDTH - 300, y + 30, 20)
  const side = WIDTH / 6
  y += 100
  commands.push({ kind: 'picture', name: 'scanCode', x: WIDTH - 1.8 * side, y, width: side, height: side })
  write('微信扫码查看详情', WIDTH - side - 120, y + side + 30, 18)
  return { width: WIDTH, height: Math.ceil(y + side + 100), commands }
}
