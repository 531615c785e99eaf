import { expect, test, vi } from 'vitest'
import { useTaps } from './taps'
import { createTaskRunner } from './taskRunner'
import { testUi } from '../../tests/testUi'

const open = () => createTaskRunner(testUi().ui)
const gate = () => {
  let pass = () => {}
  return { passed: new Promise<void>((resolve) => (pass = resolve)), pass: () => pass() }
}

test('who waits for a choice waits for the one that overtook it, and hears whether that came', async () => {
  const taskRunner = open()
  const [first, second] = [gate(), gate()]
  void taskRunner.run(() => first.passed)
  const settled = taskRunner.settled()
  void taskRunner.run((task) => second.passed.then(() => task.stop('没有数据')))
  first.pass()
  second.pass()
  expect(await settled).toBe(false)
  // The look of before is on screen, and may be shared.
  expect(await taskRunner.settled()).toBe(true)
})

test('a tapped entry is on its way until its work has ended', async () => {
  const taskRunner = open()
  const taps = useTaps<'color'>()
  const { passed, pass } = gate()
  taps.tap('color', 2, () => taskRunner.run(() => passed))
  taps.flush()
  expect(taps.pendingIndex('color')).toBe(2)
  pass()
  await taskRunner.settled()
  await vi.waitFor(() => expect(taps.pendingIndex('color')).toBe(-1))
})

test('a page that was left begins, covers and tells nothing, whatever still comes', async () => {
  const { ui, covers, toasts, questions } = testUi()
  const [taskRunner, other] = [createTaskRunner(ui), createTaskRunner(ui)]
  const { passed, pass } = gate()
  const commit = vi.fn()
  void taskRunner.run(async (task) => {
    task.showLoading('加载中')
    await passed
    ui.toast('没有数据')
    return commit
  })
  expect(covers).toHaveLength(1)
  ui.end()
  expect(covers).toEqual([])
  pass()
  const late = vi.fn()
  expect(await other.run(late)).toBe(false)
  ui.showLoading('加载中')
  expect(await ui.confirm({ title: '退出', content: '是否退出' })).toBe(false)
  expect([commit.mock.calls, late.mock.calls, covers, toasts, questions]).toEqual([[], [], [], [], []])
})
