/**
 * Seat covers and steering-wheel covers: the shapes that the shop cuts, what each plan is made of and its colour
 * schemes. Records and photographs both come from here. Ids tell what belongs together: a plan is
 * `shape * 100 + n`, a scheme `plan * 100 + n`.
 */
import { VIEWS } from './attributes'
import type { Body, StockName } from './cars'
import { type Cover, PARTS } from './parts'

export type CoverKind = 'zd' | 'bt'
/** From where a cover is photographed: the front row, the back row, the driver's place. */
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
  /** The car's own interiors, in the order of their pictures. */
  interiors: { title: string; stock: StockName }[]
}

const INTERIORS = {
  graphite: { title: '石墨黑内饰', stock: 'graphite' },
  sand: { title: '沙丘米内饰', stock: 'sand' },
  mist: { title: '晨雾灰内饰', stock: 'mist' },
  cocoa: { title: '可可棕内饰', stock: 'cocoa' },
} as const

const shape = (
  kind: CoverKind,
  id: number,
  named: string,
  title: string,
  body: Body,
  stocks: (keyof typeof INTERIORS)[],
): CoverShape => ({ id, kind, named, title, body, interiors: stocks.map((stock) => INTERIORS[stock]) })

export const SHAPES: CoverShape[] = [
  shape('zd', 501, 'beiyus7', '北屿 S7 五座', 'sedan', ['graphite', 'sand', 'cocoa']),
  shape('zd', 502, 'anlante', '岸澜 TE 五座', 'suv', ['sand', 'mist', 'graphite']),
  shape('zd', 503, 'yunzhanv9', '云栈 V9 七座', 'van', ['mist', 'cocoa']),
  shape('bt', 601, 'beiyus7', '北屿 S7', 'sedan', ['graphite', 'sand', 'cocoa']),
  shape('bt', 602, 'anlante', '岸澜 TE', 'suv', ['sand', 'mist', 'graphite']),
  shape('bt', 603, 'yunzhanv9', '云栈 V9', 'van', ['mist', 'cocoa']),
]
export const shapeOf = (id: unknown) => SHAPES.find((entry) => entry.id === Number(id))

/** What each part is made of; the colours come with the scheme. */
type Making = Record<string, Omit<Cover, 'colour'>>
interface Offer {
  n: number
  named: string
  title: string
  price: number
  making: Making
  schemes: {
    title: string
    colours: Record<string, string>
    /** The shop has no list of its parts, so it can't be changed part by part. */
    isFixed?: true
    /** Announced, not photographed yet. */
    isPlanned?: true
  }[]
}

const quilted = { material: 'mlnappa', pattern: 'linggexian' }
const seat = (body: string, middle: Omit<Cover, 'colour'>, piping = body): Making => ({
  zt: { material: body },
  zk: middle,
  ztiao: { material: body },
  wb: { material: body },
  nb: { material: body },
  yx: { material: piping },
})
/** Body, middle and accent; the inner sides are cut from the middle's hide. */
const seatIn = (zt: string, zk: string, accent: string) => ({
  zt,
  zk,
  ztiao: accent,
  wb: zt,
  nb: zk,
  yx: accent,
})
const wheel = (am: string, bm: string): Making => ({ am: { material: am }, bm: { material: bm } })

interface Category {
  title: string
  offers: Offer[]
}
const CATEGORIES: Record<CoverKind, Category[]> = {
  zd: [
    {
      title: '沐岚NAPPA',
      offers: [
        {
          n: 1,
          named: 'xingmu',
          title: '星幕菱格',
          price: 3680,
          making: seat('mlnappa', quilted),
          schemes: [
            { title: '焦糖棕 · 象牙白', colours: seatIn('jiaotangzong', 'jiaotangzong', 'xiangyabai') },
            { title: '酒红 · 曜石黑', colours: seatIn('yaoshihei', 'jiuhong', 'jiuhong') },
            { title: '象牙白 · 午夜蓝', colours: seatIn('xiangyabai', 'xiangyabai', 'wuyelan') },
            { title: '曜石黑 · 落日橙', colours: seatIn('yaoshihei', 'yaoshihei', 'luoricheng') },
            {
              title: '松针绿 · 限量',
              colours: seatIn('songzhenlv', 'songzhenlv', 'yanmaimi'),
              isFixed: true,
            },
            {
              title: '云雾白 · 新品预告',
              colours: seatIn('yunwubai', 'yunwubai', 'yueyinghui'),
              isPlanned: true,
            },
          ],
        },
        {
          n: 2,
          named: 'yunduan',
          title: '云端素面',
          price: 3280,
          making: seat('mlnappa', { material: 'mlnappa' }),
          schemes: [
            { title: '奶茶褐', colours: seatIn('naichahe', 'naichahe', 'mokazong') },
            { title: '雾霾蓝 · 云雾白', colours: seatIn('wumailan', 'yunwubai', 'yunwubai') },
            { title: '岩板灰', colours: seatIn('yanbanhui', 'yanbanhui', 'shimohui') },
          ],
        },
      ],
    },
    {
      title: '超纤皮',
      offers: [
        {
          n: 3,
          named: 'jifeng',
          title: '疾风翻毛',
          price: 2680,
          making: seat('chaoxian', { material: 'fanmaopi' }),
          schemes: [
            { title: '赤霞红赛道', colours: seatIn('yaoshihei', 'shimohui', 'chixiahong') },
            { title: '石墨灰都市', colours: seatIn('shimohui', 'yaoshihei', 'yueyinghui') },
          ],
        },
        {
          n: 4,
          named: 'qinghe',
          title: '轻禾透气',
          price: 2280,
          making: seat('chaoxian', { material: 'chongkong' }),
          schemes: [
            { title: '燕麦米', colours: seatIn('yanmaimi', 'yanmaimi', 'hupozong') },
            { title: '马鞍棕', colours: seatIn('maanzong', 'maanzong', 'yanmaimi') },
          ],
        },
      ],
    },
    {
      title: '高清绒',
      offers: [
        {
          n: 5,
          named: 'nuanyang',
          title: '暖阳绒面',
          price: 1680,
          making: seat('gqrong', { material: 'gqrong' }, 'chaoxian'),
          schemes: [
            { title: '琥珀棕', colours: seatIn('hupozong', 'hupozong', 'mokazong') },
            { title: '月影灰', colours: seatIn('yueyinghui', 'yueyinghui', 'shimohui') },
          ],
        },
      ],
    },
    { title: '冰丝', offers: [] },
  ],
  bt: [
    {
      title: '真皮手缝',
      offers: [
        {
          n: 1,
          named: 'shoufeng',
          title: '匠心手缝',
          price: 680,
          making: wheel('nappa', 'mlnappa'),
          schemes: [
            { title: '曜石黑 · 焦糖棕', colours: { am: 'yaoshihei', bm: 'jiaotangzong' } },
            { title: '酒红', colours: { am: 'jiuhong', bm: 'jiuhong' } },
            { title: '象牙白 · 石墨灰', colours: { am: 'shimohui', bm: 'xiangyabai' } },
            { title: '云雾白 · 新品预告', colours: { am: 'yunwubai', bm: 'yunwubai' }, isPlanned: true },
          ],
        },
        {
          n: 2,
          named: 'fanmao',
          title: '翻毛运动',
          price: 780,
          making: wheel('fanmaopi', 'fanmaopi'),
          schemes: [
            { title: '曜石黑翻毛', colours: { am: 'yaoshihei', bm: 'yaoshihei' } },
            { title: '雾霾蓝翻毛', colours: { am: 'yaoshihei', bm: 'wumailan' } },
          ],
        },
      ],
    },
    {
      title: '碳纤桃木',
      offers: [
        {
          n: 3,
          named: 'tanxian',
          title: '碳纤拼皮',
          price: 1280,
          making: wheel('chongkong', 'tanxian'),
          schemes: [
            { title: '亮黑碳纤', colours: { am: 'yaoshihei', bm: 'lianghei' } },
            { title: '暗红碳纤', colours: { am: 'yaoshihei', bm: 'anhong' } },
          ],
        },
        {
          n: 4,
          named: 'taomu',
          title: '桃木拼皮',
          price: 1180,
          making: wheel('nappa', 'muwen'),
          schemes: [{ title: '胡桃木 · 摩卡棕', colours: { am: 'mokazong', bm: 'hutaomu' } }],
        },
      ],
    },
    { title: '冰丝', offers: [] },
  ],
}

export interface CoverPlan {
  id: number
  named: string
  title: string
  price: number
  shape: CoverShape
}
export interface CoverScheme {
  id: number
  title: string
  plan: CoverPlan
  /** Each part's covering, in both rows. */
  covers: Record<string, Cover>
  isFixed: boolean
  isPlanned: boolean
}
const planFrom = (of: CoverShape, { n, named, title, price }: Offer): CoverPlan => ({
  id: of.id * 100 + n,
  named,
  title,
  price,
  shape: of,
})

/** The plans of a shape by their categories, of which some are still empty. */
export const coverCategories = (of: CoverShape) =>
  CATEGORIES[of.kind].map(({ title, offers }) => ({
    title,
    plans: offers.map((offer) => planFrom(of, offer)),
  }))

export function coverSchemes(planId: unknown): CoverScheme[] {
  const of = shapeOf(Math.floor(Number(planId) / 100))
  const offer = of && CATEGORIES[of.kind].flatMap((c) => c.offers).find(({ n }) => n === Number(planId) % 100)
  if (!offer) return []
  const plan = planFrom(of, offer)
  return offer.schemes.map(({ title, colours, isFixed = false, isPlanned = false }, i) => ({
    id: plan.id * 100 + i + 1,
    title,
    plan,
    covers: Object.fromEntries(
      Object.entries(offer.making).map(([part, cover]) => [part, { ...cover, colour: colours[part]! }]),
    ),
    isFixed,
    isPlanned,
  }))
}
export const findCoverScheme = (id: unknown) =>
  coverSchemes(Math.floor(Number(id) / 100)).find((scheme) => scheme.id === Number(id))

const product = (of: CoverShape) => `uploads/images/product/${of.id}`
/** Where the sample CDN keeps the photographs. All of one shape lie on each other to the pixel. */
export const coverPictures = {
  /** The car in one of its interiors: for seats without the front row, which lies on top of the back row's covers. */
  car: (of: CoverShape, interior: number) => `${product(of)}/interior/${interior}/car.jpg`,
  frontSeats: (of: CoverShape, interior: number) => `${product(of)}/interior/${interior}/seats.png`,
  /** Everything that a scheme covers in one view. */
  scheme: ({ id, plan }: CoverScheme, view: CoverView) =>
    `${product(plan.shape)}/${plan.id}/${id}/${view}.png`,
  /** One part of it. */
  part: ({ plan, covers }: CoverScheme, view: CoverView, part: string) => {
    const { material, colour } = covers[part]!
    const { shape: of, named } = plan
    return `${product(of)}/${[of.kind, of.named, named, view, part, material, colour].join('-')}.png`
  },
  /** Tiles of shapes, plans and schemes, by their ids, and of a shape's interiors. */
  cover: (id: number) => `uploads/images/cover/still/${id}.jpg`,
  interior: (of: CoverShape, interior: number) => `uploads/images/cover/still/${of.id}_${interior}.jpg`,
  /** Which part is which; seat parts have the same sketches in every shape. */
  sketch: (kind: CoverKind, part: string) => `appimg/${kind}_${part}.png`,
}
