import { MathUtils, Spherical, Vector3, type PerspectiveCamera } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { ViewOptions } from './view'

/** Speeds are stored in radians per frame of this length, independent of the real frame rate. */
const FRAME_MS = 25
/** Greatest speed after release. It keeps the glide below the width of the screen. */
const FASTEST = 0.05
const SLOWEST = 0.0002

const lens = ({ fov }: PerspectiveCamera) => Math.tan((fov / 2) * MathUtils.DEG2RAD)

/**
 * Rotates the view with a drag, without delay, and continues the rotation with decreasing speed after the release.
 * OrbitControls' own damping isn't used, because the picture would lag behind the drag by half a second.
 */
export class DragInertia {
  rotateSpeed: number
  private isHeld = false
  private lastMs = 0
  private readonly startLens: number
  /** Current rotation speed, horizontal (theta) and vertical (phi). */
  private readonly speed = { theta: 0, phi: 0 }
  private readonly place = new Spherical()
  private readonly offset = new Vector3()

  constructor(
    private readonly controls: OrbitControls,
    private readonly camera: PerspectiveCamera,
    private readonly options: Pick<ViewOptions, 'damping' | 'rotateSpeed' | 'isInside'>,
  ) {
    this.rotateSpeed = options.rotateSpeed
    this.startLens = lens(camera)
    controls.addEventListener('start', this.onDragStart)
    controls.addEventListener('end', this.onDragEnd)
  }

  private readonly onDragStart = () => {
    this.stopGliding()
    this.isHeld = true
  }

  private readonly onDragEnd = () => {
    const { speed } = this
    this.isHeld = false
    const length = Math.hypot(speed.theta, speed.phi)
    const kept = length < SLOWEST ? 0 : Math.min(1, FASTEST / length)
    speed.theta *= kept
    speed.phi *= kept
  }

  /** Rotates the camera by the time since the last call. */
  update() {
    const { controls, camera, speed, place } = this
    const nowMs = performance.now()
    const frames = Math.max(1, nowMs - this.lastMs) / FRAME_MS
    this.lastMs = nowMs
    const towards = this.options.isInside ? -1 : 1
    // Rotate more slowly when zoomed in, so that the picture moves as far as the drag.
    controls.rotateSpeed = (towards * this.rotateSpeed * lens(camera)) / this.startLens
    if (this.isHeld) {
      const { theta, phi } = place
      this.readPlace()
      const turned = MathUtils.euclideanModulo(place.theta - theta + Math.PI, 2 * Math.PI) - Math.PI
      // Average over several frames, because pointer events arrive at irregular intervals.
      const weight = 1 - 0.5 ** frames
      speed.theta += (turned / frames - speed.theta) * weight
      speed.phi += ((place.phi - phi) / frames - speed.phi) * weight
    } else if (speed.theta || speed.phi) {
      const left = (1 - this.options.damping) ** frames
      const isLast = Math.hypot(speed.theta, speed.phi) * left < SLOWEST
      this.turn(camera, (isLast ? 1 : 1 - left) / this.options.damping)
      speed.theta *= left
      speed.phi *= left
      if (isLast) this.stopGliding()
    }
    controls.update()
  }

  /** Returns a copy of the camera with the rotation it will have when the movement has ended. */
  cameraAtRest(): PerspectiveCamera {
    const camera = this.camera.clone()
    if (!this.isHeld) this.turn(camera, 1 / this.options.damping)
    camera.lookAt(this.controls.target)
    camera.updateMatrixWorld()
    return camera
  }

  /** Ends a drag whose "end" event won't arrive, for example because the controls were disabled. */
  reset() {
    this.isHeld = false
    this.stopGliding()
  }

  stopGliding() {
    this.speed.theta = this.speed.phi = 0
    this.readPlace()
  }

  private turn(camera: PerspectiveCamera, frames: number) {
    this.readPlace()
    this.place.theta += this.speed.theta * frames
    this.place.phi += this.speed.phi * frames
    this.place.makeSafe()
    camera.position.copy(this.controls.target).add(this.offset.setFromSpherical(this.place))
  }

  private readPlace() {
    this.place.setFromVector3(this.offset.copy(this.camera.position).sub(this.controls.target))
  }
}
