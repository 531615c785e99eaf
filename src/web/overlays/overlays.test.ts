// @vitest-environment happy-dom
import { nextTick } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import {
  hideLoading,
  hideModal,
  initShowLoading,
  showLoading,
  showLoading3,
  showModal,
  showToast,
  swcShowLoading,
} from '.'
import { overlays } from './state'

/**
 * Vue renders changes asynchronously, so this waits a tick before it reads the layers. The result
 * is empty if no status or dialog layer has text.
 */
async function visible() {
  await nextTick()
  return [...document.querySelectorAll('[role=status], [role=dialog]')]
    .map((layer) => layer.textContent.replace(/\s+/g, ' ').trim())
    .join(' | ')
}
const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!

beforeEach(() => {
  // Only these timers are faked. Promises stay real, so `nextTick` still resolves without
  // advancing the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  // The overlay state and its mounted app live as long as the module, so open layers would leak
  // into the next test. Toast, percentages and `modelPicture` are not reset here.
  hideLoading()
  hideModal()
})

test('a task that was replaced does not close the overlay of the newer task', async () => {
  const closeOld = showLoading('切换部位中')
  const closeNew = showLoading('加载中')
  expect(await visible()).toBe('加载中')
  // Closing filters by id, so the older function removes its own entry and leaves the visible one.
  closeOld()
  expect(await visible()).toBe('加载中')
  closeNew()
  expect(await visible()).toBe('')

  showLoading('一')
  showLoading3('二')
  hideLoading()
  expect(await visible()).toBe('')
})

test('an overlay with a duration counts up and closes by itself', async () => {
  showLoading('生成中', 300)
  // 300 ms make 10 steps of 30 ms. After 90 ms, 3 steps have run, which gives 30%; the tenth step
  // closes the overlay.
  vi.advanceTimersByTime(90)
  expect(await visible()).toBe('生成中30%')
  vi.advanceTimersByTime(210)
  expect(await visible()).toBe('')
})

test('progress of layer work is shown in one bar, which replaces the plain overlay', async () => {
  showLoading('加载中')
  const closeOld = initShowLoading('正在切换DIY数据 ', ' 0%')
  initShowLoading('正在切换DIY数据 ', ' 50%')
  expect(await visible()).toBe('正在切换DIY数据 50%')
  const width = () => find('.track i').style.width
  expect(width()).toBe('22.5vw')
  // "..." contains no percentage, so the stored 50 and with it the bar's width stay.
  const close = initShowLoading('正在切换DIY数据 ', '...')
  closeOld()
  await nextTick()
  expect(width()).toBe('22.5vw')
  close()
  expect(await visible()).toBe('')
})

test('the background of the model overlay is set by the first call and kept', async () => {
  swcShowLoading('0%', '1', 'cover.jpg')
  // Type 1 has stored `false` as the picture. `??=` replaces only null and undefined, so type 2
  // can't set one any more. This needs the first `swcShowLoading` call of the file to be the one
  // above.
  swcShowLoading('150%', '2', 'cover.jpg')
  expect(await visible()).toBe('加载中 150%')
  expect(find('.car').style.left).toBe('60vw')
  expect(find('img')).toBeNull()
})

test('a toast replaces the previous one and stays visible for its own duration', async () => {
  showToast('一')
  vi.advanceTimersByTime(1000)
  showToast('二')
  // This is 2999 ms after the first toast, whose own timer would have ended at 2000 ms, and 1 ms
  // before the second one ends.
  vi.advanceTimersByTime(1999)
  await nextTick()
  expect(find('.toast').textContent).toBe('二')
  expect(overlays.toast.isShown).toBe(true)
  vi.advanceTimersByTime(1)
  expect(overlays.toast.isShown).toBe(false)
})

test('each dialog starts with the default texts and stays open until its handler closes it', async () => {
  const tap = (label: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent.trim() === label)!.click()
  const enter = vi.fn()
  showModal({ title: '价格', input: { show: true, value: '12' }, enter, enter_text: '保存' })
  await nextTick()
  const input = find<HTMLInputElement>('input')
  expect(input.type).toBe('number')
  input.value = '15'
  input.dispatchEvent(new Event('input'))
  tap('保存')
  expect(enter).toHaveBeenCalledWith('15')

  const cancel = vi.fn()
  // `enter` above was a mock that didn't call `hideModal`, so the first dialog is still open and
  // is replaced here. Texts start from `emptyPrompt` again, so neither "保存" nor the input carries
  // over.
  showModal({ title: '退出', content: '<b>确定退出？</b>', cancel })
  // The tags appear in `textContent`, which shows that the content is rendered as text and not as
  // HTML.
  expect(await visible()).toBe('退出<b>确定退出？</b>取消确定')
  expect(find('input')).toBeNull()
  tap('确定')
  expect(await visible()).toContain('退出')
  tap('取消')
  expect(await visible()).toBe('')
  expect(cancel).toHaveBeenCalledOnce()
  expect(enter).toHaveBeenCalledOnce()
})

test('a dialog that is replaced by another one is answered with "取消"', () => {
  const [first, second] = [vi.fn(), vi.fn()]
  showModal({ cancel: first })
  showModal({ cancel: second })
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([1, 0])
})

test('the back key closes a dialog, then cancels a running share, then leaves the page', async () => {
  const hooks = new Set<() => boolean | void>()
  const onBackPress = (hook: () => boolean | void) => {
    hooks.add(hook)
    return () => void hooks.delete(hook)
  }
  // The overlays look up `window.kitBridge` only when they register a hook, so the stub works even
  // if they were mounted earlier.
  vi.stubGlobal('kitBridge', { onBackPress })
  // The newest hook is asked first, and the first one that returns true ends the search.
  const press = () => [...hooks].reverse().some((hook) => hook())
  const [leave, end, cancel] = [vi.fn(), vi.fn(), vi.fn()]
  overlays.leave = leave
  showLoading('生成中', undefined, end)
  // Takes over `end` from the plain overlay. The next call takes it from this progress entry, and
  // the last overlay has no cancel function that could hide it.
  initShowLoading('合成图片中 ', ' 1%')
  initShowLoading('合成图片中 ', ' 2%')
  showLoading('加载图片中')
  expect(press()).toBe(true)
  expect([end.mock.calls.length, leave.mock.calls.length]).toEqual([1, 0])
  hideLoading()
  expect(press()).toBe(false)
  showLoading('加载中')
  showModal({ cancel })
  await nextTick()
  press()
  expect([cancel.mock.calls.length, leave.mock.calls.length]).toEqual([1, 0])
  // The remaining overlay can't be cancelled, so this press leaves the page.
  press()
  expect(leave).toHaveBeenCalledOnce()
  overlays.leave = undefined
  vi.unstubAllGlobals()
})

test('a back button appears when loading overlays block the page for 10 s, even if several follow each other', async () => {
  const leave = vi.fn()
  overlays.leave = leave
  const close = showLoading('加载中')
  await nextTick()
  vi.advanceTimersByTime(6000)
  // Opened before the first one closes, so the page is blocked without a gap. 6000 + 3999 ms is 1
  // ms short of the limit.
  showLoading3('上传中')
  close()
  vi.advanceTimersByTime(3999)
  await nextTick()
  expect(find('.leave')).toBeNull()
  vi.advanceTimersByTime(1)
  await nextTick()
  find('.leave').click()
  expect(leave).toHaveBeenCalledOnce()
  hideLoading()
  await nextTick()
  expect(find('.leave')).toBeNull()
  overlays.leave = undefined
})
