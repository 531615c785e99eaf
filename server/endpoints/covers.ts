/*
 * Serves seat covers (kind `zd`) and steering wheel covers (kind `bt`) with one set of functions.
 * A client picks a shape, then one of its plans, then a scheme, and can ask for the colors of a
 * material. Only the list of shapes is told its kind by the endpoint; the later steps get it from
 * the shape or plan that the request names. Most seat and wheel endpoints therefore share the same
 * handler.
 */
import type { SchemeChoice, Shape, OriginalColor } from '../../src/features/editor2d/types'
import type { CoverColor } from '../../src/features/covers/types'
import { defineEndpoints, ApiError, type ShopRequest } from '../endpoint'
import { swatchPath } from '../shop/attributes'
import {
  COVER_PARTS,
  COVER_VIEWS,
  coverCategories,
  type CoverKind,
  type CoverPlan,
  coverPictures,
  type CoverScheme,
  coverSchemes,
  SHAPES,
  shapeOf,
  viewsOfKind,
} from '../shop/covers'
import { colorOf, colorsOf, materialOf, MATERIALS } from '../shop/parts'

/**
 * Interiors are identified in picture paths by their position in `shape.interiors`, so reordering
 * that list changes which picture belongs to which title.
 */
function shapes(request: ShopRequest, kind: CoverKind): Shape[] {
  request.requireAccount()
  return SHAPES.filter((shape) => shape.kind === kind).map((shape) => ({
    id: shape.id,
    named: shape.named,
    title: shape.title,
    cover_path: coverPictures.listPicture(shape.id),
    interior: shape.interiors.map(({ title }, i): OriginalColor => {
      // For `bt` this is `false`, and spreading `false` adds nothing. Only `zd` views get an
      // `image_seat_path`.
      const seats = kind === 'zd' && { image_seat_path: coverPictures.frontSeats(shape, i) }
      return {
        title,
        cover_path: coverPictures.interior(shape, i),
        product_id: shape.id,
        view: [{ image_path: coverPictures.car(shape, i), ...seats }],
      }
    }),
  }))
}

/**
 * The product id of a request is the shape id that `shapes` returned as `id` and `product_id`.
 */
function categories({ body }: ShopRequest) {
  const shape = shapeOf(body.product_id)
  if (!shape) throw new ApiError(0, '未找到该版型')
  return coverCategories(shape).map(({ title, plans }) => ({ title, plans: plans.map(planRecord) }))
}
/**
 * Picks the fields that a client gets, so `shape` itself is not sent. Plans of kind `bt` also get
 * one sketch per part, in the order of `COVER_PARTS.bt`.
 */
const planRecord = ({ id, named, title, price, shape: { kind } }: CoverPlan) => ({
  id,
  named,
  title,
  price,
  cover_path: coverPictures.listPicture(id),
  ...(kind === 'bt' && {
    SketchMap: { icons_path: COVER_PARTS.bt.map((part) => coverPictures.sketch('bt', part.named)) },
  }),
})

/**
 * Two flags shape the response: a fixed scheme has no parts to choose, so its `colorGroup` is
 * empty, and a planned one has an empty `productColor`, so no picture paths are built for it.
 */
const schemes = ({ body }: ShopRequest) =>
  coverSchemes(body.plan_id).map((scheme) => {
    // A `zd` scheme has two pictures, `hp` behind and `qp` in front. Any other kind has just `zj`;
    // `front` is then undefined and `image_seat_path` is left out.
    const [back, front] = scheme.plan.shape.kind === 'zd' ? (['hp', 'qp'] as const) : (['zj'] as const)
    return {
      title: scheme.title,
      cover_path: coverPictures.listPicture(scheme.id),
      colorGroup: scheme.isFixed ? [] : choices(scheme),
      productColor: scheme.isPlanned
        ? []
        : [
            {
              productColorImage: [
                {
                  image_path: coverPictures.scheme(scheme, back),
                  ...(front && { image_seat_path: coverPictures.scheme(scheme, front) }),
                },
              ],
            },
          ],
    }
  })

/** Lists every part in every view. Each attribute level has an id, a name and a title. */
const choices = (scheme: CoverScheme): SchemeChoice[] => {
  // The kind selects both the views and the parts. With 2 views and 5 parts the list has 10
  // entries, and those of one part differ only in view and picture.
  const { kind } = scheme.plan.shape
  return viewsOfKind[kind].flatMap((viewName) => {
    const view = COVER_VIEWS[viewName]
    return COVER_PARTS[kind].map((part) => {
      // Each part of the kind must have an entry in `partMaterials`, with a material and a color
      // that exist. A part added to `COVER_PARTS` without one makes the reads below throw.
      const partMaterial = scheme.partMaterials[part.named]!
      const material = materialOf(partMaterial.material)!
      const color = colorOf(partMaterial.color)!
      return {
        type_named: kind,
        attr_id2: view.id,
        attr_name2: view.named,
        attr_title2: view.title,
        attr_id3: part.id,
        attr_name3: part.named,
        attr_title3: part.title,
        attr_id4: material.id,
        attr_name4: material.named,
        attr_title4: material.title,
        attr_id5: color.id,
        attr_name5: color.named,
        attr_title5: color.title,
        image_path: coverPictures.part(scheme, viewName, part.named),
      }
    })
  })
}

/** A color without pictures. Every second plan offers it for the main part, so that the app's handling can be tried. */
const colorWithoutPictures: CoverColor = {
  id: 999,
  named: 'queshi',
  title: '极光紫',
  cover_path: swatchPath('mlnappa', 'wuyelan'),
}

/** Colors of a part's material. */
function colors({ body }: ShopRequest): { data: CoverColor[] } {
  // Ids arrive as text from forms and are numbers in the table, so they are converted before the
  // comparison.
  const material = MATERIALS.find(({ id }) => id === Number(body.material))
  if (!material) return { data: [] }
  const available = colorsOf(material).flatMap((system) => system.colors)
  // The first part of each kind is the main one, and `body.body` holds the id of the requested
  // part. Reordering `COVER_PARTS` moves this role to another part. The extra color below also
  // needs an even plan id: plan 12 gets it, plan 13 does not.
  const isMainPart = [COVER_PARTS.zd[0], COVER_PARTS.bt[0]].some((part) => part?.id === Number(body.body))
  return {
    data: [
      ...available.map(({ id, named, title }) => ({
        id,
        named,
        title,
        cover_path: swatchPath(material.named, named),
      })),
      ...(isMainPart && Number(body.plan_id) % 2 === 0 ? [colorWithoutPictures] : []),
    ],
  }
}

export default defineEndpoints<
  | 'getSeatData'
  | 'getSeatPlans'
  | 'getSeatColors'
  | 'getSeatAttrs'
  | 'getSteeringWheel'
  | 'getSteeringWheelPlans2'
  | 'getSteeringWheelColors'
  | 'getSteeringWheelAttrs'
>({
  getSeatData: (request) => shapes(request, 'zd'),
  getSeatPlans: categories,
  getSeatColors: schemes,
  getSeatAttrs: colors,
  getSteeringWheel: (request) => shapes(request, 'bt'),
  // Same records as for seats, but this response calls the list of a category `plan` instead of
  // `plans`.
  getSteeringWheelPlans2: (request) =>
    categories(request).map(({ title, plans }) => ({ title, plan: plans })),
  getSteeringWheelColors: schemes,
  getSteeringWheelAttrs: colors,
})
