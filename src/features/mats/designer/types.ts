import type { MatCar, MatOption, MatOriginalColor } from '../types'

/** What the mat designer reads of the server's records, which are never written to. */
export interface DesignerCar extends MatCar {
  interior: DesignerStock[]
}
export interface DesignerStock extends MatOriginalColor {
  /** Nothing, or the number 0, where the interior has no panorama. */
  cube_zip?: number | string | null
}

/** A part of the mat, with the series in which it is offered. */
export interface MatArea {
  id: number
  named: string
  title: string
  mat_series: { id: number; title: string; is_highside?: number | string | null }[]
}

export interface ColorFamily extends MatOption {
  data?: MatOption[] | null
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getMatData: DesignerCar[]
    getMatParts: { list: MatArea[] }
    /** Patterns, then materials, textures, and colours, which may come in families. */
    getMatAttrs: { attr_type_alias: string; data: ColorFamily[] }
  }
  interface ApiParams {
    getMatAttrs: Fields<
      'mat_series_id' | 'current_id' | 'pattern' | 'material' | 'texture' | 'is_color_series'
    >
  }
}
