import { defineEndpoints, Refusal } from '../endpoint'
import { AVIATION_SEATS, aviationCarOf, aviationPictures, aviationPlans } from '../shop/aviation'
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
    const car = aviationCarOf(SEAT_VAN)!
    return {
      list: AVIATION_SEATS.map((seat) => ({
        id: seat.id,
        title: seat.title,
        cover_path: aviationPictures.cover(`${aviationPlans(car, seat)[0]!.id}_card`),
      })),
    }
  },
})
