/*
 * Tests `getUserInfo` with the request, the overlays, the storage and the routing replaced by
 * mocks. Each test sets what `ask` answers, then checks what the visitor would see and whether the
 * sign-in page opens.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * Vitest moves `vi.mock` above the imports, so the mocks that its factories use must be created
 * earlier still, by `vi.hoisted`.
 */
const kit = vi.hoisted(() => ({
  isOpen: vi.fn(),
  setStorage: vi.fn(),
  hideLoading: vi.fn(),
  showToast: vi.fn(),
}))
const ask = vi.hoisted(() => vi.fn())
const from = { sessionKey: 'old' }
const replacePage = vi.hoisted(() => vi.fn())
// One object stands for the module, the page's overlays and the app's overlays, so the checks hold
// whichever of them is called.
vi.mock('@/kit', () => ({ ...kit, pageOverlays: () => kit, appOverlays: kit }))
vi.mock('./api', () => ({ ask }))
vi.mock('./routing', () => ({ replacePage, SIGN_IN: 'sign-in', requestContext: () => from }))

import { getUserInfo } from './account'

beforeEach(() => {
  // The reset also drops return values, so `isOpen` has to be set to true again afterwards.
  vi.resetAllMocks()
  vi.useFakeTimers()
  kit.isOpen.mockReturnValue(true)
})

test('the account is returned even if the storage is full', async () => {
  const account = { id: 1, phone: '13800000001' }
  ask.mockResolvedValue({ ok: true, data: account })
  kit.setStorage.mockImplementation(() => {
    throw new Error('full')
  })
  expect(await getUserInfo()).toBe(account)
})

test('a refused account request closes the loading overlay, shows a message and opens the sign-in page after 2 s', async () => {
  ask.mockResolvedValue({ ok: false, reason: 'refused', msg: '' })
  const onAccount = vi.fn()
  // Not awaited, because after a refusal the promise is expected to deliver no account.
  void getUserInfo().then(onAccount)
  // Stopping at 1999 ms and adding 1 ms pins the delay to exactly 2 s.
  await vi.advanceTimersByTimeAsync(1999)
  expect(replacePage).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(replacePage).toHaveBeenCalledWith('sign-in', { ...from, isNeeded: true })
  expect(kit.hideLoading).toHaveBeenCalled()
  expect(kit.showToast).toHaveBeenCalledWith({ title: '登陆状态失效，请重新登陆', durationMs: 2000 })
  expect(onAccount).not.toHaveBeenCalled()
})

test('a page that is closed before or just after the refusal does not open the sign-in page', async () => {
  ask.mockResolvedValue({ ok: false, reason: 'refused', msg: '' })
  void getUserInfo()
  // Closes the page before the answer's continuation can run, so not even the message appears.
  kit.isOpen.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(kit.showToast).not.toHaveBeenCalled()

  kit.isOpen.mockReturnValue(true)
  void getUserInfo()
  // Halfway through the 2 s, the message is already shown but the sign-in page isn't open yet.
  await vi.advanceTimersByTimeAsync(1000)
  kit.isOpen.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(5000)
  // Calls add up over both halves of the test, so once means that the first half showed nothing.
  expect(kit.showToast).toHaveBeenCalledOnce()
  expect(replacePage).not.toHaveBeenCalled()
})

test('a response without an account offers a retry and does not open the sign-in page', async () => {
  ask.mockResolvedValue({ ok: true, data: null })
  const onUnanswered = vi.fn()
  void getUserInfo(onUnanswered)
  await vi.waitFor(() => expect(onUnanswered).toHaveBeenCalled())
  expect(kit.showToast).toHaveBeenCalledWith({ title: '网络异常，请稍后再试' })
  expect(replacePage).not.toHaveBeenCalled()
})
