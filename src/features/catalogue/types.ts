/** One car model-year as the catalogues offer it; fields ending in `_named` are slugs, in `_title` display names. */
export interface CatalogueProduct {
  id: number
  named: string
  title: string
  brand_named: string
  brand_title: string
  car_named: string
  car_title: string
  year_named: string
  /** 1: one whole panorama picture; 2: cube tiles. */
  image_type: number
  is8k: number
  cover_path: string
  recommend_cover_path: string | null
  recommend_cover2_path?: string | null
  /** 2: parts can be changed one by one; 4: can be opened in the combined editor. */
  mode: number
  is_diy?: number
  /** 1: not online yet. */
  lock: number
  hot?: number
  model_path?: string
  json_file_path?: string
  carousels_path?: string | string[] | null
}

export interface CatalogueBrand {
  id: number
  title: string
  named: string
  letter: string
  /** The maker's logo, if the shop has one. */
  cover_path?: string
  cars: CatalogueProduct[]
}

export interface HotSeries {
  id: number
  title: string
  list: CatalogueProduct[] | null
}

export interface VrCatalogue {
  letters: Record<string, CatalogueBrand[] | null>
  push_hot_series?: HotSeries[]
  is_mpv_plan?: number
  push_hot?: CatalogueProduct[] | null
}

/** The catalogue of cars for the exterior editor. */
export interface ExteriorCatalogue {
  letters: Record<string, CatalogueBrand[] | null>
  push_hot_series?: HotSeries[]
}

/** A business van that is offered with whole plans. */
export interface MpvProduct {
  id: number
  title: string
  named: string
  brand_named: string
  year_named: string
  is8k: number
}

export interface MpvPlan {
  id: number
  named: string
  title: string
  cover_path: string
}

/** A maker's cars on the home page of the edition "lchn". */
export interface LchnBrand {
  title: string
  named: string
  product: CatalogueProduct[]
}

/** The product that aviation seats are made for. */
export interface AviationCar {
  id: number
  named: string
  brand_named: string
  car_named: string
  year_named: string
}

export interface AviationSeat {
  id: number
  title: string
  cover_path: string
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getLchnCars: { list?: LchnBrand[] | null }
    getAviationCars: { list?: AviationCar[] | null }
    getAviationCommodities: { list?: AviationSeat[] | null }
    getVrBrand: VrCatalogue
    getMpvProductCars: { list?: MpvProduct[] | null }
    /** If the request has a `view_type`, the response is a plain list. */
    getMpvPlans: { list?: MpvPlan[] | null } | Pick<MpvPlan, 'id' | 'title' | 'cover_path'>[]
  }
  interface ApiParams {
    getAviationCommodities: Fields<'product_id'>
    getMpvPlans: Fields<'id' | 'product_id' | 'view_type'>
  }
}
