import { computed, onScopeDispose, reactive, toRefs } from 'vue'
import { latest } from '@/base/latest'
import { navigateBack, pageOverlays } from '@/kit'
import { type ApiFailure, errorMessage, isSignedOut, isUnanswered, NETWORK_ERROR } from '@/net/apiResult'
import type { AskOptions } from '@/net/ask'
import { ask } from '@/app'

declare module '@/net/apiTypes' {
  interface ApiData {
    makeOrder: { order_no: string }
    /** Image of the payment code, for payments by scan code. */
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
   * `chooser`: the customer chooses a payment method. The other two immediately record an offline payment: `offlineApp`
   * then shows the order's code, `offlineConfirm` only a confirmation.
   */
  mode: 'chooser' | 'offlineApp' | 'offlineConfirm'
  /** The dialog with the payment methods has a cancel button, and a tap beside it doesn't close it. */
  hasCancel?: boolean
  /** Error message if a payment can't be started. Replaces the server's message. */
  payFail?: string
  /** Closing a dialog also leaves the page. A tap beside a dialog doesn't: it only closes the order code. */
  closeGoesBack?: boolean
}

const CHECK_INTERVAL_MS = 1500
const CONFIRMATION_MS = 4000
const FAILED = '订单生成失败，请重试'

/** The response to a new order was lost, or has no order number. */
const MAY_EXIST = '没有收到服务器的确认。请先核对订单，没有这笔订单时再重新提交，以免重复下单。'
/** The order exists, but the response to its offline payment was lost. */
const CAN_CONTINUE = '没有收到服务器的确认。请直接在本页再次提交，会继续同一笔订单。'
/** The server has refused the payment again. The order may be closed, or its payment may be recorded already. */
const CHECK_FIRST = '请先核对订单，这笔订单不存在或已取消时再重新提交，以免重复下单。'

/** True if the server may have handled a failed request: there was no response, or an HTTP status from 500 on. */
const isOutcomeUnknown = ({ reason, status = 500 }: ApiFailure) => reason === 'lost' && status >= 500

/** Orders a stored share and waits for the payment. Use one per page; `OrderPopups` shows its dialogs. */
export function useOrderFlow(options: OrderOptions) {
  const { isSeen, showLoading, showModal, showToast } = pageOverlays()
  const toast = (title: string, durationMs = 2000) => showToast({ title, durationMs })
  const order = reactive({
    /** Number of the order that the dialogs show. */
    order_id: '',
    payTypeShow: false,
    /** Kept for later orders on the same page. */
    payTypeIndex: 0,
    /** Image of the payment code; false if its popup is closed. */
    memberQrcode: false as string | false,
    orderShow: false,
    isBusy: false,
  })
  const oddOrder_id = computed(() => `odd${order.order_id}`)
  const chosen = computed(() => payType[order.payTypeIndex]!)

  /** An order whose offline payment may not be recorded. Ordering the same share again continues this order. */
  let unfinished: { share_id: number | string | false; order_no: string } | undefined

  const payment = latest()
  let isPageOpen = true
  onScopeDispose(() => {
    isPageOpen = false
    payment.cancel()
  })

  /** When "提交成功" appeared. While it is shown, further taps are ignored: they were meant for the same order. */
  let confirmedMs = -Infinity

  /**
   * Runs one step. Until it has ended further calls are ignored, and the loading overlay keeps the page open. Otherwise
   * staff could leave, open it again and place a second order before they know about the first one.
   */
  async function runExclusive(work: () => Promise<void>) {
    if (order.isBusy || performance.now() - confirmedMs < CONFIRMATION_MS) return
    order.isBusy = true
    const closeLoading = showLoading({ title: '正在提交订单信息...', mask: true })
    try {
      await work()
    } finally {
      closeLoading()
      order.isBusy = false
    }
  }
  /** Shows the server's error message, or `ownMessage` instead. Does nothing if the error was already shown. */
  function showError(answer: ApiFailure, ownMessage?: string) {
    const message = errorMessage(answer, FAILED)
    if (message) toast(ownMessage || message)
  }

  /** For when the server may have an order although staff see neither its code nor a confirmation. */
  const warnOfOrder = (content: string) =>
    void showModal({ title: '订单可能已提交', content, showCancel: false, confirmText: '知道了' })

  const makeOrder = (share_id: number | string | false) =>
    runExclusive(async () => {
      if (unfinished?.share_id === share_id) return payOffline(unfinished)
      const created = await ask('makeOrder', { share_id, remark: '' })
      if (!created.ok) return isOutcomeUnknown(created) ? warnOfOrder(MAY_EXIST) : showError(created)
      if (!created.data?.order_no) return warnOfOrder(MAY_EXIST)
      const order_no = String(created.data.order_no)
      if (options.mode !== 'chooser') return payOffline({ share_id, order_no })
      order.order_id = order_no
      order.payTypeShow = true
    })

  /** Records an offline payment, even if the page was closed: an order must not remain without a payment method. */
  async function payOffline(created: NonNullable<typeof unfinished>) {
    const { order_no } = created
    const isConfirmed = options.mode === 'offlineConfirm'
    const config = isConfirmed ? 'qrcode' : 'app'
    const isRetry = unfinished === created
    const recorded = await ask('unipay', { order_no, way: PayWay.offline, config })
    unfinished = recorded.ok ? undefined : created
    if (!recorded.ok) {
      const { msg } = recorded
      if (isOutcomeUnknown(recorded)) return warnOfOrder(CAN_CONTINUE)
      if (!isRetry || isUnanswered(recorded)) return showError(recorded, isConfirmed ? '' : FAILED)
      // The order may be closed for good, so the next attempt places a new one.
      unfinished = undefined
      return warnOfOrder(`${msg}\n${CHECK_FIRST}`.trim())
    }
    if (isConfirmed) {
      confirmedMs = performance.now()
      return toast('提交成功', CONFIRMATION_MS)
    }
    order.order_id = order_no
    order.orderShow = true
  }

  /** Starts the payment of the current order with the chosen method. */
  const getUnipay = () =>
    runExclusive(async () => {
      const order_no = order.order_id
      const { way } = chosen.value
      const started = await ask('unipay', { order_no, way, config: 'qrcode' })
      if (!started.ok) return showError(started, options.payFail)
      const picture = started.data?.info
      if (way !== PayWay.offline && !picture) return toast(options.payFail || FAILED)
      order.payTypeShow = false
      if (way === PayWay.offline) {
        order.orderShow = true
      } else {
        order.memberQrcode = picture!
        void waitForPayment(order_no)
      }
    })

  /**
   * Checks the order repeatedly until it is paid or refused, or its popup is closed. Closing the popup between two checks
   * causes a last one, because the customer may have paid just before. A network error is not shown for that one.
   */
  async function waitForPayment(order_no: string) {
    const { isCurrent: isWaiting, signal } = payment.next()
    const closed = new Promise((resolve) => signal.addEventListener('abort', resolve))
    while (isPageOpen) {
      // Sends no request while another page is on top, for example the sign-in. The customer may still be paying.
      const check: PaymentCheck = isSeen()
        ? await orderCheck(order_no, { isQuiet: !isWaiting() })
        : { is: 'unpaid' }
      if (!isPageOpen) return
      if (check.is === 'paid') {
        // Show the paid order even if staff closed its payment code or started another order during this check.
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
      if (check.is === 'failed' || !isWaiting()) return
      // This toast replaces the one of the API client, whose mask would block the popup after each failed check.
      if (check.is === 'unknown') toast(NETWORK_ERROR)
      await Promise.race([closed, new Promise((resolve) => setTimeout(resolve, CHECK_INTERVAL_MS))])
    }
  }

  function closePayment() {
    payment.cancel()
    order.memberQrcode = false
  }

  /** Closes the dialog with the payment methods. The order remains, but is unpaid. */
  function closeChooser() {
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
    /** A tap beside the payment methods doesn't close them. */
    isChooserPersistent: !!(options.hasCancel || options.closeGoesBack),
    makeOrder,
    getUnipay,
    closeChooser,
    closeWayPopup,
    closeOrderPopup,
  }
}

export type OrderFlow = ReturnType<typeof useOrderFlow>

type PaymentCheck = { is: 'paid' | 'unpaid' | 'unknown' | 'failed' } | { is: 'refused'; msg: string }

async function orderCheck(order_no: string, options: AskOptions): Promise<PaymentCheck> {
  const answer = await ask('orderCheck', { id: order_no }, options)
  if (answer.ok) return { is: answer.data?.status === 1 ? 'paid' : 'unpaid' }
  if (isSignedOut(answer)) return { is: 'unpaid' }
  if (answer.reason === 'refused') return { is: 'refused', msg: answer.msg || FAILED }
  // The customer may have paid anyway, so only an HTTP status below 500 ends the checks.
  return { is: isOutcomeUnknown(answer) ? 'unknown' : 'failed' }
}
