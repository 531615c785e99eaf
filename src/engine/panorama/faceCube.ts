import { Group } from 'three'
import { pictureGeometry, picturePlane, type PicturePlane } from '../core/picturePlane'
import { FACE_PLACES, FACE_UNITS, type Faces, FACES } from './faces'

/** Six planes around the viewer, in face order. A plane whose picture is missing is hidden, what lies below shows. */
export class FaceCube extends Group {
  readonly planes: PicturePlane[]
  /** Where the picture of each plane comes from. */
  readonly sources: Faces[] = []

  constructor(name: string) {
    super()
    this.name = name
    const geometry = pictureGeometry(FACE_UNITS, FACE_UNITS)
    this.planes = FACES.map((face) => {
      const plane = picturePlane(geometry)
      plane.name = String(face)
      plane.position.set(...FACE_PLACES[face].position)
      plane.rotation.set(...FACE_PLACES[face].turns)
      this.add(plane)
      return plane
    })
  }
}
