import type { CubeTexture, Object3D, WebGLRenderer } from 'three'
import { setPicture } from '../core/picturePlane'
import { type Decode, decodeInTurn, isServerFailure, loadPicture, loadPictures } from '../core/pictures'
import { cubeTexture, decodersOf, pictureTexture } from '../core/textures'
import { FaceCube } from './faceCube'
import { BACKGROUND_SLOTS, type Face, facePicture, type Faces, FACES } from './faces'

/** Loads pictures and shows them on the faces of cubes. */
export class FaceLoader {
  /** Functions that decode pictures from main memory, by the picture's address. */
  private readonly kept = new Map<string, Decode>()

  constructor(
    private readonly renderer: WebGLRenderer,
    private readonly noCache: boolean,
  ) {}

  /** Loads six faces as a cube texture. Returns null if one is missing. */
  async background(prefix: string, signal: AbortSignal): Promise<CubeTexture | null> {
    const addresses = BACKGROUND_SLOTS.map((face) => facePicture({ prefix, type: 'jpg' }, face))
    const faces = await loadPictures(addresses, { signal, noCache: this.noCache }).catch(() => null)
    signal.throwIfAborted()
    return faces && cubeTexture(this.renderer, faces, prefix)
  }

  /** Loads the faces of a new cube. `settled` is called after each face. Missing faces stay empty until `loadMissing` finds them. */
  async loadCube(cube: FaceCube, faces: Faces, signal: AbortSignal, settled?: () => void) {
    const loads = FACES.map(async (face) => {
      await this.loadFace(cube, face, faces, signal)
      settled?.()
    })
    await Promise.all(loads)
  }

  /** Keeps the compressed pictures of a group in main memory, and loads them from there, until `forget` is called. */
  keep(group: Object3D) {
    forEachCube(group, ({ planes, sources }) =>
      planes.forEach(({ visible, material }, i) => {
        if (visible) this.kept.set(facePicture(sources[i]!, FACES[i]!), decodersOf(material.map!)[0]!)
      }),
    )
  }

  forget() {
    this.kept.clear()
  }

  /** Replaces the pictures of several cubes. If one picture is missing, nothing changes and the result is false. */
  async replaceFaces(changes: { cube: FaceCube; faces: Faces }[], signal: AbortSignal): Promise<boolean> {
    const wanted = changes.flatMap(({ cube, faces }) => FACES.map((face) => ({ cube, faces, face })))
    const addresses = wanted.map(({ faces, face }) => facePicture(faces, face))
    const pictures = await loadPictures(addresses, { signal, noCache: this.noCache }).catch(() => null)
    signal.throwIfAborted()
    pictures?.forEach((picture, i) => {
      const { cube, face, faces } = wanted[i]!
      this.put(cube, face, faces, picture)
    })
    return !!pictures
  }

  /**
   * Loads the missing pictures of a group again. Returns false if the server failed to send one of them.
   */
  async loadMissing(group: Object3D, signal: AbortSignal): Promise<boolean> {
    const loads: Promise<boolean>[] = []
    forEachCube(group, (cube) =>
      cube.sources.forEach((faces, i) => {
        if (!cube.planes[i]!.visible) loads.push(this.loadFace(cube, FACES[i]!, faces, signal))
      }),
    )
    return (await Promise.all(loads)).every((isSent) => isSent)
  }

  /** Shows a picture on one face. If it is missing, the face stays empty. Returns false if the server failed to send it. */
  private async loadFace(cube: FaceCube, face: Face, faces: Faces, signal: AbortSignal): Promise<boolean> {
    const address = facePicture(faces, face)
    /** True if the face got another color or the cube was removed while the picture was loading. New cubes have no source. */
    const isReplaced = () => !!cube.sources[face] && (cube.sources[face] !== faces || !cube.parent)
    try {
      const download = () => loadPicture(address, { signal, noCache: this.noCache })
      const decode = this.kept.get(address)
      const picture = await (decode ? decodeInTurn(decode).catch(download) : download())
      if (signal.aborted || isReplaced()) picture.close()
      else this.put(cube, face, faces, picture)
      signal.throwIfAborted()
      return true
    } catch (error) {
      signal.throwIfAborted()
      if (isReplaced()) return true
      cube.sources[face] = faces
      cube.planes[face]!.visible = false
      return !isServerFailure(error)
    }
  }

  private put(cube: FaceCube, face: Face, faces: Faces, picture: ImageBitmap) {
    setPicture(cube.planes[face]!, pictureTexture(this.renderer, picture))
    cube.sources[face] = faces
  }
}

/** Returns true if a picture is missing on one of the cubes in a group. */
export function hasMissingFaces(group: Object3D): boolean {
  let isMissing = false
  forEachCube(group, ({ planes }) => (isMissing ||= planes.some(({ visible }) => !visible)))
  return isMissing
}

/** Returns true if at least one face of the cubes in a group has a picture. */
export function hasLoadedFaces(group: Object3D): boolean {
  let isFound = false
  forEachCube(group, ({ planes }) => (isFound ||= planes.some(({ visible }) => visible)))
  return isFound
}

export function forEachCube(group: Object3D, visit: (cube: FaceCube) => void) {
  group.traverse((object) => {
    if (object instanceof FaceCube) visit(object)
  })
}
