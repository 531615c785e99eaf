import {
  BackSide,
  BufferGeometry,
  DataTexture,
  EquirectangularReflectionMapping,
  HalfFloatType,
  HemisphereLight,
  MathUtils,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  RGBAFormat,
  SphereGeometry,
  type Object3D,
  type Texture,
  type WebGLRenderer,
} from 'three'
import type { View } from '../core/view'
import type { CarFiles } from './files'
import type { SceneConfig } from './types'

/** Light, sky and ground around the car. */
export class Scenery {
  maxDistance = 1320
  private readonly sky = new Mesh(new SphereGeometry(2560, 64, 64), new MeshBasicMaterial({ side: BackSide }))
  private ground: Object3D | undefined
  /** While there is no picture of the light. */
  private readonly plainLight = new HemisphereLight('#ffffff', '#8a8d91', 3)

  constructor(
    private readonly view: View,
    private readonly files: CarFiles,
    private readonly limitsTilt: boolean,
  ) {}

  /** The graphics card learns to light cars while their files are on the way. */
  warmUp(renderer: WebGLRenderer) {
    const { scene, camera } = this.view
    if (scene.environment) return
    // Programs are built for light of this size, which most scenes have.
    const [width, height] = [1024, 512]
    const dark = new DataTexture(
      new Uint16Array(width * height * 4),
      width,
      height,
      RGBAFormat,
      HalfFloatType,
    )
    dark.mapping = EquirectangularReflectionMapping
    dark.needsUpdate = true
    scene.environment = dark
    renderer.compile(new Mesh(new BufferGeometry(), new MeshPhysicalMaterial()), camera, scene)
  }

  /**
   * Loads a scene whole, and gives the step that puts it up: the one before shows until then, and stays when
   * something of the new one is missing. The first one takes what there is.
   */
  async load(config: SceneConfig, signal: AbortSignal): Promise<() => void> {
    const { files } = this
    const [light, sky, ground] = await Promise.allSettled([
      files.light(files.address(config.hdr), { signal }),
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
    return () => this.show(config, got(light), got(sky), got(ground))
  }

  setVisible(isVisible: boolean) {
    this.sky.visible = isVisible
    if (this.ground) this.ground.visible = isVisible
  }

  private show(config: SceneConfig, light?: Texture, sky?: Texture, ground?: Object3D) {
    const { scene, controls } = this.view
    if (light) {
      scene.environment?.dispose()
      scene.environment = light
      this.plainLight.removeFromParent()
    } else if (!this.ground) scene.add(this.plainLight)
    if (sky) {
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
