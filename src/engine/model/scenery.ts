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
import { Reflections, defaultEnvironmentMap } from './reflections'
import type { SceneConfig } from './types'

/** Light, sky and ground around the car. */
export class Scenery {
  maxDistance = 1320
  /** True if all files of the current scene have loaded. */
  isComplete = false
  private readonly sky = new Mesh(new SphereGeometry(2560, 64, 64), new MeshBasicMaterial({ side: BackSide }))
  private ground: Object3D | undefined
  private readonly reflections: Reflections
  private environmentMap: Texture | undefined

  constructor(
    private readonly view: View,
    private readonly files: CarFiles,
    private readonly limitsTilt: boolean,
  ) {
    this.reflections = new Reflections(view.stage.renderer)
    view.scene.environment = this.reflections.environment
  }

  /** Creates the reflections again after the WebGL context was lost. */
  restoreEnvironment() {
    if (this.environmentMap) this.reflections.update(this.environmentMap)
  }

  dispose() {
    this.reflections.dispose()
  }

  /** Compiles the shaders for reflections while the first environment map is loading. */
  warmUp() {
    if (!this.environmentMap) this.reflections.warmUp()
  }

  private setEnvironmentMap(environmentMap: Texture) {
    this.environmentMap = environmentMap
    this.reflections.update(environmentMap)
    // Frees only the GPU copy. three.js uploads the texture again when it is needed.
    environmentMap.dispose()
  }

  /**
   * Loads a scene and returns a function that shows it. Rejects if a file is missing, so that the previous scene stays.
   * Only the first scene is also shown without its missing files.
   */
  async load(config: SceneConfig, signal: AbortSignal): Promise<() => void> {
    const { files } = this
    const [environmentMap, sky, ground] = await Promise.allSettled([
      files.environmentMap(files.address(config.hdr), { signal }),
      files.picture(files.address(config.img), { signal }),
      files.model(files.address(config.plane), { signal }),
    ])
    signal.throwIfAborted()
    for (const part of [environmentMap, sky, ground]) {
      if (part.status === 'fulfilled') continue
      if (this.ground || this.sky.parent) throw part.reason
      console.warn(part.reason)
    }
    const valueOf = <T>(part: PromiseSettledResult<T>) =>
      part.status === 'fulfilled' ? part.value : undefined
    return () => {
      this.isComplete = [environmentMap, sky, ground].every(({ status }) => status === 'fulfilled')
      this.show(config, valueOf(environmentMap) ?? defaultEnvironmentMap(), valueOf(sky), valueOf(ground))
    }
  }

  private show(config: SceneConfig, environmentMap: Texture, sky?: Texture, ground?: Object3D) {
    const { scene, controls } = this.view
    if (this.environmentMap !== environmentMap) this.setEnvironmentMap(environmentMap)
    if (sky) {
      // The picture of the sky is always magnified, so it needs no mipmaps.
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
