import type { PanoHost } from '../core/host'
import { Owner } from '../core/owner'
import { UnchangedHalf, type HalfPose } from './unchangedHalf'
import type { CompareStart } from './worker'

/** Splits the screen: the unchanged interior on the left, the look on the right, one camera for both. */
export class CompareView {
  private open: Owner | null = null

  constructor(private readonly host: PanoHost) {}

  /** Settles when both halves are drawn, or when the signal ended that. The faces are used up. */
  async show(faces: ImageBitmap[], signal: AbortSignal) {
    this.close()
    const open = (this.open = new Owner())
    signal.addEventListener('abort', () => open.dispose())
    const { container, loop, renderer } = this.host

    if (getComputedStyle(container).position === 'static') {
      container.style.position = 'relative'
      open.own(() => (container.style.position = ''))
    }
    const canvas = document.createElement('canvas')
    canvas.dataset.half = 'unchanged'
    canvas.style.cssText = 'position:absolute;left:0;top:0;width:50%;height:100%;pointer-events:none'
    container.append(canvas)
    open.own(() => canvas.remove())

    this.host.split(true)
    open.own(() => this.host.split(false))

    try {
      const draw =
        'transferControlToOffscreen' in canvas
          ? await this.drawInWorker(canvas, faces, open)
          : this.drawHere(canvas, new UnchangedHalf(renderer, faces), open)
      open.own(loop.beforeDraw(() => draw(this.pose())))
      if (!open.disposed) loop.drawNow()
    } catch (error) {
      open.dispose()
      throw error
    }
  }

  close() {
    this.open?.dispose()
    this.open = null
  }

  dispose() {
    this.close()
  }

  private pose(): HalfPose {
    const { camera } = this.host
    const { w, h } = this.host.size()
    const { x, y, z, w: turn } = camera.quaternion
    return { fov: camera.fov, turn: [x, y, z, turn], width: w / 2, height: h }
  }

  private async drawInWorker(canvas: HTMLCanvasElement, faces: ImageBitmap[], open: Owner) {
    const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
    open.own(() => worker.terminate())
    const offscreen = canvas.transferControlToOffscreen()
    const start: CompareStart = { canvas: offscreen, faces, pixelRatio: devicePixelRatio, pose: this.pose() }
    await new Promise<unknown>((resolve, reject) => {
      worker.onmessage = resolve
      worker.onerror = reject
      // Closed meanwhile: nobody will answer any more.
      open.own(() => resolve(null))
      worker.postMessage(start, [offscreen, ...faces])
    })
    return (pose: HalfPose) => worker.postMessage(pose)
  }

  /** Web views without off-screen canvases: the look's renderer draws both, one after the other. */
  private drawHere(canvas: HTMLCanvasElement, half: UnchangedHalf, open: Owner) {
    open.own(half)
    const context = canvas.getContext('2d')!
    const drawn = this.host.renderer.domElement
    return (pose: HalfPose) => {
      half.draw(pose)
      if (canvas.width !== drawn.width || canvas.height !== drawn.height) {
        canvas.width = drawn.width
        canvas.height = drawn.height
      }
      context.drawImage(drawn, 0, 0)
    }
  }
}
