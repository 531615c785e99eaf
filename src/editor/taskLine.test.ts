/*
 * Checks how `taskLine` treats choices that overlap, come from a tap or are still running when
 * their page ends. The work waits on gates, so a test decides when it finishes. Each test builds
 * its own UI and line, so nothing carries over to the next.
 */
import { expect, test, vi } from 'vitest'
import { useTaps } from './taps'
import { taskLine } from './taskLine'
import { testUi } from '../../tests/testUi'

const open = () => taskLine(testUi().ui)
const gate = () => {
  let pass = () => {}
  // The Promise constructor calls its callback at once, so `pass` already holds the resolver when
  // the object is returned.
  return { passed: new Promise<void>((resolve) => (pass = resolve)), pass: () => pass() }
}

test('who waits for a choice waits for the one that overtook it, and hears whether that came', async () => {
  const line = open()
  const [first, second] = [gate(), gate()]
  void line.run(() => first.passed)
  // The wait begins before the second choice starts, so it has to carry on past the first one.
  const settled = line.settled()
  void line.run((task) => second.passed.then(() => task.stop('没有数据')))
  first.pass()
  second.pass()
  expect(await settled).toBe(false)
  // The look of before is on screen, and may be shared.
  expect(await line.settled()).toBe(true)
})

test('a tapped entry is on its way until its work has ended', async () => {
  const line = open()
  const taps = useTaps<'colour'>()
  const { passed, pass } = gate()
  taps.tap('colour', 2, () => line.run(() => passed))
  taps.finish()
  expect(taps.underWay('colour')).toBe(2)
  pass()
  await line.settled()
  await vi.waitFor(() => expect(taps.underWay('colour')).toBe(-1))
})

test('a page that was left begins, covers and tells nothing, whatever still comes', async () => {
  const { ui, covers, toasts, questions } = testUi()
  const [line, other] = [taskLine(ui), taskLine(ui)]
  const { passed, pass } = gate()
  const putOn = vi.fn()
  void line.run(async (task) => {
    task.busy('加载中')
    await passed
    ui.toast('没有数据')
    return putOn
  })
  expect(covers).toHaveLength(1)
  ui.end()
  // `covers` was destructured once, so this holds only if the same array is emptied in place.
  expect(covers).toEqual([])
  pass()
  const late = vi.fn()
  expect(await other.run(late)).toBe(false)
  ui.busy('加载中')
  expect(await ui.ask({ title: '退出', content: '是否退出' })).toBe(false)
  expect([putOn.mock.calls, late.mock.calls, covers, toasts, questions]).toEqual([[], [], [], [], []])
})
