import { randomBytes } from 'node:crypto'
import type { EditorShareContent } from '../../src/features/share/content'
import { sumOrOpen } from '../../src/features/share/editorLists'
import { defineEndpoints, ApiError, type ShopRequest } from '../endpoint'
import { scanCodeDataUrl } from '../pictures/scanCode'

interface ShareRecord {
  id: number
  user_id: number
  product_id: unknown
  plan_id: unknown
  is_diy: unknown
  /** The look as its maker sent it. */
  content: string
  /** Stands in the scan code: whoever holds the code may look, nobody can count through the ids. */
  key: string
}

export const shares = (request: Pick<ShopRequest, 'collection'>) => request.collection<ShareRecord>('shares')

/** A share is changed, shown as a code and ordered by the shop that made it. */
export function ownShare(request: ShopRequest, id: unknown): ShareRecord {
  const account = request.requireAccount()
  const share = shares(request).get(String(id))
  if (share?.user_id !== account.id) throw new ApiError(0, '分享不存在，请重新分享')
  return share
}

/**
 * What the look cost when it was shared: a car's outside keeps its total apart. Mats that were put together at the
 * shop's own prices cost what their parts add up to, which may still be open; their record names the plan's price.
 */
export function totalOf(look: Partial<Record<keyof EditorShareContent | 'totalPrice', unknown>>) {
  const price = [look.price, look.totalPrice].map(Number).find((known) => known > 0)
  const isCounted = look.columnAuth === 'jd' && look.type === 'diy' && !('price_arr' in look)
  return price && isCounted ? sumOrOpen(look as EditorShareContent) : price
}

function contentOf({ body }: ShopRequest): string {
  const content = String(body.content ?? '')
  try {
    if (Object.keys(JSON.parse(content)).length) return content
  } catch {
    // Damaged on its way here: refused like an empty one.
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
