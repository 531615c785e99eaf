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

/** What a corner of a model has: places, directions, and where its pictures and its shadows lie. */
const CORNER = { position: 3, normal: 3, uv: 2, uv1: 2 }

/** What nearly every car wears: trim, paint, glass, and pictures that lie on something; then the ground and the sky. */
function commonSurfaces(): Material[] {
  const picture = new DataTexture(new Uint8Array(4), 1, 1)
  picture.needsUpdate = true
  const shade = picture.clone()
  shade.channel = 1
  const thin = { transparent: true, depthWrite: false }
  const reflecting = {
    blending: CustomBlending,
    blendSrc: OneFactor,
    blendDst: OneMinusSrcAlphaFactor,
  } as const
  return [
    new MeshPhysicalMaterial(),
    new MeshPhysicalMaterial({ clearcoat: 1, aoMap: shade, normalMap: picture }),
    new MeshPhysicalMaterial({ ...thin, ...reflecting }),
    new MeshPhysicalMaterial({ ...thin, map: picture }),
    new MeshBasicMaterial({ map: picture }),
    new MeshBasicMaterial({ map: picture, side: BackSide }),
  ]
}

/**
 * The graphics card takes a while over everything that it draws for the first time. It gets to know what the first
 * car's picture needs while the car is still on its way.
 */
export class ShaderWarmup {
  /** Specks that stand in for the car, and keep its programs until it is there. */
  private readonly placeholders = new Group()

  constructor(private readonly view: View) {
    const speck = new BufferGeometry()
    for (const [name, size] of Object.entries(CORNER))
      speck.setAttribute(name, new BufferAttribute(new Float32Array(3 * size), size))
    for (const surface of commonSurfaces())
      this.placeholders.add(Object.assign(new Mesh(speck, surface), { frustumCulled: false }))
    view.scene.add(this.placeholders)
  }

  async compile() {
    const { view, placeholders } = this
    const { renderer } = view.stage
    renderer.compile(view.scene, view.camera)
    await idle(renderer.getContext() as WebGL2RenderingContext)
    if (!placeholders.parent) return
    // Asked about before the first is drawn, none waits for the drawing of another.
    for (const program of renderer.info.programs ?? []) program.getUniforms()
    // The first picture on the car asks for it, and the answer stays.
    renderer.capabilities.getMaxAnisotropy()
    renderWarmupPixel(view)
  }

  dispose() {
    release(this.placeholders)
    this.placeholders.clear()
  }
}
