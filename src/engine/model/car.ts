import { Group, Mesh, MeshPhysicalMaterial, Texture, type Object3D } from 'three'
import { filmEffectOf, applyFilmEffect } from './film'
import { GpuResources } from './gpuResources'
import { aoMapFor } from './materialFile'
import type { CarProfile } from './profiles'
import { Suspension } from './suspension'
import type { FilmEffect } from './types'

export type PaintableMesh = Mesh<Mesh['geometry'], MeshPhysicalMaterial>

/** Meshes of the car and of accessories that always have the body's paint. */
const FOLLOWERS = ['carBody_color', 'carBody_01', 'carBody_02', 'carBody_A', 'carBody_B']
const PLATES = ['licence', 'license', 'license_A']
const FLASH_STEP_MS = 42

export const isShown = (object: Object3D | null): boolean =>
  !object || (object.visible && isShown(object.parent))
export const isPaintable = (object: Object3D | undefined): object is PaintableMesh =>
  object instanceof Mesh && object.material instanceof MeshPhysicalMaterial

/** The scene that a car is added to, and the frame loop that draws it. */
export interface CarScene {
  scene: Object3D
  loop: { invalidate(): void }
}

/** A car model with its accessories. Paints both. */
export class Car {
  /** Accessories and the split body. Accessories are named after their type. */
  readonly products = new Group()
  /** Objects that the color-mix takes out of the scene and puts back at its end. */
  readonly detached = new Group()
  readonly suspension = new Suspension()
  readonly gpuResources: GpuResources
  readonly body: PaintableMesh
  logo: Texture | null = null
  /** Names of the car's own meshes that lose their new color when the color-mix ends. */
  temporaryMeshes: readonly string[] = []
  /** The materials that the temporary meshes had before the color-mix. */
  private readonly originalMaterials = new Map<PaintableMesh, MeshPhysicalMaterial>()
  private endFlash: (() => void) | undefined

  constructor(
    private readonly carScene: CarScene,
    readonly profile: CarProfile,
    readonly root: Object3D,
  ) {
    const body = root.getObjectByName('carBody')
    if (!isPaintable(body)) throw new Error('The car model has no mesh "carBody" with a material')
    this.body = body
    this.products.name = 'products'
    this.gpuResources = new GpuResources(() => [
      carScene.scene,
      this.detached,
      this.logo,
      ...this.originalMaterials.values(),
    ])
    carScene.scene.add(root, this.products)
    for (const part of root.children) {
      if (part.name === 'wheelHub' || part.name === 'wheelBrake') this.suspension.addWheels(part)
      this.suspension.addBodyPart(part)
    }
  }

  /**
   * Finds an object by its name, a visible one first: the meshes of an accessory can have the same names as those of the
   * hidden part that it replaces.
   */
  find(name: string): Object3D | undefined {
    const found = [this.root, this.products].flatMap((group) => group.getObjectsByProperty('name', name))
    return found.find(isShown) ?? found[0]
  }

  /** Redraws after a change and disposes what is no longer used. */
  update() {
    this.gpuResources.disposeUnused()
    this.redraw()
  }

  redraw() {
    this.carScene.loop.invalidate()
  }

  /** Gives the temporary meshes their original materials back. */
  restoreOriginals() {
    for (const [mesh, material] of this.originalMaterials) mesh.material = material
    this.originalMaterials.clear()
  }

  isSplitPart = (mesh: Object3D) => mesh.parent?.name === 'carBody_diy'

  paint(names: string, color: string | false, film?: FilmEffect | false, title?: string) {
    this.endFlash?.()
    const list = names.split(',').filter(Boolean)
    const singleMesh =
      list.length === 1 ? (list[0] === 'carBody' ? this.body : this.find(list[0]!)) : undefined
    const isBody = singleMesh === this.body
    if (
      isPaintable(singleMesh) &&
      (isBody || (this.profile.paintsSplitParts && this.isSplitPart(singleMesh)))
    ) {
      singleMesh.material = singleMesh.material.clone()
      if (color) singleMesh.material.color.set(color)
      if (film) applyFilmEffect(singleMesh.material, film)
      if (title) singleMesh.userData.color_title = title
      if (isBody) this.paintFollowers()
    } else
      for (const name of list) {
        const mesh = name === 'carBody' ? this.body : this.find(name)
        this.setColor(mesh, color)
        if (mesh && title) mesh.userData.color_title = title
      }
    this.update()
  }

  paintParts(parts: readonly { mesh_name: string; color_hex: string }[]) {
    this.endFlash?.()
    for (const { mesh_name, color_hex } of parts)
      this.setColor(this.products.getObjectByName(mesh_name), color_hex)
    this.update()
  }

  /**
   * Replaces the material of a mesh. The body keeps its ambient occlusion map. Parts of the split body get the body's map
   * if the profile says so.
   */
  setMaterial(mesh: PaintableMesh, material: MeshPhysicalMaterial) {
    this.endFlash?.()
    this.saveOriginal(mesh)
    const aoMap = this.body.material.aoMap
    const { splitAoMap } = this.profile
    const usesBodyAoMap =
      mesh === this.body
        ? aoMap
        : this.isSplitPart(mesh) &&
          (splitAoMap === 'body' || (splitAoMap === 'own or body' && !material.aoMap))
    if (usesBodyAoMap && aoMap) material.aoMap = aoMapFor(mesh, aoMap)
    mesh.material = material
    this.update()
  }

  /** Returns a copy of the body's material for another mesh. A given `aoMap` replaces the body's. */
  bodyMaterialFor(mesh: Mesh, { aoMap, hasFilm }: { aoMap?: Texture | null; hasFilm?: boolean } = {}) {
    const material = this.body.material.clone()
    material.aoMap = aoMap === undefined ? aoMapFor(mesh, material.aoMap) : aoMap
    const film = hasFilm && filmEffectOf(this.body.material)
    if (film) applyFilmEffect(material, film)
    return material
  }

  /** Flashes a mesh to show which part was picked. Painting ends the flash, because its end restores the old color. */
  flash(mesh: Object3D | undefined): Promise<void> {
    this.endFlash?.()
    if (!isPaintable(mesh)) return Promise.resolve()
    const { material } = mesh
    const color = material.color.clone()
    let step = 0
    return new Promise((resolve) => {
      const darken = () => {
        if (step === 10) return this.endFlash?.()
        material.color.set(`#${String(9 - step++).repeat(6)}`)
        this.redraw()
      }
      const timer = setInterval(darken, FLASH_STEP_MS)
      this.endFlash = () => {
        clearInterval(timer)
        this.endFlash = undefined
        material.color.copy(color)
        this.redraw()
        resolve()
      }
      darken()
    })
  }

  /** Puts the shop's logo on the number plates below a part. */
  applyLogo(part: Object3D) {
    if (!this.logo) return
    part.traverse((plate) => {
      if (!PLATES.includes(plate.name) || !isPaintable(plate)) return
      plate.material.map = this.logo
      plate.material.needsUpdate = true
    })
  }

  /** Returns the meshes that always have the body's paint, by default those of the car and of all accessories. */
  followers(groups: Object3D[] = [this.root, this.products, this.detached]): PaintableMesh[] {
    const found: PaintableMesh[] = []
    for (const group of groups)
      group.traverse((object) => {
        if (FOLLOWERS.includes(object.name) && isPaintable(object)) found.push(object)
      })
    return found
  }

  dispose() {
    this.endFlash?.()
    this.gpuResources.dispose()
  }

  private paintFollowers() {
    for (const mesh of this.followers()) {
      const aoMap = this.profile.followersKeepAoMap ? mesh.material.aoMap : null
      mesh.material = this.bodyMaterialFor(mesh, aoMap ? { aoMap } : {})
    }
  }

  private setColor(mesh: Object3D | undefined, color: string | false) {
    // This mesh always has the body's paint.
    if (!color || !isPaintable(mesh) || mesh.name === 'carBody_color') return
    this.saveOriginal(mesh)
    mesh.material.color.set(color)
  }

  private saveOriginal(mesh: PaintableMesh) {
    if (!this.temporaryMeshes.includes(mesh.name) || this.originalMaterials.has(mesh)) return
    this.originalMaterials.set(mesh, mesh.material)
    mesh.material = mesh.material.clone()
  }
}
