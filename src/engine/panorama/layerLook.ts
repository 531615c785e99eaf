import { Group } from 'three'
import { addressOf } from '../core/pictures'
import { release } from '../core/release'
import { FaceCube } from './faceCube'
import { layerFiles, type Face } from './faces'
import { forEachPicture, type Painter } from './painter'
import type { LayerEntry } from './types'

/** A look as a stack of transparent cubes, the lowest first. */
export class LayerLook extends Group {
  constructor(private readonly painter: Painter) {
    super()
    this.name = 'o_psv_diy'
  }

  /** A face that is missing stays empty: what lies below shows through it. */
  async load(entries: LayerEntry[], signal: AbortSignal, settled: () => void) {
    const loads = entries.map(({ key, value }) => {
      const cube = new FaceCube(key)
      this.add(cube)
      const { name, type } = layerFiles(key, entries.length === 1)
      return this.painter.paintCube(cube, value + name, type, signal, settled)
    })
    await Promise.all(loads)
  }

  layer(key: string): FaceCube | undefined {
    return this.cubes.find((cube) => cube.name === key)
  }

  subLayer(key: string, name: string): FaceCube | undefined {
    return subLayers(this.layer(key)).find((cube) => cube.name === name)
  }

  /** Accessories on a layer: cubes of their own, drawn right over it. */
  async addSubLayers(layer: FaceCube, entries: LayerEntry[], signal: AbortSignal) {
    const loads = entries.map(({ key, value }) => {
      const cube = new FaceCube(key)
      layer.add(cube)
      return this.painter.paintCube(cube, `${value}/cube`, 'png', signal)
    })
    await Promise.all(loads)
  }

  removeSubLayers(key: string) {
    for (const cube of subLayers(this.layer(key))) release(cube)
    this.showOwnFaces(key, true)
  }

  hideSubLayers(key: string) {
    for (const cube of subLayers(this.layer(key))) cube.visible = false
  }

  /** What belongs to the layer itself, without its sub-layers. */
  showOwnFaces(key: string, visible: boolean) {
    for (const plane of this.layer(key)?.planes ?? []) plane.visible = visible && !!plane.material.map
  }

  /** Addresses of the pictures that are on screen, the lowest first. */
  addresses(face: Face): string[] {
    return this.cubes.flatMap((cube) =>
      [cube, ...subLayers(cube)]
        .filter((one) => cube.visible && one.visible && one.planes[face]!.visible)
        .flatMap((one) => addressOf(one.planes[face]!.material.map) ?? []),
    )
  }

  /** Frees the pictures; the planes remember their addresses, so that `restore` can bring them back. */
  park() {
    forEachPicture(this, (_plane, texture) => texture.dispose())
    this.removeFromParent()
  }

  restore(signal: AbortSignal) {
    return this.painter.repaint(this, signal)
  }

  private get cubes() {
    return this.children as FaceCube[]
  }
}

const subLayers = (layer: FaceCube | undefined) =>
  (layer?.children ?? []).filter((child) => child instanceof FaceCube)
