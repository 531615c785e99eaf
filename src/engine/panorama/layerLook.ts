import { Group } from 'three'
import { release } from '../core/release'
import { FaceCube } from './faceCube'
import { type Face, facePicture, type HdSize } from './faces'
import { forEachCube, type FaceLoader } from './faceLoader'
import type { Layer } from './types'

/** A look as a stack of transparent cubes, the lowest first. */
export class LayerLook extends Group {
  constructor(private readonly painter: FaceLoader) {
    super()
    this.name = 'o_psv_diy'
  }

  /** A face that is missing stays empty: what lies below shows through it. */
  load(layers: Layer[], signal: AbortSignal, settled: () => void) {
    return this.addCubes(this, layers, signal, settled)
  }

  layer(key: string): FaceCube | undefined {
    return this.cubes.find((cube) => cube.name === key)
  }

  subLayer(key: string, name: string): FaceCube | undefined {
    return subLayers(this.layer(key)).find((cube) => cube.name === name)
  }

  /** Accessories on a layer: cubes of their own, drawn right over it. */
  addSubLayers(layer: FaceCube, subLayers: Layer[], signal: AbortSignal) {
    return this.addCubes(layer, subLayers, signal)
  }

  removeSubLayers(key: string) {
    for (const cube of subLayers(this.layer(key))) release(cube)
  }

  /** Some pictures didn't come. */
  get hasGaps(): boolean {
    let hasGaps = false
    forEachCube(this, ({ planes }) => (hasGaps ||= planes.some(({ visible }) => !visible)))
    return hasGaps
  }

  fillGaps(signal: AbortSignal) {
    return this.painter.reload(this, signal, 'missing')
  }

  /** Addresses of the look's pictures, the lowest first; hidden layers belong to it. */
  addresses(face: Face, size: HdSize): string[] {
    return this.cubes.flatMap((cube) =>
      [cube, ...subLayers(cube)].map(({ sources }) => facePicture(sources[face]!, face, size)),
    )
  }

  /** Hiding a layer is a way of looking: whoever takes a picture gets the whole look. */
  whole<Picture>(take: () => Picture): Picture {
    const hidden = this.cubes.filter(({ visible }) => !visible)
    for (const cube of hidden) cube.visible = true
    const picture = take()
    for (const cube of hidden) cube.visible = false
    return picture
  }

  /** Frees the pictures; the cubes remember their addresses, so that `restore` can bring them back. */
  park() {
    forEachCube(this, ({ planes }) => planes.forEach(({ material }) => material.map?.dispose()))
    this.removeFromParent()
  }

  restore(signal: AbortSignal) {
    return this.painter.reload(this, signal)
  }

  private async addCubes(to: Group, layers: Layer[], signal: AbortSignal, settled?: () => void) {
    const loads = layers.map((layer) => {
      const cube = new FaceCube(layer.key)
      to.add(cube)
      return this.painter.loadCube(cube, layer, signal, settled)
    })
    await Promise.all(loads)
  }

  private get cubes() {
    return this.children as FaceCube[]
  }
}

const subLayers = (layer: FaceCube | undefined) =>
  (layer?.children ?? []).filter((child) => child instanceof FaceCube)
