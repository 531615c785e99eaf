interface LoopView {
  /** Moves the view on by one frame; true if the picture differs from the one on screen. */
  update(): boolean
  draw(): void
}

/**
 * At most `perSecond` frames, and none while nothing changes. A long pause, as when the page was hidden,
 * gives one frame and not a burst.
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

  /** The picture on screen is the one that will stay there. */
  get resting() {
    return !this.changed && !this.moving
  }

  start() {
    this.wanted = true
    this.schedule()
  }

  /** The last frame stays on screen. */
  stop() {
    this.wanted = false
    this.cancel()
  }

  /** Keeps the last frame on screen until every hold has been let go. */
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

  /** The picture changed: the next frame draws it, also when the loop has been stopped. */
  invalidate() {
    this.changed = true
    this.schedule()
  }

  /** Draws at once, even while held. */
  drawNow() {
    this.view.update()
    this.paint()
  }

  /** Calls back before each frame that is drawn; the result ends that. */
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
