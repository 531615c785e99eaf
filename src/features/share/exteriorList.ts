import { colorCardsOf } from '@/features/exterior/products'
import type { ExteriorShareContent, PriceListEntry, ShareProduct } from './content'
import type { EditorList } from './editorLists'
import { type ListCell, listRow } from './listRows'

type Look = Partial<ExteriorShareContent>
type Group = EditorList['groups'][number]

const FILM = 9
const text = (title: unknown) => String(title || '')

/** The color of a product. A custom color replaces the color of the film. */
const colorCell = ({ type_id, color_title }: PriceListEntry, customColor: Look['diy_color']): ListCell =>
  customColor && type_id === FILM
    ? { label: '色值：', value: customColor }
    : color_title
      ? { label: '颜色：', value: color_title }
      : { value: '' }

/** The colors of a color mix, each once. The parts have no names that customers would understand. */
const colorMixRow = ({ is_diyMode, diyMode_arr = [] }: Look, name: string): ListCell[][] =>
  is_diyMode
    ? [
        [
          { value: name },
          { value: [...new Set(diyMode_arr.map(({ diyModeData }) => diyModeData.title))].join(' · ') },
        ],
      ]
    : []

/** One row with the price for each product. With a livery (`is_tz`) the film below it is left out. */
export function priceRows(look: Look): EditorList {
  const { list_title = [], totalPrice, is_tz, diy_color } = look
  const shown = list_title.filter(({ type_id }) => (is_tz ? type_id !== FILM : !!type_id))
  return {
    line: '',
    groups: [
      {
        rows: shown.flatMap((entry) => [
          [
            { value: `· ${text(entry.type_title)}` },
            { label: '品牌：', value: text(entry.brand_title) },
            { label: '材质：', value: text(entry.plan_title) },
            colorCell(entry, diy_color),
            ...(Number(entry.price) > 0 ? [{ label: '价格：', value: `￥${entry.price}` }] : []),
          ],
          ...(entry.type_id === FILM ? colorMixRow(look, '· 拼色') : []),
        ]),
      },
    ],
    total: Number(totalPrice) > 0 ? `参考总价：￥${totalPrice}` : undefined,
  }
}

/** Title of a product's color. */
const cardTitle = (product: ShareProduct, index = 0) => text(colorCardsOf(product)[index]?.title)

/** Name and color of the wheels; only the name if the product has no such color. */
export const hubTitles = ({ hub, hub_color_index }: Look) =>
  hub ? [text(hub.title), cardTitle(hub, hub_color_index)].filter(Boolean) : []

/** Names of the body's film and its color. A custom color replaces the color of the film. */
export const bodyTitles = (look: Look) =>
  [look.plan_title, look.diy_color || look.share_planColor_arr?.[look.share_planColor_index ?? 0]?.title].map(
    text,
  )

const PARTS = [
  ['callipers', '卡钳'],
  ['anterior', '包围'],
  ['tail', '尾翼'],
] as const

const plainRow = (name: string, ...titles: string[]): ListCell[] =>
  [name, ...titles].map((value) => ({ value }))

/**
 * Empty if the car keeps its original paint. Some pages name a look after its livery. That name is left out, because the
 * livery has its own row.
 */
export function bodyRow(look: Look): ListCell[][] {
  const isNamedAfterLivery = look.painting && look.painting.title === look.plan_title
  const titles = bodyTitles(look)
    .slice(isNamedAfterLivery ? 1 : 0)
    .filter(Boolean)
  return titles.length ? [plainRow('车身', ...titles)] : []
}

/** One row for each change of the exterior. */
export const exteriorRows = (look: Look): ListCell[][] => [
  ...bodyRow(look),
  ...colorMixRow(look, '拼色'),
  ...(look.painting ? [plainRow('涂装', text(look.painting.title))] : []),
  ...(look.hub ? [plainRow('轮毂', ...hubTitles(look))] : []),
  ...PARTS.flatMap(([part, name]) => {
    const product = look[part]
    return product ? [plainRow(name, text(product.title))] : []
  }),
]

/** The exterior rows with a title. Film and custom color are joined into one text. */
export function exteriorGroup(look: Look): Group {
  const rows = exteriorRows(look)
  if (look.diy_color) {
    const [name, ...titles] = rows[0]!.map(({ value }) => value)
    rows[0] = plainRow(`${name} ${titles.join('  ')}`)
  }
  return { title: '外观', rows }
}

/** The parts of the interior. Empty if the customer only changed the exterior. */
export function interiorGroups({ content_interior, interior_plan_title }: Look): Group[] {
  if (!content_interior?.list_arr) return []
  return [
    { title: `内饰(${text(interior_plan_title)})`, rows: [] },
    ...content_interior.list_arr
      .filter(({ child }) => child?.length)
      .map(({ title, child }) => ({
        title,
        rows: child!.map((choice) => listRow(choice, { cells: ['materialIfAny', 'texture', 'color'] })),
      })),
  ]
}
