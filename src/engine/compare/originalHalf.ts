import { LinearSRGBColorSpace, PerspectiveCamera, Scene, type WebGLRenderer } from 'three'
import { setPicture } from '../core/picturePlane'
import { release } from '../core/release'
import { pictureTexture } from '../core/textures'
import { FaceCube } from '../panorama/faceCube'

/** Camera pose for the other half. It has no position, because the cube is always centered on the camera. */
export interface HalfPose {
  fov: number
  turn: [x: number, y: number, z: number, w: number]
  width: number
  height: number
}

/** Draws the original interior with the given renderer: that of the worker, or that of the look. */
export class OriginalHalf {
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
