/*
 * Drives the order flow with a fake server and a fake UI kit, and checks what staff see and which
 * requests go out. `open` runs the composable in an effect scope that stands for the page, so
 * stopping the scope closes the page. Fake timers step through the wait between payment checks and
 * the time in which taps are ignored. By default orders and payments succeed, and tests queue
 * other responses before the step that needs them.
 */
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { noResponse, refusedResult, toApiResult } from '@/net/apiResult'
import { type OrderOptions, useOrderFlow } from './useOrderFlow'

/**
 * Vitest moves `vi.mock` above the imports, so its factories can run before ordinary constants
 * have a value. `vi.hoisted` creates the mocks early enough for them.
 */
const { server, kit } = vi.hoisted(() => ({
  server: { makeOrder: vi.fn(), unipay: vi.fn(), orderCheck: vi.fn() },
  kit: {
    showToast: vi.fn(),
    showLoading: vi.fn(),
    showModal: vi.fn(),
    navigateBack: vi.fn(),
    isSeen: vi.fn(),
  },
}))
// Only the name and the parameters reach the mocks. The third argument of `ask`, with options such
// as `isQuiet`, is dropped.
vi.mock('@/app', () => ({
  ask: (name: keyof typeof server, params: unknown) => server[name](params),
}))
vi.mock('@/kit', () => ({ ...kit, pageOverlays: () => kit }))

/**
 * Code 1 is a success, 0 a refusal and -1 an ended session. The real `toApiResult` converts them,
 * so the flow gets results of the same form as in the app.
 */
const respond = (data: unknown, code = 1, msg = '') => Promise.resolve(toApiResult({ code, msg, data }))
const unpaid = () => respond({ status: 0 })
const paid = () => respond({ status: 1 })
const toasts = () => kit.showToast.mock.calls.map(([toast]) => toast.title)

let page: EffectScope
/**
 * `run` returns undefined once the scope is stopped, hence the `!`. The composable needs the scope
 * for its `onScopeDispose`.
 */
const open = (options: OrderOptions) => page.run(() => useOrderFlow(options))!

// The reset also removes queued responses that a test didn't use, so the defaults must be set
// after it. `showLoading` has to return a function, because the flow calls it to close the
// overlay. `orderCheck` gets no default: a test that starts a payment by scan code must set its
// answers first.
beforeEach(() => {
  vi.useFakeTimers()
  vi.resetAllMocks()
  kit.isSeen.mockReturnValue(true)
  kit.showLoading.mockReturnValue(() => {})
  page = effectScope()
  let made = 0
  server.makeOrder.mockImplementation(() => respond({ order_no: `2026${++made}` }))
  server.unipay.mockImplementation(() => respond({ info: 'data:image/png;base64,' }))
})
// Stopping the scope ends a check loop that is still waiting, so it can't go on into the next
// test.
afterEach(() => {
  page.stop()
  vi.useRealTimers()
})

/**
 * Returns with the payment code open. The first check has been sent by then, at 0 ms, because
 * `getUnipay` starts the checks without waiting for them.
 */
async function startPayment(options: Partial<OrderOptions> = {}) {
  const order = open({ mode: 'chooser', ...options })
  await order.makeOrder(7)
  await order.getUnipay()
  return order
}

test('the payment is checked every 1500 ms until the order is paid', async () => {
  server.orderCheck.mockImplementationOnce(unpaid).mockImplementationOnce(unpaid).mockImplementationOnce(paid)
  const order = await startPayment()
  // Nobody has chosen a method, so the first entry of `payType` applies, which has way 2.
  expect(server.unipay).toHaveBeenCalledWith({ order_no: '20261', way: 2, config: 'qrcode' })
  // The checks run at 0, 1500 and 3000 ms. At 2999 ms there have been two, and one more
  // millisecond brings the third, which returns "paid".
  await vi.advanceTimersByTimeAsync(2999)
  expect(server.orderCheck).toHaveBeenCalledTimes(2)
  expect(order.memberQrcode.value).toBeTruthy()
  await vi.advanceTimersByTimeAsync(1)
  expect(toasts()).toEqual(['支付成功'])
  expect(order.memberQrcode.value).toBe(false)
  expect([order.orderShow.value, order.oddOrder_id.value]).toEqual([true, 'odd20261'])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(server.orderCheck).toHaveBeenCalledTimes(3)
})

test.each([
  ['no response', noResponse({ isReported: true })],
  ['a server error', noResponse({ isReported: true, status: 502 })],
])('the payment checks continue after %s', async (_name, failure) => {
  // A failure without a status counts as 500, so both rows give "unknown" and the loop goes on
  // after its usual wait.
  server.orderCheck.mockResolvedValueOnce(failure).mockImplementationOnce(paid)
  const order = await startPayment()
  await vi.advanceTimersByTimeAsync(1500)
  expect(order.orderShow.value).toBe(true)
})

test.each([
  ['a response code', () => respond(null, -1, '请先登录')],
  ['an HTTP status', () => Promise.resolve(noResponse({ isReported: true, status: 401 }))],
])(
  'the payment checks pause while staff sign in again, after a session that ended with %s',
  async (_name, signedOut) => {
    server.orderCheck.mockImplementationOnce(signedOut).mockImplementation(paid)
    const order = await startPayment()
    // The first check was sent before the page was covered. The loop keeps turning meanwhile, at
    // 1500, 3000 and so on up to 9000 ms, but sends nothing. Once the page is seen again, the turn
    // at 10,500 ms sends the second check.
    kit.isSeen.mockReturnValue(false)
    await vi.advanceTimersByTimeAsync(10_000)
    expect(server.orderCheck).toHaveBeenCalledTimes(1)
    kit.isSeen.mockReturnValue(true)
    await vi.advanceTimersByTimeAsync(1500)
    expect([order.orderShow.value, toasts()]).toEqual([true, ['支付成功']])
  },
)

test('a refused check closes the payment code and shows the reason', async () => {
  server.orderCheck.mockImplementationOnce(() => respond(null, 0, '订单已取消'))
  const order = await startPayment()
  await vi.advanceTimersByTimeAsync(5000)
  expect(toasts()).toEqual(['订单已取消'])
  expect([order.memberQrcode.value, order.orderShow.value]).toEqual([false, false])
  expect(server.orderCheck).toHaveBeenCalledTimes(1)
})

test.each([
  ['paid', paid, true],
  ['unpaid', unpaid, false],
])(
  'closing the payment code during a check still shows the order code if the check returns "paid" (%s)',
  async (_name, result, isShown) => {
    // Keeps the first check open until the test calls `resolve`. The promise assigns it at once,
    // so the placeholder is never the one called.
    let resolve = (_answer: unknown) => {}
    server.orderCheck.mockReturnValueOnce(new Promise((done) => (resolve = done)))
    const order = await startPayment()
    order.closeWayPopup()
    // Starts a second order. The code on screen must still belong to the order that was paid.
    await order.makeOrder(7)
    // The dialogs now belong to order 20262. "Paid" sets the number back to 20261 and shows its
    // code. "Unpaid" changes nothing, and no last check follows because the popup was closed
    // during this one.
    resolve(await result())
    await vi.advanceTimersByTimeAsync(5000)
    expect(server.orderCheck).toHaveBeenCalledTimes(1)
    expect(order.orderShow.value).toBe(isShown)
    expect(order.oddOrder_id.value).toBe(isShown ? 'odd20261' : 'odd20262')
  },
)

test('an order that was paid just before its payment code was closed still shows its code', async () => {
  server.orderCheck.mockImplementationOnce(unpaid).mockImplementation(paid)
  const order = await startPayment()
  await vi.advanceTimersByTimeAsync(500)
  // Closing aborts the signal, which ends the wait at 500 ms instead of 1500. The loop then checks
  // a last time at once, so advancing by 0 ms is enough.
  order.closeWayPopup()
  await vi.advanceTimersByTimeAsync(0)
  expect([toasts(), order.orderShow.value]).toEqual([['支付成功'], true])
  await vi.advanceTimersByTimeAsync(5000)
  expect(server.orderCheck).toHaveBeenCalledTimes(2)
})

test('after the page was closed no check and no message follows, even if the running check fails', async () => {
  let fail = (_answer: unknown) => {}
  server.orderCheck
    .mockImplementationOnce(unpaid)
    .mockReturnValueOnce(new Promise((resolve) => (fail = resolve)))
  await startPayment()
  await vi.advanceTimersByTimeAsync(1500)
  // The second check, sent at 1500 ms, is still open here. Its failure arrives after the scope has
  // stopped, and the loop returns before it looks at the result.
  page.stop()
  fail(noResponse({ isReported: true }))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(server.orderCheck).toHaveBeenCalledTimes(2)
  expect(toasts()).toEqual([])
})

test('a refused order shows the reason and can be repeated; two quick taps order once', async () => {
  server.makeOrder.mockImplementationOnce(() => respond(null, 0, '库存不足'))
  const order = open({ mode: 'chooser' })
  await order.makeOrder(7)
  expect([toasts(), order.payTypeShow.value]).toEqual([['库存不足'], false])
  // The first call sets `isBusy` before it awaits anything, so the second returns without a
  // request. With the refused attempt that makes two requests.
  await Promise.all([order.makeOrder(7), order.makeOrder(7)])
  expect(server.makeOrder).toHaveBeenCalledTimes(2)
  expect(order.payTypeShow.value).toBe(true)
})

// The columns are the options, the `config` sent, the toasts after a success, the order code shown
// (false if none), and the toast after a refusal. `offlineApp` replaces the server's message with
// its own, while `offlineConfirm` shows the server's.
test.each([
  [{ mode: 'offlineApp' }, 'app', '', 'odd20261', '订单生成失败，请重试'],
  [{ mode: 'offlineConfirm' }, 'qrcode', '提交成功', false, '订单已关闭'],
] as const)(
  'an offline order with %o records the payment without checking it',
  async (options, config, toast, shownCode, refusal) => {
    const order = open(options)
    await order.makeOrder(7)
    expect(server.unipay).toHaveBeenCalledWith({ order_no: '20261', way: 3, config })
    expect([toasts().join(), order.orderShow.value && order.oddOrder_id.value]).toEqual([toast, shownCode])
    expect(server.orderCheck).not.toHaveBeenCalled()

    // A refused payment isn't reported as a success.
    kit.showToast.mockClear()
    server.unipay.mockImplementationOnce(() => respond(null, 0, '订单已关闭'))
    // Needs a new flow: after "提交成功" the first one ignores taps for 4000 ms, and no time has
    // passed here.
    const refused = open(options)
    await refused.makeOrder(7)
    expect([toasts(), refused.orderShow.value]).toEqual([[refusal], false])
  },
)

test.each([
  ['no response', noResponse({ isReported: true }), true],
  ['status 504', noResponse({ isReported: true, status: 504 }), true],
  ['status 404', noResponse({ isReported: true, status: 404 }), false],
  ['a refusal', refusedResult('库存不足'), false],
])('staff are asked to check the orders if an order may exist: %s', async (_name, failure, mayExist) => {
  server.makeOrder.mockResolvedValueOnce(failure)
  const order = open({ mode: 'chooser' })
  await order.makeOrder(7)
  // `Number` turns the flag into the expected count of dialogs, 1 or 0. A 404 or a refusal means
  // that no order was made, so a warning would only mislead staff.
  expect(kit.showModal).toHaveBeenCalledTimes(Number(mayExist))
  expect([order.payTypeShow.value, order.isBusy.value]).toEqual([false, false])
})

test('an offline order whose payment got no response is continued, another share gets a new order', async () => {
  const order = open({ mode: 'offlineApp' })
  server.unipay.mockResolvedValueOnce(noResponse({ isReported: true }))
  await order.makeOrder(7)
  expect([kit.showModal.mock.calls.length, order.orderShow.value]).toEqual([1, false])
  await order.makeOrder(7)
  expect([order.orderShow.value, order.oddOrder_id.value]).toEqual([true, 'odd20261'])

  // The success above has cleared the unfinished order, so share 7 now gets order 20262, whose
  // payment is lost. Share 8 doesn't match it and gets 20263. The tap that continued 20261 made no
  // order, which leaves the shares 7, 7, 8.
  server.unipay.mockResolvedValueOnce(noResponse({ isReported: true }))
  await order.makeOrder(7)
  await order.makeOrder(8)
  expect(order.oddOrder_id.value).toBe('odd20263')
  expect(server.makeOrder.mock.calls.map(([{ share_id }]) => share_id)).toEqual([7, 7, 8])
})

const lost = noResponse({ isReported: true })
const refused = refusedResult('系统繁忙')
/**
 * This text and the next repeat `CAN_CONTINUE` and `CHECK_FIRST` of the flow, which aren't
 * exported. A change there must be made here too.
 */
const CONTINUES = '没有收到服务器的确认。请直接在本页再次提交，会继续同一笔订单。'
const CHECK_FIRST = '请先核对订单，这笔订单不存在或已取消时再重新提交，以免重复下单。'
test.each([
  ['refused again', refused, refusedResult('已关闭'), [`已关闭\n${CHECK_FIRST}`], '20262'],
  ['refused after no response', lost, refusedResult(), [CONTINUES, CHECK_FIRST], '20262'],
  ['lost after a refusal', refused, lost, [CONTINUES], '20261'],
  ['refused because the session ended', refused, refusedResult('', -1), [], '20261'],
])(
  'if the retry of an offline payment is %s, staff are told what the next tap does',
  async (_name, first, retry, dialogs, next) => {
    const order = open({ mode: 'offlineApp' })
    server.unipay.mockResolvedValueOnce(first).mockResolvedValueOnce(retry)
    // The third attempt gets the default success and reveals which order was kept. Only a refused
    // retry drops 20261, so that 20262 follows. A lost response or an ended session keeps it. A
    // first refusal brings just a toast, so it adds no dialog.
    for (let i = 0; i < 3; i++) await order.makeOrder(7)
    expect(kit.showModal.mock.calls.map(([{ content }]) => content)).toEqual(dialogs)
    expect(server.unipay.mock.calls.map(([{ order_no }]) => order_no)).toEqual(['20261', '20261', next])
    expect(order.oddOrder_id.value).toBe(`odd${next}`)
  },
)

test('an impatient tap just after "提交成功" places no second order', async () => {
  const order = open({ mode: 'offlineConfirm' })
  await order.makeOrder(7)
  await vi.advanceTimersByTimeAsync(3000)
  await order.makeOrder(7)
  expect(server.makeOrder).toHaveBeenCalledTimes(1)
  // Now exactly 4000 ms have passed. The flow ignores taps only while less than that has passed,
  // so this one counts.
  await vi.advanceTimersByTimeAsync(1000)
  await order.makeOrder(7)
  expect(server.makeOrder).toHaveBeenCalledTimes(2)
})

test('closing the payment methods without paying also closes the page if `closeGoesBack` is set', async () => {
  // Both flows share one `navigateBack` mock, so its count adds up: 0 after the first round, 1
  // after the second.
  for (const closeGoesBack of [false, true]) {
    const order = open({ mode: 'chooser', closeGoesBack })
    await order.makeOrder(7)
    order.closeChooser()
    expect([order.payTypeShow.value, kit.navigateBack.mock.calls.length]).toEqual([
      false,
      Number(closeGoesBack),
    ])
  }
})
