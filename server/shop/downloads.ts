/*
 * Collects the plans of covers, mats and packages into one uniform list for each product line. The
 * lists with ids, titles and cover paths are built once, when the module loads. Each entry keeps
 * its pictures behind a function, so schemes are turned into picture paths when a caller asks for
 * one plan. Schemes that are only planned are dropped at that point.
 */
import type { PlanImageSet } from '../../src/features/download/types'
import { flatPlans, MAT_PRODUCTS, matPictures, matSchemes, matSeries } from './mats'
import { pictureSets } from './packageRecords'
import { PACKAGE_CARS, packageCategories, packagePictures, packageSchemes } from './packages'
import { coverCategories, type CoverKind, coverPictures, coverSchemes, SHAPES, viewsOfKind } from './covers'

/** A plan whose pictures can be downloaded to a tablet. */
interface DownloadPlan {
  plan_id: number
  title: string
  cover_path: string
  productColor: () => PlanImageSet['productColor']
}

const covers = (kind: CoverKind): DownloadPlan[] =>
  SHAPES.filter((shape) => shape.kind === kind).flatMap((shape) =>
    coverCategories(shape)
      .flatMap(({ plans }) => plans)
      .map(({ id, title }) => ({
        plan_id: id,
        title: `${shape.title} ${title}`,
        cover_path: coverPictures.listPicture(id),
        productColor: () =>
          coverSchemes(id)
            .filter(({ isPlanned }) => !isPlanned)
            .map((scheme) => {
              // Seat covers have two views, so `front` is the front row and `back` the back row,
              // which becomes the base picture under the front layer. Steering-wheel covers have a
              // single view, which leaves `back` undefined and yields one picture without a seat
              // layer.
              const [front, back] = viewsOfKind[kind].map((view) => coverPictures.scheme(scheme, view))
              return {
                productColorImage: [
                  back ? { image_path: back, image_seat_path: front } : { image_path: front },
                ],
              }
            }),
      })),
  )

/**
 * Trunk mats, kind `wxd`, skip the series and use flat plans alone. Plans without schemes are left
 * out, but the check also counts planned schemes, so a listed plan can still return no pictures.
 */
const mats = (isTrunk: boolean): DownloadPlan[] =>
  MAT_PRODUCTS.filter(({ kind }) => (kind === 'wxd') === isTrunk).flatMap((product) =>
    [...(isTrunk ? [] : matSeries(product).flatMap(({ plans }) => plans)), ...flatPlans(product)]
      .filter(({ id }) => matSchemes(id).length)
      .map(({ id, title }) => ({
        plan_id: id,
        title: `${product.title} ${title}`,
        cover_path: matPictures.listPicture(id),
        productColor: () =>
          matSchemes(id)
            .filter(({ isPlanned }) => !isPlanned)
            .map((scheme) => ({
              productColorImage: [
                { image_path: matPictures.base(scheme), image_seat_path: matPictures.top(scheme) },
              ],
            })),
      })),
  )

const packages: DownloadPlan[] = PACKAGE_CARS.flatMap((car) =>
  packageCategories(car)
    .flatMap(({ plans }) => plans)
    .map(({ id, title }) => ({
      plan_id: id,
      title: `${car.title} ${title}`,
      cover_path: packagePictures.listPicture(id),
      productColor: () =>
        packageSchemes(id)
          .filter(({ isPlanned }) => !isPlanned)
          .map((scheme) => ({
            productColorImage: pictureSets(scheme.look, (layer) => packagePictures.scheme(scheme, layer)),
          })),
    })),
)

/** Plans by product line: the keys are the values of `type_id` in requests. */
export const DOWNLOADS: Record<number, DownloadPlan[] | undefined> = {
  0: packages,
  1: covers('zd'),
  2: mats(false),
  3: covers('bt'),
  13: mats(true),
}
