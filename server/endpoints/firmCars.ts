import { defineEndpoints, Refusal } from '../endpoint'
import { aviationCarOf, aviationPictures, aviationSeries } from '../shop/aviation'
import { BRANDS, carOf } from '../shop/cars'

/** Makers whose interiors the firm sells. */
const LCHN_BRANDS = ['beiyu', 'hechuan', 'qingyan']
/** Aviation seats are made for this van. */
const SEAT_VAN = 162
const SEATS = ['头等舱座椅', '行政舱座椅', '家庭舱座椅']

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
    const looks = aviationSeries(aviationCarOf(SEAT_VAN)!).flatMap(({ plans }) => plans)
    const cover = (i: number) => aviationPictures.cover(`${looks[i]!.id}_card`)
    return { list: SEATS.map((title, i) => ({ id: i + 1, title, cover_path: cover(i) })) }
  },
})
