import { latest } from '@/base/latest'
import { DATA_ERROR, type ApiResult, errorMessage } from '@/net/apiResult'
import type { EditorUi } from './ui'

export interface Task {
  /** Returns false as soon as a later task has started. Results that arrive then must be ignored. */
  isCurrent(): boolean
  /** Aborted when a later task starts. Pass it to every request, so that an old failure shows no message. */
  signal: AbortSignal
  /**
   * Shows a loading overlay until the task ends or `closeLoading` is called. A new overlay replaces the previous one.
   */
  showLoading(title: string, variant?: 'plain' | 'dark'): void
  /** With `cancel`, the back key calls that function. Otherwise it cancels the task if the task runner allows that. */
  progress(action: string, cancel?: () => void): void
  closeLoading(): void
  /** Marks the task as stopped, closes its loading overlay and shows the message. */
  stop(message: string, ms?: number): undefined
  /**
   * Returns the data of a result. Without data it stops the task with the error message, or with `fallback` if there is
   * none. Returns undefined if the task was stopped or a later task has started.
   */
  dataOrStop<T>(result: ApiResult<T>, fallback?: string): NonNullable<T> | undefined
}

/** Applies a loaded choice to the state: selection, picture, name, list and price change together. */
export type Commit = () => void
/** The function that it returns is called only if no later task has started by then. */
type Work = (task: Task) => Promise<Commit | undefined | void> | void

interface TaskRunnerOptions {
  /** The back key cancels the current task and leaves the page open, as for a share. Read when a loading overlay opens. */
  readonly isCancelledByBackKey?: boolean
}

/**
 * Runs one task at a time: a new task aborts the previous one and closes its loading overlay. When the page closes, the
 * current task is aborted and no further one starts.
 */
export function createTaskRunner(ui: EditorUi, options: TaskRunnerOptions = {}) {
  const latestTask = latest()
  ui.pageClosed.addEventListener('abort', latestTask.cancel)
  /** The current task. Resolves to false if it wasn't carried out. */
  let running: Promise<boolean> | undefined

  async function runTask(work: Work, taskOptions: TaskRunnerOptions): Promise<boolean> {
    if (ui.pageClosed.aborted) return false
    const cancelByBackKey = () => (taskOptions.isCancelledByBackKey ? latestTask.cancel : undefined)
    const { isCurrent, signal } = latestTask.next()
    let isDone = true
    let close: (() => void) | undefined
    const closeLoading = () => {
      close?.()
      close = undefined
    }
    const openLoading = (open: () => () => void) => {
      if (!isCurrent()) return
      const closePrevious = close
      close = open()
      closePrevious?.()
    }
    const stop = (message: string, ms?: number): undefined => {
      isDone = false
      closeLoading()
      if (message && isCurrent()) ui.toast(message, ms)
    }
    signal.addEventListener('abort', closeLoading)
    const aborted = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()))
    try {
      const working = work({
        isCurrent,
        signal,
        closeLoading,
        showLoading: (title, variant) => openLoading(() => ui.showLoading(title, variant, cancelByBackKey())),
        progress: (action, cancel = cancelByBackKey()) => openLoading(() => ui.progress(action, cancel)),
        stop,
        dataOrStop(result, fallback = DATA_ERROR) {
          if (!isCurrent()) return
          if (result.ok && result.data != null) return result.data
          return stop(result.ok ? fallback : errorMessage(result, fallback))
        },
      })
      // An aborted task ends at once. Its requests may take a minute to fail.
      const commit = await Promise.race([working, aborted])
      if (isCurrent()) commit?.()
      else isDone = false
    } catch (error) {
      console.error(error)
      isDone = false
      if (isCurrent()) ui.toast(DATA_ERROR)
    } finally {
      closeLoading()
    }
    return isDone
  }

  async function run(work: Work, taskOptions = options): Promise<boolean> {
    const task = (running = runTask(work, taskOptions))
    const isDone = await task
    if (running === task) running = undefined
    return isDone
  }

  return {
    /** Returns false if the task failed or was aborted. */
    run: (work: Work) => run(work),
    /**
     * The same for a single task that the back key cancels, whatever the task runner's options are. If the task failed or was
     * cancelled, `undo` is called, unless a later task has started or the page has closed.
     */
    async runCancellable(work: Work, undo?: () => void): Promise<boolean> {
      const isDone = await run(work, { isCancelledByBackKey: true })
      if (!isDone && !running && !ui.pageClosed.aborted) undo?.()
      return isDone
    },
    /** Waits until no task is running. Returns false if the last one failed or was aborted. */
    async settled(): Promise<boolean> {
      let isDone = true
      while (running) isDone = await running
      return isDone
    },
    get isRunning() {
      return !!running
    },
    /** Aborts the current task. Later ones can still start. */
    cancel: latestTask.cancel,
  }
}
export type TaskRunner = ReturnType<typeof createTaskRunner>
