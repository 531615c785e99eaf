interface LoopView {
  /** Advances animations by one frame. Returns true if the picture has changed. */
  update(): boolean
  draw(): void
}

/**
 * Renders at most `perSecond` frames per second, and none while nothing changes. After a long pause, for example when the
 * page was hidden, it renders one frame instead of making up for the missed ones.
 */
export class FrameLoop {
  private readonly frameMs: number
  private readonly listeners = new Set<() => void>()
  private request = 0
  private lastMs = 0
  private gatheredMs = 0
  private wanted = false
  private changed = true
  private moving = false
  private holds = 0

  constructor(
    private readonly view: LoopView,
    perSecond = 40,
  ) {
    this.frameMs = 1000 / perSecond
  }

  get running() {
    return this.wanted && !this.holds
  }

  /** True if nothing moves and the latest change has been drawn. */
  get resting() {
    return !this.changed && !this.moving
  }

  start() {
    this.wanted = true
    this.schedule()
  }

  /** Stops rendering. The last frame stays on screen. */
  stop() {
    this.wanted = false
    this.cancel()
  }

  /** Pauses rendering. Returns a function that resumes it; with several pauses, all have to be ended. */
  hold(): () => void {
    this.holds++
    this.cancel()
    let held = true
    return () => {
      if (!held) return
      held = false
      this.holds--
      this.schedule()
    }
  }

  /** Requests a new frame, also if the loop is stopped. */
  invalidate() {
    this.changed = true
    this.schedule()
  }

  /** Renders synchronously, even while paused. */
  drawNow() {
    this.view.update()
    this.paint()
  }

  /** Calls the listener before each rendered frame. Returns a function that removes it. */
  beforeDraw(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  private paint() {
    this.changed = false
    for (const listener of this.listeners) listener()
    this.view.draw()
  }

  private schedule() {
    if (this.request || this.holds || !(this.wanted || this.changed)) return
    this.lastMs = performance.now()
    this.gatheredMs = this.frameMs
    this.request = requestAnimationFrame(this.tick)
  }

  private cancel() {
    cancelAnimationFrame(this.request)
    this.request = 0
  }

  private readonly tick = (nowMs: number) => {
    this.request = this.wanted ? requestAnimationFrame(this.tick) : 0
    this.gatheredMs += Math.max(0, nowMs - this.lastMs)
    this.lastMs = nowMs
    if (this.gatheredMs < this.frameMs) return
    this.gatheredMs %= this.frameMs
    this.moving = this.view.update()
    if (this.moving || this.changed) this.paint()
  }
}
