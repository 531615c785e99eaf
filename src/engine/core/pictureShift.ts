import type { PerspectiveCamera } from 'three'
import type { FrameLoop } from './frameLoop'

const GLIDE_MS = 500
const ease = (fraction: number) => 1 - (1 - fraction) ** 3

interface Canvas {
  camera: PerspectiveCamera
  loop: FrameLoop
  size(): { w: number; h: number }
  /** True if the canvas is visible, so that the shift has to be animated. */
  isSeen(): boolean
}

/** Shifts the projection horizontally, so that the picture is centered between the open panels. */
export class PictureShift {
  /** Target and current shift: distance of the picture's center from the canvas's center, positive to the right. */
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

  /** Centers the picture in the canvas until the returned function is called. */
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

  /** Calls `draw` while the picture is centered in the canvas, and returns its result. */
  centered<Result>(draw: () => Result): Result {
    const { px } = this
    if (!px) return draw()
    this.put(0)
    const result = draw()
    this.put(px)
    this.canvas.loop.drawNow()
    return result
  }

  /** Applies the shift that the picture will have after the animation to a camera. */
  aim(camera: PerspectiveCamera, px = this.goal) {
    const { w, h } = this.canvas.size()
    if (px && w && h) camera.setViewOffset(w, h, -px, 0, w, h)
    else camera.clearViewOffset()
  }

  /** Call this after the size of the canvas has changed. */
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
      const fraction = canvas.isSeen() ? Math.min(1, (performance.now() - startMs) / GLIDE_MS) : 1
      this.put(fromPx + (goal - fromPx) * ease(fraction))
      canvas.loop.invalidate()
      if (fraction < 1) this.request = requestAnimationFrame(step)
    }
    step()
  }
}
