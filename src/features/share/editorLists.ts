import { hasPrice, sumPrices } from '@/net/price'
import { type EditorShareContent, KitType, type PartChoice, type PartGroup } from './content'
import { type ListCell, listRow, type ListStyle } from './listRows'

/** The texts of a configuration list. */
export interface EditorList {
  /** Name of the product line. */
  line: string
  groups: { title?: string; rows: ListCell[][] }[]
  total?: string
}

/** One way to show a configuration list. The variants differ in texts, cells and totals. */
interface ListVariant {
  /** Names of the product lines, by `KitType`. */
  lines: readonly string[]
  style: (type: KitType, look: EditorShareContent) => ListStyle
  /** Each row starts with the product line's name, followed by the part's name. */
  hasLineInRows?: boolean
  trunk: (look: EditorShareContent, line: string) => ListCell[]
  total: (look: EditorShareContent, type: KitType) => string | false
}

const UNPRICED = '价格未定'
const floor = KitType.floor
const choicesOf = ({ list_arr }: EditorShareContent) =>
  list_arr.filter((entry): entry is PartChoice => !!entry && typeof entry === 'object')

/** Returns the total price, or "价格未定" if a part has no price yet. A price of "0.00" also means "not yet". */
export function totalOrUnpriced(look: EditorShareContent) {
  const prices = choicesOf(look).map(({ price }) => price)
  return prices.length > 0 && prices.every((price) => Number(price) > 0) ? sumPrices(prices) : UNPRICED
}

const trunkCells = ({ bx_title, plan_title, color_title }: EditorShareContent) => [
  { label: '版型：', value: bx_title ?? '' },
  { label: '方案：', value: plan_title },
  { label: '颜色：', value: color_title ?? '' },
]

const firstGeneration: Pick<ListVariant, 'style' | 'trunk'> = {
  style: (type) => ({
    cells:
      type === KitType.wholeInterior
        ? ['material', 'texture', 'color']
        : type === floor
          ? ['material', 'textureColumn', 'color', 'price']
          : ['material', 'color', 'price'],
  }),
  trunk: trunkCells,
}

export const LIST_VARIANTS = {
  /** The stored picture of first-generation editors. */
  stored: {
    ...firstGeneration,
    lines: ['座垫', '脚垫', '把套', '整体车居', 'vr内饰', '尾箱垫'],
    total: ({ price }) => Number(price) > 0 && `参考价：￥${price}`,
  },
  /** The preview in first-generation editors. */
  preview: {
    ...firstGeneration,
    lines: ['座垫', '脚垫', '把套', '内饰', '内饰', '尾箱垫'],
    total: ({ price, type }) => Number(price) > 0 && `${type === 'plan' ? '方案价' : '参考价'}：￥${price}`,
  },
  /** `stored2` and `preview2`: the same for second-generation editors. */
  stored2: {
    lines: [],
    style: (type, look) => ({
      cells: [
        'materialOrShape',
        'pattern',
        'texture',
        'color',
        ...(type === floor && look.type === 'diy' ? (['priceOrUnpriced'] as const) : []),
      ],
    }),
    trunk: ({ bx_title, plan_title, color_title }) => [
      { value: `${bx_title ?? ''} ${plan_title}`.trim() },
      { value: color_title ?? '' },
    ],
    total(look, type) {
      if (type !== floor || look.type === 'plan') return hasPrice(look.price) && `清单总价：￥${look.price}`
      return Number(look.price) > 0 && `清单总价：￥${totalOrUnpriced(look)}`
    },
  },
  preview2: {
    lines: ['坐垫', '脚垫', '把套', '内饰', 'vr内饰', '尾箱垫'],
    hasLineInRows: true,
    style: () => ({
      cells: ['texture', 'material', 'color', 'priceColumn', 'noTextureColumn'],
      hasBareLabels: true,
    }),
    trunk: (look, line) => [
      { value: line },
      ...trunkCells(look).map(({ label, value }) => ({ label: label.slice(0, -1), value })),
      ...(hasPrice(look.price) ? [{ label: '价格', value: `￥${look.price}` }] : []),
    ],
    total(look, type) {
      if (look.type !== 'diy') return false
      if (type !== floor) return hasPrice(look.price) && `清单总价：￥${look.price}`
      // The parts can have prices although the plan's price is "0.00".
      return !!look.price && `清单总价：￥${totalOrUnpriced(look)}`
    },
  },
} satisfies Record<string, ListVariant>

export function editorList(
  look: EditorShareContent,
  type: KitType,
  variant: keyof typeof LIST_VARIANTS,
): EditorList {
  const { lines, style, trunk, total, hasLineInRows }: ListVariant = LIST_VARIANTS[variant]
  const line = lines[type] ?? ''
  const list = { line, total: total(look, type) || undefined }
  if (type === KitType.trunk) return { ...list, groups: [{ rows: [trunk(look, line)] }] }

  const cells = style(type, look)
  const choices = choicesOf(look)
  if (type !== KitType.wholeInterior) {
    const rows = choices.map((choice) => listRow(choice, cells, hasLineInRows ? line : ''))
    return { ...list, groups: [{ rows }] }
  }
  const groups = (choices as PartGroup[])
    .filter(({ child }) => child?.length)
    .map(({ title, child = [] }) => ({
      title,
      rows: child.map((choice) => listRow(choice, cells, title ?? '')),
    }))
  return { ...list, groups }
}
