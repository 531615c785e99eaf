import { EquirectangularReflectionMapping, SRGBColorSpace, Texture, type Group } from 'three'
import { DRACOLoader } from 'three/addons/loaders/DRACOLoader.js'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { HDRLoader } from 'three/addons/loaders/HDRLoader.js'
import { fetchFile } from '../core/pictures'
import type { EngineUi } from '../core/ui'
import type { MaterialJson } from './types'

interface LoadOptions {
  signal: AbortSignal
  received?(bytes: number): void
}

/** Loads the files of cars and scenes. The methods reject if a file fails to load or `signal` is aborted. */
export class CarFiles {
  private readonly draco = new DRACOLoader()
  private readonly gltf = new GLTFLoader().setDRACOLoader(this.draco)

  constructor(
    private readonly ui: Pick<EngineUi, 'toast'>,
    private readonly cdn: (path: string) => string,
  ) {
    // Load the decoder while the first model is loading.
    this.draco.preload()
  }

  /** Returns the full address of a file, which may be given as a path on the CDN. */
  address = (path: string) => (/^[a-z]+:/i.test(path) ? path : this.cdn(path))

  async model(address: string, { signal, received }: LoadOptions): Promise<Group> {
    const file = await fetchFile(address, { signal, received })
    const { scene } = await this.gltf.parseAsync(await file.arrayBuffer(), address.replace(/[^/]*$/, ''))
    signal.throwIfAborted()
    return scene
  }

  async materials(address: string, { signal }: LoadOptions): Promise<MaterialJson> {
    try {
      const file = await fetchFile(address, { signal, idleTimeoutMs: 60_000 })
      return JSON.parse(await file.text()) as MaterialJson
    } catch (error) {
      if ((error as Error).name === 'TimeoutError') this.ui.toast('请求超时')
      throw error
    }
  }

  async environmentMap(address: string, { signal }: LoadOptions): Promise<Texture> {
    const file = await fetchFile(address, { signal })
    const objectUrl = URL.createObjectURL(file)
    const texture = await new HDRLoader().loadAsync(objectUrl).finally(() => URL.revokeObjectURL(objectUrl))
    texture.mapping = EquirectangularReflectionMapping
    signal.throwIfAborted()
    return texture
  }

  /** Loads a texture for a model. `isUpright` flips it vertically, which decals need. */
  async picture(
    address: string,
    { signal, isUpright }: LoadOptions & { isUpright?: boolean },
  ): Promise<Texture> {
    const texture = new Texture(await decodeImage(await fetchFile(address, { signal }), isUpright))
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
 * Decodes a picture for a texture, without premultiplied alpha. `imageOrientation` is only given if it isn't the default,
 * because iPads before iPadOS 17 reject the default's name.
 */
export const decodeImage = (file: Blob, isUpright = false) =>
  createImageBitmap(file, {
    premultiplyAlpha: 'none',
    colorSpaceConversion: 'none',
    ...(isUpright && { imageOrientation: 'flipY' }),
  })
