/*
 * Builds the car lists of the exterior pages from the shop's car table. Records pass through
 * `withExteriorPictures`, and the brand and car lists also adjust `mode`. One list depends on the
 * account's firm; the others are the same for every account.
 */
import { defineEndpoints } from '../endpoint'
import { BRANDS, brandsByLetter, type CarRecord, carOf, withExteriorPictures, HOT_SERIES } from '../shop/cars'
import { schemePhoto } from './home'

/** Cars whose exterior and interior can be changed on one page. */
const COMBINED = new Set([101, 111, 121, 131, 141, 152])
/** Cars of firms that only sell some. */
const FIRM_CARS: Record<number, number[]> = {
  112: [101, 121, 111, 141],
  114: [131, 141],
  115: [151, 101, 121],
}
/**
 * `mode` comes after the spread so that it overrides the record's value. Car 101 gets 4, while car
 * 151 keeps its own mode. The shared record is not changed, since this builds a new object.
 */
const catalogueRecord = (car: CarRecord): CarRecord => ({
  ...withExteriorPictures(car),
  mode: COMBINED.has(car.id) ? 4 : car.mode,
})

export default defineEndpoints<'getAppearanceBrand' | 'getCars' | 'getCarList'>({
  getAppearanceBrand(request) {
    request.requireAccount()
    // The popular series get the same conversion as the lists by letter, so a car has the same
    // `mode` in both places.
    const push_hot_series = HOT_SERIES.map((series) => ({
      ...series,
      list: series.list.map(catalogueRecord),
    }))
    return { letters: brandsByLetter(catalogueRecord), push_hot_series }
  },

  getCars(request) {
    const { factory } = request.requireAccount().info
    // An account without a firm looks up 0 and finds nothing. No entry means no limit: the filter
    // below then keeps every car.
    const firmCars = FIRM_CARS[factory?.id ?? 0]
    const cars = BRANDS.flatMap((brand) => brand.cars).filter(({ id }) => !firmCars || firmCars.includes(id))
    // Scheme numbers are built from the car id: car 101 gives 1010101, 1010102 and 1010103.
    const pictures = ({ id }: CarRecord) =>
      [1, 2, 3].map((n) => schemePhoto(id * 10000 + 100 + n, 'cockpit', '1600x1000'))
    return { list: cars.map((car) => ({ ...catalogueRecord(car), carousels_path: pictures(car) })) }
  },

  getCarList(request) {
    request.requireAccount()
    // The list keeps this order. An id that `carOf` does not find becomes an empty list, which
    // `flatMap` drops.
    const list = [162, 111, 121, 101].flatMap((id) => carOf(id)?.record ?? []).map(withExteriorPictures)
    return {
      data: list.map(({ id, car_title, brand_title, recommend_cover_path }) => ({
        product_id: id,
        car_title,
        brand_title,
        cover_url: recommend_cover_path,
      })),
    }
  },
})
