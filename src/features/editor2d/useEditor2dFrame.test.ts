/*
 * Checks how the frame switches menus and when it leaves the page. `open` builds a frame with
 * three menus and records each confirm text, while the mocked `closeByBackKey` hands the frame's
 * handler to `pressBack`. Taps depend on fake time, so tests advance the clock between them.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const kit = vi.hoisted(() => ({
  getStorage: vi.fn(),
  lockOrientation: vi.fn(),
  navigateBack: vi.fn(),
}))
let pressBack: () => unknown
// Each `open` overwrites `pressBack`, so it belongs to the newest frame.
vi.mock('@/base/backKey', () => ({ closeByBackKey: (close: () => unknown) => (pressBack = close) }))
vi.mock('@/kit', () => kit)
vi.mock('@/app/account', () => ({}))

import { effectScope } from 'vue'
import { type FrameMenu, useEditor2dFrame } from './useEditor2dFrame'

const icon = {}
function open(more: Partial<Parameters<typeof useEditor2dFrame>[0]> = {}) {
  const enter = vi.fn()
  // `push` returns the new length, which is above 0, so the dialog is confirmed every time.
  const confirmMessages: string[] = []
  const options = {
    hasPicture: () => true,
    menus: [
      { name: 'cars', title: '版型', icon },
      { name: 'plans', title: '方案', icon, enter },
      { name: 'parts', title: 'DIY', icon, enter: () => false },
    ] satisfies FrameMenu[],
    tip: { text: '', ms: 0 },
    ui: { confirm: async ({ content }: { content: string }) => confirmMessages.push(content) > 0 } as never,
    ...more,
  }
  // The frame calls `onScopeDispose`, which needs an active effect scope.
  const frame = effectScope().run(() => useEditor2dFrame(options))!
  return { frame, enter, confirmMessages }
}
beforeEach(() => {
  vi.resetAllMocks()
  // Also freezes `Date.now()`, so consecutive taps are 0 ms apart and count as a double tap.
  vi.useFakeTimers()
})

test('a tap on the open menu hides its panel, and coming back from "更多功能" does not load the menu again', () => {
  const { frame, enter } = open()
  frame.chooseMenu('plans')
  // The second tap of a double tap is ignored.
  frame.chooseMenu('plans')
  expect(frame).toMatchObject({ menu: 'plans', isPanelOpen: true })
  vi.advanceTimersByTime(400)
  frame.chooseMenu('plans')
  expect(frame).toMatchObject({ menu: 'plans', isPanelOpen: false })
  frame.chooseMore()
  expect(frame).toMatchObject({ isMoreSelected: true, isMoreOpen: true })
  frame.chooseMore()
  expect(frame.isMoreOpen).toBe(false)
  // "更多功能" doesn't update the time of the last menu tap, so without this wait the next tap would
  // be ignored.
  vi.advanceTimersByTime(400)
  frame.chooseMenu('plans')
  expect(frame).toMatchObject({ menu: 'plans', isMoreSelected: false, isPanelOpen: true })
  expect(enter).toHaveBeenCalledOnce()
})

test('a menu whose `enter` returns false leaves the previous menu open', async () => {
  const { frame } = open()
  frame.chooseMenu('plans')
  // `openMenu` switches to "parts" at once and restores "plans" only after `enter` is awaited.
  await frame.openMenu('parts')
  expect(frame.menu).toBe('plans')
})

test('the back button shows a confirm dialog; during a download it ends only the download', async () => {
  let isOver = true
  const { frame, confirmMessages } = open({ closeTop: () => isOver })
  await frame.back()
  expect(confirmMessages).toEqual([])
  isOver = false
  frame.isDownloading = true
  await frame.back()
  // Confirming cleared the flag without navigating, so the next `back` asks the other question and
  // leaves.
  expect([frame.isDownloading, kit.navigateBack.mock.calls.length]).toEqual([false, 0])
  await frame.back()
  expect(kit.navigateBack).toHaveBeenCalledOnce()
  expect(confirmMessages).toEqual([
    '下载中会因为网速变慢问题导致APP卡顿，是否退出？',
    '退出后当前定制效果将消失，是否退出',
  ])
})

test('the back key shows a confirm dialog only if there is a picture', () => {
  let hasPicture = false
  const { confirmMessages } = open({ hasPicture: () => hasPicture })
  pressBack()
  expect(kit.navigateBack).toHaveBeenCalledOnce()
  hasPicture = true
  // `back` runs synchronously up to the dialog, so the message is recorded without awaiting.
  pressBack()
  expect(confirmMessages).toHaveLength(1)
})
