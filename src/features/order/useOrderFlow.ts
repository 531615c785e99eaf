import { computed, onScopeDispose, reactive, toRefs } from 'vue'
import { latest } from '@/base/latest'
import { navigateBack, pageOverlays } from '@/kit'
import { type ApiFailure, isSignedOut, NO_ANSWER, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'

declare module '@/net/apiTypes' {
  interface ApiData {
    makeOrder: { order_no: string }
    /** The payment picture, for payments by code. */
    unipay: { info?: string }
    /** 1 once the order is paid. */
    orderCheck: { status: number }
  }
  interface ApiParams {
    makeOrder: Fields<'share_id' | 'remark'>
    unipay: Fields<'order_no' | 'way' | 'config'>
    orderCheck: Fields<'id'>
  }
}

const PayWay = { alipay: 1, wechat: 2, offline: 3 } as const

const payType = [
  { title: '微信支付', way: PayWay.wechat, caption: '请使用微信扫码支付' },
  { title: '支付宝支付', way: PayWay.alipay, caption: '请使用支付宝扫码支付' },
  { title: '线下支付', way: PayWay.offline, caption: '' },
] as const

export interface OrderOptions {
  /**
   * `chooser`: the customer chooses how to pay. The other two record an offline payment at once: `offlineApp` then
   * shows the order's code, `offlineConfirm` only says so.
   */
  mode: 'chooser' | 'offlineApp' | 'offlineConfirm'
  /** The chooser is left by a button of its own, and not by a tap beside it. */
  hasCancel?: boolean
  /** Said when a payment can't be started, in place of the server's own word. */
  payFail?: string
  /** The close control of a payment or order code also leaves the page. */
  closeGoesBack?: boolean
}

const CHECK_EVERY_MS = 1500
const FAILED = '订单生成失败，请重试'

/** From a stored share to an order, its payment and its code. One per page; `OrderPopups` shows it. */
export function useOrderFlow(options: OrderOptions) {
  const { isSeen, showToast } = pageOverlays()
  const toast = (title: string, durationMs = 2000) => showToast({ title, durationMs })
  const order = reactive({
    /** The order's number; every order made on the page replaces it. */
    order_id: '',
    payTypeShow: false,
    /** Survives into later orders of the page. */
    payTypeIndex: 0,
    /** The payment picture while its popup is open. */
    memberQrcode: false as string | false,
    orderShow: false,
    isBusy: false,
  })
  const oddOrder_id = computed(() => `odd${order.order_id}`)
  const chosen = computed(() => payType[order.payTypeIndex]!)

  const payment = latest()
  const step = latest()
  let isPageOpen = true
  onScopeDispose(() => {
    isPageOpen = false
    payment.end()
  })

  /** Runs one step; further taps are ignored until it ends, or until staff have left it. */
  async function runExclusive(work: (isWanted: () => boolean) => Promise<void>) {
    if (order.isBusy) return
    order.isBusy = true
    const { isCurrent } = step.next()
    await work(isCurrent)
    if (isCurrent()) order.isBusy = false
  }
  /** What the order was made of is no longer looked at: an answer that still comes opens nothing. */
  function leave() {
    step.end()
    order.isBusy = false
  }
  /** The server's word, unless the page has one of its own. The client has told of a missing answer. */
  function refuse(answer: ApiFailure, own?: string) {
    const word = errorMessage(answer, FAILED)
    if (word) toast(own || word)
  }

  const makeOrder = (share_id: number | string | false) =>
    runExclusive(async (isWanted) => {
      const made = await ask('makeOrder', { share_id, remark: '' })
      if (!made.ok) return refuse(made)
      if (!made.data?.order_no) return toast(FAILED)
      const order_no = String(made.data.order_no)
      if (options.mode !== 'chooser') return payOffline(order_no, isWanted)
      if (!isWanted()) return
      order.order_id = order_no
      order.payTypeShow = true
    })

  /** Goes on after the page was left: an order that was made must not stay without its payment way. */
  async function payOffline(order_no: string, isWanted: () => boolean) {
    const isConfirmed = options.mode === 'offlineConfirm'
    const config = isConfirmed ? 'qrcode' : 'app'
    const noted = await ask('unipay', { order_no, way: PayWay.offline, config })
    if (!noted.ok) return refuse(noted, isConfirmed ? '' : FAILED)
    if (isConfirmed) return toast('提交成功', 4000)
    if (!isWanted()) return
    order.order_id = order_no
    order.orderShow = true
  }

  /** Starts the payment of the current order in the chosen way. */
  const getUnipay = () =>
    runExclusive(async (isWanted) => {
      const order_no = order.order_id
      const { way } = chosen.value
      const begun = await ask('unipay', { order_no, way, config: 'qrcode' })
      if (!begun.ok) return refuse(begun, options.payFail)
      const picture = begun.data?.info
      if (way !== PayWay.offline && !picture) return toast(options.payFail || FAILED)
      if (!isWanted()) return
      order.payTypeShow = false
      if (way === PayWay.offline) {
        order.orderShow = true
      } else {
        order.memberQrcode = picture!
        void waitForPayment(order_no)
      }
    })

  /** Asks until the order is paid, refused, or its popup closed. */
  async function waitForPayment(order_no: string) {
    const { isCurrent: isWaiting } = payment.next()
    while (isWaiting()) {
      // Customers go on paying while staff sign in over the page.
      const check: Check = isSeen() ? await orderCheck(order_no) : { is: 'unpaid' }
      if (!isPageOpen) return
      if (check.is === 'paid') {
        // Also when the popup was closed, or a second order begun, while the customer paid.
        closePayment()
        order.payTypeShow = false
        order.order_id = order_no
        order.orderShow = true
        return toast('支付成功')
      }
      if (check.is === 'refused') {
        if (isWaiting()) closePayment()
        return toast(check.msg)
      }
      if (check.is === 'over') return
      // In place of the client's word, whose mask would keep the popup from being closed, check after check.
      if (check.is === 'unknown' && isWaiting()) toast(NO_ANSWER)
      await new Promise((resolve) => setTimeout(resolve, CHECK_EVERY_MS))
    }
  }

  function closePayment() {
    payment.end()
    order.memberQrcode = false
  }

  /** The order stays made, unpaid. */
  function closeChooser() {
    leave()
    order.payTypeShow = false
    if (options.closeGoesBack) void navigateBack()
  }

  function closeWayPopup() {
    closePayment()
    if (options.closeGoesBack) void navigateBack()
  }

  function closeOrderPopup(by: 'control' | 'mask' = 'control') {
    order.orderShow = false
    if (options.closeGoesBack && by === 'control') void navigateBack()
  }

  return {
    ...toRefs(order),
    oddOrder_id,
    payType,
    chosen,
    hasCancel: options.hasCancel ?? false,
    makeOrder,
    getUnipay,
    leave,
    closeChooser,
    closeWayPopup,
    closeOrderPopup,
  }
}

export type OrderFlow = ReturnType<typeof useOrderFlow>

type Check = { is: 'paid' | 'unpaid' | 'unknown' | 'over' } | { is: 'refused'; msg: string }

async function orderCheck(order_no: string): Promise<Check> {
  const answer = await ask('orderCheck', { id: order_no })
  if (answer.ok) return { is: answer.data?.status === 1 ? 'paid' : 'unpaid' }
  if (isSignedOut(answer)) return { is: 'unpaid' }
  if (answer.reason === 'refused') return { is: 'refused', msg: answer.msg || FAILED }
  // The customer may have paid all the same: only a refusal of the request itself ends the checks.
  return { is: answer.status && answer.status < 500 ? 'over' : 'unknown' }
}
