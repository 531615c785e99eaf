import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { noResponse, toApiResult } from '@/net/apiResult'
import { type OrderOptions, useOrderFlow } from './useOrderFlow'

const { server, kit } = vi.hoisted(() => ({
  server: { makeOrder: vi.fn(), unipay: vi.fn(), orderCheck: vi.fn() },
  kit: { showToast: vi.fn(), navigateBack: vi.fn(), isSeen: vi.fn() },
}))
vi.mock('@/app', () => ({
  ask: (name: keyof typeof server, question: unknown) => server[name](question),
}))
vi.mock('@/kit', () => ({ ...kit, pageOverlays: () => kit }))

const answer = (data: unknown, code = 1, msg = '') => Promise.resolve(toApiResult({ code, msg, data }))
const unpaid = () => answer({ status: 0 })
const paid = () => answer({ status: 1 })
const toasts = () => kit.showToast.mock.calls.map(([toast]) => toast.title)

let page: EffectScope
const open = (options: OrderOptions) => page.run(() => useOrderFlow(options))!

beforeEach(() => {
  vi.useFakeTimers()
  vi.resetAllMocks()
  kit.isSeen.mockReturnValue(true)
  page = effectScope()
  let made = 0
  server.makeOrder.mockImplementation(() => answer({ order_no: `2026${++made}` }))
  server.unipay.mockImplementation(() => answer({ info: 'data:image/png;base64,' }))
})
afterEach(() => {
  page.stop()
  vi.useRealTimers()
})

async function paying(options: Partial<OrderOptions> = {}) {
  const order = open({ mode: 'chooser', ...options })
  await order.makeOrder(7)
  await order.getUnipay()
  return order
}

test('an order is shown as paid after the third check, each 1500 ms after the answer before', async () => {
  server.orderCheck.mockImplementationOnce(unpaid).mockImplementationOnce(unpaid).mockImplementationOnce(paid)
  const order = await paying()
  expect(server.unipay).toHaveBeenCalledWith({ order_no: '20261', way: 2, config: 'qrcode' })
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
  ['no answer', noResponse({ isReported: true })],
  ['a server in trouble', noResponse({ isReported: true, status: 502 })],
])('a payment is still noticed after %s', async (_name, failure) => {
  server.orderCheck.mockResolvedValueOnce(failure).mockImplementationOnce(paid)
  const order = await paying()
  await vi.advanceTimersByTimeAsync(1500)
  expect(order.orderShow.value).toBe(true)
})

test.each([
  ['a code', () => answer(null, -1, '请先登录')],
  ['a status', () => Promise.resolve(noResponse({ isReported: true, status: 401 }))],
])('a session that ends by %s while the customer pays costs no payment', async (_name, signedOut) => {
  server.orderCheck.mockImplementationOnce(signedOut).mockImplementation(paid)
  const order = await paying()
  kit.isSeen.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(server.orderCheck).toHaveBeenCalledTimes(1)
  kit.isSeen.mockReturnValue(true)
  await vi.advanceTimersByTimeAsync(1500)
  expect([order.orderShow.value, toasts()]).toEqual([true, ['支付成功']])
})

test('a refused check ends the payment with the reason', async () => {
  server.orderCheck.mockImplementationOnce(() => answer(null, 0, '订单已取消'))
  const order = await paying()
  await vi.advanceTimersByTimeAsync(5000)
  expect(toasts()).toEqual(['订单已取消'])
  expect([order.memberQrcode.value, order.orderShow.value]).toEqual([false, false])
  expect(server.orderCheck).toHaveBeenCalledTimes(1)
})

test.each([
  ['paid', paid, true],
  ['unpaid', unpaid, false],
])('closed while a check is under way that says %s', async (_name, result, isShown) => {
  let resolve = (_answer: unknown) => {}
  server.orderCheck.mockReturnValueOnce(new Promise((done) => (resolve = done)))
  const order = await paying()
  order.closeWayPopup()
  // A second order has begun meanwhile: the code shown must be that of the one that was paid.
  await order.makeOrder(7)
  resolve(await result())
  await vi.advanceTimersByTimeAsync(5000)
  expect(server.orderCheck).toHaveBeenCalledTimes(1)
  expect(order.orderShow.value).toBe(isShown)
  expect(order.oddOrder_id.value).toBe(isShown ? 'odd20261' : 'odd20262')
})

test('nothing more is asked or said once the page was left, also when the check under way fails', async () => {
  let fail = (_answer: unknown) => {}
  server.orderCheck
    .mockImplementationOnce(unpaid)
    .mockReturnValueOnce(new Promise((resolve) => (fail = resolve)))
  await paying()
  await vi.advanceTimersByTimeAsync(1500)
  page.stop()
  fail(noResponse({ isReported: true }))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(server.orderCheck).toHaveBeenCalledTimes(2)
  expect(toasts()).toEqual([])
})

test('a refused order says why, and the next tap orders; two quick taps order once', async () => {
  server.makeOrder.mockImplementationOnce(() => answer(null, 0, '库存不足'))
  const order = open({ mode: 'chooser' })
  await order.makeOrder(7)
  expect([toasts(), order.payTypeShow.value]).toEqual([['库存不足'], false])
  await Promise.all([order.makeOrder(7), order.makeOrder(7)])
  expect(server.makeOrder).toHaveBeenCalledTimes(2)
  expect(order.payTypeShow.value).toBe(true)
})

test.each([
  [{ mode: 'offlineApp' }, 'app', '', 'odd20261'],
  [{ mode: 'offlineConfirm' }, 'qrcode', '提交成功', false],
] as const)('an offline order by %o', async (options, config, said, shownCode) => {
  const order = open(options)
  await order.makeOrder(7)
  expect(server.unipay).toHaveBeenCalledWith({ order_no: '20261', way: 3, config })
  expect([toasts().join(), order.orderShow.value && order.oddOrder_id.value]).toEqual([said, shownCode])
  expect(server.orderCheck).not.toHaveBeenCalled()
})

test.each([
  ['chooser', 0],
  ['offlineApp', 1],
] as const)(
  'once its list is closed an order (%s) opens nothing, and the next one is its own',
  async (mode, paid) => {
    let made = (_answer: unknown) => {}
    server.makeOrder.mockReturnValueOnce(new Promise((done) => (made = done)))
    const order = open({ mode })
    const first = order.makeOrder(7)
    order.leave()
    made(await answer({ order_no: '1' }))
    await first
    expect([order.payTypeShow.value, order.orderShow.value, order.isBusy.value]).toEqual([
      false,
      false,
      false,
    ])
    // It was made, and is recorded as it should be.
    expect(server.unipay).toHaveBeenCalledTimes(paid)
    await order.makeOrder(8)
    expect(order.payTypeShow.value || order.orderShow.value).toBe(true)
  },
)

test('the chooser can be left without paying, and its page with it where that is all it is for', async () => {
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
