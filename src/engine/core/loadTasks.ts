import type { FrameLoop } from './frameLoop'
import type { EngineUi } from './ui'

/** How a load ended. An overtaken one showed nothing: a later choice took its place. */
export type LoadResult = 'shown' | 'failed' | 'overtaken'

export interface LoadTask {
  signal: AbortSignal
  progress(action: string, done: number, total: number): void
}

interface TaskOptions {
  /** Tasks that share a scope overtake each other; a task of the scope "look" overtakes all. */
  scope: string | string[]
  /** Covers the page with this text. */
  busy?: string
  /** Drawing goes on meanwhile. */
  drawing?: boolean
}

export const percent = (done: number, total: number) => `${Math.ceil((100 * done) / total)}%`

/**
 * Runs what loads. However a task ends, it takes its overlay and its hold on the drawing with it; the
 * successor of an overtaken task has put up its own before, so nothing flickers between them.
 */
export class LoadTasks {
  private readonly running = new Map<string, AbortController>()
  private progressOf: AbortController | null = null

  constructor(
    private readonly ui: Pick<EngineUi, 'showLoading' | 'progress' | 'endProgress'>,
    private readonly loop: FrameLoop,
  ) {}

  async run(options: TaskOptions, work: (task: LoadTask) => Promise<boolean>): Promise<LoadResult> {
    const controller = new AbortController()
    const { signal } = controller
    const closeBusy = options.busy === undefined ? undefined : this.ui.showLoading(options.busy)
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
    if (signal.aborted) outcome = 'overtaken'
    // When one part of a task fails, others may still be under way: they would go on to show progress.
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

  /** Ends the tasks of a scope, or all of them for "look". */
  end(scope: string) {
    for (const [name, controller] of this.running) {
      if (scope !== 'look' && name !== scope) continue
      this.running.delete(name)
      controller.abort()
    }
  }
}
