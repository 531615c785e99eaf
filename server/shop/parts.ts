/*
 * Three tables refer to each other by name: a sub-part lists the materials it accepts, a material
 * names its palette, and a palette holds systems of colors. A choice for a part is stored as a
 * `PartMaterial`, which has names only; `materialOf` and `colorOf` turn these into full records,
 * and `colorsOf` gives the colors that suit a material. The lookup maps and `SUB_PARTS` are
 * computed once when the module loads, so they have to come after the tables, and entries added to
 * a table later wouldn't show up in them.
 */
import type { MaterialLevel } from '../../src/net/attributeTypes'

/**
 * Parts that can be changed, with their sub-parts, materials and colors. Both the records and the drawn pictures are based
 * on these tables. Values of `named` must not contain "-", because it separates them in the names of layer folders.
 */

/** How a surface is drawn: grain, stitching and gloss. */
export type Finish =
  'nappa' | 'grain' | 'perforated' | 'suede' | 'velvet' | 'carbon' | 'wood' | 'loop' | 'rubber' | 'quilted'

export interface Color {
  id: number
  named: string
  title: string
  hex: string
}
export interface ColorSystem {
  id: number
  title: string
  colors: Color[]
}

/**
 * Color ids follow from the position of the row: 'shimohui' is the second row of system 31, so it
 * gets 31 * 100 + 1 + 1 = 3102. Append new colors at the end, because inserting or reordering rows
 * gives existing colors other ids. A system has room for 99 colors; the hundredth would get an id
 * of the form that belongs to the next system.
 */
const system = (
  id: number,
  title: string,
  rows: [named: string, title: string, hex: string][],
): ColorSystem => ({
  id,
  title,
  colors: rows.map(([named, name, hex], i) => ({ id: id * 100 + i + 1, named, title: name, hex })),
})

/**
 * Color names must be unique across all palettes, since `colorOf` looks them up without knowing
 * the material. The ending "mu" has a meaning too: packages.ts switches a part to the material
 * 'muwen' if its color name ends that way, so a color outside the wood palette must not use it.
 */
const PALETTES = {
  leather: [
    system(31, '黑灰系', [
      ['yaoshihei', '曜石黑', '#1d1d1f'],
      ['shimohui', '石墨灰', '#3b3d41'],
      ['yanbanhui', '岩板灰', '#62656a'],
      ['yueyinghui', '月影灰', '#94979a'],
    ]),
    system(32, '棕色系', [
      ['jiaotangzong', '焦糖棕', '#8c5330'],
      ['maanzong', '马鞍棕', '#6b3d25'],
      ['mokazong', '摩卡棕', '#4b342a'],
      ['hupozong', '琥珀棕', '#a86f3c'],
    ]),
    system(33, '红橙系', [
      ['jiuhong', '酒红', '#561a22'],
      ['chixiahong', '赤霞红', '#8b2022'],
      ['luoricheng', '落日橙', '#b55a24'],
    ]),
    system(34, '米白系', [
      ['xiangyabai', '象牙白', '#d8d0c0'],
      ['yanmaimi', '燕麦米', '#bfae94'],
      ['yunwubai', '云雾白', '#dddad4'],
      ['naichahe', '奶茶褐', '#a58c74'],
    ]),
    system(35, '蓝绿系', [
      ['wuyelan', '午夜蓝', '#1f2c47'],
      ['wumailan', '雾霾蓝', '#5d7186'],
      ['songzhenlv', '松针绿', '#2c4337'],
    ]),
  ],
  carbon: [
    system(41, '碳纤系', [
      ['lianghei', '亮黑碳纤', '#1b1c1e'],
      ['yinhui', '银灰碳纤', '#6a6d72'],
      ['anhong', '暗红碳纤', '#4c1518'],
    ]),
  ],
  wood: [
    system(42, '木纹系', [
      ['hutaomu', '胡桃木', '#5a3a25'],
      ['heitanmu', '黑檀木', '#2b211c'],
      ['baifengmu', '白枫木', '#a98f70'],
    ]),
  ],
  floor: [
    system(51, '深色系', [
      ['shenkonghei', '深空黑', '#2b2b2d'],
      ['tanhui', '炭灰', '#4c4d50'],
      ['kekezong', '可可棕', '#46342a'],
    ]),
    system(52, '暖色系', [
      ['tuose', '驼色', '#927455'],
      ['mise', '米色', '#b3a387'],
      ['meiguihong', '玫瑰红', '#571d25'],
    ]),
  ],
} satisfies Record<string, ColorSystem[]>

/**
 * `satisfies` above checks the table but keeps its keys, so this is the union of the four palette
 * names and a material can't refer to a missing one.
 */
type Palette = keyof typeof PALETTES

export interface Material {
  id: number
  named: string
  title: string
  finish: Finish
  palette: Palette
}

/**
 * `satisfies` reports a misspelled finish or palette here. Names in the lists of the sub-parts are
 * plain strings, though, so a material that is missing from this table only shows when
 * `materialOf` returns undefined.
 */
export const MATERIALS = [
  { id: 15, named: 'mlnappa', title: '沐岚NAPPA', finish: 'nappa', palette: 'leather' },
  { id: 1328, named: 'gqrong', title: '高清绒', finish: 'velvet', palette: 'leather' },
  { id: 2372, named: 'nappa', title: 'NAPPA头层皮', finish: 'grain', palette: 'leather' },
  { id: 2371, named: 'chaoxian', title: '超纤皮', finish: 'grain', palette: 'leather' },
  { id: 2308, named: 'fanmaopi', title: '翻毛皮', finish: 'suede', palette: 'leather' },
  { id: 2496, named: 'chongkong', title: '冲孔透气皮', finish: 'perforated', palette: 'leather' },
  { id: 2601, named: 'tanxian', title: '碳纤纹', finish: 'carbon', palette: 'carbon' },
  { id: 2602, named: 'muwen', title: '实木纹', finish: 'wood', palette: 'wood' },
  { id: 231, named: 'yuanchewen', title: '原车纹', finish: 'rubber', palette: 'floor' },
  { id: 232, named: 'siquan', title: '丝圈', finish: 'loop', palette: 'floor' },
  { id: 233, named: 'rongmian', title: '长绒面', finish: 'velvet', palette: 'floor' },
  { id: 241, named: 'lingwen', title: '菱格纹', finish: 'quilted', palette: 'leather' },
  { id: 242, named: 'lizhiwen', title: '荔枝纹', finish: 'grain', palette: 'leather' },
] as const satisfies Material[]

/**
 * A leather palette isn't enough to be in this list: 'lingwen' and 'lizhiwen' have one as well,
 * but are offered just for the bottom layer of the mats.
 */
const LEATHERS = ['mlnappa', 'gqrong', 'nappa', 'chaoxian', 'fanmaopi', 'chongkong']
/**
 * Mixes three palettes, so for these parts a change of material can make the current color
 * unavailable: 'nappa' has the systems 31 to 35, 'tanxian' has 41 and 'muwen' has 42.
 */
const TRIMS = [...LEATHERS, 'tanxian', 'muwen']
const CARPETS = ['siquan', 'rongmian', 'yuanchewen']

/** A stitching pattern. Customers choose it before the material. */
export interface Pattern {
  id: number
  named: string
  title: string
  finish: Finish
}
export const PATTERNS: Pattern[] = [{ id: 61, named: 'linggexian', title: '菱格绗缝', finish: 'quilted' }]

export interface SubPart {
  /** Id of the attribute. It isn't unique: dashboard and door panels share the attribute "上部". */
  id: number
  named: string
  title: string
  /**
   * Attribute level that the material is stored at. packageRecords.ts builds field names from it:
   * with 4, the material's title replaces the default `attr_title4`; with 7, as for the bottom
   * layer of the mats, it goes to `attr_title7` and the default stays.
   */
  next_attr_type_id: MaterialLevel
  materials: string[]
  patterns?: Pattern[]
  group?: string
}
export interface Part {
  id: number
  named: string
  title: string
  children: SubPart[]
}

/**
 * Each row takes two consecutive ids, so the calls have to be two apart: `seatRow(303, 'e', …)`
 * gives 303 'ez' and 304 'ex', and the third row starts at 305. Just the inner part offers
 * stitching patterns. The second and the third row are passed the same `group`.
 */
const seatRow = (id: number, letter: string, row: string, group: string): SubPart[] => [
  { id, named: `${letter}z`, title: `${row}主体`, next_attr_type_id: 4, materials: LEATHERS, group },
  {
    id: id + 1,
    named: `${letter}x`,
    title: `${row}内芯`,
    next_attr_type_id: 4,
    materials: LEATHERS,
    patterns: PATTERNS,
    group,
  },
]
/**
 * This object and the next two are shared by dashboard and doors, so an edit changes both. Their
 * ids and names identify a sub-part only together with its part: 'ybt_sb' and 'mb_sb' both have
 * the id 321. packages.ts gets distinct ids with `part.id * 1000 + id`, here 204321 and 205321.
 */
const upper: SubPart = { id: 321, named: 'sb', title: '上部', next_attr_type_id: 4, materials: LEATHERS }
const lower: SubPart = { id: 322, named: 'xb', title: '下部', next_attr_type_id: 4, materials: LEATHERS }
const trim: SubPart = { id: 323, named: 'sp', title: '饰板', next_attr_type_id: 4, materials: TRIMS }

/**
 * The order of parts and children carries over to `SUB_PARTS`, and so to the picture layers.
 * packages.ts looks up five of the parts by name and expects to find them, so renaming 'jd', 'bt',
 * 'ybt', 'mb' or 'wxd' breaks it on loading.
 */
export const PARTS: Part[] = [
  {
    id: 201,
    named: 'zd',
    title: '座椅',
    children: [
      ...seatRow(301, 'q', '前排', '前排座椅'),
      ...seatRow(303, 'e', '二排', '后排座椅'),
      ...seatRow(305, 's', '三排', '后排座椅'),
    ],
  },
  {
    id: 202,
    named: 'jd',
    title: '脚垫',
    children: [
      { id: 341, named: 'dc', title: '底层', next_attr_type_id: 7, materials: ['lingwen', 'lizhiwen'] },
      { id: 342, named: 'mc', title: '面层', next_attr_type_id: 4, materials: CARPETS },
      { id: 343, named: 'bb', title: '包边', next_attr_type_id: 4, materials: ['mlnappa', 'nappa'] },
    ],
  },
  {
    id: 203,
    named: 'bt',
    title: '方向盘',
    children: [
      { id: 311, named: 'am', title: 'A面', next_attr_type_id: 4, materials: TRIMS },
      { id: 312, named: 'bm', title: 'B面', next_attr_type_id: 4, materials: TRIMS },
    ],
  },
  { id: 204, named: 'ybt', title: '仪表台', children: [upper, lower, trim] },
  {
    id: 205,
    named: 'mb',
    title: '门板',
    children: [
      upper,
      lower,
      trim,
      { id: 324, named: 'fs', title: '扶手', next_attr_type_id: 4, materials: LEATHERS },
    ],
  },
  {
    id: 206,
    named: 'zk',
    title: '中控',
    children: [{ id: 331, named: 'fsx', title: '扶手箱', next_attr_type_id: 4, materials: LEATHERS }],
  },
  {
    id: 207,
    named: 'wxd',
    title: '尾箱垫',
    children: [
      { id: 351, named: 'wd', title: '底面', next_attr_type_id: 4, materials: ['nappa', 'mlnappa'] },
    ],
  },
]

/** Names of part and sub-part, such as "zd_qz". The engine uses the same keys for its layers. */
export type SubPartKey = `${string}_${string}`
export const subPartKey = (part: string, subPart: string): SubPartKey => `${part}_${subPart}`

/** All sub-parts, in the order of their picture layers. */
export const SUB_PARTS: { key: SubPartKey; part: Part; subPart: SubPart }[] = PARTS.flatMap((part) =>
  part.children.map((subPart) => ({ key: subPartKey(part.named, subPart.named), part, subPart })),
)

/**
 * The explicit type widens the literal names of `MATERIALS` to string, so that any name can be
 * looked up.
 */
const materialByName = new Map<string, Material>(MATERIALS.map((material) => [material.named, material]))
export const materialOf = (named: string) => materialByName.get(named)
/**
 * For example, 'siquan' has the palette 'floor', which gives the systems 51 and 52.
 */
export const colorsOf = (material: Material): ColorSystem[] => PALETTES[material.palette]
export const allSystems: ColorSystem[] = Object.values(PALETTES).flat()
/**
 * If two colors had the same name, the later one would silently replace the earlier one here.
 */
const colorByNamed = new Map(
  allSystems.flatMap((s) => s.colors.map((color) => [color.named, color] as const)),
)
export const colorOf = (named: string) => colorByNamed.get(named)

/** Material, color and stitching pattern of one part. */
export interface PartMaterial {
  /**
   * Names, not ids. Nothing checks that the color belongs to the palette of the material, so
   * tables that combine them have to take care of it.
   */
  material: string
  color: string
  pattern?: string
}
/** Material and color of each changed sub-part. The others stay as built. */
export type Look = Partial<Record<SubPartKey, PartMaterial>>
