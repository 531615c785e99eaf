/** Interior plans with their color zones, schemes and plan lists. Business vans have more plans than other cars. */
import { offer, type Offer, type Row } from './offers'
import { type Look, SUB_PARTS, type SubPartKey } from './parts'

/** 1: main color, 2: second color, 8: seats of the first and last row, 9: seats of the second row, 3: trims, 4: mats. */
type ZoneType = 1 | 2 | 3 | 4 | 8 | 9
/**
 * A set of zones should list each sub-part once at most, otherwise two zones would set the same
 * part. The key type accepts any two words joined by "_", so a misspelled part compiles.
 */
export interface Zone {
  type: ZoneType
  title: string
  level: number
  /** Material of each sub-part in the zone. */
  materials: Partial<Record<SubPartKey, string>>
  /** Ids of the available color systems. The app shows their titles if `isGrouped` is set. */
  systems: number[]
  isGrouped: boolean
}

/**
 * Gives all listed sub-parts the same material and offers every leather system. `leather(9, '座椅',
 * 1, ['zd_ez', 'zd_ex'])` has the materials `{ zd_ez: 'mlnappa', zd_ex: 'mlnappa' }`.
 */
const leather = (
  type: ZoneType,
  title: string,
  level: number,
  subParts: SubPartKey[],
  material = 'mlnappa',
): Zone => ({
  type,
  title,
  level,
  materials: Object.fromEntries(subParts.map((key) => [key, material])),
  systems: [31, 32, 33, 34, 35],
  isGrouped: true,
})
/**
 * The order of this array decides which zone each color of a scheme belongs to. It follows neither
 * `type` (1, 2, 9, 8, 3, 4) nor `level` (3, 2, 1, 4, 5, 6), so sorting it would recolor every
 * scheme that uses it. The zones cover all sub-parts except the trunk mat.
 */
const TWO_TONE: Zone[] = [
  leather(1, '主色', 3, ['ybt_sb', 'mb_sb', 'zk_fsx', 'bt_am']),
  leather(2, '辅色', 2, ['ybt_xb', 'mb_xb', 'mb_fs', 'bt_bm']),
  leather(9, '座椅', 1, ['zd_ez', 'zd_ex']),
  leather(8, '前后排座椅', 4, ['zd_qz', 'zd_qx', 'zd_sz', 'zd_sx']),
  {
    type: 3,
    title: '饰板',
    level: 5,
    materials: { ybt_sp: 'tanxian', mb_sp: 'tanxian' },
    systems: [41, 42],
    isGrouped: false,
  },
  {
    type: 4,
    title: '脚垫',
    level: 6,
    materials: { jd_dc: 'lingwen', jd_mc: 'siquan', jd_bb: 'mlnappa' },
    systems: [51, 52],
    isGrouped: false,
  },
]
/**
 * Leaves 16 of the 20 sub-parts. A new sub-part of seats, dashboard, doors, console or steering
 * wheel joins the single-color plan by itself, so it must accept 'nappa'.
 */
const withoutMats = SUB_PARTS.filter(({ part }) => part.named !== 'jd' && part.named !== 'wxd')
const ONE_TONE = [
  leather(
    1,
    '整车颜色',
    1,
    withoutMats.map(({ key }) => key),
    'nappa',
  ),
]

interface PlanList {
  title: string
  rows: [part: string, what: string, count: string][]
}
/** A scheme's `spec` lists the colors of the zones, in the order of `zones`. Without zones it is a look. */
export interface PlanOffer extends Offer<string | Look> {
  /**
   * Tells how to read `spec`: color names separated by spaces if set, a look if not. The types
   * don't link the two, so a table that mixes them up still compiles.
   */
  zones?: Zone[]
  planLists?: PlanList[]
}
/**
 * `color` must be a leather color and `trim` a carbon one, because the materials are fixed. With
 * 'jiuhong' and 'anhong', the lower dashboard, lower doors and armrest box become red suede and
 * the trims red carbon, while the upper dashboard stays black.
 */
const dashboardIn = (color: string, trim: string): Look => ({
  ybt_sb: { material: 'fanmaopi', color: 'yaoshihei' },
  ybt_xb: { material: 'fanmaopi', color },
  ybt_sp: { material: 'tanxian', color: trim },
  mb_xb: { material: 'fanmaopi', color },
  mb_sp: { material: 'tanxian', color: trim },
  zk_fsx: { material: 'fanmaopi', color },
  bt_am: { material: 'fanmaopi', color: 'yaoshihei' },
  bt_bm: { material: 'tanxian', color: trim },
})
/**
 * The arguments come from different palettes: `top` is a floor color for the carpet, `edge` a
 * leather color for the other three parts. Both are strings, so swapping them isn't noticed.
 */
const floorIn = (top: string, edge: string): Look => ({
  jd_dc: { material: 'lingwen', color: edge },
  jd_mc: { material: 'siquan', color: top },
  jd_bb: { material: 'mlnappa', color: edge },
  wxd_wd: { material: 'nappa', color: edge },
})

/**
 * Plans with the same zones share one array, so it must not be changed for a single plan.
 */
const zonedOffer = (zones: Zone[], ...row: Row<string | Look>): PlanOffer => ({ ...offer(...row), zones })

/**
 * Six colors per scheme, one for each zone of `TWO_TONE`. In the first, 'yaoshihei' is the main
 * color, 'jiaotangzong' covers the second color and both seat zones, 'hutaomu' is for the trims
 * and 'shenkonghei' for the mats. Scheme ids depend on the position, so add new ones at the end.
 */
const LUXURY = zonedOffer(TWO_TONE, 1, 'xingmu', '星幕 NAPPA全包', 18800, [
  ['焦糖棕 · 曜石黑', 'yaoshihei jiaotangzong jiaotangzong jiaotangzong hutaomu shenkonghei'],
  ['酒红 · 曜石黑', 'yaoshihei jiuhong jiuhong jiuhong lianghei shenkonghei'],
  ['象牙白 · 午夜蓝', 'wuyelan xiangyabai xiangyabai xiangyabai yinhui tanhui'],
  ['落日橙 · 石墨灰', 'shimohui luoricheng luoricheng luoricheng lianghei tanhui'],
  ['松针绿 · 燕麦米', 'songzhenlv yanmaimi yanmaimi songzhenlv heitanmu kekezong'],
  ['云雾白 · 新品预告', 'yueyinghui yunwubai yunwubai yunwubai baifengmu tuose', 'planned'],
])
const SPORT = zonedOffer(TWO_TONE, 2, 'jifeng', '疾风 运动双拼', 15800, [
  ['赤霞红 · 赛道', 'yaoshihei yaoshihei chixiahong chixiahong anhong shenkonghei'],
  ['雾霾蓝 · 都市', 'shimohui wumailan wumailan wumailan yinhui tanhui'],
])
/**
 * `ONE_TONE` has a single zone, so one color name is the whole `spec`.
 */
const SINGLE = zonedOffer(ONE_TONE, 3, 'chunse', '纯色 NAPPA焕新', 12800, [
  ['奶茶褐', 'naichahe'],
  ['岩板灰', 'yanbanhui'],
  ['摩卡棕', 'mokazong'],
])
const TOUCH: PlanOffer = {
  ...offer(4, 'weigai', '翻毛皮微改套装', 3980, [
    ['石墨灰翻毛', dashboardIn('shimohui', 'lianghei')],
    ['酒红翻毛', dashboardIn('jiuhong', 'anhong')],
  ]),
  planLists: [
    {
      title: '翻毛皮',
      rows: [
        ['仪表台', '进口翻毛皮包覆，同色缝线', '1 套'],
        ['门板中段', '进口翻毛皮包覆', '4 片'],
        ['扶手箱', '翻毛皮 + 5 mm 海绵', '1 件'],
        ['方向盘', '翻毛皮手缝', '1 件'],
      ],
    },
    {
      title: '超纤皮',
      rows: [
        ['仪表台', '超纤皮包覆，双针明线', '1 套'],
        ['门板中段', '超纤皮包覆', '4 片'],
        ['扶手箱', '超纤皮 + 5 mm 海绵', '1 件'],
      ],
    },
  ],
}
const FLOOR: PlanOffer = {
  ...offer(5, 'ditan', '全包围脚垫', 1680, [
    ['深空黑 + 焦糖边', floorIn('shenkonghei', 'jiaotangzong')],
    ['可可棕', floorIn('kekezong', 'mokazong')],
  ]),
  planLists: [
    {
      title: '丝圈双层',
      rows: [
        ['底层', '菱格纹皮革，环保基材', '1 套'],
        ['面层', '15 mm 丝圈，可拆洗', '1 套'],
        ['尾箱垫', '同色皮革', '1 件'],
      ],
    },
  ],
}
const CABIN = zonedOffer(TWO_TONE, 6, 'yunduan', '云端 商务座舱', 36800, [
  ['琥珀棕 · 头等舱', 'mokazong hupozong hupozong hupozong hutaomu kekezong'],
  ['象牙白 · 会客厅', 'yaoshihei xiangyabai xiangyabai xiangyabai heitanmu tuose'],
])
const FAMILY = zonedOffer(TWO_TONE, 7, 'hejia', '合家 六座焕新', 22800, [
  ['燕麦米 · 暖阳', 'shimohui yanmaimi yanmaimi yanmaimi baifengmu mise'],
  ['雾霾蓝 · 晴空', 'wuyelan wumailan wumailan wumailan yinhui tanhui'],
])

interface Group {
  id: number
  title: string
  series: { title: string; offers: PlanOffer[] }[]
}
/**
 * The plan numbers 1 to 7 continue across these groups and `VAN_GROUP`. Keep them unique, because
 * plan ids are built from them and two equal numbers would give one car two plans with the same
 * id.
 */
export const GROUPS: Group[] = [
  {
    id: 51,
    title: '内饰改色',
    series: [
      { title: '全车定制', offers: [LUXURY, SPORT] },
      { title: '纯色焕新', offers: [SINGLE] },
    ],
  },
  { id: 52, title: '微改', series: [{ title: '局部升级', offers: [TOUCH, FLOOR] }] },
]
/**
 * Kept out of `GROUPS`, so code that goes through that list alone misses the plans 6 and 7.
 */
export const VAN_GROUP: Group = {
  id: 53,
  title: '商务定制',
  series: [{ title: '商务车方案', offers: [CABIN, FAMILY] }],
}
