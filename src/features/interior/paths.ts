import { type LayerChoice, layerName } from '@/features/stills/layerName'
import { settings } from '@/settings'
import type { InteriorHost, TileView } from './ports'
import type { HueColor, VrPlan, VrProduct, VrView } from './types'

/** Names a part's layer for the engine. */
export const layerKey = (part: string, subPart: string) => `${part}_${subPart}`
/** A plan with one zone has whole pictures in place of transparent layers. */
export const zoneKey = (zoneType: number, isOnlyZone: boolean) =>
  isOnlyZone ? 'hue_imgsJpg' : `hue_imgs${zoneType}`
export const BASE_KEY = 'bg_imgs'
/** The engine reads a layer's six faces as this prefix, their number and the ending. */
export const facePrefix = (folder: string) => `${folder}cube`

/** The numbered folders below hold one viewpoint each. */
export const tileView = (folder: string, view: number): TileView => ({
  img_path: `${folder}${view}/cube_`,
  img_vague: `${folder}${view}/vague_`,
})

/** Where the pictures of the host's car lie on the CDN. Folders end with "/". */
export function carPaths(
  host: Pick<InteriorHost, 'productId' | 'productNamed' | 'slugs'>,
  cdn = settings.host,
) {
  const product = () => `${cdn}uploads/images/product/${host.productId()}/`
  return {
    scheme: (planId: number, schemeId: number) => `${product()}${planId}/${schemeId}/`,
    savedLook: (userId: number, shareId: number | string) =>
      `${cdn}uploads/images/share/${userId}/${shareId}/`,
    /** Prefix of the unchanged interior's faces, on which layers are laid. */
    bareInterior: (view: VrView | undefined) => `${product()}interior/${view?.interior_id ?? ''}/0/cube_`,
    mask: (product: VrProduct | undefined) =>
      product?.origin_mask_path ? `${cdn}${product.origin_mask_path}0/cube` : undefined,
    zone: ({ plan_id, hue_id }: HueColor) => `${product()}${plan_id}/hue/${hue_id}/0/`,
    layer(root: string, plan: VrPlan, part: string, choice: LayerChoice) {
      const { brand_named, car_named, year_named } = host.slugs
      const slugs = ['vr', part, brand_named, car_named, year_named, host.productNamed(), plan.named]
      return `${product()}vr/${root}/${layerName(slugs, choice, { suffix: '/' })}`
    },
  }
}
export type CarPaths = ReturnType<typeof carPaths>
