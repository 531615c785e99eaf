import { EquirectangularReflectionMapping, SRGBColorSpace, Texture, type Group } from 'three'
import { DRACOLoader } from 'three/addons/loaders/DRACOLoader.js'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { HDRLoader } from 'three/addons/loaders/HDRLoader.js'
import { fetchFile } from '../core/pictures'
import type { EngineUi } from '../core/ui'
import type { MaterialJson } from './types'

interface Wanted {
  signal: AbortSignal
  received?(bytes: number): void
}

/** The files that cars are made of. Whoever asks for one gets it whole, or an error. */
export class CarFiles {
  private readonly draco = new DRACOLoader()
  private readonly gltf = new GLTFLoader().setDRACOLoader(this.draco)

  constructor(
    private readonly ui: Pick<EngineUi, 'toast'>,
    private readonly cdn: (path: string) => string,
  ) {
    // The decoder is on its way while the model is.
    this.draco.preload()
  }

  /** Servers name files by their path on the CDN, pages often by the whole address. */
  address = (path: string) => (/^[a-z]+:/i.test(path) ? path : this.cdn(path))

  async model(address: string, { signal, received }: Wanted): Promise<Group> {
    const file = await fetchFile(address, { signal, received })
    const { scene } = await this.gltf.parseAsync(await file.arrayBuffer(), address.replace(/[^/]*$/, ''))
    signal.throwIfAborted()
    return scene
  }

  async materials(address: string, { signal }: Wanted): Promise<MaterialJson> {
    try {
      const file = await fetchFile(address, { signal, idleTimeoutMs: 60_000 })
      return JSON.parse(await file.text()) as MaterialJson
    } catch (error) {
      if ((error as Error).name === 'TimeoutError') this.ui.toast('请求超时')
      throw error
    }
  }

  async light(address: string, { signal }: Wanted): Promise<Texture> {
    const file = await fetchFile(address, { signal })
    const whole = URL.createObjectURL(file)
    const texture = await new HDRLoader().loadAsync(whole).finally(() => URL.revokeObjectURL(whole))
    texture.mapping = EquirectangularReflectionMapping
    signal.throwIfAborted()
    return texture
  }

  /** Pictures lie on models as those were unwrapped, first row at 0; `isUpright` is for whole pictures. */
  async picture(address: string, { signal, isUpright }: Wanted & { isUpright?: boolean }): Promise<Texture> {
    const texture = new Texture(await decode(await fetchFile(address, { signal }), isUpright))
    signal.throwIfAborted()
    texture.flipY = false
    texture.colorSpace = SRGBColorSpace
    texture.anisotropy = 8
    texture.needsUpdate = true
    return texture
  }

  dispose() {
    this.draco.dispose()
  }
}

/**
 * For surfaces: their colours must not be mixed with the transparency, as for the screen. Otherwise pictures stand as
 * their file says; iPads before iPadOS 17 refuse to be told so by name.
 */
export const decode = (file: Blob, isUpright = false) =>
  createImageBitmap(file, {
    premultiplyAlpha: 'none',
    colorSpaceConversion: 'none',
    ...(isUpright && { imageOrientation: 'flipY' }),
  })
