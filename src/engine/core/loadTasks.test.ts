/*
 * Runs a task that reports progress once and then fails, and checks that its later report no
 * longer reaches the interface.
 */
import { expect, test, vi } from 'vitest'
import type { FrameLoop } from './frameLoop'
import { LoadTasks, type LoadTask } from './loadTasks'

test('after a task has failed, its remaining downloads show no progress', async () => {
  const ui = { showLoading: () => () => {}, progress: vi.fn(), endProgress: vi.fn(), toast: vi.fn() }
  const tasks = new LoadTasks(ui, { hold: () => () => {} } as unknown as FrameLoop)
  let other!: LoadTask
  const end = await tasks.run({ scope: 'pack' }, (task) => {
    other = task
    task.progress('合成图片中 ', 1, 384)
    return Promise.resolve(false)
  })
  // Has no effect, because a result of false made run() abort the task's signal.
  other.progress('合成图片中 ', 2, 384)
  expect(end).toBe('failed')
  expect(other.signal.aborted).toBe(true)
  expect(ui.progress).toHaveBeenCalledTimes(1)
  expect(ui.endProgress).toHaveBeenCalledTimes(1)
})
