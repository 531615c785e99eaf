/*
 * Serves the designer that changes single parts of a finished plan. A caller goes from a car to
 * its plans, then to a plan's parts, the products for a part, and finally the colors and
 * accessories of a product. Plans and schemes come from the shared plan data, products from the
 * micro catalogue, and accessoriesOf joins the two by looking up a product's part in the plan's
 * car. Lookups that must succeed go through requireFound, so an unknown id becomes an ApiError
 * with the title of what is missing.
 */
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
import { colorsOf, materialOf, subPartKey } from '../shop/parts'
import { findPlan, findScheme, planTree, schemesOf } from '../shop/plans'
import { planPriceOf } from './prices'

/** Throws an ApiError if there is no such record. */
const requireFound = <T>(record: T | undefined, title: string): T => {
  // The title completes the message, so callers pass the kind of record, such as 方案 for a plan.
  if (!record) throw new ApiError(0, `未找到该${title}`)
  return record
}
const listPicture = (id: number) => `uploads/images/cover/micro/${id}.jpg`

/** Accessories of a product that fit into the plan's car. */
const accessoriesOf = (plan: unknown, { part }: MicroProduct) =>
  partsOf(requireFound(findPlan(String(plan)), '方案').car)
    .find(({ id }) => id === part.id)!
    .children.map(({ id, title, named }) => ({ id, title, named }))

/** Ids of the attribute groups of a product's color. */
const [MATERIAL, COLOR] = [1, 2]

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
    // Drops the top level of the plan tree and keeps the series below it, in order.
    const series = planTree(car).flatMap(({ child }) => child)
    // Plans are returned in one flat list and refer to their series by id. The factory price is
    // looked up for the firm of the request's account and stays undefined if that firm has set
    // none for the plan.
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
    // findPlan takes the id as text, schemesOf takes it as a number, hence the two conversions of
    // one field.
    const { car } = requireFound(findPlan(String(body.plan_id)), '方案')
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
    // This number is also the base of the layer ids below: scheme 52 and part 7 give 52007. Ids
    // stay distinct as long as part ids are below 1000.
    const id = Number(body.color_id)
    const { look, hasTiles } = requireFound(findScheme(id), '配色')
    // view_sort is the position in MICRO_LAYERS, taken before empty layers are dropped. It can
    // therefore have gaps, but a layer keeps the same number in each scheme.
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
  /** Only parts that the plan's schemes change: the others have no picture layer for a product. */
  getPartsByPlanId({ body }) {
    // The first scheme stands for the whole plan. A plan without schemes falls back to an empty
    // look instead of throwing.
    const first = schemesOf(Number(body.plan_id))[0]
    const look = (first && findScheme(first.id)?.look) ?? {}
    const parts = MICRO_PARTS.filter((part) => Object.keys(lookOfPart(look, part)).length)
    return { list: parts.map(({ id, title }) => ({ id, title })) }
  },
  getProductsByPlanIdAndPartId: ({ body }) => ({
    list: microProducts(requireFound(microPart(body.part_id), '部位')).map(({ id, title, labels }) => ({
      id,
      title,
      cover_path: listPicture(id),
      labels: labels.map((label) => ({ id: label })),
    })),
  }),
  getLabelsByPlanIdAndPartId({ body }) {
    const groups = LABEL_GROUPS[requireFound(microPart(body.part_id), '部位').named] ?? []
    // Without a parent group, findIndex gives -1, and adding 1 selects the first group. The parent
    // at index 0 leads to the group at index 1, and the last one leads past the end, which raises
    // the error that there is no lower level. An unknown parent id starts at the first group
    // again.
    const parentIndex = groups.findIndex(({ id }) => id === Number(body.parent_group_id))
    const group = groups[parentIndex + 1]
    if (!group) throw new ApiError(0, '没有下级了')
    return { labels: group.labels, group: { title: group.title } }
  },
  getProductDetail({ body }) {
    // The plan is needed as well as the product, because the accessories come from the plan's car.
    const product = requireFound(microProduct(body.product_id), '产品')
    return { product: { accessorys: accessoriesOf(body.plan_id, product) } }
  },
  getProductColors({ body }) {
    const product = requireFound(microProduct(body.product_id), '产品')
    // A color's id is derived from its position: the second color of product 31 gets 3102, which
    // also names its cover picture. Reordering the colors of a product therefore changes their ids
    // and pictures.
    return {
      colors: product.colors.map((_, n) => ({
        id: product.id * 100 + n + 1,
        cover_path: listPicture(product.id * 100 + n + 1),
        attrs: accessoriesOf(body.plan_id, product).flatMap((accessory): BusyColorAttr[] => {
          // The product's look must have an entry for each accessory of the part in this car; a
          // missing one throws on the next lines. The two records made from it tell material and
          // color apart by group_id.
          const partMaterial = productLook(product, n)![subPartKey(product.part.named, accessory.named)]!
          return [
            { accessory, attr: { group_id: MATERIAL!, named: partMaterial.material } },
            { accessory, attr: { group_id: COLOR!, named: partMaterial.color } },
          ]
        }),
      })),
    }
  },
  getProductAccessoryAttr({ body }) {
    // Only a missing field asks for the materials. A parent group that is present, whatever its
    // value, moves on to the colors.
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
    // The colors are those of 'mlnappa', whose name also goes into the swatch paths. The parent
    // group's id just selects this branch.
    const leather = materialOf('mlnappa')!
    return {
      attrGroup: { title: '颜色' },
      attrs: colorsOf(leather).flatMap(({ colors }) =>
        colors.map(({ named, title }) => ({
          named,
          title,
          group_id: COLOR!,
          cover_path: swatchPath(leather.named, named),
        })),
      ),
    }
  },
})
