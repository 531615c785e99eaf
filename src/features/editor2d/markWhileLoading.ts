import type { Ref } from 'vue'
import type { Task, TaskRunner } from '@/editor/taskRunner'

/** Marks an entry and runs a task that loads it. If the back key ends the task, the previous entry is marked again. */
export async function markWhileLoading(
  index: Ref<number>,
  to: number,
  taskRunner: TaskRunner,
  load: Parameters<TaskRunner['run']>[0],
): Promise<boolean> {
  const previous = index.value
  index.value = to
  let task: Task | undefined
  const isDone = await taskRunner.run((started) => load((task = started)))
  // If a later task has replaced this one, it belongs to the marked entry, for example one of its colors.
  if (task?.signal.aborted && !taskRunner.isRunning && index.value === to) index.value = previous
  return isDone
}
