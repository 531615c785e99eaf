import {
  BackSide,
  LinearFilter,
  MathUtils,
  Mesh,
  MeshBasicMaterial,
  SphereGeometry,
  type Object3D,
  type Texture,
} from 'three'
import type { View } from '../core/view'
import type { CarFiles } from './files'
import { Lighting, plainLight } from './light'
import type { SceneConfig } from './types'

/** Light, sky and ground around the car. */
export class Scenery {
  maxDistance = 1320
  /** All parts of the scene that shows have come. */
  isWhole = false
  private readonly sky = new Mesh(new SphereGeometry(2560, 64, 64), new MeshBasicMaterial({ side: BackSide }))
  private ground: Object3D | undefined
  private readonly lighting: Lighting
  private light: Texture | undefined

  constructor(
    private readonly view: View,
    private readonly files: CarFiles,
    private readonly limitsTilt: boolean,
  ) {
    this.lighting = new Lighting(view.stage.renderer)
    view.scene.environment = this.lighting.environment
  }

  /** Spreads the light again: the graphics card has forgotten it. */
  recover() {
    if (this.light) this.lighting.spread(this.light)
  }

  dispose() {
    this.lighting.dispose()
  }

  /** The graphics card learns to spread light before there is any. */
  warmUp() {
    if (!this.light) this.lighting.warmUp()
  }

  private shine(light: Texture) {
    this.light = light
    this.lighting.spread(light)
    // It comes back from the main memory if it is needed again.
    light.dispose()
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
    return () => {
      this.isWhole = [light, sky, ground].every(({ status }) => status === 'fulfilled')
      this.show(config, got(light) ?? plainLight(), got(sky), got(ground))
    }
  }

  private show(config: SceneConfig, light: Texture, sky?: Texture, ground?: Object3D) {
    const { scene, controls } = this.view
    if (this.light !== light) this.shine(light)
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
