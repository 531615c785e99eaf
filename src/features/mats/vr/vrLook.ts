import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import type { MatLook } from '../look'
import type { MatScheme } from '../types'
import type { VrLaunch, VrLayer } from './launch'

/** The data of a look that its panorama needs. The looks of the floor editor and of the mat designer both have it. */
export interface VrLook {
  car: { id: number | string; buckle_vr_image_path?: string | null }
  originalColor: { id: number | string }
  /** Only shaped mats ("360") have a separate top layer. */
  mode?: '360' | 'pm'
  plan?: { id: number | string; title: string }
  scheme?: { id: number | string }
  hasTop: boolean
  /** Parts that are shown in place of the scheme, the lowest first. */
  parts?: { named: string; layer?: string }[]
}

/** The message that says why a look has no panorama. Undefined if it has one. */
export function missingVrMessage(
  { originalColor, scheme, parts }: Pick<MatLook, 'originalColor' | 'scheme' | 'parts'>,
  isCut = wasCut(scheme),
) {
  if (!originalColor.view?.[0]?.vr_image_path) return '该车型暂无vr数据'
  // A look with parts doesn't need the scheme's panorama, because each part has its own.
  if (!parts && !isCut) return '该方案暂无vr数据'
}
/** Whether a scheme's panorama has been cut. True if the record doesn't contain `cube_zip`. */
export const wasCut = ({ productColor }: Pick<MatScheme, 'productColor'>) =>
  Number(productColor?.[0]?.cube_zip ?? 1) !== 0

/** Folder with the six panorama images of a part. It is named after the part's image. Undefined without an image. */
function partFolder(layer: string | undefined, carId: number | string): string | undefined {
  const start = cdnAddress(folders.product(carId))
  if (!layer?.startsWith(start)) return undefined
  return cdnAddress(`${folders.matParts}${layer.slice(start.length).replace(/\.png$/, '')}-vr/`)
}

/** Converts a look to layers of the car's panorama. The clips that hold the mats differ by firm. */
export function vrLaunch(look: VrLook, firmId: number | string | undefined): VrLaunch {
  const { car, originalColor, mode, plan, scheme, hasTop, parts } = look
  const interiorLayer = (layer: 0 | 1) => cdnAddress(folders.interior(car.id, originalColor.id, layer))
  const schemeLayer = (layer: 0 | 1) => cdnAddress(`${folders.scheme(car.id, plan?.id, scheme?.id)}${layer}/`)
  const buckle: VrLayer[] = car.buckle_vr_image_path
    ? [{ key: 'buckle', value: cdnAddress(folders.matClips(firmId, car.id)) }]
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
      { key: 'ditu', value: interiorLayer(0), planName: plan?.title ?? '' },
      ...mats,
      { key: 'dituSeat', value: interiorLayer(1) },
    ],
  }
}
