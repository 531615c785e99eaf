import type { Scheme } from './types'

/** Stands in a share for a layer that the CDN lacks. */
export const NO_LAYER = '/static/images/nullBg.png'

export const schemeLayers = (scheme: Scheme | undefined) => scheme?.productColor?.[0]?.productColorImage ?? []
