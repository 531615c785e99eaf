import {
  BackSide,
  BufferAttribute,
  BufferGeometry,
  CustomBlending,
  DataTexture,
  Group,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  OneFactor,
  OneMinusSrcAlphaFactor,
  type Material,
} from 'three'
import { renderWarmupPixel } from '../core/renderWarmupPixel'
import { idle } from '../core/idle'
import { release } from '../core/release'
import type { View } from '../core/view'

/** Vertex attributes of car models, with their number of components. */
const ATTRIBUTE_SIZES = { position: 3, normal: 3, uv: 2, uv1: 2 }

/** Materials like those of nearly every car: trim, paint, glass, overlaid pictures; then of the ground and the sky. */
function commonMaterials(): Material[] {
  const picture = new DataTexture(new Uint8Array(4), 1, 1)
  picture.needsUpdate = true
  const aoMap = picture.clone()
  aoMap.channel = 1
  const transparent = { transparent: true, depthWrite: false }
  const premultiplied = {
    blending: CustomBlending,
    blendSrc: OneFactor,
    blendDst: OneMinusSrcAlphaFactor,
  } as const
  return [
    new MeshPhysicalMaterial(),
    new MeshPhysicalMaterial({ clearcoat: 1, aoMap, normalMap: picture }),
    new MeshPhysicalMaterial({ ...transparent, ...premultiplied }),
    new MeshPhysicalMaterial({ ...transparent, map: picture }),
    new MeshBasicMaterial({ map: picture }),
    new MeshBasicMaterial({ map: picture, side: BackSide }),
  ]
}

/**
 * Compiles the shaders of common car materials while the model is loading. Otherwise the first frame would wait for them.
 */
export class ShaderWarmup {
  /** Invisibly small meshes with these materials. three.js keeps the compiled programs as long as they exist. */
  private readonly placeholders = new Group()

  constructor(private readonly view: View) {
    const geometry = new BufferGeometry()
    for (const [name, size] of Object.entries(ATTRIBUTE_SIZES))
      geometry.setAttribute(name, new BufferAttribute(new Float32Array(3 * size), size))
    for (const material of commonMaterials())
      this.placeholders.add(Object.assign(new Mesh(geometry, material), { frustumCulled: false }))
    view.scene.add(this.placeholders)
  }

  async compile() {
    const { view, placeholders } = this
    const { renderer } = view.stage
    renderer.compile(view.scene, view.camera)
    await idle(renderer.getContext() as WebGL2RenderingContext)
    if (!placeholders.parent) return
    // Reading the uniforms waits for the GPU. Do it for all programs now, before the first draw call.
    for (const program of renderer.info.programs ?? []) program.getUniforms()
    // Reading this waits for the GPU as well. three.js caches the value for the first texture.
    renderer.capabilities.getMaxAnisotropy()
    renderWarmupPixel(view)
  }

  dispose() {
    release(this.placeholders)
    this.placeholders.clear()
  }
}
