import { Group } from 'three'
import { pictureGeometry, picturePlane, type PicturePlane } from '../core/picturePlane'
import { FACE_PLACES, FACE_UNITS, type Faces, FACES } from './faces'

/** Six planes around the camera, in face order. A plane without a picture is hidden, so that the layers below are visible. */
export class FaceCube extends Group {
  readonly planes: PicturePlane[]
  /** The address of each plane's picture. */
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
