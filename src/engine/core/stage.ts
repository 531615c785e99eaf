import { WebGLRenderer } from 'three'
import { Disposables } from './disposables'
import type { EngineUi } from './ui'
import type { View } from './view'

export interface StageOptions {
  /** Gets the canvas. */
  container: HTMLElement
  /** Feels the fingers; covers the container. */
  inputElement: HTMLElement
  ui: EngineUi
  antialias: boolean
  /** A canvas that was opened before, with its own antialiasing. */
  context?: WebGL2RenderingContext
}

/** One canvas on which views take turns: each draws while it is the one on show, the others rest. */
export class Stage {
  readonly renderer: WebGLRenderer
  readonly container: HTMLElement
  readonly inputElement: HTMLElement
  readonly ui: EngineUi
  private readonly owner = new Disposables()
  private view: View | null = null
  private visit = new Disposables()
  private isHalf = false
  private accuracy = 1
  private drawnSize = ''

  constructor({ container, inputElement, ui, antialias, context }: StageOptions) {
    const { owner } = this
    this.container = container
    this.inputElement = inputElement
    this.ui = ui
    const renderer = (this.renderer = new WebGLRenderer({ antialias, context, canvas: context?.canvas }))
    owner.add(() => {
      renderer.dispose()
      // Browsers keep only a few graphics contexts and take the oldest one away: give this one back now.
      renderer.forceContextLoss()
    })
    // Asking for errors waits until the graphics card has built each program.
    renderer.debug.checkShaderErrors = import.meta.env.DEV
    const canvas = renderer.domElement
    canvas.style.display = 'block'
    container.append(canvas)
    owner.add(() => canvas.remove())

    const resizes = new ResizeObserver(() => this.fit())
    resizes.observe(container)
    owner.add(() => resizes.disconnect())
    this.fit()
    owner.add(() => this.visit.dispose())
  }

  /** The container's size in page pixels. */
  get size() {
    return { w: this.container.offsetWidth, h: this.container.offsetHeight }
  }

  /** Width by height of what is drawn on. */
  get aspect() {
    const { w, h } = this.size
    return w && h ? (this.isHalf ? w / 2 : w) / h : 1
  }

  isShowing = (view: View) => view === this.view

  /** Gives the canvas to another view. */
  show(view: View) {
    if (this.isShowing(view)) return
    this.visit.dispose()
    this.view = view
    this.visit = new Disposables()
    view.enter(this.visit)
  }

  /** Draws on the whole container, or on its right half beside a second picture. */
  split(isHalf: boolean) {
    this.isHalf = isHalf
    this.fit()
  }

  /** Share of the device's pixels that are drawn. */
  setAccuracy(accuracy: number) {
    this.accuracy = accuracy
    this.fit()
  }

  /** Runs `draw` while all of the device's pixels are drawn, also if the screen shows fewer. */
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
    this.owner.dispose()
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
    // Setting the size clears the canvas: it would stay blank until the next frame.
    this.view?.resized()
  }
}
