import { MathUtils, Spherical, Vector3, type PerspectiveCamera } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { Owner } from './owner'

const STILL = 1e-5

/**
 * Lets the picture stick to the finger, at every field of view, and glide on when it is let go in motion.
 * The damping of the controls themselves would make it trail behind the finger by half a second.
 */
export class Grip extends Owner {
  private isHeld = false
  /** Turned with each frame, in radians to the side and down. */
  private readonly speed = { theta: 0, phi: 0 }
  private readonly place = new Spherical()
  private readonly offset = new Vector3()

  constructor(
    private readonly controls: OrbitControls,
    private readonly camera: PerspectiveCamera,
    private readonly damping: number,
  ) {
    super()
    const start = () => {
      this.stopGliding()
      this.isHeld = true
    }
    const end = () => {
      this.isHeld = false
    }
    controls.addEventListener('start', start)
    controls.addEventListener('end', end)
    this.own(() => {
      controls.removeEventListener('start', start)
      controls.removeEventListener('end', end)
    })
  }

  /** Moves the view on by one frame. */
  update() {
    const { controls, camera, speed, place } = this
    // A pixel in the middle of the screen turns the view by what it covers. Negative: the picture follows.
    controls.rotateSpeed = -Math.tan((camera.fov / 2) * MathUtils.DEG2RAD) / Math.PI
    if (this.isHeld) {
      const { theta, phi } = place
      this.readPlace()
      const turned = MathUtils.euclideanModulo(place.theta - theta + Math.PI, 2 * Math.PI) - Math.PI
      // Frames and the finger's reports don't come in step, so one frame alone tells too little.
      speed.theta = (speed.theta + turned) / 2
      speed.phi = (speed.phi + place.phi - phi) / 2
    } else if (Math.abs(speed.theta) + Math.abs(speed.phi) > STILL) {
      this.readPlace()
      place.theta += speed.theta
      place.phi += speed.phi
      place.makeSafe()
      camera.position.copy(controls.target).add(this.offset.setFromSpherical(place))
      speed.theta *= 1 - this.damping
      speed.phi *= 1 - this.damping
    }
    controls.update()
  }

  stopGliding() {
    this.speed.theta = this.speed.phi = 0
    this.readPlace()
  }

  private readPlace() {
    this.place.setFromVector3(this.offset.copy(this.camera.position).sub(this.controls.target))
  }
}
