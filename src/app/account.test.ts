import { beforeEach, expect, test, vi } from 'vitest'

const kit = vi.hoisted(() => ({
  isOpen: vi.fn(),
  setStorage: vi.fn(),
  hideLoading: vi.fn(),
  showToast: vi.fn(),
}))
const ask = vi.hoisted(() => vi.fn())
const from = { sessionKey: 'old' }
const replacePage = vi.hoisted(() => vi.fn())
vi.mock('@/kit', () => ({ ...kit, pageOverlays: () => kit, appOverlays: kit }))
vi.mock('./api', () => ({ ask }))
vi.mock('./routing', () => ({ replacePage, SIGN_IN: 'sign-in', requestContext: () => from }))

import { getUserInfo } from './account'

beforeEach(() => {
  vi.resetAllMocks()
  vi.useFakeTimers()
  kit.isOpen.mockReturnValue(true)
})

test('a full storage does not keep the account from its page', async () => {
  const account = { id: 1, phone: '13800000001' }
  ask.mockResolvedValue({ ok: true, data: account })
  kit.setStorage.mockImplementation(() => {
    throw new Error('full')
  })
  expect(await getUserInfo()).toBe(account)
})

test('without an account the page is uncovered, told why, and makes way for the sign-in page', async () => {
  ask.mockResolvedValue({ ok: false, reason: 'refused', msg: '' })
  const went = vi.fn()
  void getUserInfo().then(went)
  await vi.advanceTimersByTimeAsync(1999)
  expect(replacePage).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(replacePage).toHaveBeenCalledWith('sign-in', { ...from, isNeeded: true })
  expect(kit.hideLoading).toHaveBeenCalled()
  expect(kit.showToast).toHaveBeenCalledWith({ title: '登陆状态失效，请重新登陆', durationMs: 2000 })
  expect(went).not.toHaveBeenCalled()
})

test('a page that is closed before the refusal, or just after it, leads nowhere', async () => {
  ask.mockResolvedValue({ ok: false, reason: 'refused', msg: '' })
  void getUserInfo()
  kit.isOpen.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(kit.showToast).not.toHaveBeenCalled()

  kit.isOpen.mockReturnValue(true)
  void getUserInfo()
  await vi.advanceTimersByTimeAsync(1000)
  kit.isOpen.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(kit.showToast).toHaveBeenCalledOnce()
  expect(replacePage).not.toHaveBeenCalled()
})

test('an account that came empty can be asked for again, and nobody is signed out for it', async () => {
  ask.mockResolvedValue({ ok: true, data: null })
  const offersAgain = vi.fn()
  void getUserInfo(offersAgain)
  await vi.waitFor(() => expect(offersAgain).toHaveBeenCalled())
  expect(kit.showToast).toHaveBeenCalledWith({ title: '网络异常，请稍后再试' })
  expect(replacePage).not.toHaveBeenCalled()
})
