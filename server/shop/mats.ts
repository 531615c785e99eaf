/**
 * Floor mats and trunk mats: the cars they are cut for, what each plan is made of and its colour schemes. An
 * interior is `product * 100 + 90 + n`.
 */
import { type Body, type Interior, interiorsIn, type ColorSetName } from './cars'
import { findOffer, offer, type Offer, type Plan, planFor, schemeFinder, schemesFor } from './offers'
import { colourOf, coloursOf, type PartMaterial, materialOf } from './parts'

/** Shaped mats with raised sides, flat ones, trunk mats. */
export type MatKind = '360' | 'pm' | 'wxd'
export interface MatProduct {
  id: number
  kind: MatKind
  named: string
  title: string
  carType: string
  body: Body
  interiors: (Interior & { id: number })[]
  hasBuckle: boolean
}

const product = (
  id: number,
  kind: MatKind,
  named: string,
  title: string,
  [carType, body]: [string, Body],
  stocks: ColorSetName[],
  hasBuckle = true,
): MatProduct => ({
  id,
  kind,
  named,
  title,
  carType,
  body,
  interiors: interiorsIn(...stocks).map((interior, i) => ({ ...interior, id: id * 100 + 90 + i })),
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
const part = (
  id: number,
  named: string,
  title: string,
  materials: MatOption[],
  { patterns = [], textures = [PLAIN.texture] }: Partial<Pick<MatPart, 'patterns' | 'textures'>> = {},
): MatPart => ({ id, named, title, materials, patterns: [PLAIN.pattern, ...patterns], textures })
export const MAT_PARTS: MatPart[] = [
  part(234, 'dc', '底层', HIDES, {
    textures: [
      option(241, 'lingwen', '菱格纹', 880),
      option(242, 'lizhiwen', '荔枝纹', 780),
      option(243, 'tanxian', '碳纤纹', 1080),
    ],
  }),
  part(233, 'mc', '面层', [
    option(251, 'siquan', '丝圈', 380),
    option(252, 'rongmian', '长绒面', 460),
    option(253, 'yuanchewen', '橡胶原车纹', 280),
  ]),
  part(209, 'pk', '拼块', INCLUDED, {
    patterns: [option(261, 'jiaogen', '脚跟拼块'), option(262, '大 面', '大面拼块')],
  }),
  part(235, 'bb', '包边', INCLUDED),
  part(232, 'gb', '高边', [PLAIN.noHighSide, ...HIDES]),
]
/** Options that exclude another part: a top material without inlay, a bottom texture without high side. */
export const EXCLUDING_OPTIONS = { inlay: 'yuanchewen', highSide: 'tanxian' } as const

/** The covering that shows for a part: the bottom is known by its texture, the other parts by their material. */
export const matSurface = (part: string, material: string, texture: string) =>
  part === 'dc' ? texture : material
/** A part's colours; the same colour cards for all leathers and for all carpets. */
export const matColours = (surface: string) => coloursOf(materialOf(surface)!)

/** One part as a scheme has it. */
export interface MatPartChoice {
  pattern: string
  material: string
  texture: string
  colour: string
}
type Parts = Record<string, MatPartChoice>
type MatOffer = Offer<Parts>

const bottom = (texture: string, colour: string): MatPartChoice => ({
  pattern: 'mrys',
  material: 'mlnappa',
  texture,
  colour,
})
const other = (material: string, colour: string, pattern = 'mrys'): MatPartChoice => ({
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

const bound = (texture: string, hide: string, carpet: string, pile: string, edge: string) => ({
  dc: bottom(texture, hide),
  mc: other(carpet, pile),
  bb: other('mlnappa', edge),
})
const single = (texture: string, hide: string) => ({ dc: bottom(texture, hide), gb: other('mlnappa', hide) })
const trunk = (surface: string, colour: string) => ({ wd: other(surface, colour) })

/** Series of shaped mats; the last one has no plans yet. */
const SERIES: { title: string; offers: MatOffer[] }[] = [
  {
    title: '双层丝圈',
    offers: [
      offer(1, 'zunxiang', '尊享双层', 1680, [
        ['焦糖棕 · 深空黑', double('lingwen', 'jiaotangzong', 'shenkonghei', 'jiaotangzong')],
        ['曜石黑 · 酒红', double('lingwen', 'yaoshihei', 'shenkonghei', 'jiuhong')],
        ['燕麦米 · 驼色', double('lingwen', 'yanmaimi', 'tuose', 'maanzong')],
        ['石墨灰 · 炭灰（无全景）', double('lizhiwen', 'shimohui', 'tanhui', 'yueyinghui'), 'still'],
        ['松针绿 · 新品预告', double('lingwen', 'songzhenlv', 'tanhui', 'yanmaimi'), 'planned'],
      ]),
      offer(2, 'yundong', '运动碳纤', 1980, [
        ['亮黑碳纤 · 玫瑰红', bound('tanxian', 'lianghei', 'rongmian', 'shenkonghei', 'chixiahong')],
      ]),
    ],
  },
  {
    title: '单层皮革',
    offers: [
      offer(3, 'jianyue', '简约单层', 980, [
        ['曜石黑', single('lizhiwen', 'yaoshihei')],
        ['摩卡棕', single('lingwen', 'mokazong')],
      ]),
    ],
  },
  {
    title: '星空限定',
    offers: [
      offer(4, 'xing kong', '星空双拼', 2280, [
        ['午夜蓝 · 米色', double('lingwen', 'wuyelan', 'mise', 'yunwubai')],
        ['赤霞红 · 深空黑', double('lingwen', 'chixiahong', 'shenkonghei', 'yaoshihei')],
      ]),
      offer(5, 'dengdai', '云海（即将上市）', 2480, []),
    ],
  },
  { title: '环保亚麻', offers: [] },
]
const FLAT: MatOffer[] = [
  offer(6, 'pingmian', '平面丝圈', 580, [
    ['深空黑 · 焦糖边', bound('lizhiwen', 'yaoshihei', 'siquan', 'shenkonghei', 'jiaotangzong')],
    ['驼色 · 摩卡边', bound('lizhiwen', 'mokazong', 'siquan', 'tuose', 'mokazong')],
  ]),
]
const TRUNK: MatOffer[] = [
  offer(7, 'pige', '菱格皮革', 680, [
    ['焦糖棕', trunk('lingwen', 'jiaotangzong')],
    ['曜石黑', trunk('lingwen', 'yaoshihei')],
    ['象牙白', trunk('lingwen', 'xiangyabai')],
  ]),
  offer(8, 'siquan', '丝圈地毯', 460, [
    ['炭灰', trunk('siquan', 'tanhui')],
    ['驼色', trunk('siquan', 'tuose')],
  ]),
]

export interface MatPlan extends Plan {
  product: MatProduct
}
export interface MatScheme {
  id: number
  title: string
  plan: MatPlan
  parts: Parts
  /** Whether it lies on the floor as one piece: what is photographed all around isn't taken apart then. */
  isFlat: boolean
  /** Announced, not photographed yet. */
  isPlanned: boolean
  hasPanorama: boolean
}
const plansIn = (product: MatProduct, offers: MatOffer[]) =>
  offers.map((sold): MatPlan => ({ ...planFor(product, sold), product }))

/** Shaped mats come in series, some of them still empty. */
export const matSeries = (of: MatProduct) =>
  SERIES.map(({ title, offers }) => ({ title, plans: plansIn(of, offers) }))
const offersOf = ({ kind }: MatProduct) =>
  kind === 'wxd' ? TRUNK : [...SERIES.flatMap(({ offers }) => offers), ...FLAT]
/** Flat mats and trunk mats are offered in one list. Shaped mats' cars take flat ones too. */
export const flatPlans = (of: MatProduct) => plansIn(of, of.kind === 'wxd' ? TRUNK : FLAT)

export function matSchemes(planId: unknown): MatScheme[] {
  const found = findOffer(planId, matProductOf, offersOf)
  if (!found) return []
  const plan = { ...found.plan, product: found.car }
  return schemesFor(plan, found.offer).map(({ id, title, spec, state }) => ({
    id,
    title,
    plan,
    parts: spec,
    isFlat: FLAT.includes(found.offer),
    isPlanned: state === 'planned',
    hasPanorama: state !== 'still',
  }))
}
export const findMatScheme = schemeFinder(matSchemes)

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
  part: (of: MatProduct, plan: string, part: string, { pattern, material, texture, colour }: MatPartChoice) =>
    `${folder(of)}/jd-${[of.carType, of.named, plan, MAT_VIEW.named, part, pattern, material, texture, colour].join('-')}.png`,
  /** Folders with the six faces of a panorama, "cube0" to "cube5": the interior (JPEG), what else lies in it (PNG). */
  interiorFaces: (of: MatProduct, interior: number) =>
    `${folder(of)}/interior/${of.interiors[interior]!.id}/0/`,
  /** Tiles of products, plans and schemes, by their ids, and of interiors. */
  cover: (id: number | string) => `uploads/images/cover/mat/${id}.jpg`,
  /** What an option does to a mat that no swatch can show. */
  sketch: ({ id }: MatOption) => `appimg/mat_${id}.png`,
}

/** What a part's covering looks like. */
export const partMaterialOf = (
  part: string,
  { material, texture, colour }: MatPartChoice,
): PartMaterial | undefined => {
  const surface = matSurface(part, material, texture)
  return materialOf(surface) && colourOf(colour) && { material: surface, colour }
}
