import { schemeLayers } from '@/features/editor2d/record'
import type { EditorShareContent } from '@/features/share/content'
import { cdnAddress } from '@/net/address'
import type { UserInfo } from '@/net/types'
import type { PackageLayers } from './layers'
import type { PackageCar, PackagePictures, PackagePlan, PackageScheme, PackageOriginalColor } from './types'

/** The picture shows the scheme as it was photographed, its zones in colours of their own, or single parts. */
export type LookKind = 'plan' | 'hue' | 'diy'

/** What the picture shows. */
export interface PackageLook {
  kind: LookKind
  car: PackageCar
  originalColor: PackageOriginalColor
  plan: PackagePlan
  scheme: PackageScheme
  isThreePiece: boolean
  /** Of the zones or parts; a plan's stand in its scheme. */
  layers: PackageLayers
  /** Names of the zones' colours, or of the scheme. */
  color: string
  /** Staff have changed parts of it: they are listed, not what the shop says of the package. */
  isByParts: boolean
  /** Every part with what it wears. */
  listed: EditorShareContent['list_arr']
}

export const picturesOf = (scheme: PackageScheme | undefined) => schemeLayers(scheme) as PackagePictures

/**
 * The look as it is shared. `inventory` is the shop's own list of what the package holds, "" where there is none;
 * without it the parts are listed.
 */
export function buildPackageShare(
  look: PackageLook,
  userInfo: UserInfo,
  inventory?: string,
): EditorShareContent {
  const { kind, car, originalColor, plan, scheme, isThreePiece, layers } = look
  const path = (value: string | null | undefined) => (value ? cdnAddress(value) : '')
  const [pictures] = picturesOf(scheme)
  const [view] = originalColor.view
  const isPlan = kind === 'plan'
  const isListed = inventory === undefined
  const base = path(pictures?.image_path)
  const back_img = [
    ...(isListed ? [base] : [path(view?.image_path), ...(kind === 'diy' ? [] : [base])]),
    ...(isThreePiece ? [path(view?.image_cover_path)] : []),
    ...(isPlan ? [] : [...layers.inside, ...layers.floor]),
  ].filter((src) => src)

  return {
    back_img,
    front_img: isPlan ? path(pictures?.image_surface_path) : layers.surface,
    // Drawn last: no mat may cover the seats, whichever row they stand in.
    seat_img: isPlan ? path(pictures?.image_seat_path) : [...layers.backSeats, ...layers.seats],
    list_arr: isListed ? look.listed : [],
    car_title: car.title,
    plan_title: plan.title,
    plan_id: plan.id,
    color_title: isListed ? scheme.title : look.color,
    price: plan.price ?? false,
    type: kind,
    columnAuth: 'yx',
    userInfo,
    product_id: car.id,
    ...(!isListed && { planList: inventory }),
  }
}
