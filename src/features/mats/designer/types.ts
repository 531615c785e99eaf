import type { MatCar, MatOption, MatOriginalColor } from '../types'

/** Records of the server for the mat designer. They are never changed. */
export interface DesignerCar extends MatCar {
  interior: DesignerOriginalColor[]
}
export interface DesignerOriginalColor extends MatOriginalColor {
  /** Empty or the number 0 if the interior has no panorama. */
  cube_zip?: number | string | null
}

/** A part of the mat, with the series that it is available in. */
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
    getMatParts: { list: MatArea[] | null }
    /** Depending on the parameters: patterns, materials, textures, colors or families of colors. */
    getMatAttrs: { attr_type_alias: string; data: ColorFamily[] | null }
  }
  interface ApiParams {
    getMatAttrs: Fields<
      'mat_series_id' | 'current_id' | 'pattern' | 'material' | 'texture' | 'is_color_series'
    >
  }
}
