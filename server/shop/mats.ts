/**
 * Floor mats and trunk mats: the cars they are cut for, what each plan is made of and its colour schemes. Ids tell what
 * belongs together: a plan is `product * 100 + n`, a scheme `plan * 100 + n`, an interior `product * 100 + 90 + n`.
 */
import type { Body, StockName } from './cars'
import { colourOf, coloursOf, type Cover, materialOf } from './parts'

/** Shaped mats with raised sides, flat ones, trunk mats. */
export type MatKind = '360' | 'pm' | 'wxd'
export interface MatProduct {
  id: number
  kind: MatKind
  named: string
  title: string
  carType: string
  body: Body
  interiors: { id: number; title: string; stock: StockName }[]
  hasBuckle: boolean
}

const TITLES = { graphite: '石墨黑内饰', sand: '沙丘米内饰', mist: '晨雾灰内饰', cocoa: '可可棕内饰' }
const product = (
  id: number,
  kind: MatKind,
  named: string,
  title: string,
  [carType, body]: [string, Body],
  stocks: StockName[],
  hasBuckle = true,
): MatProduct => ({
  id,
  kind,
  named,
  title,
  carType,
  body,
  interiors: stocks.map((stock, i) => ({ id: id * 100 + 90 + i, title: TITLES[stock], stock })),
  hasBuckle,
})

export const MAT_PRODUCTS: MatProduct[] = [
  product(701, '360', 'beiyus7', '北屿 S7', ['jiaoche', 'sedan'], ['graphite', 'sand', 'cocoa']),
  product(702, '360', 'anlante', '岸澜 TE', ['yueyeche', 'suv'], ['sand', 'mist', 'graphite'], false),
  product(20, 'pm', 'tongyong wuzuo', '通用五座', ['jiaoche', 'sedan'], ['graphite', 'mist']),
  product(174, 'pm', 'tongyongqizuo', '通用七座', ['shangwuche', 'van'], ['mist', 'cocoa']),
  product(801, 'wxd', 'pingpu', '平铺款', ['yueyeche', 'suv'], ['graphite']),
  product(802, 'wxd', 'quanbaowei', '全包围款', ['yueyeche', 'suv'], ['graphite']),
]
export const matProductOf = (id: unknown) => MAT_PRODUCTS.find((entry) => entry.id === Number(id))

export interface MatOption {
  id: number
  named: string
  title: string
  /** Reference price of a part made of it. */
  price: number
}
const option = (id: number, named: string, title: string, price = 0): MatOption => ({
  id,
  named,
  title,
  price,
})

/** Slugs of the one pattern and the one texture that parts without a choice have. */
export const PLAIN = {
  pattern: option(210, 'mrys', '默认样式'),
  texture: option(231, 'ycw', '原车纹'),
  /** Chosen to have no high side. */
  noHighSide: option(239, 'mrcaizhi', '不加高边'),
} as const
export const MAT_VIEW = { id: 116, named: 'zj', title: '主驾' } as const

const HIDES = [option(15, 'mlnappa', '沐岚NAPPA', 980), option(2371, 'chaoxian', '超纤皮', 680)]
/** Inlay and binding come with the top layer: they cost nothing of their own. */
const INCLUDED = HIDES.map((hide) => ({ ...hide, price: 0 }))
export interface MatPart {
  id: number
  named: string
  title: string
  materials: MatOption[]
  patterns: MatOption[]
  textures: MatOption[]
}
export const MAT_PARTS: MatPart[] = [
  {
    id: 234,
    named: 'dc',
    title: '底层',
    materials: HIDES,
    patterns: [PLAIN.pattern],
    textures: [
      option(241, 'lingwen', '菱格纹', 880),
      option(242, 'lizhiwen', '荔枝纹', 780),
      option(243, 'tanxian', '碳纤纹', 1080),
    ],
  },
  {
    id: 233,
    named: 'mc',
    title: '面层',
    materials: [
      option(251, 'siquan', '丝圈', 380),
      option(252, 'rongmian', '长绒面', 460),
      option(253, 'yuanchewen', '橡胶原车纹', 280),
    ],
    patterns: [PLAIN.pattern],
    textures: [PLAIN.texture],
  },
  {
    id: 209,
    named: 'pk',
    title: '拼块',
    materials: INCLUDED,
    patterns: [PLAIN.pattern, option(261, 'jiaogen', '脚跟拼块'), option(262, '大 面', '大面拼块')],
    textures: [PLAIN.texture],
  },
  {
    id: 235,
    named: 'bb',
    title: '包边',
    materials: INCLUDED,
    patterns: [PLAIN.pattern],
    textures: [PLAIN.texture],
  },
  {
    id: 232,
    named: 'gb',
    title: '高边',
    materials: [PLAIN.noHighSide, ...HIDES],
    patterns: [PLAIN.pattern],
    textures: [PLAIN.texture],
  },
]
/** What doesn't go together: a top material that takes no inlay, a bottom texture that takes no high side. */
export const MAT_REFUSES = { inlay: 'yuanchewen', highSide: 'tanxian' } as const

/** The covering that shows for a part: the bottom is known by its texture, the other parts by their material. */
export const matSurface = (part: string, material: string, texture: string) =>
  part === 'dc' ? texture : material
/** A part's colours; the same colour cards for all leathers and for all carpets. */
export const matColours = (surface: string) => coloursOf(materialOf(surface)!)

/** One part as a scheme has it. */
export interface MatCover {
  pattern: string
  material: string
  texture: string
  colour: string
}
interface Offer {
  n: number
  named: string
  title: string
  price: number
  schemes: {
    title: string
    parts: Record<string, MatCover>
    isPlanned?: true
    hasPanorama?: false
  }[]
}

const bottom = (texture: string, colour: string): MatCover => ({
  pattern: 'mrys',
  material: 'mlnappa',
  texture,
  colour,
})
const other = (material: string, colour: string, pattern = 'mrys'): MatCover => ({
  pattern,
  material,
  texture: 'ycw',
  colour,
})
const double = (texture: string, hide: string, carpet: string, accent: string) => ({
  dc: bottom(texture, hide),
  mc: other('siquan', carpet),
  pk: other('mlnappa', accent, 'jiaogen'),
  bb: other('mlnappa', accent),
  gb: other('mlnappa', hide),
})

/** Series of shaped mats; the last one has no plans yet. */
const SERIES: { title: string; offers: Offer[] }[] = [
  {
    title: '双层丝圈',
    offers: [
      {
        n: 1,
        named: 'zunxiang',
        title: '尊享双层',
        price: 1680,
        schemes: [
          {
            title: '焦糖棕 · 深空黑',
            parts: double('lingwen', 'jiaotangzong', 'shenkonghei', 'jiaotangzong'),
          },
          { title: '曜石黑 · 酒红', parts: double('lingwen', 'yaoshihei', 'shenkonghei', 'jiuhong') },
          { title: '燕麦米 · 驼色', parts: double('lingwen', 'yanmaimi', 'tuose', 'maanzong') },
          {
            title: '石墨灰 · 炭灰（无全景）',
            parts: double('lizhiwen', 'shimohui', 'tanhui', 'yueyinghui'),
            hasPanorama: false,
          },
          {
            title: '松针绿 · 新品预告',
            parts: double('lingwen', 'songzhenlv', 'tanhui', 'yanmaimi'),
            isPlanned: true,
          },
        ],
      },
      {
        n: 2,
        named: 'yundong',
        title: '运动碳纤',
        price: 1980,
        schemes: [
          {
            title: '亮黑碳纤 · 玫瑰红',
            parts: {
              dc: bottom('tanxian', 'lianghei'),
              mc: other('rongmian', 'shenkonghei'),
              bb: other('mlnappa', 'chixiahong'),
            },
          },
        ],
      },
    ],
  },
  {
    title: '单层皮革',
    offers: [
      {
        n: 3,
        named: 'jianyue',
        title: '简约单层',
        price: 980,
        schemes: [
          {
            title: '曜石黑',
            parts: { dc: bottom('lizhiwen', 'yaoshihei'), gb: other('mlnappa', 'yaoshihei') },
          },
          { title: '摩卡棕', parts: { dc: bottom('lingwen', 'mokazong'), gb: other('mlnappa', 'mokazong') } },
        ],
      },
    ],
  },
  {
    title: '星空限定',
    offers: [
      {
        n: 4,
        named: 'xing kong',
        title: '星空双拼',
        price: 2280,
        schemes: [
          { title: '午夜蓝 · 米色', parts: double('lingwen', 'wuyelan', 'mise', 'yunwubai') },
          { title: '赤霞红 · 深空黑', parts: double('lingwen', 'chixiahong', 'shenkonghei', 'yaoshihei') },
        ],
      },
      { n: 5, named: 'dengdai', title: '云海（即将上市）', price: 2480, schemes: [] },
    ],
  },
  { title: '环保亚麻', offers: [] },
]
const FLAT: Offer[] = [
  {
    n: 6,
    named: 'pingmian',
    title: '平面丝圈',
    price: 580,
    schemes: [
      {
        title: '深空黑 · 焦糖边',
        parts: {
          dc: bottom('lizhiwen', 'yaoshihei'),
          mc: other('siquan', 'shenkonghei'),
          bb: other('mlnappa', 'jiaotangzong'),
        },
      },
      {
        title: '驼色 · 摩卡边',
        parts: {
          dc: bottom('lizhiwen', 'mokazong'),
          mc: other('siquan', 'tuose'),
          bb: other('mlnappa', 'mokazong'),
        },
      },
    ],
  },
]
const trunk = (surface: string, colour: string) => ({ wd: other(surface, colour) })
const TRUNK: Offer[] = [
  {
    n: 7,
    named: 'pige',
    title: '菱格皮革',
    price: 680,
    schemes: [
      { title: '焦糖棕', parts: trunk('lingwen', 'jiaotangzong') },
      { title: '曜石黑', parts: trunk('lingwen', 'yaoshihei') },
      { title: '象牙白', parts: trunk('lingwen', 'xiangyabai') },
    ],
  },
  {
    n: 8,
    named: 'siquan',
    title: '丝圈地毯',
    price: 460,
    schemes: [
      { title: '炭灰', parts: trunk('siquan', 'tanhui') },
      { title: '驼色', parts: trunk('siquan', 'tuose') },
    ],
  },
]

export interface MatPlan {
  id: number
  named: string
  title: string
  price: number
  product: MatProduct
}
export interface MatScheme {
  id: number
  title: string
  plan: MatPlan
  parts: Record<string, MatCover>
  /** Announced, not photographed yet. */
  isPlanned: boolean
  hasPanorama: boolean
}
const planFrom = (of: MatProduct, { n, named, title, price }: Offer): MatPlan => ({
  id: of.id * 100 + n,
  named,
  title,
  price,
  product: of,
})

/** Shaped mats come in series, some of them still empty. */
export const matSeries = (of: MatProduct) =>
  SERIES.map(({ title, offers }) => ({ title, plans: offers.map((offer) => planFrom(of, offer)) }))
const offersOf = ({ kind }: MatProduct) =>
  kind === 'wxd' ? TRUNK : [...SERIES.flatMap(({ offers }) => offers), ...FLAT]
/** Flat mats and trunk mats are offered in one list. Shaped mats' cars take flat ones too. */
export const flatPlans = (of: MatProduct) =>
  (of.kind === 'wxd' ? TRUNK : FLAT).map((offer) => planFrom(of, offer))

export function matSchemes(planId: unknown): MatScheme[] {
  const of = matProductOf(Math.floor(Number(planId) / 100))
  const offer = of && offersOf(of).find(({ n }) => n === Number(planId) % 100)
  if (!offer) return []
  const plan = planFrom(of, offer)
  return offer.schemes.map(({ isPlanned = false, hasPanorama = true, ...scheme }, i) => ({
    ...scheme,
    id: plan.id * 100 + i + 1,
    plan,
    isPlanned,
    hasPanorama,
  }))
}
export const findMatScheme = (id: unknown) =>
  matSchemes(Math.floor(Number(id) / 100)).find((scheme) => scheme.id === Number(id))

const folder = (of: MatProduct) => `uploads/images/product/${of.id}`
/** Where the sample CDN keeps the photographs. All of one product lie on each other to the pixel. */
export const matPictures = {
  /** The floor with the car's own mats, or the boot, in one of its interiors, and the seats that stand over them. */
  floor: (of: MatProduct, interior: number) => `${folder(of)}/interior/${interior}/floor.jpg`,
  seats: (of: MatProduct, interior: number) => `${folder(of)}/interior/${interior}/seats.png`,
  buckle: (of: MatProduct) => `${folder(of)}/buckle.png`,
  /** The whole mat, and what lies on top; a scheme without a top layer has no second picture. */
  base: ({ id, plan }: MatScheme) => `${folder(plan.product)}/${plan.id}/${id}/base.png`,
  top: ({ id, plan, parts }: MatScheme) =>
    parts.mc ? `${folder(plan.product)}/${plan.id}/${id}/top.png` : '',
  /** The same all around as one picture, to be cut into a panorama's faces. */
  unrolled: ({ id, plan }: MatScheme) => `${folder(plan.product)}/${plan.id}/${id}/vr.png`,
  unrolledTop: ({ id, plan, parts }: MatScheme) =>
    parts.mc ? `${folder(plan.product)}/${plan.id}/${id}/vr_top.png` : '',
  /** One part; the designer's plan is called "tyfa". */
  part: (of: MatProduct, plan: string, part: string, { pattern, material, texture, colour }: MatCover) =>
    `${folder(of)}/jd-${[of.carType, of.named, plan, MAT_VIEW.named, part, pattern, material, texture, colour].join('-')}.png`,
  /** Folders with the six faces of a panorama, "cube0" to "cube5": the interior (JPEG), what else lies in it (PNG). */
  interiorFaces: (of: MatProduct, interior: number) =>
    `${folder(of)}/interior/${of.interiors[interior]!.id}/0/`,
  /** Tiles of products, plans and schemes, by their ids, and of interiors. */
  cover: (id: number | string) => `uploads/images/cover/mat/${id}.jpg`,
  sketch: (part: string) => `appimg/jd_${part}.png`,
}

/** What a part's covering looks like. */
export const coverOf = (part: string, { material, texture, colour }: MatCover): Cover | undefined => {
  const surface = matSurface(part, material, texture)
  return materialOf(surface) && colourOf(colour) && { material: surface, colour }
}
