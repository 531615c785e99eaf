import { Box3, Vector3, type Mesh, type Object3D } from 'three'
import { isPaintable, type Car } from './car'
import { type AccessoryTypeId, PartTypeId } from './partTypes'

/**
 * The car's own part that an accessory replaces, by the accessory's type. Undefined for types that the app doesn't know,
 * which the server may send.
 */
export const ORIGINAL_PARTS: Record<number, string> = {
  [PartTypeId.WheelHub]: 'wheelHub',
  [PartTypeId.BodyKit]: 'Front_master',
  [PartTypeId.RearWing]: 'Back_master',
  [PartTypeId.BrakeCaliper]: 'wheelBrake',
  [PartTypeId.Mirror]: 'Mirror_master',
  [PartTypeId.FrontLip]: 'frontLip',
  [PartTypeId.AirKnife]: 'airKnife',
} satisfies Record<AccessoryTypeId, string>

export const isOnWheels = (type: number) => type === PartTypeId.WheelHub || type === PartTypeId.BrakeCaliper
const CORNERS = { left_front: '01', left_back: '02', right_front: '03', right_back: '04' }

export const groupName = (type: number) => `type_id_${type}`

/** Replaces original parts of the car by accessories. */
export class Accessories {
  constructor(private readonly car: Car) {}

  /** Adds an accessory that has its materials already. Replaces the previous one of the same type. */
  apply(type: number, part: Object3D) {
    const { car } = this
    this.removeGroup(groupName(type))
    part.name = groupName(type)
    car.products.add(part)
    const original = this.originalPart(type)
    if (original) original.visible = false
    if (isOnWheels(type)) {
      shareMaterials(part)
      // The original calipers give the position of new ones, so move them back if the wheels have pushed them inwards.
      car.suspension.resetPushes()
      car.suspension.withoutAdjustments(() => original && matchSizeAndPosition(part, original))
      car.suspension.addWheels(part)
      this.moveCalipersOffRims()
    } else {
      car.suspension.addBodyPart(part)
      const bodyColored = part.getObjectByName('carBody_color')
      if (isPaintable(bodyColored)) {
        const keepsAoMap = car.profile.followersKeepAoMap
        bodyColored.material = car.bodyMaterialFor(
          bodyColored,
          keepsAoMap ? { aoMap: bodyColored.material.aoMap } : { hasFilm: true },
        )
      }
    }
    car.applyLogo(part)
    car.update()
  }

  remove(type: number) {
    const original = this.originalPart(type)
    if (original) original.visible = true
    this.removeGroup(groupName(type))
    if (isOnWheels(type)) this.moveCalipersOffRims()
  }

  private originalPart(type: number) {
    const name = ORIGINAL_PARTS[type]
    return name ? this.car.root.getObjectByName(name) : undefined
  }

  private removeGroup(name: string) {
    const { products, detached } = this.car
    const part = [...products.children, ...detached.children].find((one) => one.name === name)
    this.car.suspension.remove(part)
    part?.removeFromParent()
  }

  /** Moves calipers that intersect their rim. Only the original calipers and rims are sure to fit together. */
  private moveCalipersOffRims() {
    const { suspension, root, products } = this.car
    suspension.resetPushes()
    const shown = (type: number) => products.getObjectByName(groupName(type)) ?? this.originalPart(type)
    const wheels = shown(PartTypeId.WheelHub)
    const calipers = shown(PartTypeId.BrakeCaliper)
    if (!wheels || !calipers || (wheels.parent === root && calipers.parent === root)) return
    // Measured without camber, because the bounding box of an inclined wheel is larger.
    suspension.withoutAdjustments(() => {
      for (const [corner, digits] of Object.entries(CORNERS)) {
        const caliper = calipers.children.find(({ name }) => name === `${corner}_B`)
        const rim = wheels.getObjectByName(`check_${digits}`)
        if (caliper && rim) suspension.pushOffRim(caliper, rim)
      }
    })
  }
}

/** Gives every wheel the size and position of the original one at the same corner. */
function matchSizeAndPosition(part: Object3D, original: Object3D) {
  const sizeOf = (object: Object3D) => new Box3().setFromObject(object).getSize(new Vector3())
  for (const wheel of part.children) {
    const originalWheel = original.children.find(({ name }) => name === wheel.name)
    if (!originalWheel) continue
    const originalSize = sizeOf(originalWheel)
    const size = sizeOf(wheel)
    wheel.scale.set(originalSize.x / size.x || 1, originalSize.y / size.y || 1, originalSize.z / size.z || 1)
    const target = originalWheel.getWorldPosition(new Vector3())
    wheel.position.add(target.sub(wheel.getWorldPosition(new Vector3())))
    wheel.updateWorldMatrix(true, true)
  }
}

/** Makes all four corners use the materials of the first one, so that a new color applies to all. */
function shareMaterials(part: Object3D) {
  const [first, ...others] = part.children
  for (const corner of others)
    for (const mesh of corner.children) {
      const [base] = mesh.name.split('_0')
      const source = first!.children.find(({ name }) => name === `${base}_01`)
      if (base && isPaintable(mesh) && isPaintable(source)) (mesh as Mesh).material = source.material
    }
}
