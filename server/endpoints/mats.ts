/*
 * Turns the mat catalogue into the records that the app shows. A caller picks a product, then one
 * of its plans, then a scheme of that plan, and can restyle single parts through the attribute
 * levels. The product's kind decides the route: 'wxd' goes through the trunk endpoints, other
 * kinds through the foot ones, and both share carRecord, planRecord and schemes so that their
 * answers keep the same form. Ids in a request may be text, so they are converted with Number
 * before they are compared with catalogue ids.
 */
import type {
  MatCar,
  MatChoice,
  MatOption,
  MatScheme as MatSchemeRecord,
} from '../../src/features/mats/types'
import { ATTR, type AttrLevel } from '../../src/net/attributeTypes'
import { defineEndpoints, parseList, ApiError, type ShopRequest } from '../endpoint'
import { materialPath, swatchPath } from '../shop/attributes'
import {
  flatPlans,
  MAT_PARTS,
  MAT_PRODUCTS,
  EXCLUDING_OPTIONS,
  MAT_VIEW,
  matColors,
  type MatPartChoice,
  type MatOption as MatOptionData,
  type MatPlan,
  type MatProduct,
  matPictures,
  matProductOf,
  type MatScheme,
  matSchemes,
  matSeries,
  matSurface,
} from '../shop/mats'
import { colorOf } from '../shop/parts'
import { cutSchemes } from './uploads'

/** Id of the firm that only sells flat mats. */
const FLAT_FIRM = 132

/**
 * Builds the record of a car for this file and for the mat designer. A 'wxd' product gets just the
 * floor picture: seat and interior pictures are left out, and the buckle and foot_vr fields are
 * empty strings. Interiors are numbered from 0 in picture names, so the second interior of product
 * 12 uses "12_1"; reordering them changes which picture belongs to which.
 */
export const carRecord = (product: MatProduct): MatCar => ({
  id: product.id,
  named: product.named,
  title: product.title,
  cover_path: matPictures.listPicture(product.id),
  carType: { named: product.carType },
  interior: product.interiors.map(({ id, title }, i) => ({
    id,
    title,
    cover_path: matPictures.listPicture(`${product.id}_${i}`),
    view: [
      {
        image_path: matPictures.floor(product, i),
        ...(product.kind !== 'wxd' && {
          image_seat_path: matPictures.seats(product, i),
          vr_image_path: matPictures.interiorFaces(product, i),
        }),
      },
    ],
  })),
  buckle_image_path: product.hasBuckle && product.kind !== 'wxd' ? matPictures.buckle(product) : '',
  buckle_vr_image_path: product.hasBuckle && product.kind !== 'wxd' ? matPictures.buckle(product) : '',
  foot_vr: product.kind === 'wxd' ? '' : '1',
})
/**
 * The wholesale price is 60% of the price, rounded to a whole number: 480 gives 288, and 99 gives
 * 59. priceType uses the same factor, so change both together.
 */
const planRecord = ({ id, named, title, price }: MatPlan) => ({
  id,
  named,
  title,
  price,
  wholesale_price: Math.round(price * 0.6),
  cover_path: matPictures.listPicture(id),
})

/** Fields of one attribute level of a choice: id, name and title. */
const level = (number: AttrLevel, { id, named, title }: Pick<MatOptionData, 'id' | 'named' | 'title'>) => ({
  [`attr_id${number}`]: id,
  [`attr_name${number}`]: named,
  [`attr_title${number}`]: title,
})
/**
 * Flattens a scheme into one record for each part that it sets, in the order of MAT_PARTS. Each
 * record spreads the ids, names and titles of its six levels into numbered fields such as
 * attr_id3, the form in which priceType reads them back.
 */
function choices({ plan, parts }: MatScheme) {
  return MAT_PARTS.flatMap((part) => {
    // A scheme needn't set each part. The empty array makes flatMap drop a part without a choice.
    const choice = parts[part.named]
    if (!choice) return []
    // The names in a scheme must exist among the options of its part. A name that isn't found
    // gives undefined, and level then throws while destructuring it.
    const find = (options: MatOptionData[], named: string) => options.find((entry) => entry.named === named)!
    return {
      type_named: 'jd',
      ...level(ATTR.view, MAT_VIEW),
      ...level(ATTR.part, part),
      ...level(ATTR.pattern, find(part.patterns, choice.pattern)),
      ...level(ATTR.material, find(part.materials, choice.material)),
      ...level(ATTR.texture, find(part.textures, choice.texture)),
      ...level(ATTR.color, colorOf(choice.color)!),
      image_path: matPictures.part(plan.product, plan.named, part.named, choice),
    } as MatChoice & Required<Pick<MatChoice, 'attr_id2' | 'attr_id4' | 'attr_id5' | 'image_path'>>
  })
}
/**
 * Builds the schemes of the plan in the request. A planned scheme keeps its colorGroup but has an
 * empty productColor, so the caller gets no layer pictures for it. For the others, cube_zip is 1
 * if the scheme has a panorama of its own or its id is among the cut schemes.
 */
function schemes(request: Pick<ShopRequest, 'body' | 'collection'>): MatSchemeRecord[] {
  // Looked up once, before the loop, because the list is the same for each scheme of the plan.
  const cut = cutSchemes(request)
  return matSchemes(request.body.plan_id).map((scheme) => ({
    id: scheme.id,
    title: scheme.title,
    cover_path: matPictures.listPicture(scheme.id),
    colorGroup: choices(scheme),
    productColor: scheme.isPlanned
      ? []
      : [
          {
            product_id: scheme.plan.product.id,
            cube_zip: scheme.hasPanorama || cut.includes(scheme.id) ? 1 : 0,
            productColorImage: [
              {
                image_path: matPictures.base(scheme),
                image_seat_path: matPictures.top(scheme),
                vr_image_path: matPictures.unrolled(scheme),
                vr_image_seat_path: matPictures.unrolledTop(scheme),
              },
            ],
          },
        ],
  }))
}

/**
 * The price field is absent, not 0, for an option that costs nothing extra.
 */
const optionRecord = (cover_path: string, { id, named, title, price }: MatOptionData): MatOption => ({
  id,
  named,
  title,
  cover_path,
  ...(price > 0 && { price }),
})

/**
 * Colors of a part's material or texture. If the request contains neither, as for flat mats, those of the plan's first scheme
 * are used.
 */
function colors(part: (typeof MAT_PARTS)[number], body: ShopRequest['body']): MatOption[] {
  // Stays undefined if the plan is unknown or its first scheme doesn't set this part; the last
  // fallbacks below then apply.
  const original: MatPartChoice | undefined = matSchemes(body.plan_id)[0]?.parts[part.named]
  // A missing id becomes NaN, which equals no id, so the result is undefined and the next fallback
  // is tried. An unknown id takes the same path.
  const nameOf = (options: MatOptionData[], id: unknown) =>
    options.find((entry) => entry.id === Number(id))?.named
  // The order matters: the material from the request, then that of the first scheme, then the last
  // one in the part's list.
  const material = nameOf(part.materials, body.material) ?? original?.material ?? part.materials.at(-1)!.named
  // current_id counts as the texture id only if the request has no texture field. An empty texture
  // field becomes 0 and doesn't fall back to current_id.
  const texture = nameOf(part.textures, body.texture ?? body.current_id) ?? original?.texture ?? ''
  const surface = matSurface(part.named, material, texture)
  return matColors(surface).flatMap((system) =>
    system.colors.map(({ id, named, title }) => ({
      id,
      named,
      title,
      cover_path: swatchPath(surface, named),
    })),
  )
}
/**
 * Level titles for getFootAttrs. The keys also narrow its switch, so a new level needs an entry
 * here as well as a case there.
 */
const LEVELS = {
  [ATTR.material]: '材质',
  [ATTR.color]: '颜色',
  [ATTR.pattern]: '样式',
  [ATTR.texture]: '纹理',
} as const

/** Returns 1 if a part's option exists and isn't the one that excludes another part, else 0. */
const isCompatible = (part: string, kind: 'materials' | 'textures', id: unknown, excluding: string) => {
  // The part name is fixed by the callers and must exist in MAT_PARTS. A missing or unknown option
  // id finds nothing and gives 0.
  const option = MAT_PARTS.find(({ named }) => named === part)![kind].find((entry) => entry.id === Number(id))
  return option && option.named !== excluding ? 1 : 0
}

export default defineEndpoints<
  | 'getFootData'
  | 'getFootPlans'
  | 'getFootColors'
  | 'getFootPlanParts'
  | 'getFootAttrs'
  | 'showBlock'
  | 'showHighSide'
  | 'getTrunk'
  | 'getTrunkPlans'
  | 'getTrunkColors'
  | 'priceType'
>({
  getFootData(request) {
    // An account without a firm compares undefined with the id and so counts as a normal one.
    const isFlatFirm = request.requireAccount().info.factory?.id === FLAT_FIRM
    // The flat-mat firm gets 'pm' products alone. Other accounts get 'pm' as well and miss only
    // 'wxd', which getTrunk lists.
    return MAT_PRODUCTS.filter(({ kind }) => (isFlatFirm ? kind === 'pm' : kind !== 'wxd')).map(carRecord)
  },
  getFootPlans({ body }) {
    const product = matProductOf(body.product_id)
    // Products of kind 'wxd' are refused here and accepted in getTrunkPlans, so a product gets its
    // plans from just one of the two.
    if (!product || product.kind === 'wxd') throw new ApiError(0, '未找到该车型')
    // The two groups nest differently: 360 plans sit in series under child, while flat plans hang
    // directly on their group.
    return [
      {
        title: '360脚垫',
        child: matSeries(product).map(({ title, plans }) => ({ title, plans: plans.map(planRecord) })),
        plans: [],
      },
      { title: '平面脚垫', child: [], plans: flatPlans(product).map(planRecord) },
    ]
  },
  getFootColors: schemes,
  getFootPlanParts({ body }) {
    const plan = matSchemes(body.plan_id)[0]?.plan
    // Whether a plan is flat is told by looking for its id among the flat plans of its own
    // product. An unknown plan counts as not flat.
    const isFlat = !!plan && flatPlans(plan.product).some(({ id }) => id === plan.id)
    // A flat plan offers just the parts that its first scheme sets; otherwise the whole list is
    // returned. The lookup can't miss, because isFlat is true only if that first scheme was found.
    return MAT_PARTS.filter(({ named }) => !isFlat || matSchemes(body.plan_id)[0]!.parts[named]).map(
      ({ id, named, title }) => ({ attr_id: id, named, title }),
    )
  },
  getFootAttrs({ body }) {
    const part = MAT_PARTS.find(({ id }) => id === Number(body.body))
    // The cast checks nothing: a missing or foreign level gets an empty title and ends in the
    // default case.
    const attr_type_id = Number(body.need_attr_type) as keyof typeof LEVELS
    const response = (data: MatOption[]) => ({
      data,
      attr_type_id,
      attr_type_title: LEVELS[attr_type_id] ?? '',
    })
    // An unknown part gives an empty list rather than an error.
    if (!part) return response([])
    const { materials, patterns, textures } = part
    const withSketch = (entry: MatOptionData) => optionRecord(matPictures.sketch(entry), entry)
    // The option 'mrcaizhi' is shown with a sketch, the other materials and textures with a
    // material photo.
    const withPhoto = (entry: MatOptionData) =>
      entry.named === 'mrcaizhi' ? withSketch(entry) : optionRecord(materialPath(entry.named), entry)
    switch (attr_type_id) {
      case ATTR.material:
        return response(materials.map(withPhoto))
      case ATTR.pattern:
        return response(patterns.map(withSketch))
      case ATTR.texture:
        return response(textures.map(withPhoto))
      case ATTR.color:
        return response(colors(part, body))
      default:
        return response([])
    }
  },
  showBlock: ({ body }) => isCompatible('mc', 'materials', body.material, EXCLUDING_OPTIONS.inlay),
  showHighSide: ({ body }) => isCompatible('dc', 'textures', body.texture, EXCLUDING_OPTIONS.highSide),

  getTrunk(request) {
    request.requireAccount()
    return MAT_PRODUCTS.filter(({ kind }) => kind === 'wxd').map(carRecord)
  },
  getTrunkPlans({ body }) {
    const product = matProductOf(body.product_id)
    // The optional chaining makes an unknown product fail this check too, so flatPlans gets an
    // existing one.
    if (product?.kind !== 'wxd') throw new ApiError(0, '未找到该版型')
    return flatPlans(product).map(planRecord)
  },
  // Same records as getFootColors, but without the scheme id.
  getTrunkColors: (request) => schemes(request).map(({ id: _, ...scheme }) => scheme),

  /** Reference price of a mat whose parts were chosen one by one. */
  priceType({ body }) {
    const chosen = parseList<Partial<Record<`attr_id${number}`, number>>>(body.attrs)
    // Adds one price for each chosen part. With a texture at 300 and a material at 120, the part
    // adds 300, not 420. The material counts only if the texture is missing, unknown or priced 0,
    // and an unknown part adds 0.
    const price = chosen.reduce((sum, { attr_id3, attr_id4, attr_id7 }) => {
      const part = MAT_PARTS.find(({ id }) => id === Number(attr_id3))
      const priceOf = (options: MatOptionData[] = [], id?: number) =>
        options.find((entry) => entry.id === Number(id))?.price ?? 0
      // The price of the bottom layer depends on its texture, not on its material.
      return sum + (priceOf(part?.textures, attr_id7) || priceOf(part?.materials, attr_id4))
    }, 0)
    return { price: { price, wholesale_price: Math.round(price * 0.6) } }
  },
})
