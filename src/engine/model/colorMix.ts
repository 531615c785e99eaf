import { Box3, type Object3D } from 'three'
import { groupName, ORIGINAL_PARTS } from './accessories'
import { isPaintable, type Car } from './car'
import { PartTypeId } from './partTypes'

/**
 * Body kits and rear wings overlap the body, which the color-mix hides. The original front and rear replace them
 * meanwhile.
 */
const FRONT_AND_REAR = [PartTypeId.BodyKit, PartTypeId.RearWing].map((type) => ({
  accessory: groupName(type),
  original: ORIGINAL_PARTS[type]!,
}))

/** The color-mix: replaces the body by a model whose parts have separate colors. */
export class ColorMix {
  private splitBody: Object3D | undefined
  /** Functions that restore the whole body. They are called in reverse order. */
  private readonly undo: (() => void)[] = []

  constructor(private readonly car: Car) {}

  /** Replaces the body, or the previous split body, by a split body. */
  enter(splitBody: Object3D, extraParts: readonly string[]) {
    const { car } = this
    if (this.splitBody) this.removeSplitBody()
    else this.hideWholeBody()
    car.temporaryMeshes = extraParts
    this.splitBody = splitBody
    const { splitEntry } = car.profile
    for (const part of splitBody.children)
      if (isPaintable(part))
        part.material = car.bodyMaterialFor(part, {
          hasFilm: splitEntry === 'aoMap and film',
          ...(splitEntry === 'paint' && { aoMap: null }),
        })
    car.products.add(splitBody)
    car.suspension.addBodyPart(splitBody)
    this.updateMirrorCovers()
    car.update()
  }

  exit() {
    const { car } = this
    if (!this.splitBody) return
    this.removeSplitBody()
    this.splitBody = undefined
    for (const step of this.undo.splice(0).reverse()) step()
    car.temporaryMeshes = []
    car.update()
  }

  /**
   * Hides the mirror covers of the split body if the original mirrors are replaced, because new mirrors have their own.
   */
  updateMirrorCovers() {
    const mirrors = this.car.root.getObjectByName('Mirror_master')
    if (!mirrors || !this.splitBody) return
    const mirrorBox = new Box3().setFromObject(mirrors).expandByScalar(1)
    for (const part of this.splitBody.children)
      if (mirrorBox.containsBox(new Box3().setFromObject(part))) part.visible = mirrors.visible
  }

  private removeSplitBody() {
    this.car.suspension.remove(this.splitBody)
    this.splitBody?.removeFromParent()
    this.car.restoreOriginals()
  }

  private hideWholeBody() {
    const { car } = this
    // The split body replaces these meshes of the car, but not those of accessories.
    for (const mesh of car.followers([car.root])) this.setVisible(mesh, false)
    for (const { accessory, original } of FRONT_AND_REAR) {
      this.setVisible(car.root.getObjectByName(original), true)
      this.detach(car.products.children.find(({ name }) => name === accessory))
    }
    this.detach(car.body)
  }

  private detach(part: Object3D | undefined) {
    if (!part) return
    const parent = part.parent!
    const { children } = parent
    const index = children.indexOf(part)
    this.car.detached.add(part)
    this.undo.push(() => {
      // The accessory may have been removed meanwhile.
      if (part.parent !== this.car.detached) return
      parent.add(part)
      // Restore the order of the children: some pages draw in this order, and decals must come after the body.
      children.splice(index, 0, children.pop()!)
    })
  }

  private setVisible(object: Object3D | undefined, isVisible: boolean) {
    if (!object) return
    const previous = object.visible
    object.visible = isVisible
    this.undo.push(() => (object.visible = previous))
  }
}
