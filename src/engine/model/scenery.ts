import {
  BackSide,
  BufferAttribute,
  BufferGeometry,
  DataTexture,
  DataUtils,
  DoubleSide,
  EquirectangularReflectionMapping,
  Group,
  HalfFloatType,
  LinearFilter,
  MathUtils,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  RGBAFormat,
  SphereGeometry,
  type Object3D,
  type Texture,
  WebGLCubeRenderTarget,
} from 'three'
import { drawAhead } from '../core/drawAhead'
import { release } from '../core/release'
import type { View } from '../core/view'
import type { CarFiles } from './files'
import type { SceneConfig } from './types'

/** What nearly every car wears: trim, paint, sheets seen from both sides, glass. */
const COMMON_SURFACES = [
  {},
  { clearcoat: 1 },
  { side: DoubleSide },
  { clearcoat: 1, transparent: true },
  { isShaded: true },
  { clearcoat: 1, isShaded: true },
]

/** In place of a picture of the light: brighter from above than from below, so that a car shows its shape. */
function plainLight(): Texture {
  const fromBelow = [0.25, 0.4, 1.2, 2.4].flatMap((value) => [value, value, value, 1])
  const halves = new Uint16Array(fromBelow.map((value) => DataUtils.toHalfFloat(value)))
  const light = new DataTexture(halves, 1, 4, RGBAFormat, HalfFloatType)
  light.mapping = EquirectangularReflectionMapping
  light.minFilter = light.magFilter = LinearFilter
  light.needsUpdate = true
  return light
}

/** Light, sky and ground around the car. */
export class Scenery {
  maxDistance = 1320
  private readonly sky = new Mesh(new SphereGeometry(2560, 64, 64), new MeshBasicMaterial({ side: BackSide }))
  private ground: Object3D | undefined
  /** They keep the programs with which the first car is drawn. */
  private readonly samples = new Group()

  constructor(
    private readonly view: View,
    private readonly files: CarFiles,
    private readonly limitsTilt: boolean,
  ) {}

  /** The graphics card learns to light cars while their files are on the way. */
  warmUp() {
    const { scene } = this.view
    if (scene.environment) return
    // Programs are built for light of this size, which most scenes have.
    const side = 256
    const levels = Array.from({ length: 6 }, (_, level) => ({ width: side >> level }))
    const { texture } = new WebGLCubeRenderTarget(side, { type: HalfFloatType })
    scene.environment = Object.assign(texture, { isPMREMTexture: true, mipmaps: levels })

    const shade = new DataTexture(new Uint8Array(4), 1, 1)
    Object.assign(shade, { channel: 1, needsUpdate: true })
    const corner = new Float32Array(9)
    const corners = (size: number) => new BufferAttribute(corner.subarray(0, 3 * size), size)
    const bare = new BufferGeometry().setAttribute('position', corners(3)).setAttribute('normal', corners(3))
    const shaded = bare.clone().setAttribute('uv', corners(2)).setAttribute('uv1', corners(2))
    for (const { isShaded, ...surface } of COMMON_SURFACES) {
      const material = new MeshPhysicalMaterial({ ...surface, aoMap: isShaded ? shade : null })
      const sample = new Mesh(isShaded ? shaded : bare, material)
      sample.frustumCulled = false
      this.samples.add(sample)
    }
    this.drawSamples()
  }

  private drawSamples() {
    const { scene } = this.view
    scene.add(this.samples)
    drawAhead(this.view)
    scene.remove(this.samples)
  }

  /** The first light is spread over rough and smooth surfaces while the car is still on its way. */
  private spread(light: Texture) {
    if (!this.samples.children.length) return
    this.view.scene.environment?.dispose()
    this.view.scene.environment = light
    this.drawSamples()
  }

  /**
   * Loads a scene whole, and gives the step that puts it up: the one before shows until then, and stays when
   * something of the new one is missing. The first one takes what there is.
   */
  async load(config: SceneConfig, signal: AbortSignal): Promise<() => void> {
    const { files } = this
    const lit = files.light(files.address(config.hdr), { signal }).then((light) => {
      this.spread(light)
      return light
    })
    const [light, sky, ground] = await Promise.allSettled([
      lit,
      files.picture(files.address(config.img), { signal }),
      files.model(files.address(config.plane), { signal }),
    ])
    signal.throwIfAborted()
    for (const part of [light, sky, ground]) {
      if (part.status === 'fulfilled') continue
      if (this.ground || this.sky.parent) throw part.reason
      console.warn(part.reason)
    }
    const got = <T>(part: PromiseSettledResult<T>) => (part.status === 'fulfilled' ? part.value : undefined)
    return () => this.show(config, got(light) ?? plainLight(), got(sky), got(ground))
  }

  setVisible(isVisible: boolean) {
    this.sky.visible = isVisible
    if (this.ground) this.ground.visible = isVisible
  }

  private show(config: SceneConfig, light: Texture, sky?: Texture, ground?: Object3D) {
    const { scene, controls } = this.view
    release(this.samples)
    this.samples.clear()
    if (scene.environment !== light) scene.environment?.dispose()
    scene.environment = light
    if (sky) {
      // It is always shown larger than it is.
      sky.generateMipmaps = false
      sky.minFilter = LinearFilter
      sky.anisotropy = 1
      this.sky.material.map = sky
      this.sky.material.needsUpdate = true
      scene.add(this.sky)
    }
    if (ground) {
      this.ground?.removeFromParent()
      this.ground = ground
      ground.name = 'bg_model'
      scene.add(ground)
    }
    if (Number(config.maxDistance) > 0) controls.maxDistance = this.maxDistance = Number(config.maxDistance)
    if (!this.limitsTilt) return
    const { maxPolarAngle: lowest, minPolarAngle: highest } = config
    if (Number(lowest)) controls.maxPolarAngle = MathUtils.clamp(Math.PI / Number(lowest), 0, Math.PI)
    if (Number(highest)) controls.minPolarAngle = MathUtils.clamp(Math.PI / Number(highest), 0, Math.PI)
  }
}
