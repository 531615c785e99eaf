import { beforeEach, expect, test, vi } from 'vitest'

const kit = vi.hoisted(() => ({
  getStorage: vi.fn(),
  lockOrientation: vi.fn(),
  navigateBack: vi.fn(),
}))
let pressBack: () => unknown
vi.mock('@/base/backKey', () => ({ closeByBackKey: (close: () => unknown) => (pressBack = close) }))
vi.mock('@/kit', () => kit)
vi.mock('@/app/account', () => ({}))

import { effectScope } from 'vue'
import { useEditor2dFrame } from './useEditor2dFrame'

const icon = {}
function open(more: Partial<Parameters<typeof useEditor2dFrame>[0]> = {}) {
  const enter = vi.fn()
  const asked: string[] = []
  const options = {
    hasPicture: () => true,
    menus: [
      { title: '版型', icon },
      { title: '方案', icon, enter },
      { title: 'DIY', icon, enter: () => false },
    ],
    tip: { text: '', ms: 0 },
    ui: { confirm: async ({ content }: { content: string }) => asked.push(content) > 0 } as never,
    ...more,
  }
  const frame = effectScope().run(() => useEditor2dFrame(options))!
  return { frame, enter, asked }
}
beforeEach(() => {
  vi.resetAllMocks()
  vi.useFakeTimers()
})

test('a tap on the open menu folds its panel; coming back from the further functions loads nothing', () => {
  const { frame, enter } = open()
  frame.chooseMenu(1)
  // Tapped twice by one finger.
  frame.chooseMenu(1)
  expect(frame).toMatchObject({ menu: 1, isPanelOut: true })
  vi.advanceTimersByTime(400)
  frame.chooseMenu(1)
  expect(frame).toMatchObject({ menu: 1, isPanelOut: false })
  frame.chooseMore()
  expect(frame).toMatchObject({ isMore: true, isMoreOut: true })
  frame.chooseMore()
  expect(frame.isMoreOut).toBe(false)
  vi.advanceTimersByTime(400)
  frame.chooseMenu(1)
  expect(frame).toMatchObject({ menu: 1, isMore: false, isPanelOut: true })
  expect(enter).toHaveBeenCalledOnce()
})

test('a menu with nothing to show leaves staff where they were', async () => {
  const { frame } = open()
  frame.chooseMenu(1)
  await frame.openMenu(2)
  expect(frame.menu).toBe(1)
})

test('leaving asks first, and during a download ends only that', async () => {
  let isOver = true
  const { frame, asked } = open({ closeTop: () => isOver })
  await frame.back()
  expect(asked).toEqual([])
  isOver = false
  frame.isDownloading = true
  await frame.back()
  expect([frame.isDownloading, kit.navigateBack.mock.calls.length]).toEqual([false, 0])
  await frame.back()
  expect(kit.navigateBack).toHaveBeenCalledOnce()
  expect(asked).toEqual([
    '下载中会因为网速变慢问题导致APP卡顿，是否退出？',
    '退出后当前定制效果将消失，是否退出',
  ])
})

test('the back key asks only when there is something to lose', () => {
  let hasPicture = false
  const { asked } = open({ hasPicture: () => hasPicture })
  pressBack()
  expect(kit.navigateBack).toHaveBeenCalledOnce()
  hasPicture = true
  pressBack()
  expect(asked).toHaveLength(1)
})
