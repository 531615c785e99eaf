/*
 * Holds the showcase cases in a table by id and returns one of them to a signed-in account. The id
 * comes from the path behind the endpoint, not from the body.
 */
import type { CaseRecord } from '../../src/features/cases/useCase'
import { defineEndpoints, ApiError } from '../endpoint'
import { schemePhoto } from './home'

/** Showcase records of cars that the shop has modified. */
export const cases: Record<number, CaseRecord> = {
  1: {
    title: '北屿 S7 焦糖棕全车内饰',
    cover_url: schemePhoto(1010101, 'cockpit', '1600x1000'),
    description:
      '<p>车主希望保留原车的按键布局，把座舱换成更温暖的颜色。座椅、门板与仪表台使用同一批 <b>沐岚NAPPA</b> 皮料，缝线统一为同色系。</p><p>施工用时 <b>三天</b>，全部部件可无损还原。</p>',
    images_url: ['seats', 'wheel', 'rear'].map((angle) => schemePhoto(1010101, angle, '1600x1000')),
  },
  2: {
    title: '云栈 V9 商务座舱',
    cover_url: schemePhoto(1110101, 'rear', '1600x1000'),
    description: '<p>七座商务车的后排升级：二排座椅重新包覆，地板改为整体脚垫，便于日常清洁。</p>',
    images_url: ['rear', 'seats'].map((angle) => schemePhoto(1110101, angle, '1600x1000')),
  },
}

export default defineEndpoints<'getCase'>({
  getCase(request) {
    request.requireAccount()
    // The segment "2" becomes the key 2. A missing segment becomes NaN, which is no key, so it
    // ends in the same error as an unknown id.
    const found = cases[Number(request.segments[0])]
    if (!found) throw new ApiError(0, '案例不存在')
    return found
  },
})
