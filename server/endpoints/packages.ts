/*
 * Serves whole-interior packages: the cars, the plans of a car, the color schemes of a plan, and
 * the attributes for changing a single part. The first three build their records from the package
 * catalogue, with picture paths from packagePictures. For attributes, the requested level decides
 * the form of the answer: color systems, the parts of a product line, or the priced materials of
 * one part.
 */
import type { PackageAttrs, PackageScheme as SchemeRecord } from '../../src/features/wholeInterior/types'
import { ATTR } from '../../src/net/attributeTypes'
import { defineEndpoints, ApiError } from '../endpoint'
import { colorSystems, LEVELS, materialPath } from '../shop/attributes'
import { pictureSets } from '../shop/packageRecords'
import {
  PACKAGE_CARS,
  PACKAGE_LINES,
  packageCarOf,
  packageCategories,
  packagePictures,
  type PackageScheme,
  packageSchemes,
} from '../shop/packages'
import { materialOf } from '../shop/parts'

/** Price of each material for one part of the car. */
const PRICES: Record<string, number> = { mlnappa: 680, nappa: 580, gqrong: 460, fanmaopi: 520, lingwen: 760 }
/** Titled groups of parts, by product line. Only the doors have them. */
const GROUPS: Record<string, Record<string, string[]>> = {
  mb: { 包覆: ['sb', 'xb'], 装饰与扶手: ['sp', 'fs'] },
}

/**
 * A planned scheme has no pictures yet, so its productColor is empty. For the others, pictureSets
 * works from the look and asks the callback for the path of a layer. The part list is the same for
 * each scheme: it holds the product lines, not what the scheme changes.
 */
const schemeRecord = (scheme: PackageScheme): SchemeRecord => ({
  id: scheme.id,
  title: scheme.title,
  cover_path: packagePictures.listPicture(scheme.id),
  hue: scheme.hue,
  part: PACKAGE_LINES.map(({ id, named, title }) => ({ id, named, title })),
  productColor: scheme.isPlanned
    ? []
    : [{ productColorImage: pictureSets(scheme.look, (layer) => packagePictures.scheme(scheme, layer)) }],
})

export default defineEndpoints<'getShopData' | 'getShopPlans' | 'getShopColors' | 'getShopAttrs'>({
  getShopData(request) {
    request.requireAccount()
    // Pictures are found by the interior's position in the car, so the order of the interiors must
    // match that of the picture files.
    return PACKAGE_CARS.map((car) => ({
      id: car.id,
      named: car.named,
      title: car.title,
      cover_path: packagePictures.listPicture(car.id),
      interior: car.interiors.map(({ title }, i) => ({
        title,
        cover_path: packagePictures.interior(car, i),
        view: [
          {
            image_path: packagePictures.car(car, i),
            image_seat_path: packagePictures.seats(car, i),
            image_cover_path: packagePictures.cover(car, i),
          },
        ],
      })),
    }))
  },
  getShopPlans({ body }) {
    // An unknown car is an error here.
    const car = packageCarOf(body.product_id)
    if (!car) throw new ApiError(0, '未找到该车型')
    return packageCategories(car).map(({ id, title, plans }) => ({
      id,
      title,
      plans: plans.map(({ id, named, title, price, is_hue, is_diy }) => ({
        id,
        named,
        title,
        price,
        is_hue,
        is_diy,
        cover_path: packagePictures.listPicture(id),
      })),
    }))
  },
  getShopColors: ({ body }) => packageSchemes(body.plan_id).map(schemeRecord),

  getShopAttrs({ body }): PackageAttrs {
    const attrType = Number(body.need_attr_type)
    // Colors come first because they depend on current_id alone and need no product line. Their
    // form differs from the declared return type, hence the cast.
    if (attrType === ATTR.color) return colorSystems(Number(body.current_id)) as unknown as PackageAttrs
    const attr_type_title = LEVELS[attrType] ?? ''
    const line = PACKAGE_LINES.find(({ id }) => id === Number(body.type_id))
    // Without a known line, a request for parts falls through to the materials below and gets an
    // empty list.
    if (attrType === ATTR.part && line) {
      // The level of a part is passed on as the attribute type that the caller should ask for
      // next.
      const data = line.parts.map(({ id, named, title, level: next_attr_type_id }) => ({
        id,
        named,
        title,
        next_attr_type_id,
      }))
      // Groups reuse the records from data, so a grouped part appears in both. For 'mb', the first
      // group holds 'sb' and 'xb'; a line without an entry gets an empty list.
      const group = Object.entries(GROUPS[line.named] ?? {}).map(([attr_group_title, parts]) => ({
        attr_group_title,
        child: data.filter(({ named }) => parts.includes(named)),
      }))
      return { attr_type_title, data, group }
    }
    // The id of the part is in body.body and is looked up within the line only. An unknown line or
    // part leaves undefined, which gives an empty list.
    const part = line?.parts.find(({ id }) => id === Number(body.body))
    return {
      attr_type_title,
      data: (part?.materials ?? []).flatMap((named) => {
        // A name that materialOf doesn't know is dropped from the list.
        const material = materialOf(named)
        // The price depends on the material alone, so 'nappa' costs 580 for each part that offers
        // it. A material without an entry gets an undefined price.
        const price = PRICES[named]
        return material
          ? { id: material.id, named, title: material.title, cover_path: materialPath(named), price }
          : []
      }),
    }
  },
})
