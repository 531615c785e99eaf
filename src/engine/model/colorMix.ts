import { Box3, type Object3D } from 'three'
import { groupName, ORIGINAL_PARTS } from './accessories'
import { isPainted, type Car } from './car'

/** Kits and wings reach over the body, which is not there in colour-mix: the car's own ends stand in for them. */
const ENDS = [12, 17].map((type) => ({ kit: groupName(type), stock: ORIGINAL_PARTS[type]! }))

/** The body in parts that are coloured alone. */
export class ColorMix {
  private split: Object3D | undefined
  /** Puts back, in reverse, what made way for the parts. */
  private readonly undo: (() => void)[] = []

  constructor(private readonly car: Car) {}

  /** Shows a split body in place of the body, or of another split body. */
  enter(split: Object3D, extraParts: readonly string[]) {
    const { car } = this
    // Another way of parting the body begins anew.
    if (this.split) this.drop()
    else this.makeWay()
    car.temporaryMeshes = extraParts
    this.split = split
    const { splitEntry } = car.profile
    for (const part of split.children)
      if (isPainted(part))
        part.material = car.bodyPaint(part, {
          hasFilm: splitEntry === 'shade and film',
          ...(splitEntry === 'paint' && { shade: null }),
        })
    car.products.add(split)
    car.stance.joinBody(split)
    this.coverMirrors()
    car.changed()
  }

  exit() {
    const { car } = this
    if (!this.split) return
    this.drop()
    this.split = undefined
    for (const step of this.undo.splice(0).reverse()) step()
    car.temporaryMeshes = []
    car.changed()
  }

  /** Of the parts, covers of the door mirrors show on the car's own mirrors only: others bring theirs. */
  coverMirrors() {
    const own = this.car.root.getObjectByName('Mirror_master')
    if (!own || !this.split) return
    const place = new Box3().setFromObject(own).expandByScalar(1)
    for (const part of this.split.children)
      if (place.containsBox(new Box3().setFromObject(part))) part.visible = own.visible
  }

  private drop() {
    this.car.stance.leave(this.split)
    this.split?.removeFromParent()
    this.car.restoreOriginals()
  }

  private makeWay() {
    const { car } = this
    for (const mesh of car.followers()) this.setVisible(mesh, false)
    for (const { kit, stock } of ENDS) {
      this.setVisible(car.root.getObjectByName(stock), true)
      this.detach(car.products.children.find(({ name }) => name === kit))
    }
    this.detach(car.body)
  }

  private detach(part: Object3D | undefined) {
    if (!part) return
    const parent = part.parent!
    const { children } = parent
    const place = children.indexOf(part)
    this.car.aside.add(part)
    this.undo.push(() => {
      // An accessory may have been taken off meanwhile.
      if (part.parent !== this.car.aside) return
      parent.add(part)
      // Some pages draw in this order, and decals come after the body.
      children.splice(place, 0, children.pop()!)
    })
  }

  private setVisible(object: Object3D | undefined, isVisible: boolean) {
    if (!object) return
    const was = object.visible
    object.visible = isVisible
    this.undo.push(() => (object.visible = was))
  }
}
