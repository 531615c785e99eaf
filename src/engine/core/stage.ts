import { WebGLRenderer } from 'three'
import { Disposables } from './disposables'
import type { EngineUi } from './ui'
import type { View } from './view'

export interface StageOptions {
  /** The canvas is added to this element. */
  container: HTMLElement
  /** Receives touch, pointer and wheel events. Lies over the container. */
  inputElement: HTMLElement
  ui: EngineUi
  antialias: boolean
  /** An existing WebGL context to render with, in place of a new one. `antialias` then has no effect. */
  context?: WebGL2RenderingContext
}

/** Owns the renderer and its canvas. Several views share the canvas; only the one that is shown renders. */
export class Stage {
  readonly renderer: WebGLRenderer
  readonly container: HTMLElement
  readonly inputElement: HTMLElement
  readonly ui: EngineUi
  private readonly disposables = new Disposables()
  private view: View | null = null
  private visit = new Disposables()
  private isHalf = false
  private accuracy = 1
  private drawnSize = ''

  constructor({ container, inputElement, ui, antialias, context }: StageOptions) {
    const { disposables } = this
    this.container = container
    this.inputElement = inputElement
    this.ui = ui
    const renderer = (this.renderer = new WebGLRenderer({ antialias, context, canvas: context?.canvas }))
    disposables.add(() => {
      renderer.dispose()
      // Browsers allow only a few WebGL contexts and drop the oldest one, so free this one now.
      renderer.forceContextLoss()
    })
    // Checking for shader errors blocks the page until the GPU has compiled each program.
    renderer.debug.checkShaderErrors = import.meta.env.DEV
    const canvas = renderer.domElement
    canvas.style.display = 'block'
    container.append(canvas)
    disposables.add(() => canvas.remove())

    const resizes = new ResizeObserver(() => this.fit())
    resizes.observe(container)
    disposables.add(() => resizes.disconnect())
    this.fit()
    disposables.add(() => this.visit.dispose())
  }

  /** The container's size in page pixels. */
  get size() {
    return { w: this.container.offsetWidth, h: this.container.offsetHeight }
  }

  /** Width divided by height of the area that is rendered. */
  get aspect() {
    const { w, h } = this.size
    return w && h ? (this.isHalf ? w / 2 : w) / h : 1
  }

  isShowing = (view: View) => view === this.view

  /** Shows another view on the canvas. */
  show(view: View) {
    if (this.isShowing(view)) return
    this.visit.dispose()
    this.view = view
    this.visit = new Disposables()
    view.enter(this.visit)
  }

  /** Renders to the right half of the container, beside a second picture, or to all of it. */
  split(isHalf: boolean) {
    this.isHalf = isHalf
    this.fit()
  }

  /** Sets the render resolution as a fraction of the device's pixels in each direction. */
  setAccuracy(accuracy: number) {
    this.accuracy = accuracy
    this.fit()
  }

  /** Calls `draw` at the device's full resolution, also if staff chose a lower one for the screen. */
  atFullAccuracy<Result>(draw: () => Result): Result {
    const { accuracy } = this
    this.setAccuracy(1)
    try {
      return draw()
    } finally {
      this.setAccuracy(accuracy)
    }
  }

  dispose() {
    this.disposables.dispose()
  }

  private fit() {
    const { w, h } = this.size
    if (!w || !h) return
    const width = this.isHalf ? w / 2 : w
    const pixelRatio = devicePixelRatio * this.accuracy
    if (this.drawnSize === `${width} ${h} ${pixelRatio}`) return
    this.drawnSize = `${width} ${h} ${pixelRatio}`
    this.renderer.setDrawingBufferSize(width, h, pixelRatio)
    const { style } = this.renderer.domElement
    style.width = `${width}px`
    style.height = `${h}px`
    style.marginLeft = `${w - width}px`
    // Render now, because setting the size clears the canvas.
    this.view?.resized()
  }
}
