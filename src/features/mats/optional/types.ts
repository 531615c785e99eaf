import type { MatOption, MatOriginalColor } from '../types'

declare module '@/net/apiTypes' {
  interface ApiData {
    /** `foot_position_id` is the id of the view from above, which the parts belong to. */
    getInitData: { interiors: MatOriginalColor[]; foot_position_id: number }
    getCustomAttrs: { data: MatOption[] | null }
  }
  interface ApiParams {
    getInitData: Fields<'product_id'>
    getCustomAttrs: Fields<'product_id' | 'view' | 'current_id' | 'type_id' | 'need_attr_type'>
  }
}
