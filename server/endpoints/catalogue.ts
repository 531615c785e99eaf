/*
 * Serves the brands with their popular cars, the vans, and the plans for a van, all read from the
 * shop tables and only for a signed-in account.
 */
import { defineEndpoints } from '../endpoint'
import { BRANDS, brandsByLetter, HOT_SERIES, VAN_CARS } from '../shop/cars'
import { vanPlans } from '../shop/plans'
import { sidePlans } from '../shop/vans'

export default defineEndpoints<'getVrBrand' | 'getMpvProductCars' | 'getMpvPlans'>({
  getVrBrand(request) {
    request.requireAccount()
    // Only cars whose `hot` is exactly 1 are included, in the order of their brands.
    const hot = BRANDS.flatMap((brand) => brand.cars).filter((car) => car.hot === 1)
    return { letters: brandsByLetter(), push_hot_series: HOT_SERIES, is_mpv_plan: 1, push_hot: hot }
  },

  getMpvProductCars(request) {
    request.requireAccount()
    // The van list has no column for the maker, so the title contains its name.
    return { list: VAN_CARS.map((van) => ({ ...van, title: `${van.brand_title} ${van.title}` })) }
  },

  getMpvPlans(request) {
    request.requireAccount()
    const { id, product_id, view_type } = request.body
    // With a `view_type` the plans are looked up by `product_id` and returned as they are; without
    // one they are looked up by `id` and wrapped in `list`.
    return view_type ? sidePlans(Number(product_id), Number(view_type)) : { list: vanPlans(Number(id)) }
  },
})
