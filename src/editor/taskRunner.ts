import { latest } from '@/base/latest'
import { BAD_DATA, type ApiResult, errorMessage } from '@/net/apiResult'
import type { EditorUi } from './ui'

export interface Task {
  /** False as soon as a later task has begun: nothing that arrives now counts. */
  isCurrent(): boolean
  /** Ends what it still asks for when a later task begins, so that no late failure speaks up. */
  signal: AbortSignal
  /** Covers the page until the task ends or `uncover` is called; a new cover takes the place of the one before. */
  showLoading(title: string, look?: 'plain' | 'dark'): void
  progress(action: string): void
  closeLoading(): void
  /** Uncovers the page and says why nothing more follows. */
  stop(text: string, ms?: number): undefined
  /** The data that an answer brought; without any the task stops and says why. Nothing once a later task has begun. */
  dataOrStop<T>(answer: ApiResult<T>, otherwise?: string): NonNullable<T> | undefined
}

/** Puts on what a task has prepared: mark, picture, name, list and price at once. */
export type Commit = () => void
/** What it answers with runs only if no later task has begun by then. */
type Work = (task: Task) => Promise<Commit | undefined | void> | void

interface TaskRunnerOptions {
  /** The back key ends what is under way, and staff stay where they are: for shares and the like. */
  isEndedByBack?: boolean
}

/**
 * One thing at a time: a new task overtakes the one before, whose cover goes at once. With the page everything ends for
 * good; `end()` only ends what is under way.
 */
export function createTaskRunner(ui: EditorUi, { isEndedByBack }: TaskRunnerOptions = {}) {
  const choice = latest()
  const endByBack = isEndedByBack ? choice.end : undefined
  ui.pageClosed.addEventListener('abort', choice.end)
  /** True when the work came to its end without a stop. */
  let running: Promise<boolean> | undefined

  async function attempt(work: Work): Promise<boolean> {
    if (ui.pageClosed.aborted) return false
    const { isCurrent, signal } = choice.next()
    let isDone = true
    let close: (() => void) | undefined
    const closeLoading = () => {
      close?.()
      close = undefined
    }
    const openLoading = (open: () => () => void) => {
      if (!isCurrent()) return
      const before = close
      close = open()
      before?.()
    }
    const stop = (text: string, ms?: number): undefined => {
      isDone = false
      closeLoading()
      if (text && isCurrent()) ui.toast(text, ms)
    }
    signal.addEventListener('abort', closeLoading)
    try {
      const commit = await work({
        isCurrent,
        signal,
        closeLoading,
        showLoading: (title, look) => openLoading(() => ui.showLoading(title, look, endByBack)),
        progress: (action) => openLoading(() => ui.progress(action, endByBack)),
        stop,
        dataOrStop(answer, otherwise = BAD_DATA) {
          if (!isCurrent()) return
          if (answer.ok && answer.data != null) return answer.data
          return stop(answer.ok ? otherwise : errorMessage(answer, otherwise))
        },
      })
      if (isCurrent()) commit?.()
    } catch (error) {
      console.error(error)
      isDone = false
      if (isCurrent()) ui.toast(BAD_DATA)
    } finally {
      closeLoading()
    }
    return isDone
  }

  return {
    /** False when it was stopped. */
    async run(work: Work): Promise<boolean> {
      const own = (running = attempt(work))
      const isDone = await own
      if (running === own) running = undefined
      return isDone
    },
    /** Waits for what is under way, if anything is. False when the last of it was stopped. */
    async settled(): Promise<boolean> {
      let isDone = true
      while (running) isDone = await running
      return isDone
    },
    end: choice.end,
  }
}
export type TaskRunner = ReturnType<typeof createTaskRunner>
