import { Material, Texture, type BufferGeometry, type Mesh, type Object3D } from 'three'

type Held = BufferGeometry | Material | Texture

/**
 * Frees what nothing uses any more. Clones of a paint share its pictures, so nobody who takes off a part can tell
 * alone which of them still show elsewhere: after every change all that is in use is gathered, and the rest goes.
 */
export class GpuResources {
  private held = new Set<Held>()

  /** What the scene holds and what is kept beside it, to come back later. */
  constructor(private readonly roots: () => Iterable<Object3D | Material | Texture | null>) {}

  disposeUnused() {
    const used = new Set<Held>()
    for (const root of this.roots()) {
      if (root instanceof Texture) used.add(root)
      else if (root instanceof Material) gather(root, used)
      else
        root?.traverse((object) => {
          const { geometry, material } = object as Partial<Mesh>
          if (!geometry || !material) return
          used.add(geometry)
          for (const one of [material].flat()) gather(one, used)
        })
    }
    this.keep(used)
  }

  dispose() {
    this.keep(new Set())
  }

  private keep(used: Set<Held>) {
    const sources = new Set([...used].map((one) => one instanceof Texture && one.source))
    for (const one of this.held) {
      if (used.has(one)) continue
      one.dispose()
      if (one instanceof Texture && !sources.has(one.source) && one.image instanceof ImageBitmap)
        one.image.close()
    }
    this.held = used
  }
}

function gather(material: Material, used: Set<Held>) {
  if (used.has(material)) return
  used.add(material)
  for (const value of Object.values(material)) if (value instanceof Texture) used.add(value)
}
