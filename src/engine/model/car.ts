import { Group, Mesh, MeshPhysicalMaterial, Texture, type Object3D } from 'three'
import { filmOf, layFilm } from './film'
import { GpuResources } from './gpuResources'
import { aoMapFor } from './materialFile'
import type { CarProfile } from './profiles'
import { Suspension } from './suspension'
import type { FilmEffect } from './types'

export type Painted = Mesh<Mesh['geometry'], MeshPhysicalMaterial>

/** They wear whatever the body wears, in the car and in accessories. */
const FOLLOWERS = ['carBody_color', 'carBody_01', 'carBody_02', 'carBody_A', 'carBody_B']
const PLATES = ['licence', 'license', 'license_A']
const FLASH_STEP_MS = 42

export const isShown = (object: Object3D | null): boolean =>
  !object || (object.visible && isShown(object.parent))
export const isPainted = (object: Object3D | undefined): object is Painted =>
  object instanceof Mesh && object.material instanceof MeshPhysicalMaterial

/** Where a car stands. */
export interface CarScene {
  scene: Object3D
  loop: { invalidate(): void }
}

/** A car with its accessories, and the paint on both. */
export class Car {
  /** Accessories and the split body, each named after its type. */
  readonly products = new Group()
  /** What is off the car for a while and comes back. */
  readonly aside = new Group()
  readonly stance = new Suspension()
  readonly holdings: GpuResources
  readonly body: Painted
  logo: Texture | null = null
  /** Names of meshes that may be coloured for a while only. */
  temporaryMeshes: readonly string[] = []
  /** What those wore before. */
  private readonly own = new Map<Painted, MeshPhysicalMaterial>()
  private endFlash: (() => void) | undefined

  constructor(
    private readonly place: CarScene,
    readonly profile: CarProfile,
    readonly root: Object3D,
  ) {
    const body = root.getObjectByName('carBody')
    if (!isPainted(body)) throw new Error('the car has no body to paint')
    this.body = body
    this.products.name = 'products'
    this.holdings = new GpuResources(() => [place.scene, this.aside, this.logo, ...this.own.values()])
    place.scene.add(root, this.products)
    for (const part of root.children) {
      if (part.name === 'wheelHub' || part.name === 'wheelBrake') this.stance.joinWheels(part)
      this.stance.joinBody(part)
    }
  }

  /** The one of this name that shows: an accessory can name its meshes like the hidden part that it stands in for. */
  find(name: string): Object3D | undefined {
    const found = [this.root, this.products].flatMap((place) => place.getObjectsByProperty('name', name))
    return found.find(isShown) ?? found[0]
  }

  /** Draws what was changed, and frees what it replaced. */
  changed() {
    this.holdings.disposeUnused()
    this.redraw()
  }

  redraw() {
    this.place.loop.invalidate()
  }

  /** Gives every mesh that was coloured for a while what it wore before. */
  restoreOriginals() {
    for (const [mesh, surface] of this.own) mesh.material = surface
    this.own.clear()
  }

  isSplitPart = (mesh: Object3D) => mesh.parent?.name === 'carBody_diy'

  paint(names: string, color: string | false, film?: FilmEffect | false, title?: string) {
    this.endFlash?.()
    const list = names.split(',').filter(Boolean)
    const only = list.length === 1 ? (list[0] === 'carBody' ? this.body : this.find(list[0]!)) : undefined
    const isWhole = only === this.body
    if (isPainted(only) && (isWhole || (this.profile.paintsSplitParts && this.isSplitPart(only)))) {
      only.material = only.material.clone()
      if (color) only.material.color.set(color)
      if (film) layFilm(only.material, film)
      if (title) only.userData.color_title = title
      if (isWhole) this.paintFollowers()
    } else
      for (const name of list) {
        const mesh = name === 'carBody' ? this.body : this.find(name)
        this.tint(mesh, color)
        if (mesh && title) mesh.userData.color_title = title
      }
    this.changed()
  }

  paintParts(parts: readonly { mesh_name: string; color_hex: string }[]) {
    this.endFlash?.()
    for (const { mesh_name, color_hex } of parts)
      this.tint(this.products.getObjectByName(mesh_name), color_hex)
    this.changed()
  }

  /** Puts a new surface on a mesh; whatever wears the body's paint changes with the body. */
  dress(mesh: Painted, surface: MeshPhysicalMaterial) {
    this.endFlash?.()
    this.saveOriginal(mesh)
    const shade = this.body.material.aoMap
    const { splitAoMap } = this.profile
    const takesShade =
      mesh === this.body
        ? shade
        : this.isSplitPart(mesh) &&
          (splitAoMap === 'body' || (splitAoMap === 'own or body' && !surface.aoMap))
    if (takesShade && shade) surface.aoMap = aoMapFor(mesh, shade)
    mesh.material = surface
    this.changed()
  }

  /** The body's paint for a mesh beside it; `shade` is kept in place of the body's. */
  bodyPaint(mesh: Mesh, { shade, hasFilm }: { shade?: Texture | null; hasFilm?: boolean } = {}) {
    const paint = this.body.material.clone()
    paint.aoMap = shade === undefined ? aoMapFor(mesh, paint.aoMap) : shade
    const film = hasFilm && filmOf(this.body.material)
    if (film) layFilm(paint, film)
    return paint
  }

  /** Shows staff which part they picked. Painting ends it, so that it doesn't take the new colour back. */
  flash(mesh: Object3D | undefined): Promise<void> {
    this.endFlash?.()
    if (!isPainted(mesh)) return Promise.resolve()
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
  badge(part: Object3D) {
    if (!this.logo) return
    part.traverse((plate) => {
      if (!PLATES.includes(plate.name) || !isPainted(plate)) return
      plate.material.map = this.logo
      plate.material.needsUpdate = true
    })
  }

  followers(): Painted[] {
    const found: Painted[] = []
    for (const place of [this.root, this.products, this.aside])
      place.traverse((object) => {
        if (FOLLOWERS.includes(object.name) && isPainted(object)) found.push(object)
      })
    return found
  }

  dispose() {
    this.endFlash?.()
    this.holdings.dispose()
  }

  private paintFollowers() {
    for (const mesh of this.followers()) {
      const own = this.profile.followersKeepAoMap ? mesh.material.aoMap : null
      mesh.material = this.bodyPaint(mesh, own ? { shade: own } : {})
    }
  }

  private tint(mesh: Object3D | undefined, color: string | false) {
    // It wears the body's paint, and nothing else.
    if (!color || !isPainted(mesh) || mesh.name === 'carBody_color') return
    this.saveOriginal(mesh)
    mesh.material.color.set(color)
  }

  private saveOriginal(mesh: Painted) {
    if (!this.temporaryMeshes.includes(mesh.name) || this.own.has(mesh)) return
    this.own.set(mesh, mesh.material)
    mesh.material = mesh.material.clone()
  }
}
