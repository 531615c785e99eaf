import { defineEndpoints } from '../endpoint'
import { BRANDS, brandsByLetter, type CarRecord, carOf, withExteriorPictures, HOT_SERIES } from '../shop/cars'
import { scene } from './home'

/** Cars that can be dressed from outside and inside in one go. */
const COMBINED = new Set([101, 111, 121, 131, 141, 152])
/** Firms with a home of their own sell these alone. */
const FIRM_CARS: Record<number, number[]> = {
  112: [101, 121, 111, 141],
  114: [131, 141],
  115: [151, 101, 121],
}
const offered = (car: CarRecord): CarRecord => ({
  ...withExteriorPictures(car),
  mode: COMBINED.has(car.id) ? 4 : car.mode,
})

export default defineEndpoints<'getAppearanceBrand' | 'getCars' | 'getCarList'>({
  getAppearanceBrand(request) {
    request.requireAccount()
    const push_hot_series = HOT_SERIES.map((series) => ({ ...series, list: series.list.map(offered) }))
    return { letters: brandsByLetter(offered), push_hot_series }
  },

  getCars(request) {
    const { factory } = request.requireAccount().info
    const own = FIRM_CARS[factory?.id ?? 0]
    const cars = BRANDS.flatMap((brand) => brand.cars).filter(({ id }) => !own || own.includes(id))
    const pictures = ({ id }: CarRecord) =>
      [1, 2, 3].map((n) => scene(id * 10000 + 100 + n, 'cockpit', '1600x1000'))
    return { list: cars.map((car) => ({ ...offered(car), carousels_path: pictures(car) })) }
  },

  getCarList(request) {
    request.requireAccount()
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
