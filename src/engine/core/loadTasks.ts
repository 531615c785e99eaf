import type { FrameLoop } from './frameLoop'
import type { EngineUi } from './ui'

/** Result of a load. "superseded": a newer load replaced it, so it showed nothing. */
export type LoadResult = 'shown' | 'failed' | 'superseded'

export interface LoadTask {
  signal: AbortSignal
  progress(action: string, done: number, total: number): void
}

interface TaskOptions {
  /** A new task aborts the running ones of the same scope; one with the scope "look" aborts all. */
  scope: string | string[]
  /** Text of the loading overlay. Without a text there is no overlay. */
  busy?: string
  /** The back key aborts the task while its loading overlay is open. Not needed if the page's own overlay offers that. */
  isCancelledByBackKey?: boolean
  /** True if rendering continues while the task runs. */
  drawing?: boolean
  /** Aborts the task, for example because staff have cancelled it. */
  signal?: AbortSignal
}

export const percent = (done: number, total: number) => `${Math.ceil((100 * done) / total)}%`

/**
 * Runs tasks that load pictures or models. Each task closes its overlay and resumes rendering when it ends, in whatever
 * way. A newer task opens its overlay before it aborts the older one, so that nothing flickers.
 */
export class LoadTasks {
  private readonly running = new Map<string, AbortController>()
  private progressOf: AbortController | null = null

  constructor(
    private readonly ui: Pick<EngineUi, 'showLoading' | 'progress' | 'endProgress'>,
    private readonly loop: FrameLoop,
  ) {}

  async run(options: TaskOptions, work: (task: LoadTask) => Promise<boolean>): Promise<LoadResult> {
    if (options.signal?.aborted) return 'superseded'
    const controller = new AbortController()
    const abort = () => controller.abort()
    options.signal?.addEventListener('abort', abort)
    const { signal } = controller
    const closeBusy =
      options.busy === undefined
        ? undefined
        : this.ui.showLoading(options.busy, 'plain', options.isCancelledByBackKey ? abort : undefined)
    const resume = options.drawing ? undefined : this.loop.hold()
    const scopes = [options.scope].flat()
    for (const scope of scopes) {
      this.end(scope)
      this.running.set(scope, controller)
    }
    let outcome: LoadResult = 'failed'
    try {
      const shown = await work({
        signal,
        progress: (action, done, total) => {
          if (signal.aborted) return
          this.progressOf = controller
          this.ui.progress(action, percent(done, total))
        },
      })
      if (shown) outcome = 'shown'
    } catch (error) {
      if (!signal.aborted) console.warn(error)
    }
    options.signal?.removeEventListener('abort', abort)
    if (signal.aborted) outcome = 'superseded'
    // Abort the other downloads of a failed task; otherwise they would continue to show progress.
    if (outcome === 'failed') controller.abort()
    for (const scope of scopes) if (this.running.get(scope) === controller) this.running.delete(scope)
    if (this.progressOf === controller) {
      this.progressOf = null
      this.ui.endProgress()
    }
    resume?.()
    closeBusy?.()
    return outcome
  }

  isRunning(scope: string) {
    return this.running.has(scope)
  }

  /** Aborts the tasks of a scope, or all tasks for "look". */
  end(scope: string) {
    for (const [name, controller] of this.running) {
      if (scope !== 'look' && name !== scope) continue
      this.running.delete(name)
      controller.abort()
    }
  }
}
