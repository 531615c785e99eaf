import { Material, Texture, type BufferGeometry, type Mesh, type Object3D } from 'three'

type Resource = BufferGeometry | Material | Texture

/**
 * Disposes geometries, materials and textures that are no longer used. Cloned materials share their textures, so removing
 * a part doesn't tell which textures are unused. Therefore all used resources are collected after every change, and the
 * others are disposed.
 */
export class GpuResources {
  private tracked = new Set<Resource>()

  /** `roots` returns the scene and everything that is outside the scene but will be used again. */
  constructor(private readonly roots: () => Iterable<Object3D | Material | Texture | null>) {}

  disposeUnused() {
    const used = new Set<Resource>()
    for (const root of this.roots()) {
      if (root instanceof Texture) used.add(root)
      else if (root instanceof Material) addWithTextures(root, used)
      else
        root?.traverse((object) => {
          const { geometry, material } = object as Partial<Mesh>
          if (!geometry || !material) return
          used.add(geometry)
          for (const resource of [material].flat()) addWithTextures(resource, used)
        })
    }
    this.disposeAllExcept(used)
  }

  dispose() {
    this.disposeAllExcept(new Set())
  }

  private disposeAllExcept(used: Set<Resource>) {
    const sources = new Set([...used].map((resource) => resource instanceof Texture && resource.source))
    for (const resource of this.tracked) {
      if (used.has(resource)) continue
      resource.dispose()
      if (
        resource instanceof Texture &&
        !sources.has(resource.source) &&
        resource.image instanceof ImageBitmap
      )
        resource.image.close()
    }
    this.tracked = used
  }
}

function addWithTextures(material: Material, used: Set<Resource>) {
  if (used.has(material)) return
  used.add(material)
  for (const value of Object.values(material))
    // The reflections of the scene belong to a render target, which disposes them.
    if (value instanceof Texture && !value.isRenderTargetTexture) used.add(value)
}
