import { joinTitles } from '@/base/joinTitles'
import type { ShopPrice } from '@/editor/prices'
import { schemeLayers } from '@/features/editor2d/schemeLayers'
import type { Plan, Scheme } from '@/features/editor2d/types'
import type { EditorShareContent } from '@/features/share/content'
import { cdnAddress } from '@/net/address'
import type { UserInfo } from '@/net/types'
import { isTop, type MatLook } from './look'
import type { MatCar, ReferencePrice } from './types'

/**
 * Price of a look. `shop` is the shop's own price, or null if it has none. Without `shop` and `parts` the plan's price
 * is used.
 */
export interface MatPrice {
  shop?: ShopPrice | null
  /** Reference price of the parts, or false if the server has none or refused it. */
  parts?: ReferencePrice | false
}

/** Builds the share content of a floor's look. */
export function buildFloorShare(
  look: MatLook,
  userInfo: UserInfo,
  { shop, parts: referencePrice }: MatPrice,
): EditorShareContent {
  const { car, originalColor, mode, series, plan, scheme, parts } = look
  const [view] = originalColor.view ?? []
  const [first] = schemeLayers(scheme)
  const isShaped = mode === '360'
  const offered = parts?.filter(({ isOffered }) => isOffered)
  const layers = (top: boolean) =>
    offered?.flatMap((part) => (isTop(part) === top && part.layer ? part.layer : []))
  const list = parts ? parts.flatMap(({ listEntry }) => listEntry ?? []) : (scheme.colorGroup ?? [])
  const catalogued = referencePrice === undefined ? plan.price : referencePrice && referencePrice.price
  const ids = isShaped && parts ? list.flatMap(({ price_id }) => price_id ?? []) : [shop?.id ?? []].flat()

  return {
    detail_img: { front: cdnAddress(view?.image_seat_path) || false, back: cdnAddress(view?.image_path) },
    back_img: layers(false) ?? (cdnAddress(first?.image_path) || []),
    front_img: layers(true) ?? (cdnAddress(first?.image_seat_path) || []),
    list_arr: list,
    plan_title: joinTitles(series?.title, plan.title),
    plan_id: plan.id,
    price: shop === undefined ? (catalogued ?? false) : shop?.price || false,
    ...(shop === undefined && { price_arr: referencePrice ?? plan.wholesale_price ?? false }),
    type: parts ? 'diy' : 'plan',
    columnAuth: 'jd',
    userInfo,
    product_id: car.id,
    pm: !isShaped,
    ...(shop?.price && { price_ids: ids.join(',') }),
  }
}

/** The current look of the trunk. */
export interface TrunkLook {
  /** Path of the trunk's photo, which is always that of the first layout. */
  boot: string | undefined
  layout: MatCar
  plan: Plan
  scheme: Scheme
}

export function buildTrunkShare(
  { boot, layout, plan, scheme }: TrunkLook,
  userInfo: UserInfo,
  shop: ShopPrice | null | undefined,
  hasList: boolean,
): EditorShareContent {
  const record = {
    detail_img: { front: false as const, back: cdnAddress(boot) },
    back_img: cdnAddress(schemeLayers(scheme)[0]?.image_path) || [],
    front_img: false as const,
    ...(hasList && { list_arr: [] }),
    plan_title: plan.title ?? '',
    plan_id: plan.id,
    color_title: scheme.title,
    bx_title: layout.title,
    wxd_type: layout.named,
    price: shop === undefined ? (plan.price ?? false) : shop?.price || false,
    type: 'plan' as const,
    columnAuth: 'wxd' as const,
    userInfo,
    product_id: layout.id,
    ...(shop?.price && shop.id && { price_ids: String(shop.id) }),
  }
  // The type requires `list_arr`, but the list of a trunk mat is built from the titles.
  return record as EditorShareContent
}
