import { hasPrice } from '@/net/price'
import type { PartChoice } from './content'

/** One cell of a configuration list: a small label over a value. The first cell of a row only has the part's name. */
export interface ListCell {
  label?: string
  value: string
}

const GAP = 'gap'
type Cell = readonly [label: string, value: unknown] | typeof GAP | false

/** Only the bottom layer of a floor mat has a texture of its own. */
const isBottom = ({ attr_name3 }: PartChoice) => attr_name3 === 'dc'
const priceOf = ({ price }: PartChoice): Cell => hasPrice(price) && ['价格', `￥${price}`]

/** The kinds of cells. `GAP` is an empty cell that keeps the columns aligned; `false` leaves the cell out. */
const CELLS = {
  texture: (choice) => isBottom(choice) && ['纹理', choice.attr_title7],
  textureColumn: (choice) => (isBottom(choice) ? ['纹理', choice.attr_title7] : GAP),
  noTextureColumn: (choice) => !isBottom(choice) && GAP,
  material: (choice) => ['材质', choice.attr_title4],
  materialIfAny: ({ attr_title4 }) => !!attr_title4 && ['材质', attr_title4],
  /** High mat edges ("gb") have a shape instead of a material. */
  materialOrShape: ({ attr_name3, attr_title4 }) =>
    !!attr_title4 && [attr_name3 === 'gb' ? '样式' : '材质', attr_title4],
  /** Only inlays ("pk") have a pattern. */
  pattern: ({ attr_name3, attr_title6 }) => attr_name3 === 'pk' && ['样式', attr_title6],
  color: (choice) => ['颜色', choice.attr_title5],
  colorIfAny: ({ attr_title5 }) => !!attr_title5 && ['颜色', attr_title5],
  price: priceOf,
  priceColumn: (choice) => priceOf(choice) || GAP,
  priceOrUnpriced: ({ price }) => !!price && ['价格', Number(price) > 0 ? `￥${price}` : '￥价格未定'],
} satisfies Record<string, (choice: PartChoice) => Cell>

/** The cells that follow the part's name, in this order. */
export interface ListStyle {
  cells: readonly (keyof typeof CELLS)[]
  /** Labels are "材质" instead of "前排主体材质：". */
  hasBareLabels?: boolean
}

export const INTERIOR_LIST: ListStyle = { cells: ['texture', 'materialIfAny', 'colorIfAny'] }

const text = (title: unknown) => String(title ?? '').trim()

/** `prefix` is put before the part's name, for example the name of the product line. */
export function listRow(
  choice: PartChoice,
  { cells, hasBareLabels }: ListStyle,
  prefix = '',
): [ListCell, ...ListCell[]] {
  const part = text(choice.attr_title3)
  const shown = cells.map((kind): Cell => CELLS[kind](choice)).filter((cell) => cell !== false)
  return [
    { value: prefix + part },
    ...shown.map((cell) =>
      cell === GAP
        ? { value: '' }
        : { label: hasBareLabels ? cell[0] : `${part}${cell[0]}：`, value: text(cell[1]) },
    ),
  ]
}
