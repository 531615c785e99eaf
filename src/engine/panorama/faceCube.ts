import {
  CustomBlending,
  Group,
  Mesh,
  MeshBasicMaterial,
  OneFactor,
  OneMinusSrcAlphaFactor,
  PlaneGeometry,
  type Texture,
} from 'three'
import { FACE_PLACES, FACE_UNITS, FACES } from './faces'

export type FacePlane = Mesh<PlaneGeometry, MeshBasicMaterial>

/** Six planes around the viewer, in face order. A plane without a picture is hidden, what lies below shows. */
export class FaceCube extends Group {
  readonly planes: FacePlane[]

  constructor(name: string) {
    super()
    this.name = name
    const geometry = new PlaneGeometry(FACE_UNITS, FACE_UNITS)
    const uv = geometry.getAttribute('uv')
    for (let i = 0; i < uv.count; i++) uv.setY(i, 1 - uv.getY(i))

    this.planes = FACES.map((face) => {
      // Decoded pictures come with their colours multiplied by their alpha, which also keeps dark seams
      // off the edges of a layer.
      const material = new MeshBasicMaterial({
        transparent: true,
        depthTest: false,
        depthWrite: false,
        blending: CustomBlending,
        blendSrc: OneFactor,
        blendDst: OneMinusSrcAlphaFactor,
      })
      const plane = new Mesh(geometry, material)
      plane.name = String(face)
      plane.position.set(...FACE_PLACES[face].position)
      plane.rotation.set(...FACE_PLACES[face].turns)
      plane.visible = false
      this.add(plane)
      return plane
    })
  }
}

/** Gives a plane another picture and frees the one it had. */
export function setPicture(plane: FacePlane, texture: Texture) {
  const { material } = plane
  material.map?.dispose()
  if (!material.map) material.needsUpdate = true
  material.map = texture
  plane.visible = true
}
