/*
 * Answers three questions of the van editor: which plans a side has, which colors a plan has, and
 * which options can be browsed. Exterior answers come from the tables here, interior ones from the
 * shop's plans. A plan's id alone tells `planColors` the side, because exterior ids are positions
 * in `COATS` plus 1. Reordering that table therefore changes what an id means.
 */
import { type MpvClassNode, type MpvColorCard, Side, type SidePlan } from '../../src/features/vanPlans/types'
import type { Finish } from '../model/surfaces'
import { schemesOf, vanPlans } from './plans'

/** Paints and films for vans, with their colors. */
const COATS: { title: string; finish: Finish; colors: Record<string, string> }[] = [
  {
    title: '行政金属漆',
    finish: 'metallic',
    colors: { 墨玉黑: '17191c', 香槟金: 'b7a37c', 云母银: 'b9bdc1', 酒红: '5a1420', 夜航蓝: '16243d' },
  },
  {
    title: '商旅哑光',
    finish: 'matt',
    colors: { 岩灰: '5d6064', 军绿: '3e4634', 沙漠: 'a08c6c', 哑黑: '1b1c1e' },
  },
  {
    title: '珍珠流光',
    finish: 'pearl',
    colors: { 珍珠白: 'e9e7e1', 湖光蓝: '4f7f96', 晚霞粉: 'b98a8c', 苔绿: '4d6a55', 雾紫: '6f6a8a' },
  },
]
const entriesOf = (coat: number) => Object.entries(COATS[coat]?.colors ?? {})

/** Plans for the exterior or interior of a van. Exterior plans have the ids 1 to 3, which no interior plan has. */
export const sidePlans = (product: number, view_type: number): SidePlan[] =>
  view_type === Side.inside
    ? vanPlans(product)
    : COATS.map(({ title }, i) => ({
        id: i + 1,
        title,
        cover_path: `uploads/models/covers/cars/van/${entriesOf(i)[0]![1]}.png`,
      }))

export function planColors(plan: number): MpvColorCard[] {
  const coat = COATS[plan - 1]
  // Ids outside 1 to 3 find no coat and are looked up as interior plans, where an unknown id gives
  // an empty list.
  if (!coat)
    return schemesOf(plan).map(({ id, title, cover_path }) => ({ id, title, cover_path, color_hex1: '' }))
  // Ids follow the order of the colors: the third color of plan 2 gets 2 * 100 + 2 = 202. Beyond
  // 100 colors, a plan would run into the ids of the next one.
  return entriesOf(plan - 1).map(([title, hex], i) => ({
    id: plan * 100 + i,
    title,
    cover_path: `uploads/models/covers/films/${coat.finish}/${hex}.png`,
    color_hex1: `#${hex}`,
  }))
}

/**
 * A space separates options, so no title may contain one: '2+2+3 2+2 2+3' gives three leaves.
 */
const leaves = (titles: string) => titles.split(' ').map((title) => ({ title }))
const group = (title: string, options: string): MpvClassNode => ({
  title,
  child: leaves(options),
  child_index: 0,
})

const TREES: Record<Side, MpvClassNode[]> = {
  [Side.outside]: [
    {
      title: '车身',
      child: [
        { title: '车顶', child: [group('高度', '原车 加高180 加高280'), group('天幕', '无 单幅 全景')] },
        { title: '侧门', child: [group('踏板', '固定 电动'), group('饰条', '镀铬 熏黑 同色')] },
      ],
    },
    {
      title: '轮毂',
      child: [{ title: '前后轮', child: [group('尺寸', '18寸 19寸 20寸'), group('样式', '十辐 多辐 盘式')] }],
    },
    { title: '灯光' },
  ],
  [Side.inside]: [
    {
      title: '座舱',
      child: [
        { title: '座椅', child: [group('布局', '2+2+3 2+2 2+3'), group('材质', '牛皮 NAPPA 翻毛皮')] },
        { title: '隔断', child: [group('样式', '无 升降玻璃 固定'), group('屏幕', '无 32寸 43寸')] },
      ],
    },
    { title: '地板', child: [{ title: '地面', child: [group('材质', '柚木 地毯 石纹')] }] },
  ],
}
/**
 * Callers get the shared tree itself, not a copy, so changing it would affect later answers. An
 * unknown side gives an empty list.
 */
export const classTree = (view_type: number) => TREES[view_type as Side] ?? []
