import type { BusyColorAttr, BusyPlan } from '../../src/features/micro/types'
import { defineEndpoints, ApiError } from '../endpoint'
import { interiorId, materialPath, partsOf, swatchPath } from '../shop/attributes'
import {
  LABEL_GROUPS,
  MICRO_LAYERS,
  MICRO_MATERIALS,
  MICRO_PARTS,
  microPart,
  type MicroProduct,
  microProduct,
  microProducts,
  productLook,
  lookOfPart,
} from '../shop/micro'
import { colourOf, coloursOf, materialOf, subPartKey } from '../shop/parts'
import { findPlan, findScheme, planTree, schemesOf } from '../shop/plans'
import { planPriceOf } from './prices'

const known = <T>(found: T | undefined, what: string): T => {
  if (!found) throw new ApiError(0, `未找到该${what}`)
  return found
}
const tile = (id: number) => `uploads/images/cover/micro/${id}.jpg`

/** A product's accessories, without those that the plan's car has no place for. */
const accessoriesOf = (plan: unknown, { part }: MicroProduct) =>
  partsOf(known(findPlan(String(plan)), '方案').car)
    .find(({ id }) => id === part.id)!
    .children.map(({ id, title, named }) => ({ id, title, named }))

/** Groups of a product colour's attributes. */
const [MATERIAL, COLOUR] = [1, 2]

export default defineEndpoints<
  | 'getPlansByCarId'
  | 'getPlanDetail'
  | 'getPlanColorDetail'
  | 'getPartsByPlanId'
  | 'getProductsByPlanIdAndPartId'
  | 'getLabelsByPlanIdAndPartId'
  | 'getProductDetail'
  | 'getProductColors'
  | 'getProductAccessoryAttr'
>({
  getPlansByCarId(request) {
    const car = Number(request.body.car_id)
    const series = planTree(car).flatMap(({ child }) => child)
    return {
      series: series.map(({ id, title }) => ({ id, title })),
      list: series.flatMap(({ id, plans }) =>
        plans.map((plan): BusyPlan => ({
          id: plan.id,
          title: plan.title,
          cover_path: plan.cover_path,
          series: { id },
          series_id: id,
          year_id: car,
          factory_price: planPriceOf(request, car, plan.id),
        })),
      ),
    }
  },
  getPlanDetail({ body }) {
    const { car } = known(findPlan(String(body.plan_id)), '方案')
    return {
      detail: {
        id: Number(body.plan_id),
        colors: schemesOf(Number(body.plan_id)).map(({ id, title, cover_path }) => ({
          id,
          title,
          cover_path,
        })),
        views: [{ id: 116, interior_id: interiorId(car.id, 0) }],
      },
    }
  },
  getPlanColorDetail({ body }) {
    const id = Number(body.color_id)
    const { look, hasTiles } = known(findScheme(id), '配色')
    return {
      detail: {
        cube_zip: hasTiles ? 1 : 0,
        is_cube: 0,
        productColors: MICRO_LAYERS.flatMap((part, view_sort) =>
          Object.keys(lookOfPart(look, part)).length
            ? { id: id * 1000 + part.id, product: { part: { title: part.title, view_sort } } }
            : [],
        ),
      },
    }
  },
  /** Parts that a plan leaves as they are have no layer to lay a product on. */
  getPartsByPlanId({ body }) {
    const first = schemesOf(Number(body.plan_id))[0]
    const look = (first && findScheme(first.id)?.look) ?? {}
    const parts = MICRO_PARTS.filter((part) => Object.keys(lookOfPart(look, part)).length)
    return { list: parts.map(({ id, title }) => ({ id, title })) }
  },
  getProductsByPlanIdAndPartId: ({ body }) => ({
    list: microProducts(known(microPart(body.part_id), '部位')).map(({ id, title, labels }) => ({
      id,
      title,
      cover_path: tile(id),
      labels: labels.map((label) => ({ id: label })),
    })),
  }),
  getLabelsByPlanIdAndPartId({ body }) {
    const groups = LABEL_GROUPS[known(microPart(body.part_id), '部位').named] ?? []
    const above = groups.findIndex(({ id }) => id === Number(body.parent_group_id))
    const group = groups[above + 1]
    return group ? { labels: group.labels, group: { title: group.title } } : { labels: [] }
  },
  getProductDetail({ body }) {
    const product = known(microProduct(body.product_id), '产品')
    return { product: { accessorys: accessoriesOf(body.plan_id, product) } }
  },
  getProductColors({ body }) {
    const product = known(microProduct(body.product_id), '产品')
    return {
      colors: product.colours.map(([main, insert], n) => ({
        id: product.id * 100 + n + 1,
        title: [...new Set([main, insert])].map((colour) => colourOf(colour)?.title).join(' · '),
        cover_path: tile(product.id * 100 + n + 1),
        attrs: accessoriesOf(body.plan_id, product).flatMap((accessory): BusyColorAttr[] => {
          const cover = productLook(product, n)![subPartKey(product.part.named, accessory.named)]!
          return [
            { accessory, attr: { group_id: MATERIAL!, named: cover.material } },
            { accessory, attr: { group_id: COLOUR!, named: cover.colour } },
          ]
        }),
      })),
    }
  },
  getProductAccessoryAttr({ body }) {
    if (body.parent_attr_group_id === undefined)
      return {
        attrGroup: { title: '材质' },
        attrs: MICRO_MATERIALS.map(({ named, title }) => ({
          named,
          title,
          group_id: MATERIAL!,
          cover_path: materialPath(named),
        })),
      }
    const hide = materialOf('mlnappa')!
    return {
      attrGroup: { title: '颜色' },
      attrs: coloursOf(hide).flatMap(({ colours }) =>
        colours.map(({ named, title }) => ({
          named,
          title,
          group_id: COLOUR!,
          cover_path: swatchPath(hide.named, named),
        })),
      ),
    }
  },
})
