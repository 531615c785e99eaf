import { randomBytes, randomInt } from 'node:crypto'
import { defineEndpoints, ApiError, type ShopRequest } from '../endpoint'
import { scanCodeDataUrl } from '../pictures/scanCode'
import { requireSignedIn } from '../sessions'
import { ownShare } from './share'

/** 2: waits for the shop, 3: being checked, 6: in production, 8: received, -4 to -6: rejected, -1: cancelled. */
export type OrderState = 2 | 3 | 6 | 8 | -4 | -5 | -6 | -1

export interface OrderRecord {
  id: number
  order_no: string
  user_id: number
  share_id: number
  remark: string
  /** 1: paid. Offline payments are collected by the shop and not recorded here. */
  status: 0 | 1
  /** Payment method. 1: Alipay, 2: WeChat Pay, 3: offline, 0: not chosen yet. */
  way: 0 | 1 | 2 | 3
  /** Random key in the payment QR code, so that only customers with the code can pay. */
  key: string
  state: OrderState
  /** Timestamp in ms. */
  created: number
}

export const orders = (request: Pick<ShopRequest, 'collection'>) => request.collection<OrderRecord>('orders')

export function ownOrder(request: ShopRequest, order_no: unknown): OrderRecord {
  const account = requireSignedIn(request)
  const order = orders(request)
    .all()
    .find((record) => record.order_no === String(order_no))
  if (order?.user_id !== account.id) throw new ApiError(0, '订单不存在')
  return order
}

function openOrder(request: ShopRequest, order_no: unknown): OrderRecord {
  const order = ownOrder(request, order_no)
  if (order.state === -1) throw new ApiError(0, '订单已取消')
  return order
}

export default defineEndpoints<'makeOrder' | 'unipay' | 'orderCheck'>({
  makeOrder(request) {
    const share = ownShare(request, request.body.share_id)
    const { order_no } = orders(request).insert({
      order_no: `${Date.now()}${randomInt(100, 1000)}`,
      user_id: share.user_id,
      share_id: share.id,
      remark: String(request.body.remark ?? ''),
      status: 0,
      way: 0,
      key: randomBytes(9).toString('base64url'),
      state: 2,
      created: Date.now(),
    })
    return { order_no }
  },

  async unipay(request) {
    const { id, key, status } = openOrder(request, request.body.order_no)
    if (status === 1) throw new ApiError(0, '订单已支付')
    const way = ([1, 2, 3] as const).find((method) => method === Number(request.body.way))
    if (!way) throw new ApiError(0, '请选择支付方式')
    orders(request).update(id, { way })
    return way === 3
      ? {}
      : { info: await scanCodeDataUrl(`${request.origin}/share_web/pay.html?order=${key}`) }
  },

  orderCheck: (request) => ({ status: openOrder(request, request.segments[0]).status }),
})

/** Marks an order as paid. Returns false if it doesn't exist, is paid already or was cancelled. */
export function pay(request: Pick<ShopRequest, 'collection'>, key: string): boolean {
  const order = orders(request)
    .all()
    .find((record) => record.key === key && record.status === 0 && record.state !== -1)
  return !!order && !!orders(request).update(order.id, { status: 1 })
}
