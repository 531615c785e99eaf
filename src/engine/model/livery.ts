import { Mesh, MeshPhysicalMaterial, type Texture } from 'three'
import type { Car } from './car'

/** A picture that covers the whole body. Where it is transparent, the body's paint is visible. */
export class Livery {
  private readonly overlay: Mesh<Mesh['geometry'], MeshPhysicalMaterial>

  constructor(private readonly car: Car) {
    const material = new MeshPhysicalMaterial({
      roughness: 0.4,
      metalness: 0.5,
      clearcoat: 0.6,
      transparent: true,
      // The body has the same depth already, and decals must stay visible above the livery.
      depthWrite: false,
      polygonOffset: true,
      polygonOffsetFactor: -1,
    })
    // It becomes a child of the body, so that it is moved and hidden with the body.
    this.overlay = new Mesh(car.body.geometry, material)
    this.overlay.name = 'carMapMesh'
    // Draw it first. Number plates may be transparent and write no depth, so a later livery would cover them.
    this.overlay.renderOrder = -1
    // Ignore taps, so that they hit the body below.
    this.overlay.raycast = () => {}
  }

  apply(picture: Texture) {
    const { car, overlay } = this
    overlay.material.map = picture
    if (car.profile.liveryHasAoMap) overlay.material.aoMap = car.body.material.aoMap
    overlay.material.needsUpdate = true
    car.body.add(overlay)
  }

  remove() {
    this.overlay.removeFromParent()
  }
}
