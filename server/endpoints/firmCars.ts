/*
 * Serves the cars for which a firm sells interiors or aviation seats, and the seats themselves.
 * All handlers need a signed-in account. The seats are tied to a single van, so its id is a
 * constant.
 */
import { defineEndpoints, ApiError } from '../endpoint'
import { AVIATION_SEATS, aviationCarOf, aviationPictures, aviationPlans } from '../shop/aviation'
import { BRANDS, carOf } from '../shop/cars'

/** Makers for whose cars the firm sells interiors. */
const LCHN_BRANDS = ['beiyu', 'hechuan', 'qingyan']
/** The van for which aviation seats are sold. */
const SEAT_VAN = 162

export default defineEndpoints<'getLchnCars' | 'getAviationCars' | 'getAviationCommodities'>({
  getLchnCars(request) {
    request.requireAccount()
    const brands = BRANDS.filter(({ named }) => LCHN_BRANDS.includes(named))
    return { list: brands.map(({ title, named, cars }) => ({ title, named, product: cars })) }
  },

  getAviationCars(request) {
    request.requireAccount()
    // The assertion holds only while the car table contains this van.
    return { list: [carOf(SEAT_VAN)!.record] }
  },

  getAviationCommodities(request) {
    request.requireAccount()
    // The only accepted product is the one that `getAviationCars` lists.
    if (Number(request.body.product_id) !== SEAT_VAN) throw new ApiError(0, '未找到该车型')
    // Each seat also needs at least one plan for this van, because the first plan's id, followed
    // by "_card", selects its picture.
    const car = aviationCarOf(SEAT_VAN)!
    return {
      list: AVIATION_SEATS.map((seat) => ({
        id: seat.id,
        title: seat.title,
        cover_path: aviationPictures.listPicture(`${aviationPlans(car, seat)[0]!.id}_card`),
      })),
    }
  },
})
