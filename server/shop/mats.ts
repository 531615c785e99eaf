/**
 * Floor mats and trunk mats: the cars that they fit, plans with their materials, and color schemes. The id of an interior
 * is `product * 100 + 90 + n`.
 */
import { type Body, type Interior, interiorsIn, type ColorSetName } from './cars'
import { findOffer, offer, type Offer, type Plan, planFor, schemeFinder, schemesFor } from './offers'
import { colorOf, colorsOf, type PartMaterial, materialOf } from './parts'

/** 360: shaped mats with raised sides, pm: flat mats, wxd: trunk mats. */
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

/** Default options, for parts without a choice of patterns or textures. */
export const PLAIN = {
  pattern: option(210, 'mrys', '默认样式'),
  texture: option(231, 'ycw', '原车纹'),
  /** The option to have no high side. */
  noHighSide: option(239, 'mrcaizhi', '不加高边'),
} as const
export const MAT_VIEW = { id: 116, named: 'zj', title: '主驾' } as const

const LEATHERS = [option(15, 'mlnappa', '沐岚NAPPA', 980), option(2371, 'chaoxian', '超纤皮', 680)]
/** Materials of inlay and binding. Their price is included in that of the top layer. */
const INCLUDED = LEATHERS.map((leather) => ({ ...leather, price: 0 }))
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
  part(234, 'dc', '底层', LEATHERS, {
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
  part(232, 'gb', '高边', [PLAIN.noHighSide, ...LEATHERS]),
]
/** Options that exclude another part: a top material without inlay, a bottom texture without high side. */
export const EXCLUDING_OPTIONS = { inlay: 'yuanchewen', highSide: 'tanxian' } as const

/** The option that determines how a part looks: the texture of the bottom layer, the material of other parts. */
export const matSurface = (part: string, material: string, texture: string) =>
  part === 'dc' ? texture : material
/** Color systems for a material or texture. */
export const matColors = (surface: string) => colorsOf(materialOf(surface)!)

/** Names of the options that are chosen for one part. */
export interface MatPartChoice {
  pattern: string
  material: string
  texture: string
  color: string
}
type Parts = Record<string, MatPartChoice>
type MatOffer = Offer<Parts>

const bottom = (texture: string, color: string): MatPartChoice => ({
  pattern: 'mrys',
  material: 'mlnappa',
  texture,
  color,
})
const other = (material: string, color: string, pattern = 'mrys'): MatPartChoice => ({
  pattern,
  material,
  texture: 'ycw',
  color,
})
const double = (texture: string, leather: string, carpet: string, accent: string) => ({
  dc: bottom(texture, leather),
  mc: other('siquan', carpet),
  pk: other('mlnappa', accent, 'jiaogen'),
  bb: other('mlnappa', accent),
  gb: other('mlnappa', leather),
})

const bound = (texture: string, leather: string, carpet: string, pile: string, edge: string) => ({
  dc: bottom(texture, leather),
  mc: other(carpet, pile),
  bb: other('mlnappa', edge),
})
const single = (texture: string, leather: string) => ({
  dc: bottom(texture, leather),
  gb: other('mlnappa', leather),
})
const trunk = (surface: string, color: string) => ({ wd: other(surface, color) })

/** Series of shaped mats. The last one has no plans yet. */
const SERIES: { title: string; offers: MatOffer[] }[] = [
  {
    title: '双层丝圈',
    offers: [
      offer(1, 'zunxiang', '尊享双层', 1680, [
        ['焦糖棕 · 深空黑', double('lingwen', 'jiaotangzong', 'shenkonghei', 'jiaotangzong')],
        ['曜石黑 · 酒红', double('lingwen', 'yaoshihei', 'shenkonghei', 'jiuhong')],
        ['燕麦米 · 驼色', double('lingwen', 'yanmaimi', 'tuose', 'maanzong')],
        ['石墨灰 · 炭灰（无全景）', double('lizhiwen', 'shimohui', 'tanhui', 'yueyinghui'), 'noPanorama'],
        ['松针绿 · 新品预告', double('lingwen', 'songzhenlv', 'tanhui', 'yanmaimi'), 'planned'],
      ]),
      offer(2, 'yundong', '运动碳纤', 1980, [
        ['亮黑碳纤 · 赤霞红', bound('tanxian', 'lianghei', 'rongmian', 'shenkonghei', 'chixiahong')],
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
  /** True for flat mats. Their panorama shows the mat as one layer, without separate parts. */
  isFlat: boolean
  /** True if it is only announced and has no pictures yet. */
  isPlanned: boolean
  hasPanorama: boolean
}
const plansIn = (product: MatProduct, offers: MatOffer[]) =>
  offers.map((offer): MatPlan => ({ ...planFor(product, offer), product }))

/** Plans of shaped mats by series. Some series are still empty. */
export const matSeries = (product: MatProduct) =>
  SERIES.map(({ title, offers }) => ({ title, plans: plansIn(product, offers) }))
const offersOf = ({ kind }: MatProduct) =>
  kind === 'wxd' ? TRUNK : [...SERIES.flatMap(({ offers }) => offers), ...FLAT]
/** Plans of trunk mats or flat mats, which have no series. Cars with shaped mats have flat ones too. */
export const flatPlans = (product: MatProduct) => plansIn(product, product.kind === 'wxd' ? TRUNK : FLAT)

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
    hasPanorama: state !== 'noPanorama',
  }))
}
export const findMatScheme = schemeFinder(matSchemes)

const folder = (product: MatProduct) => `uploads/images/product/${product.id}`
/** Paths of the pictures. All pictures of one product have the same size and position, so that they can be stacked. */
export const matPictures = {
  /** The floor with the original mats, or the empty trunk, in one of the interiors. `seats` is the layer above the mats. */
  floor: (product: MatProduct, interior: number) => `${folder(product)}/interior/${interior}/floor.jpg`,
  seats: (product: MatProduct, interior: number) => `${folder(product)}/interior/${interior}/seats.png`,
  buckle: (product: MatProduct) => `${folder(product)}/buckle.png`,
  /** The lower parts of a scheme's mats. `top` shows the parts that lie on them, or is empty if there are none. */
  base: ({ id, plan }: MatScheme) => `${folder(plan.product)}/${plan.id}/${id}/base.png`,
  top: ({ id, plan, parts }: MatScheme) =>
    parts.mc ? `${folder(plan.product)}/${plan.id}/${id}/top.png` : '',
  /** Both as 360-degree pictures, which the factory cuts into the faces of a panorama. */
  unrolled: ({ id, plan }: MatScheme) => `${folder(plan.product)}/${plan.id}/${id}/vr.png`,
  unrolledTop: ({ id, plan, parts }: MatScheme) =>
    parts.mc ? `${folder(plan.product)}/${plan.id}/${id}/vr_top.png` : '',
  /** One part in the given options. In the mat designer, `plan` is "tyfa". */
  part: (
    product: MatProduct,
    plan: string,
    part: string,
    { pattern, material, texture, color }: MatPartChoice,
  ) =>
    `${folder(product)}/jd-${[product.carType, product.named, plan, MAT_VIEW.named, part, pattern, material, texture, color].join('-')}.png`,
  /** Folder with the six panorama faces of an interior, "cube0" to "cube5". */
  interiorFaces: (product: MatProduct, interior: number) =>
    `${folder(product)}/interior/${product.interiors[interior]!.id}/0/`,
  /** List picture of a product, plan, scheme or interior, by its id. */
  listPicture: (id: number | string) => `uploads/images/cover/mat/${id}.jpg`,
  /** Sketch of an option whose effect a color sample can't show. */
  sketch: ({ id }: MatOption) => `appimg/mat_${id}.png`,
}

/** Material and color of a part. Returns undefined if its material or color is unknown. */
export const partMaterialOf = (
  part: string,
  { material, texture, color }: MatPartChoice,
): PartMaterial | undefined => {
  const surface = matSurface(part, material, texture)
  return materialOf(surface) && colorOf(color) && { material: surface, color }
}
