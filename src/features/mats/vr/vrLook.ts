import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import type { MatLook } from '../look'
import type { MatScheme } from '../types'
import type { VrLaunch, VrLayer } from './launch'

/** What a panorama needs to know of a dressed floor; both the editors' and the designer's looks have it. */
export interface VrLook {
  car: { id: number | string; buckle_vr_image_path?: string | null }
  originalColor: { id: number | string }
  /** Shaped mats have a top layer of their own. */
  mode?: '360' | 'pm'
  plan?: { id: number | string; title: string }
  scheme?: { id: number | string }
  hasTop: boolean
  /** Dressed part by part, the lowest first; in place of the scheme. */
  parts?: { named: string; layer?: string }[]
}

/** Why an editor's look can't be seen all around; nothing when it can. */
export function whyNoVr(
  { originalColor, scheme, parts }: Pick<MatLook, 'originalColor' | 'scheme' | 'parts'>,
  isCut = wasCut(scheme),
) {
  if (!originalColor.view[0]?.vr_image_path) return '该车型暂无vr数据'
  // A look made part by part has pictures of its own.
  if (!parts && !isCut) return '该方案暂无vr数据'
}
/** Whether a scheme's panorama has been cut; a record that doesn't say so has one. */
export const wasCut = ({ productColor }: Pick<MatScheme, 'productColor'>) =>
  Number(productColor?.[0]?.cube_zip ?? 1) !== 0

/** A part's faces lie in a folder named like its picture. Nothing for a picture that the CDN lacks. */
function partFolder(layer: string | undefined, carId: number | string): string | undefined {
  const start = cdnAddress(folders.product(carId))
  if (!layer?.startsWith(start)) return undefined
  return cdnAddress(`${folders.matParts}${layer.slice(start.length).replace(/\.png$/, '')}-vr/`)
}

/** A dressed floor as layers of the car's panorama. Clips are made for each firm. */
export function vrLaunch(look: VrLook, firm: number | string | undefined): VrLaunch {
  const { car, originalColor, mode, plan, scheme, hasTop, parts } = look
  const inside = (layer: 0 | 1) => cdnAddress(folders.interior(car.id, originalColor.id, layer))
  const schemeLayer = (layer: 0 | 1) => cdnAddress(`${folders.scheme(car.id, plan?.id, scheme?.id)}${layer}/`)
  const buckle: VrLayer[] = car.buckle_vr_image_path
    ? [{ key: 'buckle', value: cdnAddress(folders.matClips(firm, car.id)) }]
    : []
  const mats = parts
    ? [
        ...parts.flatMap(({ named: key, layer }) => {
          const value = partFolder(layer, car.id)
          return value ? { key, value } : []
        }),
        ...buckle,
      ]
    : [
        { key: 'plan', value: schemeLayer(0) },
        ...(hasTop && mode === '360' ? [{ key: 'planSeat', value: schemeLayer(1) }] : []),
        ...(hasTop ? buckle : []),
      ]
  return {
    hasTop,
    layers: [
      { key: 'ditu', value: inside(0), planName: plan?.title ?? '' },
      ...mats,
      { key: 'dituSeat', value: inside(1) },
    ],
  }
}
