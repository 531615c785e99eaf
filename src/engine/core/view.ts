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

/** Where the camera stands and how wide it sees (degrees), as stored with products and shares. */
export interface CameraPose {
  position: { x: number; y: number; z: number }
  fov: number
}

export interface ViewOptions {
  fov: number
  near: number
  /** Which element turns the view. */
  inputOn: 'touch' | 'canvas'
  /** Which part of its speed a view that was let go in motion loses with each frame. */
  damping: number
  /** How far a drag turns the view; 1 is a whole turn for the height of the screen. */
  rotateSpeed: number
  pan: boolean
  /** Whether the viewer stands inside what turns, or walks around it. It follows the finger either way. */
  isInside: boolean
  clearColor: string
  /** Lit scenes are developed like a film; finished pictures keep their colours. */
  isLit: boolean
  /** Draw the nearest opaque things first, and not in the order in which they were added. */
  sortObjects: boolean
}

interface ViewHooks {
  /** Begins what lasts as long as the view is on show; whatever the visit owns ends with it. */
  entered?(visit: Disposables): void
  /** Runs in every tick, also in those that draw nothing. */
  tick?(): void
}

/**
 * A scene with a camera and gestures of its own. Its loop keeps what was asked of it while another view has the
 * stage, and goes on from there.
 */
export class View {
  readonly scene = new Scene()
  readonly camera: PerspectiveCamera
  readonly controls: OrbitControls
  readonly loop: FrameLoop
  readonly pictureShift: PictureShift
  /** Nothing to show yet, or any more: the page below the canvas shows through. */
  isBlank = true
  private readonly grip: DragInertia
  private endRest: () => void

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
    this.grip = new DragInertia(this.controls, this.camera, options)
    const moved = poseWatch(this.camera)
    this.loop = new FrameLoop({
      update: () => {
        hooks.tick?.()
        this.grip.update()
        return moved()
      },
      draw: () => {
        if (!stage.isShowing(this)) return
        renderer.setClearAlpha(this.isBlank ? 0 : 1)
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
    this.endRest = this.loop.hold()
  }

  /** Called by the stage, which undoes what the visit owns when another view takes its place. */
  enter(visit: Disposables) {
    const { stage, options, controls, loop } = this
    const { renderer, inputElement } = stage
    renderer.setClearColor(options.clearColor)
    renderer.outputColorSpace = options.isLit ? SRGBColorSpace : LinearSRGBColorSpace
    renderer.toneMapping = options.isLit ? ACESFilmicToneMapping : NoToneMapping
    renderer.sortObjects = options.sortObjects

    controls.connect(options.inputOn === 'touch' ? inputElement : renderer.domElement)
    visit.add(() => controls.disconnect())
    visit.add(() => this.grip.reset())
    this.endRest()
    visit.add(() => (this.endRest = loop.hold()))
    this.hooks.entered?.(visit)
    this.resized()
  }

  resized() {
    this.camera.aspect = this.stage.aspect
    this.camera.updateProjectionMatrix()
    this.pictureShift.resized()
    this.loop.drawNow()
  }

  /** How fast the finger turns the view, until it is set again; without a value as at the start. */
  setRotateSpeed(speed = this.options.rotateSpeed) {
    this.grip.rotateSpeed = speed
  }

  /** Ends what a flick left of its motion. */
  stopGliding() {
    this.grip.stopGliding()
  }

  /** The camera as it will stand when it has come to rest, on the page or for a picture of its own. */
  cameraAtRest(of: 'page' | 'snapshot'): PerspectiveCamera {
    const camera = this.grip.cameraAtRest()
    this.pictureShift.aim(camera, of === 'snapshot' ? 0 : undefined)
    return camera
  }

  /** What is on screen, as a JPEG data address of exactly this size. */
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

/** Tells whether the camera's picture moved by more than a small part of a pixel since it last did. */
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
