/*
 * Checks that a task object which outlives its run can no longer reach the progress display.
 */
import { expect, test, vi } from 'vitest'
import type { FrameLoop } from './frameLoop'
import { Tasks, type Task } from './tasks'

test('what a failed task still has under way shows no more progress', async () => {
  const ui = { busy: () => () => {}, progress: vi.fn(), endProgress: vi.fn(), toast: vi.fn() }
  const tasks = new Tasks(ui, { hold: () => () => {} } as unknown as FrameLoop)
  let other!: Task
  // Resolving with false makes the run fail. `other` keeps the task, like work that continues
  // after that.
  const end = await tasks.run({ scope: 'pack' }, (task) => {
    other = task
    task.progress('合成图片中 ', 1, 384)
    return Promise.resolve(false)
  })
  other.progress('合成图片中 ', 2, 384)
  expect(end).toBe('failed')
  expect(other.signal.aborted).toBe(true)
  expect(ui.progress).toHaveBeenCalledTimes(1)
  expect(ui.endProgress).toHaveBeenCalledTimes(1)
})
