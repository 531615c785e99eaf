import { Group } from 'three'
import { release } from '../core/release'
import { FaceCube } from './faceCube'
import { type Face, facePicture, type HdSize } from './faces'
import type { FaceLoader } from './faceLoader'
import type { Layer } from './types'

/** A look as a stack of transparent cubes, from bottom to top. */
export class LayerLook extends Group {
  constructor(private readonly faceLoader: FaceLoader) {
    super()
    this.name = 'o_psv_diy'
  }

  /** Loads the layers. Missing faces stay empty, so that the layers below are visible. */
  load(layers: Layer[], signal: AbortSignal, settled: () => void) {
    return this.addCubes(this, layers, signal, settled)
  }

  layer(key: string): FaceCube | undefined {
    return this.cubes.find((cube) => cube.name === key)
  }

  subLayer(key: string, name: string): FaceCube | undefined {
    return subLayersOf(this.layer(key)).find((cube) => cube.name === name)
  }

  /** Adds accessories as separate cubes that are drawn directly above a layer. Removes them again if `signal` is aborted. */
  addSubLayers(layer: FaceCube, subLayers: Layer[], signal: AbortSignal) {
    const previous = subLayersOf(layer)
    signal.addEventListener('abort', () => {
      for (const cube of subLayersOf(layer)) if (!previous.includes(cube)) release(cube)
    })
    return this.addCubes(layer, subLayers, signal)
  }

  removeSubLayers(key: string) {
    for (const cube of subLayersOf(this.layer(key))) release(cube)
  }

  /** Loads the missing pictures again. Returns false if the server failed to send one of them. */
  fillGaps(signal: AbortSignal) {
    return this.faceLoader.loadMissing(this, signal)
  }

  /** Returns the addresses of all layers' pictures for one face, from bottom to top, including hidden layers. */
  addresses(face: Face, size: HdSize): string[] {
    return this.cubes.flatMap((cube) =>
      [cube, ...subLayersOf(cube)].map(({ sources }) => facePicture(sources[face]!, face, size)),
    )
  }

  /** Calls `take` while hidden layers are visible, because snapshots always show the whole look. */
  whole<Picture>(take: () => Picture): Picture {
    const hidden = this.cubes.filter(({ visible }) => !visible)
    for (const cube of hidden) cube.visible = true
    const picture = take()
    for (const cube of hidden) cube.visible = false
    return picture
  }

  private async addCubes(to: Group, layers: Layer[], signal: AbortSignal, settled?: () => void) {
    const loads = layers.map((layer) => {
      const cube = new FaceCube(layer.key)
      to.add(cube)
      return this.faceLoader.loadCube(cube, layer, signal, settled)
    })
    await Promise.all(loads)
  }

  private get cubes() {
    return this.children as FaceCube[]
  }
}

const subLayersOf = (layer: FaceCube | undefined) =>
  (layer?.children ?? []).filter((child) => child instanceof FaceCube)
