import { defineEndpoints } from '../endpoint'
import { BRANDS, HOT_SERIES, VAN_CARS } from '../shop/cars'
import { vanPlans } from '../shop/plans'

export default defineEndpoints<'getVrBrand' | 'getMpvProductCars' | 'getMpvPlans'>({
  getVrBrand(request) {
    request.needAccount()
    const letters: Record<string, typeof BRANDS> = {}
    for (const brand of BRANDS) (letters[brand.letter] ??= []).push(brand)
    const hot = BRANDS.flatMap((brand) => brand.cars).filter((car) => car.hot === 1)
    return { letters, push_hot_series: HOT_SERIES, is_mpv_plan: 1, push_hot: hot }
  },

  getMpvProductCars(request) {
    request.needAccount()
    // No maker's name stands beside these.
    return { list: VAN_CARS.map((van) => ({ ...van, title: `${van.brand_title} ${van.title}` })) }
  },

  getMpvPlans(request) {
    request.needAccount()
    return { list: vanPlans(Number(request.body.id)) }
  },
})
