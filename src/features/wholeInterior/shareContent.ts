import { schemeLayers } from '@/features/editor2d/schemeLayers'
import type { EditorShareContent } from '@/features/share/content'
import { cdnAddress } from '@/net/address'
import type { UserInfo } from '@/net/types'
import type { PackageLayers } from './layers'
import type { PackageCar, PackagePictures, PackagePlan, PackageScheme, PackageOriginalColor } from './types'

/** "plan": the pictures of the scheme. "hue": one picture for each color zone. "diy": one picture for each part. */
export type LookKind = 'plan' | 'hue' | 'diy'

/** The current look, with everything that its share contains. */
export interface PackageLook {
  kind: LookKind
  car: PackageCar
  originalColor: PackageOriginalColor
  plan: PackagePlan
  scheme: PackageScheme
  isThreePiece: boolean
  /** Images of the zones or parts. For a plan, the images of `scheme` are shared instead. */
  layers: PackageLayers
  /** Names of the zones' colors, or the name of the scheme. */
  color: string
  /** Staff gave some parts another material or color. */
  hasChangedParts: boolean
  /** All parts with their applied options. */
  partList: EditorShareContent['list_arr']
}

export const picturesOf = (scheme: PackageScheme | undefined) => schemeLayers(scheme) as PackagePictures

/**
 * Builds the share content of a look. `planList` is the shop's list of what the package contains, or "" if there is
 * none. Without `planList` the share lists the parts.
 */
export function buildPackageShare(
  look: PackageLook,
  userInfo: UserInfo,
  planList?: string,
): EditorShareContent {
  const { kind, car, originalColor, plan, scheme, isThreePiece, layers } = look
  const [pictures] = picturesOf(scheme)
  const [view] = originalColor.view ?? []
  const isPlan = kind === 'plan'
  const listsParts = planList === undefined
  const base = cdnAddress(pictures?.image_path)
  const back_img = [
    ...(listsParts ? [base] : [cdnAddress(view?.image_path), ...(kind === 'diy' ? [] : [base])]),
    ...(isThreePiece ? [cdnAddress(view?.image_cover_path)] : []),
    ...(isPlan ? [] : [...layers.inside, ...layers.floor]),
  ].filter((src) => src)

  return {
    back_img,
    front_img: isPlan ? cdnAddress(pictures?.image_surface_path) : layers.surface,
    // Drawn last: no mat may cover the seats, whichever row they stand in.
    seat_img: isPlan ? cdnAddress(pictures?.image_seat_path) : [...layers.backSeats, ...layers.seats],
    list_arr: listsParts ? look.partList : [],
    car_title: car.title,
    plan_title: plan.title ?? '',
    plan_id: plan.id,
    color_title: listsParts ? scheme.title : look.color,
    price: plan.price ?? false,
    type: kind,
    columnAuth: 'yx',
    userInfo,
    product_id: car.id,
    ...(!listsParts && { planList: planList }),
  }
}
