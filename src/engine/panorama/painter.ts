import type { CubeTexture, Object3D, Texture, WebGLRenderer } from 'three'
import { setPicture, type PicturePlane } from '../core/picturePlane'
import { addressOf, cubeTexture, loadPicture, loadPictures, pictureTexture } from '../core/pictures'
import type { FaceCube } from './faceCube'
import { BACKGROUND_SLOTS, facePicture, FACES } from './faces'

/** Brings pictures from their addresses onto the faces of cubes. */
export class Painter {
  constructor(
    private readonly renderer: WebGLRenderer,
    private readonly fresh: boolean,
  ) {}

  /** Six faces as a background, or null if one is missing. */
  async background(prefix: string, signal: AbortSignal): Promise<CubeTexture | null> {
    const addresses = BACKGROUND_SLOTS.map((face) => facePicture(prefix, face, 'jpg'))
    const faces = await loadPictures(addresses, { signal, fresh: this.fresh }).catch(() => null)
    signal.throwIfAborted()
    return faces && cubeTexture(this.renderer, faces, prefix)
  }

  /** A picture that is missing leaves the plane as it was; the answer is false then. */
  async paint(plane: PicturePlane, address: string, signal: AbortSignal): Promise<boolean> {
    const picture = await loadPicture(address, { signal, fresh: this.fresh }).catch(() => null)
    signal.throwIfAborted()
    if (!picture) return false
    setPicture(plane, pictureTexture(this.renderer, picture, address))
    return true
  }

  /** Paints all faces; `settled` follows each. True if none was missing. */
  async paintCube(
    cube: FaceCube,
    prefix: string,
    type: 'jpg' | 'png',
    signal: AbortSignal,
    settled?: () => void,
  ): Promise<boolean> {
    const painted = FACES.map(async (face) => {
      const done = await this.paint(cube.planes[face]!, facePicture(prefix, face, type), signal)
      settled?.()
      return done
    })
    return !(await Promise.all(painted)).includes(false)
  }

  /** The same, but a missing face leaves all of them as they were. */
  async paintWhole(
    cube: FaceCube,
    prefix: string,
    type: 'jpg' | 'png',
    signal: AbortSignal,
  ): Promise<boolean> {
    const addresses = FACES.map((face) => facePicture(prefix, face, type))
    const pictures = await loadPictures(addresses, { signal, fresh: this.fresh }).catch(() => null)
    signal.throwIfAborted()
    pictures?.forEach((picture, i) =>
      setPicture(cube.planes[i]!, pictureTexture(this.renderer, picture, addresses[i]!)),
    )
    return !!pictures
  }

  /** Loads everything again that a group showed before its pictures were freed or lost. */
  async repaint(group: Object3D, signal: AbortSignal) {
    const loads: Promise<void>[] = []
    forEachPicture(group, (plane, texture) => {
      const { visible } = plane
      const load = this.paint(plane, addressOf(texture) ?? '', signal)
      loads.push(load.then((painted) => void (plane.visible = visible && painted)))
    })
    await Promise.all(loads)
  }
}

export function forEachPicture(group: Object3D, visit: (plane: PicturePlane, texture: Texture) => void) {
  group.traverse((object) => {
    const plane = object as PicturePlane
    if (plane.isMesh && plane.material.map) visit(plane, plane.material.map)
  })
}
