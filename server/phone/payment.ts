import { ApiError } from '../endpoint'
import { orders, pay } from '../endpoints/orders'
import { definePhoneTasks } from './tasks'

/** Confirms payments without a real phone: lists the orders whose payment QR code the tablet shows. */
export default definePhoneTasks({
  payment: {
    waiting: (request) =>
      orders(request)
        .all()
        .filter(({ status, state, way }) => status === 0 && state !== -1 && (way === 1 || way === 2))
        .map(({ key, order_no, way }) => ({
          key,
          title: way === 1 ? '支付宝支付' : '微信支付',
          detail: `订单 ${order_no}`,
          button: '确认支付',
        })),

    confirm(request, key) {
      if (!pay(request, key)) throw new ApiError(0, '订单已支付或已取消')
      return '支付成功'
    },
  },
})
