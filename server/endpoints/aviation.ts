/*
 * Answers the requests of the aviation seat editor from the tables in `../shop/aviation` and
 * `../shop/parts`. A client can go from a car to its interiors or to the plans of one seat, from a
 * plan to its color schemes, and through the attribute levels one at a time. Handlers that get a
 * `product_id` resolve it with `requireCar` first; the others find their data by interior or plan
 * id alone. Nothing is stored here, so the handlers can be called in any order.
 */
import type { AviationAttr, SeatChoice } from '../../src/features/aviation/types'
import { ATTR } from '../../src/net/attributeTypes'
import { defineEndpoints, ApiError, type ShopRequest } from '../endpoint'
import { materialPath, swatchPath } from '../shop/attributes'
import {
  AVIATION_SEATS,
  aviationCarOf,
  aviationInteriors,
  type AviationScheme,
  aviationPictures,
  aviationPlans,
  aviationSchemes,
  SEAT_ANGLES,
  SEAT_MATERIALS,
  SEAT_PARTS,
  SEAT_ROWS,
} from '../shop/aviation'
import { CARS } from '../shop/cars'
import { colorOf, colorsOf, MATERIALS, materialOf } from '../shop/parts'

/**
 * Accepts the raw body value. The thrown error ends the request, so callers use the result without
 * a check of their own.
 */
const requireCar = (id: unknown) => {
  const car = aviationCarOf(id)
  if (!car) throw new ApiError(0, '未找到该车型')
  return car
}

/** Lists the material and color of each part. They are the same in every row and from every angle. */
const choices = ({ partMaterials }: AviationScheme): SeatChoice[] =>
  SEAT_ROWS.flatMap((row) =>
    SEAT_ANGLES.flatMap((angle) =>
      SEAT_PARTS.map((part) => {
        // The assertions rely on the tables fitting together: each seat part needs an entry in
        // `partMaterials` whose material and color exist. A gap causes a TypeError here instead of
        // an ApiError with a message.
        const partMaterial = partMaterials[part.named]!
        const material = materialOf(partMaterial.material)!
        const color = colorOf(partMaterial.color)!
        return {
          attr_name2: row.named,
          attr_title2: row.title,
          attr_name8: angle.named,
          attr_name3: part.named,
          attr_title3: part.title,
          attr_id4: material.id,
          attr_name4: material.named,
          attr_title4: material.title,
          attr_id5: color.id,
          attr_name5: color.named,
          attr_title5: color.title,
        }
      }),
    ),
  )

/**
 * Copies three fields by name, so further fields of the table entries stay out of the response.
 * The added number is the level that follows: angles lead to parts, parts to materials.
 */
const withNextType = <T extends AviationAttr>(
  entries: readonly T[],
  next_attr_type_id: number,
): AviationAttr[] => entries.map(({ id, named, title }) => ({ id, named, title, next_attr_type_id }))

/** The entries of one level: rows, angles, parts, materials or colors. */
function attributes(body: ShopRequest['body']): AviationAttr[] {
  const car = requireCar(body.product_id)
  // Form values are strings, hence the conversion. A missing type becomes NaN, matches no case and
  // gets the rows.
  switch (Number(body.need_attr_type)) {
    case ATTR.angle:
      return withNextType(SEAT_ANGLES, ATTR.part)
    case ATTR.part:
      return withNextType(SEAT_PARTS, ATTR.material)
    case ATTR.material:
      // The result has the order of `MATERIALS`, whatever the order in `SEAT_MATERIALS`.
      return MATERIALS.filter(({ named }) => SEAT_MATERIALS.includes(named)).map(({ id, named, title }) => ({
        id,
        named,
        title,
        cover_path: materialPath(named),
        next_attr_type_id: ATTR.color,
      }))
    // The last level: its entries have no `next_attr_type_id`. It depends on the chosen material,
    // and an unknown one gives an empty list, not an error.
    case ATTR.color: {
      const material = MATERIALS.find(({ id }) => id === Number(body.material))
      return material
        ? colorsOf(material).flatMap(({ colors }) =>
            colors.map(({ id, named, title }) => ({
              id,
              named,
              title,
              cover_path: swatchPath(material.named, named),
            })),
          )
        : []
    }
    // Rows need the car, because their pictures differ by car: for car 162 the picture id is
    // "162_" and the name of the row.
    default:
      return SEAT_ROWS.map(({ id, named, title }) => ({
        id,
        named,
        title,
        cover_path: aviationPictures.listPicture(`${car.record.id}_${named}`),
      }))
  }
}

export default defineEndpoints<
  | 'getAviationInteriors'
  | 'getAviationInterior'
  | 'getAviationPlans'
  | 'getAviationColors'
  | 'getAviationAttrs'
>({
  getAviationInteriors: ({ body }) => ({
    views: aviationInteriors(requireCar(body.product_id).record.id).map(({ id, title }) => ({
      id,
      title,
      cover_path: aviationPictures.listPicture(id),
    })),
  }),
  // The request has only an interior id, so the car is found by searching the interiors of all
  // cars. Seats come as one entry per row with one picture per angle, in the order of the two
  // tables.
  getAviationInterior({ body }) {
    const car = CARS.find(({ record }) =>
      aviationInteriors(record.id).some(({ id }) => id === Number(body.id)),
    )
    if (!car) throw new ApiError(0, '未找到该内饰')
    const seats = SEAT_ROWS.map((row) => ({
      named: row.named,
      angles: SEAT_ANGLES.map((angle) => ({ image_seat_path: aviationPictures.seats(car, row, angle) })),
    }))
    return { data: { view: [{ interior_id: Number(body.id) }], seats } }
  },
  getAviationPlans({ body }) {
    const car = requireCar(body.product_id)
    // Filtering keeps the response a list: an unknown `commodity_id` gives an empty one. A seat
    // without a price, or with price 0, gets no `factory_price`, because spreading such a value
    // adds no field.
    return AVIATION_SEATS.filter(({ id }) => id === Number(body.commodity_id)).map((seat) => ({
      title: seat.series,
      plans: aviationPlans(car, seat).map(({ id, named, title }) => ({
        id,
        named,
        title,
        cover_path: aviationPictures.listPicture(id),
        ...(seat.price && { factory_price: seat.price }),
      })),
    }))
  },
  // Seats with a fixed look get an empty `colorGroup`. For others it has an entry for each
  // combination: 2 rows, 3 angles and 4 parts would give 24.
  getAviationColors: ({ body }) =>
    aviationSchemes(body.plan_id).map((scheme) => ({
      id: scheme.id,
      title: scheme.title,
      cover_path: aviationPictures.listPicture(scheme.id),
      colorGroup: scheme.plan.seat.isFixed ? [] : choices(scheme),
    })),

  getAviationAttrs: ({ body }) => ({ data: attributes(body) }),
})
