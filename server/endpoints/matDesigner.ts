/*
 * Steps a caller through the design of a mat, from the car over area and material down to the
 * color. Cars come from the mat catalogue in the form that carRecord gives them. The handlers keep
 * no state: nextChoice works out the next level from the choices in the request body.
 */
import { ATTR } from '../../src/net/attributeTypes'
import { defineEndpoints, ApiError } from '../endpoint'
import { materialPath, swatchPath } from '../shop/attributes'
import { MAT_AREAS, nextChoice } from '../shop/matDesigner'
import { MAT_PARTS, MAT_PRODUCTS, MAT_VIEW, type MatOption, matProductOf } from '../shop/mats'
import { carRecord } from './mats'

const optionOf = ({ id, named, title, price }: MatOption) => ({
  id,
  named,
  title,
  price,
  cover_path: materialPath(named),
})

export default defineEndpoints<
  'getMatData' | 'getMatParts' | 'getMatAttrs' | 'getInitData' | 'getCustomAttrs'
>({
  getMatData(request) {
    request.requireAccount()
    // carRecord leaves cube_zip out, so it is added here on copies of the interiors.
    return MAT_PRODUCTS.filter(({ kind }) => kind === '360')
      .map(carRecord)
      .map((car) => ({ ...car, interior: car.interior.map((interior) => ({ ...interior, cube_zip: 1 })) }))
  },
  getMatParts: () => ({
    list: MAT_AREAS.map(({ id, named, title, series }) => ({
      id,
      named,
      title,
      mat_series: series.map((range) => ({ id: range.id, title: range.title, is_highside: 1 })),
    })),
  }),
  getMatAttrs({ body }) {
    const choice = nextChoice(body)
    if (!choice) throw new ApiError(0, '该系列暂无数据')
    // Levels before the color share one flat form, and the alias tells the caller which level the
    // options belong to.
    if (choice.level !== 'color') return { attr_type_alias: choice.level, data: choice.options.map(optionOf) }
    const families = choice.systems.map(({ id, title, colors }) => {
      const data = colors.map(({ id, named, title }) => ({
        id,
        named,
        title,
        cover_path: swatchPath(choice.surface, named),
      }))
      // A family borrows the cover of its first color, so a color system must hold at least one
      // color; an empty one would throw here.
      return { id, named: String(id), title, cover_path: data[0]!.cover_path, data }
    })
    // Both answers hold the same colors: nested in their families for is_color_series 1, else
    // joined into one list in family order.
    return Number(body.is_color_series) === 1
      ? { attr_type_alias: 'color_series', data: families }
      : { attr_type_alias: 'color', data: families.flatMap(({ data }) => data) }
  },

  getInitData({ body }) {
    const car = matProductOf(body.product_id)
    if (!car) throw new ApiError(0, '未找到该车型')
    return { foot_position_id: MAT_VIEW.id, interiors: carRecord(car).interior }
  },
  /** Attribute type 3 lists the parts, 7 the textures of a part, any other its materials. */
  getCustomAttrs({ body }) {
    const plain = ({ id, named, title }: MatOption | (typeof MAT_PARTS)[number]) => ({ id, named, title })
    if (Number(body.need_attr_type) === ATTR.part)
      return { data: MAT_PARTS.map((part) => ({ ...plain(part), cover_path: '' })) }
    // For textures and materials alike, current_id is the id of a part, not of an option.
    const part = MAT_PARTS.find(({ id }) => id === Number(body.current_id))
    if (!part) throw new ApiError(0, '未找到该部位')
    return {
      data: (Number(body.need_attr_type) === ATTR.texture ? part.textures : part.materials).map(optionOf),
    }
  },
})
