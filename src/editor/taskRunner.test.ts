/*
 * Exercises `createTaskRunner` with tasks that overlap, come from a tap or outlive their page. The
 * work waits for promises that the test resolves itself, so the test decides when a task may end.
 */
import { expect, test, vi } from 'vitest'
import { useTaps } from './taps'
import { createTaskRunner } from './taskRunner'
import { testUi } from '../../tests/testUi'

const createTestRunner = () => createTaskRunner(testUi().ui)
const deferred = () => {
  let resolve = () => {}
  return { promise: new Promise<void>((onResolve) => (resolve = onResolve)), resolve: () => resolve() }
}

test('settled() also waits for a task that replaced the first one, and returns false if that was stopped', async () => {
  const taskRunner = createTestRunner()
  const [first, second] = [deferred(), deferred()]
  void taskRunner.run(() => first.promise)
  const settled = taskRunner.settled()
  // Starting this task aborts the first. `run` clears `running` only for its own task, so the loop
  // in `settled` goes on to this one and returns its result.
  void taskRunner.run((task) => second.promise.then(() => task.stop('没有数据')))
  first.resolve()
  second.resolve()
  expect(await settled).toBe(false)
  // Nothing is running any more. The previous look is still on screen and can be shared.
  expect(await taskRunner.settled()).toBe(true)
})

test('a tapped entry is pending until its task has ended', async () => {
  const taskRunner = createTestRunner()
  const taps = useTaps<'color'>()
  const { promise, resolve } = deferred()
  taps.tap('color', 2, () => taskRunner.run(() => promise))
  taps.flush()
  expect(taps.pendingIndex('color')).toBe(2)
  resolve()
  await taskRunner.settled()
  // `flush` clears the entry in its own `finally`, which can run after `settled` has resolved, so
  // the check is repeated.
  await vi.waitFor(() => expect(taps.pendingIndex('color')).toBe(-1))
})

test('after its page was closed, a task runner starts no task and shows no overlay, toast or dialog', async () => {
  const { ui, loadings, toasts, dialogs } = testUi()
  const [taskRunner, other] = [createTaskRunner(ui), createTaskRunner(ui)]
  const { promise, resolve } = deferred()
  const commit = vi.fn()
  void taskRunner.run(async (task) => {
    task.showLoading('加载中')
    await promise
    ui.toast('没有数据')
    return commit
  })
  expect(loadings).toHaveLength(1)
  ui.dispose()
  expect(loadings).toEqual([])
  resolve()
  const late = vi.fn()
  // `other` shares the closed UI, so `run` returns false before it calls `late`. The await also
  // lets the first work get past `promise` before the lists are checked.
  expect(await other.run(late)).toBe(false)
  ui.showLoading('加载中')
  expect(await ui.confirm({ title: '退出', content: '是否退出' })).toBe(false)
  expect([commit.mock.calls, late.mock.calls, loadings, toasts, dialogs]).toEqual([[], [], [], [], []])
})
