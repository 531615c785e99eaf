import type { MatOption, MatStock } from '../types'

declare module '@/net/answers' {
  interface Answers {
    /** `foot_position_id`: the view from above, whose parts can be chosen. */
    getInitData: { interiors: MatStock[]; foot_position_id: number }
    getCustomAttrs: { data: MatOption[] }
  }
  interface Requests {
    getInitData: Fields<'product_id'>
    getCustomAttrs: Fields<'product_id' | 'view' | 'current_id' | 'type_id' | 'need_attr_type'>
  }
}
