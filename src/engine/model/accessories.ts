import { Box3, Vector3, type Mesh, type Object3D } from 'three'
import { isPainted, type Car } from './car'

/** The car's own part that an accessory replaces, by the accessory's type. */
export const ORIGINAL_PARTS: Record<number, string> = {
  11: 'wheelHub',
  12: 'Front_master',
  17: 'Back_master',
  18: 'wheelBrake',
  21: 'Mirror_master',
  22: 'frontLip',
  23: 'airKnife',
}
const WHEELS = 11
const CALIPERS = 18
export const isOnWheels = (type: number) => type === WHEELS || type === CALIPERS
const CORNERS = { left_front: '01', left_back: '02', right_front: '03', right_back: '04' }

export const groupName = (type: number) => `type_id_${type}`

/** Accessories in place of the car's own parts. */
export class Accessories {
  constructor(private readonly car: Car) {}

  /** Puts an accessory on that has its surfaces already, in place of the one of its type. */
  fit(type: number, part: Object3D) {
    const { car } = this
    this.remove(groupName(type))
    part.name = groupName(type)
    car.products.add(part)
    const stock = this.stockPart(type)
    if (stock) stock.visible = false
    if (isOnWheels(type)) {
      shareSurfaces(part)
      car.stance.withoutAdjustments(() => stock && standIn(part, stock))
      car.stance.joinWheels(part)
      this.clearRims()
    } else {
      car.stance.joinBody(part)
      const painted = part.getObjectByName('carBody_color')
      if (isPainted(painted)) {
        const keepsShade = car.profile.followersKeepAoMap
        painted.material = car.bodyPaint(
          painted,
          keepsShade ? { shade: painted.material.aoMap } : { hasFilm: true },
        )
      }
    }
    car.badge(part)
    car.changed()
  }

  takeOff(type: number) {
    const stock = this.stockPart(type)
    if (stock) stock.visible = true
    this.remove(groupName(type))
    if (isOnWheels(type)) this.clearRims()
  }

  private stockPart(type: number) {
    const name = ORIGINAL_PARTS[type]
    return name ? this.car.root.getObjectByName(name) : undefined
  }

  private remove(name: string) {
    const { products, aside } = this.car
    const part = [...products.children, ...aside.children].find((one) => one.name === name)
    this.car.stance.leave(part)
    part?.removeFromParent()
  }

  /** The car's own calipers fit its own rims; with any other pair a rim may sit where the caliper is. */
  private clearRims() {
    const { stance, root, products } = this.car
    stance.clearPushes()
    const shown = (type: number) => products.getObjectByName(groupName(type)) ?? this.stockPart(type)
    const wheels = shown(WHEELS)
    const calipers = shown(CALIPERS)
    if (!wheels || !calipers || (wheels.parent === root && calipers.parent === root)) return
    // Leaning wheels would seem to need more room.
    stance.withoutAdjustments(() => {
      for (const [corner, digits] of Object.entries(CORNERS)) {
        const caliper = calipers.children.find(({ name }) => name === `${corner}_B`)
        const rim = wheels.getObjectByName(`check_${digits}`)
        if (caliper && rim) stance.pushClear(caliper, rim)
      }
    })
  }
}

/** Gives every wheel the size and place of the car's own at its corner. */
function standIn(part: Object3D, stock: Object3D) {
  const extent = (object: Object3D) => new Box3().setFromObject(object).getSize(new Vector3())
  for (const wheel of part.children) {
    const own = stock.children.find(({ name }) => name === wheel.name)
    if (!own) continue
    const wanted = extent(own)
    const given = extent(wheel)
    wheel.scale.set(wanted.x / given.x || 1, wanted.y / given.y || 1, wanted.z / given.z || 1)
    const to = own.getWorldPosition(new Vector3())
    wheel.position.add(to.sub(wheel.getWorldPosition(new Vector3())))
    wheel.updateWorldMatrix(true, true)
  }
}

/** All four corners wear what the first does, so one colour reaches them all. */
function shareSurfaces(part: Object3D) {
  const [first, ...others] = part.children
  for (const corner of others)
    for (const mesh of corner.children) {
      const [base] = mesh.name.split('_0')
      const twin = first!.children.find(({ name }) => name === `${base}_01`)
      if (base && isPainted(mesh) && isPainted(twin)) (mesh as Mesh).material = twin.material
    }
}
