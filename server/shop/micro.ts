/**
 * Products with which single parts of a car's interior are changed. The id of a product is `part * 100 + n`, of its color
 * `product * 100 + n`, and of a part in a color scheme `scheme * 1000 + part`.
 */
import { carOf } from './cars'
import { colorOf, type PartMaterial, type Look, MATERIALS, type Part, PARTS, subPartKey } from './parts'
import { findScheme } from './plans'

/** Parts that have products, in the order of their picture layers from bottom to top. */
const PART_ORDER = ['mb', 'jd', 'zd', 'bt']
export const MICRO_PARTS: Part[] = PART_ORDER.map((named) => PARTS.find((part) => part.named === named)!)
/** All parts in the order of their layers. Parts without products are below the others. */
export const MICRO_LAYERS: Part[] = [...PARTS.filter((part) => !MICRO_PARTS.includes(part)), ...MICRO_PARTS]
export const microPart = (id: unknown) => MICRO_PARTS.find((part) => part.id === Number(id))

export interface MicroLabel {
  id: number
  title: string
  group_id: number
}
const group = (id: number, title: string, titles: string[]) => ({
  id,
  title,
  labels: titles.map((label, i): MicroLabel => ({ id: id * 10 + i + 1, title: label, group_id: id })),
})
const STYLE = group(71, '款式', ['绗缝', '素面'])
const FABRIC = group(72, '面料', ['NAPPA', '麂皮'])
const FLOOR = group(73, '面层', ['丝圈', '长绒'])
/** Groups of labels that filter a part's products. Steering wheels have none. */
export const LABEL_GROUPS: Record<string, (typeof STYLE)[]> = {
  zd: [STYLE, FABRIC],
  mb: [FABRIC],
  jd: [FLOOR],
}

interface Product {
  n: number
  title: string
  labels: number[]
  /** Material of the part. `inserts` is set if its inserts have another one. */
  material: string
  inserts?: Omit<PartMaterial, 'color'>
  /** Colors of the part and of its inserts. */
  colors: [main: string, insert: string][]
}
const QUILTED = { material: 'mlnappa', pattern: 'linggexian' }
const PAIRS: Product['colors'] = [
  ['jiaotangzong', 'xiangyabai'],
  ['yaoshihei', 'jiuhong'],
  ['xiangyabai', 'wuyelan'],
  ['shimohui', 'luoricheng'],
]
const PRODUCTS: Record<string, Product[]> = {
  zd: [
    {
      n: 1,
      title: '星幕菱格座椅',
      labels: [711, 721],
      material: 'mlnappa',
      inserts: QUILTED,
      colors: PAIRS,
    },
    { n: 2, title: '云端素面座椅', labels: [712, 721], material: 'nappa', colors: PAIRS.slice(1) },
    { n: 3, title: '麂皮运动座椅', labels: [712, 722], material: 'fanmaopi', colors: PAIRS.slice(0, 2) },
  ],
  mb: [
    { n: 1, title: 'NAPPA 门板包覆', labels: [721], material: 'mlnappa', colors: PAIRS },
    { n: 2, title: '麂皮门板包覆', labels: [722], material: 'fanmaopi', colors: PAIRS.slice(0, 3) },
  ],
  jd: [
    {
      n: 1,
      title: '丝圈双层脚垫',
      labels: [731],
      material: 'nappa',
      inserts: { material: 'siquan' },
      colors: [
        ['yaoshihei', 'tanhui'],
        ['mokazong', 'tuose'],
      ],
    },
    {
      n: 2,
      title: '长绒双层脚垫',
      labels: [732],
      material: 'nappa',
      inserts: { material: 'rongmian' },
      colors: [
        ['jiuhong', 'meiguihong'],
        ['yanmaimi', 'mise'],
      ],
    },
  ],
  bt: [{ n: 1, title: '手缝方向盘套', labels: [], material: 'mlnappa', colors: PAIRS }],
}
export const microProducts = (part: Part) =>
  (PRODUCTS[part.named] ?? []).map((product) => ({ ...product, part, id: part.id * 100 + product.n }))
export type MicroProduct = ReturnType<typeof microProducts>[number]
export const microProduct = (id: unknown) => {
  const part = microPart(Math.floor(Number(id) / 100))
  return part && microProducts(part).find((product) => product.id === Number(id))
}

const isInsert = (subPart: string) => /^(?:.x|mc|bm|xb)$/.test(subPart)
/** Look of a product in its color number `n`. Returns undefined if there is no such color. */
export function productLook({ part, material, inserts = { material }, colors }: MicroProduct, n: number) {
  const [main, insert] = colors[n] ?? []
  if (!main || !insert) return undefined
  return Object.fromEntries(
    part.children.map(({ named }): [string, PartMaterial] => [
      subPartKey(part.named, named),
      isInsert(named) ? { ...inserts, color: insert } : { material, color: main },
    ]),
  ) as Look
}

/** Look of one picture layer. The id is that of a product's color, or of a part in a color scheme. */
export function microLook(id: number): Look | undefined {
  const product = microProduct(Math.floor(id / 100))
  if (product) return productLook(product, (id % 100) - 1)
  const part = PARTS.find((entry) => entry.id === id % 1000)
  const scheme = findScheme(Math.floor(id / 1000))
  return part && scheme && lookOfPart(scheme.look, part)
}
/** Reduces a look to one part. */
export const lookOfPart = (look: Look, { named }: Part) =>
  Object.fromEntries(Object.entries(look).filter(([key]) => key.startsWith(`${named}_`))) as Look

export const MICRO_MATERIALS = MATERIALS.filter(({ named }) =>
  ['mlnappa', 'nappa', 'fanmaopi', 'chongkong'].includes(named),
)

/**
 * Look of one accessory, from the name of its picture folder: accessory, material and color, joined with "-". Returns
 * undefined if one of these is unknown.
 */
export function accessoryLook(carId: unknown, productId: unknown, name: string): Look | undefined {
  const [accessory, material = '', color = '', ...rest] = name.split('-')
  const product = microProduct(productId)
  const part = product?.part
  const isKnown = part?.children.some(({ named }) => named === accessory)
  const hasMaterial = MATERIALS.some(({ named }) => named === material)
  if (!carOf(Number(carId)) || !isKnown || !hasMaterial || !colorOf(color) || rest.length) return undefined
  // Quilted inserts stay quilted in every material.
  const pattern = isInsert(accessory!) ? product?.inserts?.pattern : undefined
  return { [subPartKey(part!.named, accessory!)]: { material, color, ...(pattern && { pattern }) } }
}
