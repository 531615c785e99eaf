import {
  ACESFilmicToneMapping,
  LinearSRGBColorSpace,
  MathUtils,
  NoToneMapping,
  PerspectiveCamera,
  Quaternion,
  Scene,
  SRGBColorSpace,
  Vector3,
} from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { FrameLoop } from './frameLoop'
import { DragInertia } from './dragInertia'
import { PictureShift } from './pictureShift'
import type { Disposables } from './disposables'
import { snapshotOf } from './snapshot'
import type { Stage } from './stage'

/** Camera position and field of view in degrees, as stored with products and shares. */
export interface CameraPose {
  position: { x: number; y: number; z: number }
  fov: number
}

export interface ViewOptions {
  fov: number
  near: number
  /** The element that receives the gestures: the input element over the container, or the canvas itself. */
  inputOn: 'touch' | 'canvas'
  /** Fraction of the rotation speed that is lost per frame after a drag has ended. */
  damping: number
  /** Rotation per drag distance. With 1, a drag over the height of the screen is a full turn. */
  rotateSpeed: number
  pan: boolean
  /** True if the camera is inside the object (panorama), false if it orbits around it (car). The picture follows the drag in both cases. */
  isInside: boolean
  clearColor: string
  /** True for scenes with lights, which need tone mapping. Finished pictures keep their colors. */
  isLit: boolean
  /** Renders opaque objects from near to far, instead of in the order in which they were added. */
  sortObjects: boolean
}

interface ViewHooks {
  /** Called when the view is shown. What is added to `visit` is disposed when another view replaces it. */
  entered?(visit: Disposables): void
  /** Called for every frame, also if nothing is rendered. */
  tick?(): void
}

/**
 * A scene with its own camera, gestures and frame loop. While the stage shows another view, the loop is paused; it then
 * continues in the state that it was set to.
 */
export class View {
  readonly scene = new Scene()
  readonly camera: PerspectiveCamera
  readonly controls: OrbitControls
  readonly loop: FrameLoop
  readonly pictureShift: PictureShift
  /** True while there is nothing to show. The canvas is transparent then. */
  isBlank = true
  private readonly dragInertia: DragInertia
  private resumeLoop: () => void

  constructor(
    readonly stage: Stage,
    private readonly options: ViewOptions,
    private readonly hooks: ViewHooks = {},
  ) {
    const { renderer } = stage
    this.camera = new PerspectiveCamera(options.fov, stage.aspect, options.near, 4096)
    this.scene.add(this.camera)
    this.controls = new OrbitControls(this.camera)
    this.controls.enablePan = options.pan
    this.controls.zoomSpeed = 1.1
    this.dragInertia = new DragInertia(this.controls, this.camera, options)
    const moved = poseWatch(this.camera)
    this.loop = new FrameLoop({
      update: () => {
        hooks.tick?.()
        this.dragInertia.update()
        return moved()
      },
      draw: () => {
        if (!stage.isShowing(this)) return
        // Set the color each time, because three.js loses it together with the WebGL context.
        renderer.setClearColor(options.clearColor, this.isBlank ? 0 : 1)
        if (this.isBlank) renderer.clear()
        else renderer.render(this.scene, this.camera)
      },
    })
    this.pictureShift = new PictureShift({
      camera: this.camera,
      loop: this.loop,
      size: () => stage.size,
      isSeen: () => stage.isShowing(this) && !this.isBlank,
    })
    this.resumeLoop = this.loop.hold()
  }

  /** Called by the stage when it shows this view. The stage disposes `visit` when another view replaces it. */
  enter(visit: Disposables) {
    const { stage, options, controls, loop } = this
    const { renderer, inputElement } = stage
    renderer.outputColorSpace = options.isLit ? SRGBColorSpace : LinearSRGBColorSpace
    renderer.toneMapping = options.isLit ? ACESFilmicToneMapping : NoToneMapping
    renderer.sortObjects = options.sortObjects

    controls.connect(options.inputOn === 'touch' ? inputElement : renderer.domElement)
    visit.add(() => controls.disconnect())
    visit.add(() => this.dragInertia.reset())
    this.resumeLoop()
    visit.add(() => (this.resumeLoop = loop.hold()))
    this.hooks.entered?.(visit)
    this.resized()
  }

  resized() {
    this.camera.aspect = this.stage.aspect
    this.camera.updateProjectionMatrix()
    this.pictureShift.resized()
    this.loop.drawNow()
  }

  /** Sets how fast a drag rotates the view. Without a value, the initial speed is restored. */
  setRotateSpeed(speed = this.options.rotateSpeed) {
    this.dragInertia.rotateSpeed = speed
  }

  /** Stops the rotation that continues after a drag. */
  stopGliding() {
    this.dragInertia.stopGliding()
  }

  /** Returns a copy of the camera as it will be when the movement has ended, for the page or for a snapshot. */
  cameraAtRest(of: 'page' | 'snapshot'): PerspectiveCamera {
    const camera = this.dragInertia.cameraAtRest()
    this.pictureShift.aim(camera, of === 'snapshot' ? 0 : undefined)
    return camera
  }

  /** Returns the view as a JPEG data address of exactly this size. */
  snapshot(widthPx: number, heightPx: number): string {
    const { stage, pictureShift, loop } = this
    return stage.atFullAccuracy(() =>
      pictureShift.centered(() => {
        loop.drawNow()
        return snapshotOf(stage.renderer.domElement, widthPx, heightPx)
      }),
    )
  }

  dispose() {
    this.pictureShift.dispose()
    this.loop.stop()
    this.controls.dispose()
  }
}

/** Returns a function that tells whether the camera has moved visibly since the last time it returned true. */
function poseWatch(camera: PerspectiveCamera): () => boolean {
  const position = new Vector3(Infinity)
  const turn = new Quaternion()
  let lens = 0
  return () => {
    const now = camera.projectionMatrix.elements[0]! * camera.projectionMatrix.elements[5]!
    const still =
      now === lens &&
      camera.position.distanceToSquared(position) < 1e-8 &&
      camera.quaternion.angleTo(turn) < MathUtils.DEG2RAD * 0.005
    if (still) return false
    lens = now
    position.copy(camera.position)
    turn.copy(camera.quaternion)
    return true
  }
}
