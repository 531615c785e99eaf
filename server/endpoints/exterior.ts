/*
 * Answers the requests of the exterior editor: menus, brands, products, scenes, color mixes,
 * photos, paint formulas and prices. Most handlers convert the body's ids to numbers and pass them
 * to a lookup in `../shop/exterior`. Products exist in two response formats that come from the
 * same lookup, and the price is added up from that lookup too, not taken from the request.
 */
import type { AppearanceProduct } from '../../src/features/exterior/types'
import type { PriceListEntry } from '../../src/features/share/content'
import { defineEndpoints, parseList, ApiError } from '../endpoint'
import {
  asOldProduct,
  brandsOf,
  colorMixModes,
  formulaOf,
  MENUS,
  photosOf,
  productsOf,
  SCENES,
} from '../shop/exterior'
import { CARS, interiorProductOf } from '../shop/cars'

/** Password for the paint formulas. It equals the SMS code of the sample accounts. */
const FORMULA_PASSWORD = '123456'

/** Refuses the request without a message if there is nothing to send. */
function requireSome<Found extends string | unknown[]>(found: Found): Found {
  // `length` covers both cases of the type, an empty text and an empty list. Found data is
  // returned unchanged, so the call can wrap a lookup.
  if (!found.length) throw new ApiError(0, '')
  return found
}

export default defineEndpoints<
  | 'getMenuTypes'
  | 'getBrands'
  | 'getProducts'
  | 'getProductsV2'
  | 'productParts'
  | 'getScenes'
  | 'colorMix'
  | 'realPhotos'
  | 'getFormula'
  | 'priceAppearance'
  | 'findRelation'
>({
  findRelation({ body }) {
    // A car without a matching interior product is a normal case and gives an empty object, not an
    // error.
    const interior = interiorProductOf(Number(body.product_car_id))
    return interior ? { product_car_id: interior } : {}
  },
  getMenuTypes: () => ({ list: MENUS }),
  getBrands: ({ body }) => ({ list: brandsOf(Number(body.type_id)) }),
  getProducts(request) {
    request.requireAccount()
    const { brand_id, product_car_id, is_series } = request.body
    // Without a brand the request is for cars, so every car is listed and the other fields are
    // ignored.
    if (!brand_id) return { list: CARS.map(({ record }) => record) }
    const list = productsOf(Number(brand_id), Number(product_car_id), Number(is_series) === 1)
    // An entry with its own `list` is a series: it keeps its fields and only the products inside
    // are converted to the old format. Other entries are products and are converted directly.
    return {
      list: (list as AppearanceProduct[]).map((entry) =>
        'list' in entry
          ? { ...entry, list: (entry.list as AppearanceProduct[]).map(asOldProduct) }
          : asOldProduct(entry),
      ),
    }
  },
  // Takes the same arguments as `getProducts` but returns the entries without conversion.
  getProductsV2: ({ body: { brand_id, product_car_id, is_series } }) => ({
    list: productsOf(Number(brand_id), Number(product_car_id), Number(is_series) === 1),
  }),
  productParts: () => ({
    list: [
      { mesh_name: 'rim_01', color_hex: '#0d0e10' },
      { mesh_name: 'inside_01', color_hex: '#b8141c' },
    ],
  }),
  getScenes: () => ({ list: SCENES }),
  colorMix: ({ body }) => ({ list: requireSome(colorMixModes(Number(body.product_car_id))) }),
  realPhotos: ({ body }) => ({
    photos: requireSome(photosOf(Number(body.product_car_id), Number(body.product_color_id))),
  }),
  getFormula({ body }) {
    // Converting to text lets the password arrive as a JSON number or as a string.
    if (String(body.password) !== FORMULA_PASSWORD) throw new ApiError(0, '操作密码错误')
    return { formula: formulaOf(Number(body.color_id)) }
  },
  priceAppearance({ body }) {
    const priced = parseList<Pick<PriceListEntry, 'product_id'>>(body.products)
    // The set makes a product that the request lists twice count once. Converting lets "12" and 12
    // match the same product.
    const ids = new Set(priced.map(({ product_id }) => Number(product_id)))
    // Only products of these menu types can add to the price. A new type has to be added here, or
    // its products count as 0.
    const all = [9, 11, 18, 12, 17, 21, 22, 23, 19].flatMap((type) =>
      brandsOf(type).flatMap(({ id }) => productsOf(id, 0, false) as AppearanceProduct[]),
    )
    // A product without a price adds 0: prices of 1200 and none give 1200. Requested ids that are
    // not found add nothing.
    const price = all
      .filter(({ id }) => ids.has(id))
      .reduce((sum, product) => sum + Number(product.price ?? 0), 0)
    return { price: { price } }
  },
})
