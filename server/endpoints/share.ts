import { randomBytes } from 'node:crypto'
import type { EditorShareContent } from '../../src/features/share/content'
import { totalOrUnpriced } from '../../src/features/share/editorLists'
import { defineEndpoints, ApiError, type ShopRequest } from '../endpoint'
import { scanCodeDataUrl } from '../pictures/scanCode'

interface ShareRecord {
  id: number
  user_id: number
  product_id: unknown
  plan_id: unknown
  is_diy: unknown
  /** JSON text of the look, as the app has sent it. */
  content: string
  /** Random key in the share's QR code. Only people with the code can open the share, because ids could be guessed. */
  key: string
}

export const shares = (request: Pick<ShopRequest, 'collection'>) => request.collection<ShareRecord>('shares')

/** Returns a share of the signed-in account. Throws if it belongs to another one. */
export function ownShare(request: ShopRequest, id: unknown): ShareRecord {
  const account = request.requireAccount()
  const share = shares(request).get(String(id))
  if (share?.user_id !== account.id) throw new ApiError(0, '分享不存在，请重新分享')
  return share
}

/**
 * Price of a look at the time of sharing, or undefined if it has none. Exterior looks store it in `totalPrice`. Mats whose
 * parts were chosen one by one store the plan's price, so the prices of their parts are added up. The result is a text if
 * one of these is missing.
 */
export function totalOf(look: Partial<Record<keyof EditorShareContent | 'totalPrice', unknown>>) {
  const price = [look.price, look.totalPrice].map(Number).find((value) => value > 0)
  const isSumOfParts = look.columnAuth === 'jd' && look.type === 'diy' && !('price_arr' in look)
  return price && isSumOfParts ? totalOrUnpriced(look as EditorShareContent) : price
}

/** Returns the JSON text of the look in a request. Throws if it is damaged or empty. */
function contentOf({ body }: ShopRequest): string {
  const content = String(body.content ?? '')
  try {
    if (Object.keys(JSON.parse(content)).length) return content
  } catch {
    // Invalid JSON: the error is thrown below.
  }
  throw new ApiError(0, '分享内容有误，请重新分享')
}

export default defineEndpoints<'createShare' | 'editShare' | 'shareQrcode'>({
  createShare(request) {
    const { product_id, plan_id, is_diy } = request.body
    const { id } = shares(request).insert({
      user_id: request.requireAccount().id,
      product_id,
      plan_id,
      is_diy,
      content: contentOf(request),
      key: randomBytes(9).toString('base64url'),
    })
    return { id }
  },

  editShare(request) {
    shares(request).update(ownShare(request, request.body.id).id, { content: contentOf(request) })
    return null
  },

  async shareQrcode(request) {
    const { key } = ownShare(request, request.body.id)
    return { qrcode: await scanCodeDataUrl(`${request.origin}/share_web/index.html?s=${key}`) }
  },
})
