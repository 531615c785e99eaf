import { Disposables } from '../core/disposables'
import type { View } from '../core/view'
import { OriginalHalf, type HalfPose } from './originalHalf'
import type { CompareStart } from './worker'

/** Returns true if workers can use WebGL. In web views of iPadOS 16 an `OffscreenCanvas` supports 2D drawing only. */
function canDrawInWorker(): boolean {
  if (!('transferControlToOffscreen' in HTMLCanvasElement.prototype)) return false
  const context = new OffscreenCanvas(1, 1).getContext('webgl2')
  context?.getExtension('WEBGL_lose_context')?.loseContext()
  return !!context
}

/** Rotation per drag distance while two pictures are shown. */
const ROTATE_SPEED = 0.2

/** Splits the screen: the original interior on the left, the look on the right. Both use the same camera. */
export class CompareView {
  private open: Disposables | null = null

  constructor(private readonly view: View) {}

  /** Resolves when both halves are drawn or the signal was aborted. The bitmaps can't be used again afterwards. */
  async show(faces: ImageBitmap[], signal: AbortSignal) {
    this.close()
    const open = (this.open = new Disposables())
    signal.addEventListener('abort', () => open.dispose())
    const { stage, loop } = this.view
    const { container, renderer } = stage

    if (getComputedStyle(container).position === 'static') {
      container.style.position = 'relative'
      open.add(() => (container.style.position = ''))
    }
    const canvas = document.createElement('canvas')
    // Keep it transparent until it is drawn, so that the screen splits only when both halves are ready.
    canvas.style.cssText =
      'position:absolute;left:0;top:0;width:50%;height:100%;pointer-events:none;opacity:0;box-shadow:1px 0 rgb(255 255 255/65%)'
    container.append(canvas)
    open.add(() => canvas.remove())

    try {
      const draw = canDrawInWorker()
        ? await this.drawInWorker(canvas, faces, open)
        : this.drawHere(canvas, new OriginalHalf(renderer, faces), open)
      if (open.disposed) return
      open.add(loop.beforeDraw(() => draw(this.pose())))
      this.view.setRotateSpeed(ROTATE_SPEED)
      open.add(() => this.view.setRotateSpeed())
      open.add(this.view.pictureShift.center('at once'))
      stage.split(true)
      open.add(() => stage.split(false))
      canvas.style.opacity = ''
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
    const { camera, stage } = this.view
    const { w, h } = stage.size
    const { x, y, z, w: turn } = camera.quaternion
    return { fov: camera.fov, turn: [x, y, z, turn], width: w / 2, height: h }
  }

  private async drawInWorker(canvas: HTMLCanvasElement, faces: ImageBitmap[], open: Disposables) {
    const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
    open.add(() => worker.terminate())
    const offscreen = canvas.transferControlToOffscreen()
    const start: CompareStart = { canvas: offscreen, faces, pixelRatio: devicePixelRatio, pose: this.pose() }
    await new Promise<unknown>((resolve, reject) => {
      worker.onmessage = resolve
      worker.onerror = reject
      // If the comparison is closed meanwhile, the worker is terminated and never answers.
      open.add(() => resolve(null))
      worker.postMessage(start, [offscreen, ...faces])
    })
    return (pose: HalfPose) => worker.postMessage(pose)
  }

  /** Without a worker, the look's renderer draws both halves one after the other. */
  private drawHere(canvas: HTMLCanvasElement, half: OriginalHalf, open: Disposables) {
    open.add(half)
    const context = canvas.getContext('2d')!
    const drawn = this.view.stage.renderer.domElement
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
