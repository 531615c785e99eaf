import type { Scheme } from './types'

/** Stands in a share for a layer that the CDN lacks. */
export const NO_LAYER = '/static/images/nullBg.png'

/** The shop's own price of a plan; a new one has no id yet. */
export interface ShopPrice {
  price: number | string
  id?: number
}

export const schemeLayers = (scheme: Scheme | undefined) => scheme?.productColor?.[0]?.productColorImage ?? []
