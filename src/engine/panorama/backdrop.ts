import { BackSide, BoxGeometry, type CubeTexture, Mesh, ShaderMaterial } from 'three'
import { renderWarmupPixel } from '../core/renderWarmupPixel'
import type { View } from '../core/view'
import { lowResFaces } from './lowResFaces'

/** Six whole faces around the viewer, behind everything else. Where sharp tiles cover them, the depth test spares the work. */
export class Backdrop extends Mesh<BoxGeometry, ShaderMaterial> {
  constructor() {
    const material = new ShaderMaterial({
      side: BackSide,
      depthWrite: false,
      uniforms: { faces: { value: null }, side: { value: 1 } },
      vertexShader: `
        varying vec3 vDirection;
        void main() {
          // Cube textures are seen from outside: mirrored.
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

  /** Has its program ready before the pictures are. */
  prepare(view: View) {
    const { visible } = this
    this.visible = true
    renderWarmupPixel(view, this)
    this.visible = visible
  }

  /** It lies behind every point, so it tells nothing about one. */
  override raycast() {}

  get texture(): CubeTexture | null {
    return this.material.uniforms.faces!.value as CubeTexture | null
  }

  /** Frees the one before. */
  set texture(texture: CubeTexture | null) {
    if (texture !== this.texture) this.texture?.dispose()
    const { faces, side } = this.material.uniforms
    faces!.value = texture
    side!.value = texture?.userData.sidePx ?? 1
    this.visible = !!texture
  }
}
