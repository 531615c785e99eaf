import { Box3, type Object3D } from 'three'

const TRACK_STEP = 0.5
const CAMBER_STEP = Math.PI / 144
const MAX_PUSH = 20

interface Wheel {
  x: number
  rotation: number
  /** Distance by which a caliper was moved so that it doesn't intersect the rim. */
  push: number
}

/** Direction of x that points away from the car: +x is its left side, and the wheels there have the prefix "left_". */
const outwardSign = (wheel: Object3D) => (wheel.name.startsWith('left_') ? 1 : -1)

/**
 * Track, camber and ride height. Keeps the original position of each part and calculates the current one from it. So
 * parts can be added and removed at any setting, and 0 restores the original position.
 */
export class Suspension {
  private readonly wheels = new Map<Object3D, Wheel>()
  private readonly bodyParts = new Map<Object3D, number>()
  private track = 0
  private camber = 0
  private height = 0
  private fixedMeshes: string[] = []

  /** Adds wheels or calipers. Their position must be that on a car without adjustments. */
  addWheels(set: Object3D | undefined) {
    for (const wheel of set?.children ?? [])
      this.wheels.set(wheel, { x: wheel.position.x, rotation: wheel.rotation.z, push: 0 })
    this.apply()
  }

  /** Adds a part that moves up and down with the body. */
  addBodyPart(part: Object3D) {
    this.bodyParts.set(part, part.position.y)
    this.apply()
  }

  remove(part: Object3D | undefined) {
    if (!part) return
    this.bodyParts.delete(part)
    for (const wheel of part.children) this.wheels.delete(wheel)
  }

  setTrack(step: number) {
    this.track = (Number(step) || 0) * TRACK_STEP
    this.apply()
  }

  setCamber(step: number) {
    this.camber = (Number(step) || 0) * CAMBER_STEP
    this.apply()
  }

  /** The meshes named in `fixedMeshes` keep their height. */
  setHeight(offset: number, fixedMeshes: string[]) {
    this.height = Math.sign(offset) * Math.round(Math.abs(offset))
    this.fixedMeshes = fixedMeshes
    this.apply()
  }

  /** Calls `measure` while the car has no adjustments, then restores them. */
  withoutAdjustments(measure: () => void) {
    const { track, camber, height } = this
    this.track = this.camber = this.height = 0
    this.apply()
    measure()
    Object.assign(this, { track, camber, height })
    this.apply()
  }

  resetPushes() {
    for (const wheel of this.wheels.values()) wheel.push = 0
    this.apply()
  }

  /** Moves a caliper towards the middle of the car until it doesn't intersect the rim. */
  pushOffRim(caliper: Object3D, rim: Object3D) {
    const state = this.wheels.get(caliper)
    if (!state) return
    const rimBox = new Box3().setFromObject(rim)
    for (let step = 0; step < MAX_PUSH; step++) {
      if (!rimBox.intersectsBox(new Box3().setFromObject(caliper))) return
      state.push -= outwardSign(caliper)
      this.apply()
    }
  }

  private apply() {
    for (const [wheel, { x, rotation, push }] of this.wheels) {
      wheel.position.x = x + push + outwardSign(wheel) * this.track
      wheel.rotation.z = rotation + outwardSign(wheel) * this.camber
      wheel.updateWorldMatrix(true, true)
    }
    for (const [part, y] of this.bodyParts) {
      part.position.y = y + (this.fixedMeshes.includes(part.name) ? 0 : this.height)
      part.updateWorldMatrix(true, true)
    }
  }
}
