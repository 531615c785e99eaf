import { joinTitles } from '@/base/joinTitles'
import type { ShopPrice } from '@/editor/prices'
import { schemeLayers } from '@/features/editor2d/schemeLayers'
import type { EditorShareContent } from '@/features/share/content'
import { cdnAddress } from '@/net/address'
import type { UserInfo } from '@/net/types'
import { type EditedCoverPart, toListEntry } from './parts'
import type { CoverProduct } from './products'
import type { Category, Plan, Scheme, Shape, OriginalColor } from '@/features/editor2d/types'

/** What staff have chosen in the editor. Price list and shares are made from it. */
export interface CoverLook {
  shape: Shape
  originalColor: OriginalColor
  categories: Category[]
  category: Category
  plan: Plan
  scheme: Scheme
  /** Set if staff opened the parts of the scheme. */
  parts?: EditedCoverPart[]
}

/**
 * Builds the share content of a look. `shopPrice` is null if the shop has no price for the plan, and undefined if the
 * page shows the catalogue's prices.
 */
export function buildCoverShare(
  product: CoverProduct,
  look: CoverLook,
  userInfo: UserInfo,
  shopPrice?: ShopPrice | null,
): EditorShareContent {
  const { shape, originalColor, categories, category, plan, scheme, parts } = look
  const { hasRows, share } = product
  const car = originalColor.view?.[0]
  const [first] = schemeLayers(scheme)
  const isNamed = product.categories === 'always' || categories.length > 1

  return {
    detail_img: {
      front: (hasRows && cdnAddress(car?.image_seat_path)) || false,
      back: cdnAddress(car?.image_path),
    },
    ...(parts
      ? {
          back_img: hasRows
            ? parts.flatMap(({ back }) => back?.layer ?? [])
            : parts.map(({ layer }) => layer),
          front_img: hasRows ? parts.map(({ layer }) => layer) : [],
        }
      : {
          back_img: cdnAddress(first?.image_path) || [],
          front_img: cdnAddress(first?.image_seat_path) || [],
        }),
    list_arr: shareList(product, look),
    plan_title: joinTitles(isNamed && category.title, plan.title),
    plan_id: plan.id,
    ...(share.schemeTitle && { color_title: scheme.title }),
    price: shopPrice === undefined ? (plan.price ?? false) : shopPrice?.price || share.noPrice,
    ...(share.schemeTitle && shopPrice === undefined && { price_arr: false }),
    type: parts ? 'diy' : 'plan',
    columnAuth: product.line,
    userInfo,
    product_id: share.productOf(shape, originalColor),
    ...(shopPrice?.price && shopPrice.id && { price_ids: String(shopPrice.id) }),
  }
}

/** The parts of a look for its list. Both rows of seats have the same parts, so only the front row is listed. */
export const shareList = (
  { hasRows }: CoverProduct,
  { parts, scheme }: Pick<CoverLook, 'parts' | 'scheme'>,
) =>
  parts?.map(toListEntry) ??
  (scheme.colorGroup ?? []).filter(({ attr_name2 }) => !hasRows || attr_name2 === 'qp')
