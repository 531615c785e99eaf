import type { WebGLRenderer } from 'three'
import { Disposables } from './disposables'

/**
 * Calls `restore` after the browser has restored a lost WebGL context. Tablets drop the context while the app is in the
 * background. If that happens again before `restore` has ended, its signal is aborted, and it is called once more.
 */
export class ContextRecovery {
  private readonly disposables = new Disposables()
  private attempt = new AbortController()
  private pending: Promise<void> | null = null
  private end = () => {}

  constructor(
    private readonly renderer: WebGLRenderer,
    private readonly restore: (signal: AbortSignal) => void | Promise<void>,
  ) {
    const canvas = renderer.domElement
    this.disposables.listen(canvas, 'webglcontextlost', this.lost)
    this.disposables.listen(canvas, 'webglcontextrestored', () => void this.run())
    this.disposables.add(() => this.end())
    this.disposables.add(() => this.attempt.abort())
  }

  /** True from the loss of the context until everything is restored. */
  get isPending() {
    // The event arrives a moment after the loss.
    if (!this.disposables.disposed && this.renderer.getContext().isContextLost()) this.lost()
    return !!this.pending
  }

  /** Resolves when everything is restored, or when `signal` is aborted. */
  async ended(signal?: AbortSignal) {
    const aborted = new Promise((resolve) => signal?.addEventListener('abort', resolve))
    while (this.isPending && !signal?.aborted) await Promise.race([this.pending, aborted])
  }

  dispose() {
    this.disposables.dispose()
  }

  private readonly lost = () => {
    this.attempt.abort()
    this.pending ??= new Promise((resolve) => {
      this.end = () => {
        this.pending = null
        resolve()
      }
    })
  }

  private async run() {
    const { signal } = (this.attempt = new AbortController())
    try {
      await this.restore(signal)
    } finally {
      if (!signal.aborted) this.end()
    }
  }
}
