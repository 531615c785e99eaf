import type { PartChoice } from './content'

/** One cell of a configuration list: a small label over a value. The first cell of a row names the part alone. */
export interface ListCell {
  label?: string
  value: string
}

const text = (title: string | undefined) => title ?? ''
const named = (choice: PartChoice, word: string, title: string | undefined): ListCell => ({
  label: `${text(choice.attr_title3)}${word}：`,
  value: text(title),
})

/** What a cell shows, or nothing when a choice of this kind has no such cell. */
const CELLS = {
  /** Only the bottom layer of a floor mat has a texture of its own. */
  texture: (choice: PartChoice) => choice.attr_name3 === 'dc' && named(choice, '纹理', choice.attr_title7),
  material: (choice: PartChoice) => named(choice, '材质', choice.attr_title4),
  colour: (choice: PartChoice) => !!choice.attr_title5 && named(choice, '颜色', choice.attr_title5),
}

/** Which cells a reader shows after the part's name, in its order. */
type ListStyle = readonly (keyof typeof CELLS)[]

export const INTERIOR_LIST: ListStyle = ['texture', 'material', 'colour']

export function listRow(choice: PartChoice, style: ListStyle): ListCell[] {
  const cells = style.map((kind) => CELLS[kind](choice)).filter((cell) => cell !== false)
  return [{ value: text(choice.attr_title3) }, ...cells]
}
