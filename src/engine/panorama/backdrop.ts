import { BackSide, BoxGeometry, type CubeTexture, Mesh, ShaderMaterial } from 'three'
import { renderWarmupPixel } from '../core/renderWarmupPixel'
import type { View } from '../core/view'
import { lowResFaces } from './lowResFaces'

/** The low-resolution background: six faces around the camera, behind everything else. Where tiles cover it, the depth test skips it. */
export class Backdrop extends Mesh<BoxGeometry, ShaderMaterial> {
  constructor() {
    const material = new ShaderMaterial({
      side: BackSide,
      depthWrite: false,
      uniforms: { faces: { value: null }, side: { value: 1 } },
      vertexShader: `
        varying vec3 vDirection;
        void main() {
          // Mirror the direction, because cube textures are defined as seen from outside.
          vDirection = position * vec3(-1.0, 1.0, 1.0);
          gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
        }`,
      fragmentShader: lowResFaces,
    })
    super(new BoxGeometry(1100, 1100, 1100), material)
    this.name = 'backdrop'
    this.frustumCulled = false
    this.texture = null
  }

  /** Compiles the shader before the pictures have arrived. */
  prepare(view: View) {
    const { visible } = this
    this.visible = true
    renderWarmupPixel(view, this)
    this.visible = visible
  }

  /** Excluded from hit tests, because it lies behind every point of the screen. */
  override raycast() {}

  /** True if the texture couldn't be restored after the GPU had lost it. */
  get isLost() {
    return !!this.texture && !this.visible
  }

  get texture(): CubeTexture | null {
    return this.material.uniforms.faces!.value as CubeTexture | null
  }

  /** Sets the texture and disposes the old one. */
  set texture(texture: CubeTexture | null) {
    if (texture !== this.texture) this.texture?.dispose()
    const { faces, side } = this.material.uniforms
    faces!.value = texture
    side!.value = texture?.userData.sidePx ?? 1
    this.visible = !!texture
  }
}
