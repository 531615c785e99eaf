import type { Scheme } from './types'

/** Placeholder for a layer that the CDN doesn't have. Shares contain it. */
export const NO_LAYER = '/static/images/nullBg.png'

export const schemeLayers = (scheme: Scheme | undefined) => scheme?.productColor?.[0]?.productColorImage ?? []
