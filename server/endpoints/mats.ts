import type {
  MatCar,
  MatChoice,
  MatOption,
  MatScheme as MatSchemeRecord,
} from '../../src/features/mats/types'
import { defineEndpoints, parseList, ApiError, type ShopRequest } from '../endpoint'
import { materialPath, swatchPath } from '../shop/attributes'
import {
  flatPlans,
  MAT_PARTS,
  MAT_PRODUCTS,
  MAT_REFUSES,
  MAT_VIEW,
  matColours,
  type MatPartChoice,
  type MatOption as Offered,
  type MatPlan,
  type MatProduct,
  matPictures,
  matProductOf,
  type MatScheme,
  matSchemes,
  matSeries,
  matSurface,
} from '../shop/mats'
import { colourOf } from '../shop/parts'
import { cutSchemes } from './uploads'

/** Sells nothing but flat mats. */
const FLAT_FIRM = 132

export const carRecord = (of: MatProduct): MatCar => ({
  id: of.id,
  named: of.named,
  title: of.title,
  cover_path: matPictures.cover(of.id),
  carType: { named: of.carType },
  interior: of.interiors.map(({ id, title }, i) => ({
    id,
    title,
    cover_path: matPictures.cover(`${of.id}_${i}`),
    view: [
      {
        image_path: matPictures.floor(of, i),
        ...(of.kind !== 'wxd' && {
          image_seat_path: matPictures.seats(of, i),
          vr_image_path: matPictures.interiorFaces(of, i),
        }),
      },
    ],
  })),
  buckle_image_path: of.hasBuckle && of.kind !== 'wxd' ? matPictures.buckle(of) : '',
  buckle_vr_image_path: of.hasBuckle && of.kind !== 'wxd' ? matPictures.buckle(of) : '',
  foot_vr: of.kind === 'wxd' ? '' : '1',
})
const planRecord = ({ id, named, title, price }: MatPlan) => ({
  id,
  named,
  title,
  price,
  wholesale_price: Math.round(price * 0.6),
  cover_path: matPictures.cover(id),
})

/** An attribute level of a choice, as id, slug and title. */
const level = (number: number, { id, named, title }: Pick<Offered, 'id' | 'named' | 'title'>) => ({
  [`attr_id${number}`]: id,
  [`attr_name${number}`]: named,
  [`attr_title${number}`]: title,
})
function choices({ plan, parts }: MatScheme) {
  return MAT_PARTS.flatMap((part) => {
    const cover = parts[part.named]
    if (!cover) return []
    const among = (offered: Offered[], named: string) => offered.find((entry) => entry.named === named)!
    return {
      type_named: 'jd',
      ...level(2, MAT_VIEW),
      ...level(3, part),
      ...level(6, among(part.patterns, cover.pattern)),
      ...level(4, among(part.materials, cover.material)),
      ...level(7, among(part.textures, cover.texture)),
      ...level(5, colourOf(cover.colour)!),
      image_path: matPictures.part(plan.product, plan.named, part.named, cover),
    } as MatChoice & Required<Pick<MatChoice, 'attr_id2' | 'attr_id4' | 'attr_id5' | 'image_path'>>
  })
}
function schemes(request: Pick<ShopRequest, 'body' | 'collection'>): MatSchemeRecord[] {
  const cut = cutSchemes(request)
  return matSchemes(request.body.plan_id).map((scheme) => ({
    id: scheme.id,
    title: scheme.title,
    cover_path: matPictures.cover(scheme.id),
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

const optionRecord = (cover_path: string, { id, named, title, price }: Offered): MatOption => ({
  id,
  named,
  title,
  cover_path,
  ...(price > 0 && { price }),
})

/** The colours of what a part is covered with; flat mats name no material, and keep their scheme's. */
function colours(part: (typeof MAT_PARTS)[number], body: ShopRequest['body']): MatOption[] {
  const own: MatPartChoice | undefined = matSchemes(body.plan_id)[0]?.parts[part.named]
  const slug = (offered: Offered[], id: unknown) => offered.find((entry) => entry.id === Number(id))?.named
  const material = slug(part.materials, body.material) ?? own?.material ?? part.materials.at(-1)!.named
  const texture = slug(part.textures, body.texture ?? body.current_id) ?? own?.texture ?? ''
  const surface = matSurface(part.named, material, texture)
  return matColours(surface).flatMap((system) =>
    system.colours.map(({ id, named, title }) => ({
      id,
      named,
      title,
      cover_path: swatchPath(surface, named),
    })),
  )
}
const LEVELS = { 4: '材质', 5: '颜色', 6: '样式', 7: '纹理' } as const

/** Whether an option stands in the request and isn't the one that refuses the other part. */
const goesWith = (part: string, kind: 'materials' | 'textures', id: unknown, refused: string) => {
  const option = MAT_PARTS.find(({ named }) => named === part)![kind].find((entry) => entry.id === Number(id))
  return option && option.named !== refused ? 1 : 0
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
    const isFlatFirm = request.requireAccount().info.factory?.id === FLAT_FIRM
    return MAT_PRODUCTS.filter(({ kind }) => (isFlatFirm ? kind === 'pm' : kind !== 'wxd')).map(carRecord)
  },
  getFootPlans({ body }) {
    const of = matProductOf(body.product_id)
    if (!of || of.kind === 'wxd') throw new ApiError(0, '未找到该车型')
    return [
      {
        title: '360脚垫',
        child: matSeries(of).map(({ title, plans }) => ({ title, plans: plans.map(planRecord) })),
        plans: [],
      },
      { title: '平面脚垫', child: [], plans: flatPlans(of).map(planRecord) },
    ]
  },
  getFootColors: schemes,
  getFootPlanParts({ body }) {
    const flat = matSchemes(body.plan_id)[0]?.plan
    const isFlat = !!flat && flatPlans(flat.product).some(({ id }) => id === flat.id)
    return MAT_PARTS.filter(({ named }) => !isFlat || matSchemes(body.plan_id)[0]!.parts[named]).map(
      ({ id, named, title }) => ({ attr_id: id, named, title }),
    )
  },
  getFootAttrs({ body }) {
    const part = MAT_PARTS.find(({ id }) => id === Number(body.body))
    const attr_type_id = Number(body.need_attr_type) as keyof typeof LEVELS
    const offer = (data: MatOption[]) => ({ data, attr_type_id, attr_type_title: LEVELS[attr_type_id] ?? '' })
    if (!part) return offer([])
    const { materials, patterns, textures } = part
    const sketched = (entry: Offered) => optionRecord(matPictures.sketch(entry), entry)
    const covered = (entry: Offered) =>
      entry.named === 'mrcaizhi' ? sketched(entry) : optionRecord(materialPath(entry.named), entry)
    switch (attr_type_id) {
      case 4:
        return offer(materials.map(covered))
      case 6:
        return offer(patterns.map(sketched))
      case 7:
        return offer(textures.map(covered))
      case 5:
        return offer(colours(part, body))
      default:
        return offer([])
    }
  },
  showBlock: ({ body }) => goesWith('mc', 'materials', body.material, MAT_REFUSES.inlay),
  showHighSide: ({ body }) => goesWith('dc', 'textures', body.texture, MAT_REFUSES.highSide),

  getTrunk(request) {
    request.requireAccount()
    return MAT_PRODUCTS.filter(({ kind }) => kind === 'wxd').map(carRecord)
  },
  getTrunkPlans({ body }) {
    const of = matProductOf(body.product_id)
    if (of?.kind !== 'wxd') throw new ApiError(0, '未找到该版型')
    return flatPlans(of).map(planRecord)
  },
  getTrunkColors: schemes,

  /** Reference price of a mat that is put together part by part. */
  priceType({ body }) {
    const chosen = parseList<Partial<Record<`attr_id${number}`, number>>>(body.attrs)
    const price = chosen.reduce((sum, { attr_id3, attr_id4, attr_id7 }) => {
      const part = MAT_PARTS.find(({ id }) => id === Number(attr_id3))
      const priceOf = (offered: Offered[] = [], id?: number) =>
        offered.find((entry) => entry.id === Number(id))?.price ?? 0
      // The bottom is paid by its texture, which comes in every material.
      return sum + (priceOf(part?.textures, attr_id7) || priceOf(part?.materials, attr_id4))
    }, 0)
    return { price: { price, wholesale_price: Math.round(price * 0.6) } }
  },
})
