import type { Faces, HdSize } from '@/engine/panorama/faces'
import { type LayerNameParts, layerName } from '@/features/editor2d/layerName'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import type { InteriorHost, TileView } from './host'
import type { HueColor, VrPlan, VrProduct, VrView } from './types'

/** The engine's key for the layer of a sub-part. */
export const layerKey = (part: string, subPart: string) => `${part}_${subPart}`
export const zoneKey = (zoneType: number) => `hue_imgs${zoneType}`

/** The folder of a look has a numbered subfolder for each viewpoint. */
export const viewFolder = (folder: string, view: number) => `${folder}${view}/`
export const tileView = (folder: string, view: number): TileView => ({
  img_path: `${viewFolder(folder, view)}cube_`,
  img_vague: `${viewFolder(folder, view)}vague_`,
})

/** Path prefix of a car's original interior: the base of all layers, and the other half of the compare view. */
export const originalInteriorPrefix = (productId: number | string, interiorId: number | string) =>
  cdnAddress(`${folders.interior(productId, interiorId, 0)}cube_`)

/** CDN paths of the car's pictures. Folders end with "/". */
export function carPaths(host: Pick<InteriorHost, 'productId' | 'productNamed' | 'slugs'>) {
  const product = () => cdnAddress(folders.product(host.productId()))
  return {
    scheme: (planId: number, schemeId: number) =>
      cdnAddress(folders.scheme(host.productId(), planId, schemeId)),
    savedLook: (userId: number, shareId: number | string) => cdnAddress(folders.savedLook(userId, shareId)),
    /** Empty if there are no pictures of it. */
    originalInterior: (view: VrView | undefined) =>
      view?.interior_id ? originalInteriorPrefix(host.productId(), view.interior_id) : '',
    mask: (product: VrProduct | undefined) =>
      product?.origin_mask_path ? cdnAddress(`${product.origin_mask_path}0/cube`) : undefined,
    /** If a plan has only one zone, its pictures are complete panoramas, not transparent layers. */
    zone: ({ plan_id, hue_id }: HueColor, isOnlyZone: boolean): Faces => ({
      prefix: `${product()}${plan_id}/hue/${hue_id}/0/cube`,
      type: isOnlyZone ? 'jpg' : 'png',
    }),
    layer(root: 'pngImgs' | 'pngImgs_2k', plan: VrPlan, part: string, nameParts: LayerNameParts): Faces {
      const { brand_named, car_named, year_named } = host.slugs
      const slugs = ['vr', part, brand_named, car_named, year_named, host.productNamed(), plan.named]
      const name = layerName(slugs, nameParts, { suffix: '/' })
      const under = (folder: string) => `${product()}vr/${folder}/${name}cube`
      const hd = (size: HdSize) => under(`pngImgs_${size}`)
      return {
        prefix: under(root),
        type: 'png',
        ...(root === 'pngImgs_2k' && { hd: { '6k': hd('6k'), '8k': hd('8k') } }),
      }
    },
  }
}
export type CarPaths = ReturnType<typeof carPaths>
