import type { PartChoice } from './content'

/** One cell of a configuration list: a small label over a value. The first cell of a row names the part alone. */
export interface ListCell {
  label?: string
  value: string
}

const GAP = 'gap'
type Cell = readonly [word: string, title: unknown] | typeof GAP | false

/** Only the bottom layer of a floor mat has a texture of its own. */
const isBottom = ({ attr_name3 }: PartChoice) => attr_name3 === 'dc'
const priceOf = ({ price }: PartChoice): Cell => !!price && ['价格', `￥${price}`]

/** What a cell shows: a gap keeps the columns of a table in line, `false` leaves the cell out. */
const CELLS = {
  texture: (choice) => isBottom(choice) && ['纹理', choice.attr_title7],
  textureColumn: (choice) => (isBottom(choice) ? ['纹理', choice.attr_title7] : GAP),
  noTextureColumn: (choice) => !isBottom(choice) && GAP,
  material: (choice) => ['材质', choice.attr_title4],
  materialIfAny: ({ attr_title4 }) => !!attr_title4 && ['材质', attr_title4],
  /** A high side comes in shapes. */
  materialOrShape: ({ attr_name3, attr_title4 }) =>
    !!attr_title4 && [attr_name3 === 'gb' ? '样式' : '材质', attr_title4],
  /** Of an inlay. */
  pattern: ({ attr_name3, attr_title6 }) => attr_name3 === 'pk' && ['样式', attr_title6],
  color: (choice) => ['颜色', choice.attr_title5],
  colorIfAny: ({ attr_title5 }) => !!attr_title5 && ['颜色', attr_title5],
  price: priceOf,
  priceColumn: (choice) => priceOf(choice) || GAP,
  priceOrOpen: ({ price }) => !!price && ['价格', Number(price) > 0 ? `￥${price}` : '￥价格未定'],
} satisfies Record<string, (choice: PartChoice) => Cell>

/** Which cells a reader shows after the part's name, in its order. */
export interface ListStyle {
  cells: readonly (keyof typeof CELLS)[]
  /** Labels say "材质" in place of "前排主体材质：". */
  hasBareLabels?: boolean
}

export const INTERIOR_LIST: ListStyle = { cells: ['texture', 'materialIfAny', 'colorIfAny'] }

const text = (title: unknown) => String(title ?? '').trim()

/** `prefix` stands before the part's name, such as the product line's. */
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
