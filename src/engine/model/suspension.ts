import { Box3, type Object3D } from 'three'

const TRACK_STEP = 0.5
const CAMBER_STEP = Math.PI / 144
const FARTHEST_PUSH = 20

interface Wheel {
  x: number
  turn: number
  /** Out of the rim that would hide a caliper. */
  push: number
}

/** Wheels and calipers on the left are named so; +x is the car's left. */
const outwards = (wheel: Object3D) => (wheel.name.startsWith('left_') ? 1 : -1)

/**
 * Track, camber and ride height. Each part remembers where it stood when it joined the car and is placed from
 * there, so parts may come and go at any setting, and 0 puts everything back.
 */
export class Suspension {
  private readonly wheels = new Map<Object3D, Wheel>()
  private readonly bodies = new Map<Object3D, number>()
  private track = 0
  private camber = 0
  private height = 0
  private unmoved: string[] = []

  /** Joins wheels or calipers, as they stand on a car without adjustments. */
  joinWheels(set: Object3D | undefined) {
    for (const wheel of set?.children ?? [])
      this.wheels.set(wheel, { x: wheel.position.x, turn: wheel.rotation.z, push: 0 })
    this.apply()
  }

  /** Joins what rides up and down with the body. */
  joinBody(part: Object3D) {
    this.bodies.set(part, part.position.y)
    this.apply()
  }

  leave(part: Object3D | undefined) {
    if (!part) return
    this.bodies.delete(part)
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

  /** `unmoved` names what keeps its height. */
  setHeight(offset: number, unmoved: string[]) {
    this.height = Math.sign(offset) * Math.round(Math.abs(offset))
    this.unmoved = unmoved
    this.apply()
  }

  /** Lets something be measured on the car as it came. */
  withoutAdjustments(measure: () => void) {
    const { track, camber, height } = this
    this.track = this.camber = this.height = 0
    this.apply()
    measure()
    Object.assign(this, { track, camber, height })
    this.apply()
  }

  clearPushes() {
    for (const wheel of this.wheels.values()) wheel.push = 0
    this.apply()
  }

  /** Pushes a caliper towards the middle of the car until it is clear of the rim. */
  pushClear(caliper: Object3D, rim: Object3D) {
    const place = this.wheels.get(caliper)
    if (!place) return
    const taken = new Box3().setFromObject(rim)
    for (let step = 0; step < FARTHEST_PUSH; step++) {
      if (!taken.intersectsBox(new Box3().setFromObject(caliper))) return
      place.push -= outwards(caliper)
      this.apply()
    }
  }

  private apply() {
    for (const [wheel, { x, turn, push }] of this.wheels) {
      wheel.position.x = x + push + outwards(wheel) * this.track
      wheel.rotation.z = turn + outwards(wheel) * this.camber
      wheel.updateWorldMatrix(true, true)
    }
    for (const [part, y] of this.bodies) {
      part.position.y = y + (this.unmoved.includes(part.name) ? 0 : this.height)
      part.updateWorldMatrix(true, true)
    }
  }
}
