import type { PerspectiveCamera } from 'three'
import type { FrameLoop } from './frameLoop'

const GLIDE_MS = 500
const ease = (share: number) => 1 - (1 - share) ** 3

interface Canvas {
  camera: PerspectiveCamera
  loop: FrameLoop
  size(): { w: number; h: number }
  /** Somebody sees the picture move. */
  isSeen(): boolean
}

/** Draws the picture's middle where the page leaves room for it, which is seldom the middle of the canvas. */
export class PictureShift {
  /** Where it is wanted, and where it is drawn: so far right of the canvas's middle. */
  private wantedPx = 0
  private px = 0
  private holds = 0
  private request = 0
  private isOver = false

  constructor(private readonly canvas: Canvas) {}

  moveTo(px: number) {
    this.wantedPx = px
    this.glide()
  }

  /** Back in the canvas's middle, at once or smoothly, until the result is called. */
  center(how: 'at once' | 'smoothly'): () => void {
    this.holds++
    if (how === 'at once') this.put(0)
    this.glide()
    let isHeld = true
    return () => {
      if (isHeld) this.holds--
      isHeld = false
      this.glide()
    }
  }

  /** What `draw` gives, drawn around the canvas's middle. */
  centered<Result>(draw: () => Result): Result {
    const { px } = this
    if (!px) return draw()
    this.put(0)
    const result = draw()
    this.put(px)
    this.canvas.loop.drawNow()
    return result
  }

  /** Sets a camera to how it will show the picture, once that has arrived there. */
  aim(camera: PerspectiveCamera, px = this.goal) {
    const { w, h } = this.canvas.size()
    if (px && w && h) camera.setViewOffset(w, h, -px, 0, w, h)
    else camera.clearViewOffset()
  }

  /** The canvas has another size. */
  resized() {
    this.put(this.px)
  }

  dispose() {
    this.isOver = true
    cancelAnimationFrame(this.request)
  }

  private get goal() {
    return this.holds ? 0 : this.wantedPx
  }

  private put(px: number) {
    this.px = px
    this.aim(this.canvas.camera, px)
  }

  private glide() {
    cancelAnimationFrame(this.request)
    const { px: fromPx, goal, canvas } = this
    if (fromPx === goal || this.isOver) return
    const startMs = performance.now()
    const step = () => {
      const share = canvas.isSeen() ? Math.min(1, (performance.now() - startMs) / GLIDE_MS) : 1
      this.put(fromPx + (goal - fromPx) * ease(share))
      canvas.loop.invalidate()
      if (share < 1) this.request = requestAnimationFrame(step)
    }
    step()
  }
}
