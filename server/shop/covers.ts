/**
 * Seat covers and steering-wheel covers: shapes for each car, plans with their materials, and color schemes. Both the
 * records and the drawn pictures are based on these tables.
 */
import { VIEWS } from './attributes'
import { type Body, type Interior, interiorsIn, type ColorSetName } from './cars'
import {
  findOffer,
  offer,
  type Offer,
  type Plan,
  planFor,
  type Row,
  schemeFinder,
  schemesFor,
} from './offers'
import { type PartMaterial, PARTS } from './parts'

export type CoverKind = 'zd' | 'bt'
/** Views of the pictures: front row, back row, driver's seat. */
export const COVER_VIEWS = {
  qp: { id: 115, title: '前排', named: 'qp' },
  hp: VIEWS.hp,
  zj: VIEWS.zj,
} as const
export type CoverView = keyof typeof COVER_VIEWS
export const viewsOfKind = { zd: ['qp', 'hp'], bt: ['zj'] } as const satisfies Record<
  CoverKind,
  readonly CoverView[]
>

export interface CoverPart {
  id: number
  named: string
  title: string
}
export const COVER_PARTS = {
  zd: [
    { id: 401, named: 'zt', title: '主体' },
    { id: 402, named: 'zk', title: '中块' },
    { id: 403, named: 'ztiao', title: '中条' },
    { id: 404, named: 'wb', title: '外边' },
    { id: 405, named: 'nb', title: '内边' },
    { id: 406, named: 'yx', title: '压线' },
  ],
  bt: PARTS.find((part) => part.named === 'bt')!.children,
} satisfies Record<CoverKind, CoverPart[]>

export interface CoverShape {
  id: number
  kind: CoverKind
  named: string
  title: string
  body: Body
  /** Original interiors of the car, in the order of their pictures. */
  interiors: Interior[]
}

const shape = (
  kind: CoverKind,
  id: number,
  named: string,
  title: string,
  body: Body,
  stocks: ColorSetName[],
): CoverShape => ({ id, kind, named, title, body, interiors: interiorsIn(...stocks) })

export const SHAPES: CoverShape[] = [
  shape('zd', 501, 'beiyus7', '北屿 S7 五座', 'sedan', ['graphite', 'sand', 'cocoa']),
  shape('zd', 502, 'anlante', '岸澜 TE 五座', 'suv', ['sand', 'mist', 'graphite']),
  shape('zd', 503, 'yunzhanv9', '云栈 V9 七座', 'van', ['mist', 'cocoa']),
  shape('bt', 601, 'beiyus7', '北屿 S7', 'sedan', ['graphite', 'sand', 'cocoa']),
  shape('bt', 602, 'anlante', '岸澜 TE', 'suv', ['sand', 'mist', 'graphite']),
  shape('bt', 603, 'yunzhanv9', '云栈 V9', 'van', ['mist', 'cocoa']),
]
export const shapeOf = (id: unknown) => SHAPES.find((entry) => entry.id === Number(id))

/** Material of each part. The color schemes add the colors. */
type MaterialsByPart = Record<string, Omit<PartMaterial, 'color'>>
interface CoverOffer extends Offer<Record<string, string>> {
  materials: MaterialsByPart
}
const coverOffer = (materials: MaterialsByPart, ...row: Row<Record<string, string>>): CoverOffer => ({
  ...offer(...row),
  materials,
})

const quilted = { material: 'mlnappa', pattern: 'linggexian' }
const seat = (body: string, middle: Omit<PartMaterial, 'color'>, piping = body): MaterialsByPart => ({
  zt: { material: body },
  zk: middle,
  ztiao: { material: body },
  wb: { material: body },
  nb: { material: body },
  yx: { material: piping },
})
/** Colors of body, middle section and accents. The inner sides have the color of the middle section. */
const seatIn = (zt: string, zk: string, accent: string) => ({
  zt,
  zk,
  ztiao: accent,
  wb: zt,
  nb: zk,
  yx: accent,
})
const wheel = (am: string, bm: string): MaterialsByPart => ({ am: { material: am }, bm: { material: bm } })
const wheelIn = (am: string, bm: string) => ({ am, bm })

interface Category {
  title: string
  offers: CoverOffer[]
}
const CATEGORIES: Record<CoverKind, Category[]> = {
  zd: [
    {
      title: '沐岚NAPPA',
      offers: [
        coverOffer(seat('mlnappa', quilted), 1, 'xingmu', '星幕菱格', 3680, [
          ['焦糖棕 · 象牙白', seatIn('jiaotangzong', 'jiaotangzong', 'xiangyabai')],
          ['酒红 · 曜石黑', seatIn('yaoshihei', 'jiuhong', 'jiuhong')],
          ['象牙白 · 午夜蓝', seatIn('xiangyabai', 'xiangyabai', 'wuyelan')],
          ['曜石黑 · 落日橙', seatIn('yaoshihei', 'yaoshihei', 'luoricheng')],
          ['松针绿 · 限量', seatIn('songzhenlv', 'songzhenlv', 'yanmaimi'), 'fixed'],
          ['云雾白 · 新品预告', seatIn('yunwubai', 'yunwubai', 'yueyinghui'), 'planned'],
        ]),
        coverOffer(seat('mlnappa', { material: 'mlnappa' }), 2, 'yunduan', '云端素面', 3280, [
          ['奶茶褐', seatIn('naichahe', 'naichahe', 'mokazong')],
          ['雾霾蓝 · 云雾白', seatIn('wumailan', 'yunwubai', 'yunwubai')],
          ['岩板灰', seatIn('yanbanhui', 'yanbanhui', 'shimohui')],
        ]),
      ],
    },
    {
      title: '超纤皮',
      offers: [
        coverOffer(seat('chaoxian', { material: 'fanmaopi' }), 3, 'jifeng', '疾风翻毛', 2680, [
          ['赤霞红赛道', seatIn('yaoshihei', 'shimohui', 'chixiahong')],
          ['石墨灰都市', seatIn('shimohui', 'yaoshihei', 'yueyinghui')],
        ]),
        coverOffer(seat('chaoxian', { material: 'chongkong' }), 4, 'qinghe', '轻禾透气', 2280, [
          ['燕麦米', seatIn('yanmaimi', 'yanmaimi', 'hupozong')],
          ['马鞍棕', seatIn('maanzong', 'maanzong', 'yanmaimi')],
        ]),
      ],
    },
    {
      title: '高清绒',
      offers: [
        coverOffer(seat('gqrong', { material: 'gqrong' }, 'chaoxian'), 5, 'nuanyang', '暖阳绒面', 1680, [
          ['琥珀棕', seatIn('hupozong', 'hupozong', 'mokazong')],
          ['月影灰', seatIn('yueyinghui', 'yueyinghui', 'shimohui')],
        ]),
      ],
    },
    { title: '冰丝', offers: [] },
  ],
  bt: [
    {
      title: '真皮手缝',
      offers: [
        coverOffer(wheel('nappa', 'mlnappa'), 1, 'shoufeng', '匠心手缝', 680, [
          ['曜石黑 · 焦糖棕', wheelIn('yaoshihei', 'jiaotangzong')],
          ['酒红', wheelIn('jiuhong', 'jiuhong')],
          ['象牙白 · 石墨灰', wheelIn('shimohui', 'xiangyabai')],
          ['云雾白 · 新品预告', wheelIn('yunwubai', 'yunwubai'), 'planned'],
        ]),
        coverOffer(wheel('fanmaopi', 'fanmaopi'), 2, 'fanmao', '翻毛运动', 780, [
          ['曜石黑翻毛', wheelIn('yaoshihei', 'yaoshihei')],
          ['雾霾蓝翻毛', wheelIn('yaoshihei', 'wumailan')],
        ]),
      ],
    },
    {
      title: '碳纤桃木',
      offers: [
        coverOffer(wheel('chongkong', 'tanxian'), 3, 'tanxian', '碳纤拼皮', 1280, [
          ['亮黑碳纤', wheelIn('yaoshihei', 'lianghei')],
          ['暗红碳纤', wheelIn('yaoshihei', 'anhong')],
        ]),
        coverOffer(wheel('nappa', 'muwen'), 4, 'taomu', '桃木拼皮', 1180, [
          ['胡桃木 · 摩卡棕', wheelIn('mokazong', 'hutaomu')],
        ]),
      ],
    },
    { title: '冰丝', offers: [] },
  ],
}

export interface CoverPlan extends Plan {
  shape: CoverShape
}
export interface CoverScheme {
  id: number
  title: string
  plan: CoverPlan
  /** Material and color of each part, the same in both rows. */
  partMaterials: Record<string, PartMaterial>
  /** True if single parts can't be changed. */
  isFixed: boolean
  /** True if it is only announced and has no pictures yet. */
  isPlanned: boolean
}

/** Plans of a shape by category. Some categories are still empty. */
export const coverCategories = (shape: CoverShape) =>
  CATEGORIES[shape.kind].map(({ title, offers }) => ({
    title,
    plans: offers.map((offer): CoverPlan => ({ ...planFor(shape, offer), shape })),
  }))

export function coverSchemes(planId: unknown): CoverScheme[] {
  const found = findOffer(planId, shapeOf, ({ kind }) => CATEGORIES[kind].flatMap(({ offers }) => offers))
  if (!found) return []
  const plan = { ...found.plan, shape: found.car }
  return schemesFor(plan, found.offer).map(({ id, title, spec, state }) => ({
    id,
    title,
    plan,
    partMaterials: Object.fromEntries(
      Object.entries(found.offer.materials).map(([part, material]) => [
        part,
        { ...material, color: spec[part]! },
      ]),
    ),
    isFixed: state === 'fixed',
    isPlanned: state === 'planned',
  }))
}
export const findCoverScheme = schemeFinder(coverSchemes)

const folder = (shape: CoverShape) => `uploads/images/product/${shape.id}`
/** Paths of the pictures. All pictures of one shape and view have the same size and position, so that they can be stacked. */
export const coverPictures = {
  /** The car with one of its original interiors. For seat covers it lacks the front row, which is a layer above the back row. */
  car: (shape: CoverShape, interior: number) => `${folder(shape)}/interior/${interior}/car.jpg`,
  frontSeats: (shape: CoverShape, interior: number) => `${folder(shape)}/interior/${interior}/seats.png`,
  /** All parts of a scheme in one view. */
  scheme: ({ id, plan }: CoverScheme, view: CoverView) =>
    `${folder(plan.shape)}/${plan.id}/${id}/${view}.png`,
  /** One part of a scheme. */
  part: ({ plan, partMaterials }: CoverScheme, view: CoverView, part: string) => {
    const { material, color } = partMaterials[part]!
    const { shape, named } = plan
    return `${folder(shape)}/${[shape.kind, shape.named, named, view, part, material, color].join('-')}.png`
  },
  /** List picture of a shape, plan or scheme, by its id. */
  listPicture: (id: number) => `uploads/images/cover/still/${id}.jpg`,
  interior: (shape: CoverShape, interior: number) => `uploads/images/cover/still/${shape.id}_${interior}.jpg`,
  /** Sketch that shows where a part is. It is the same for every shape. */
  sketch: (kind: CoverKind, part: string) => `appimg/${kind}_${part}.png`,
}
