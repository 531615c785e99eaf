import { LinearSRGBColorSpace, PerspectiveCamera, Scene, type WebGLRenderer } from 'three'
import { setPicture } from '../core/picturePlane'
import { release } from '../core/release'
import { pictureTexture } from '../core/textures'
import { FaceCube } from '../panorama/faceCube'

/** The look's camera, as the other half follows it. The cube lies around the viewer, so turning is enough. */
export interface HalfPose {
  fov: number
  turn: [x: number, y: number, z: number, w: number]
  width: number
  height: number
}

/** Draws the unchanged interior with a renderer that is given: a worker's own, or the look's. */
export class UnchangedHalf {
  private readonly scene = new Scene()
  private readonly camera = new PerspectiveCamera(90, 1, 30, 4096)

  constructor(
    private readonly renderer: WebGLRenderer,
    faces: ImageBitmap[],
  ) {
    renderer.outputColorSpace = LinearSRGBColorSpace
    const cube = new FaceCube('coverViewer_mesh')
    cube.planes.forEach((plane, i) => setPicture(plane, pictureTexture(renderer, faces[i]!)))
    this.scene.add(cube)
  }

  draw({ fov, turn, width, height }: HalfPose) {
    this.camera.fov = fov
    this.camera.aspect = width / height
    this.camera.updateProjectionMatrix()
    this.camera.quaternion.set(...turn)
    this.renderer.render(this.scene, this.camera)
  }

  dispose() {
    release(this.scene)
  }
}
