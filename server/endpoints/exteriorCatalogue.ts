import { defineEndpoints } from '../endpoint'
import { BRANDS, carOf, HOT_SERIES } from '../shop/cars'

/** Cars that can be dressed from outside and inside in one go. */
const COMBINED = new Set([101, 111, 121, 131, 141, 152])
const fromOutside = <T extends { id: number; mode: number }>(car: T): T => ({
  ...car,
  mode: COMBINED.has(car.id) ? 4 : car.mode,
})

export default defineEndpoints<'getAppearanceBrand' | 'getCars' | 'getCarList'>({
  getAppearanceBrand(request) {
    request.needAccount()
    const letters: Record<string, typeof BRANDS> = {}
    for (const brand of BRANDS)
      (letters[brand.letter] ??= []).push({ ...brand, cars: brand.cars.map(fromOutside) })
    const push_hot_series = HOT_SERIES.map((series) => ({ ...series, list: series.list.map(fromOutside) }))
    return { letters, push_hot_series }
  },

  getCars(request) {
    request.needAccount()
    return { list: BRANDS.flatMap(({ cars }) => cars.map(fromOutside)) }
  },

  getCarList(request) {
    request.needAccount()
    const list = [162, 111, 121, 101].flatMap((id) => carOf(id)?.record ?? [])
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
