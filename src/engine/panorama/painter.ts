import type { CubeTexture, Object3D, WebGLRenderer } from 'three'
import { setPicture } from '../core/picturePlane'
import { loadPicture, loadPictures } from '../core/pictures'
import { cubeTexture, pictureTexture } from '../core/textures'
import { FaceCube } from './faceCube'
import { BACKGROUND_SLOTS, type Face, facePicture, type Faces, FACES } from './faces'

/** Brings pictures from their addresses onto the faces of cubes. */
export class Painter {
  constructor(
    private readonly renderer: WebGLRenderer,
    private readonly fresh: boolean,
  ) {}

  /** Six faces as a background, or null if one is missing. */
  async background(prefix: string, signal: AbortSignal): Promise<CubeTexture | null> {
    const addresses = BACKGROUND_SLOTS.map((face) => facePicture({ prefix, type: 'jpg' }, face))
    const faces = await loadPictures(addresses, { signal, fresh: this.fresh }).catch(() => null)
    signal.throwIfAborted()
    return faces && cubeTexture(this.renderer, faces, prefix)
  }

  /** Paints all faces; `settled` follows each. One that is missing stays as it was; the answer is false then. */
  async paintCube(cube: FaceCube, faces: Faces, signal: AbortSignal, settled?: () => void): Promise<boolean> {
    const painted = FACES.map(async (face) => {
      const done = await this.paint(cube, face, faces, signal)
      settled?.()
      return done
    })
    return !(await Promise.all(painted)).includes(false)
  }

  /** The same, but a missing face leaves all of them as they were. */
  async paintWhole(cube: FaceCube, faces: Faces, signal: AbortSignal): Promise<boolean> {
    const addresses = FACES.map((face) => facePicture(faces, face))
    const pictures = await loadPictures(addresses, { signal, fresh: this.fresh }).catch(() => null)
    signal.throwIfAborted()
    pictures?.forEach((picture, i) => this.put(cube, FACES[i]!, faces, picture))
    return !!pictures
  }

  /** Loads everything again that a group showed before its pictures were freed or lost. */
  async repaint(group: Object3D, signal: AbortSignal) {
    const loads: Promise<void>[] = []
    forEachCube(group, (cube) =>
      cube.sources.forEach((faces, i) => {
        const plane = cube.planes[i]!
        const { visible } = plane
        const load = this.paint(cube, FACES[i]!, faces, signal)
        loads.push(load.then((painted) => void (plane.visible = visible && painted)))
      }),
    )
    await Promise.all(loads)
  }

  private async paint(cube: FaceCube, face: Face, faces: Faces, signal: AbortSignal): Promise<boolean> {
    const address = facePicture(faces, face)
    const picture = await loadPicture(address, { signal, fresh: this.fresh }).catch(() => null)
    signal.throwIfAborted()
    if (picture) this.put(cube, face, faces, picture)
    return !!picture
  }

  private put(cube: FaceCube, face: Face, faces: Faces, picture: ImageBitmap) {
    setPicture(cube.planes[face]!, pictureTexture(this.renderer, picture))
    cube.sources[face] = faces
  }
}

export function forEachCube(group: Object3D, visit: (cube: FaceCube) => void) {
  group.traverse((object) => {
    if (object instanceof FaceCube) visit(object)
  })
}
