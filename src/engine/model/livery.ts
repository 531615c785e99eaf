import { Mesh, MeshPhysicalMaterial, type Texture } from 'three'
import type { Car } from './car'

/** A picture over the whole body, which shows through where the picture is transparent. */
export class Livery {
  private readonly overlay: Mesh<Mesh['geometry'], MeshPhysicalMaterial>

  constructor(private readonly car: Car) {
    const material = new MeshPhysicalMaterial({
      roughness: 0.4,
      metalness: 0.5,
      clearcoat: 0.6,
      transparent: true,
      // The body below has written it, and decals come on top.
      depthWrite: false,
      polygonOffset: true,
      polygonOffsetFactor: -1,
    })
    // It hangs on the body: it moves, hides and comes back with it.
    this.overlay = new Mesh(car.body.geometry, material)
    this.overlay.name = 'carMapMesh'
    // Number plates may be transparent pictures without depth: drawn after them, the livery would cover them.
    this.overlay.renderOrder = -1
    // A tap means the body below.
    this.overlay.raycast = () => {}
  }

  apply(picture: Texture) {
    const { car, overlay } = this
    overlay.material.map = picture
    if (car.profile.liveryHasAoMap) overlay.material.aoMap = car.body.material.aoMap
    overlay.material.needsUpdate = true
    car.body.add(overlay)
  }

  takeOff() {
    this.overlay.removeFromParent()
  }
}
