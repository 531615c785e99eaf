import { BackSide, BoxGeometry, type CubeTexture, Mesh, ShaderMaterial } from 'three'
import { drawAhead } from '../core/drawAhead'
import type { View } from '../core/view'

/**
 * Six whole faces around the viewer, behind everything else. They are shown much larger than they are, so
 * five samples smooth each point: one alone leaves steps on every slanted edge. The samples are taken by
 * direction and so run on over the seams into the neighbouring faces. Where sharp tiles cover it, the depth
 * test spares that work.
 */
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
      fragmentShader: `
        uniform samplerCube faces;
        uniform float side;
        varying vec3 vDirection;

        void main() {
          vec3 size = abs(vDirection);
          float longest = max(size.x, max(size.y, size.z));
          vec3 point = vDirection / longest;
          vec3 along = longest == size.x ? vec3(0, 0, 1) : vec3(1, 0, 0);
          vec3 across = longest == size.y ? vec3(0, 0, 1) : vec3(0, 1, 0);

          // Mitchell's filter over 4 x 4 pixels. The middle two of a row count as one sample between them,
          // and the corners are too faint to be missed.
          vec2 place = (vec2(dot(point, along), dot(point, across)) * 0.5 + 0.5) * side - 0.5;
          vec2 f = fract(place);
          vec2 g = 1.0 - f;
          vec2 before = g * g * (7.0 * g - 6.0) / 18.0;
          vec2 after = f * f * (7.0 * f - 6.0) / 18.0;
          vec2 right = (16.0 - 36.0 * g * g + 21.0 * g * g * g) / 18.0;
          vec2 middle = 1.0 - before - after;
          vec2 centre = right / middle;

          #define AT(X, Y) textureCube(faces, point + (along * (X - f.x) + across * (Y - f.y)) * (2.0 / side)).rgb
          vec3 sum = AT(centre.x, centre.y) * middle.x * middle.y
            + (AT(-1.0, centre.y) * before.x + AT(2.0, centre.y) * after.x) * middle.y
            + (AT(centre.x, -1.0) * before.y + AT(centre.x, 2.0) * after.y) * middle.x;
          float corners = (before.x + after.x) * (before.y + after.y);
          gl_FragColor = vec4(sum / (1.0 - corners), 1.0);
        }`,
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
    drawAhead(view, this)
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
