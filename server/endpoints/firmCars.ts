import { defineEndpoints, Refusal } from '../endpoint'
import { aviationCarOf, aviationPictures, aviationSeries } from '../shop/aviation'
import { BRANDS, carOf } from '../shop/cars'

/** Makers whose interiors the firm sells. */
const LCHN_BRANDS = ['beiyu', 'hechuan', 'qingyan']
/** Aviation seats are made for this van. */
const SEAT_VAN = 162

export default defineEndpoints<'getLchnCars' | 'getAviationCars' | 'getAviationCommodities'>({
  getLchnCars(request) {
    request.needAccount()
    const brands = BRANDS.filter(({ named }) => LCHN_BRANDS.includes(named))
    return { list: brands.map(({ title, named, cars }) => ({ title, named, product: cars })) }
  },

  getAviationCars(request) {
    request.needAccount()
    return { list: [carOf(SEAT_VAN)!.record] }
  },

  getAviationCommodities(request) {
    request.needAccount()
    if (Number(request.body.product_id) !== SEAT_VAN) throw new Refusal(0, '未找到该车型')
    const plans = aviationSeries(aviationCarOf(SEAT_VAN)!).flatMap((series) => series.plans)
    const cover = (id: number) => aviationPictures.cover(`${id}_card`)
    return { list: plans.map(({ id, title }) => ({ id, title, cover_path: cover(id) })) }
  },
})
