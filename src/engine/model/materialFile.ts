import {
  Color,
  Mesh,
  MeshPhysicalMaterial,
  RepeatWrapping,
  SRGBColorSpace,
  Texture,
  TextureSource,
  type ColorRepresentation,
  type Object3D,
} from 'three'
import { fetchFile } from '../core/pictures'
import { decode } from './files'
import type { MaterialEntry, MaterialJson, NodeEntry } from './types'

const SLOTS = [
  'alphaMap',
  'aoMap',
  'bumpMap',
  'displacementMap',
  'emissiveMap',
  'envMap',
  'lightMap',
  'map',
  'metalnessMap',
  'normalMap',
  'roughnessMap',
] as const
type Slot = (typeof SLOTS)[number]
const isSlot = (name: string): name is Slot => (SLOTS as readonly string[]).includes(name)
/** Shadows too: the files were made by eye for it. */
const COLOURED: readonly Slot[] = ['map', 'envMap', 'emissiveMap', 'aoMap']
/** What tells one material from another isn't a property to copy. */
const OWN = ['id', 'uuid', 'type', 'name', 'version', 'needsUpdate']

/** Colours come as text or as the number that the text stands for. */
export const colorOf = (value: number | string) =>
  typeof value === 'number'
    ? `#${value.toString(16).padStart(6, '0')}`
    : value.includes('#')
      ? value
      : `#${value}`

/** Shadows are painted on a map of their own where a mesh has one. */
export function aoMapFor(mesh: Mesh, shade: Texture | null): Texture | null {
  const channel = mesh.geometry.hasAttribute('uv1') ? 1 : 0
  if (!shade || shade.channel === channel) return shade
  const own = shade.clone()
  own.channel = channel
  return own
}

/** Makes the surfaces of one material file. */
export class MaterialFile {
  private readonly pictures = new Map<string, Promise<TextureSource<ImageBitmap> | null>>()
  private readonly missing = new Set<string>()

  constructor(
    private readonly json: MaterialJson,
    private readonly signal: AbortSignal,
  ) {}

  /** Dresses a model. Settles when every entry has: those without a node, and nodes without an entry, change nothing. */
  async applyMaterials(root: Object3D, { keep }: { keep?: string } = {}) {
    const child = (parent: Object3D, name = '') => parent.children.find((one) => one.name === name)
    const jobs: Promise<void>[] = []
    const visit = (node: Object3D | undefined, entry: NodeEntry, depth: number) => {
      if (!node) return
      if (entry.children?.length && depth < 3)
        for (const inner of entry.children) visit(child(node, inner.name), inner, depth + 1)
      else jobs.push(this.dressNode(node, entry, keep))
    }
    for (const [name, entry] of Object.entries(this.json.data ?? {})) visit(child(root, name), entry, 1)
    await Promise.all(jobs)
    this.signal.throwIfAborted()
  }

  /** The surface that a wrap gives a part; its colour is painted afterwards. */
  async wrapFor(mesh: Mesh): Promise<MeshPhysicalMaterial> {
    const entry = (this.json.data?.[mesh.name] ?? this.json.data?.carBody)?.material
    if (!entry) throw new Error(`no surface for ${mesh.name}`)
    const { color: _, emissive: __, ...surface } = entry
    return this.surface(mesh, surface, '#ffffff')
  }

  /** The pictures that couldn't be loaded, each followed by a comma; '' when none is missing. */
  get failures() {
    return [...this.missing].map((id) => `${id},`).join('')
  }

  private async dressNode(node: Object3D, { material, visible = true }: NodeEntry, keep?: string) {
    if (node instanceof Mesh && material && node.name !== keep)
      node.material = await this.surface(node, material, (node.material as MeshPhysicalMaterial).color)
    node.visible = visible
  }

  private async surface(mesh: Mesh, entry: MaterialEntry, color: ColorRepresentation) {
    const surface = new MeshPhysicalMaterial({ color })
    const properties = surface as unknown as Record<string, unknown>
    for (const [name, value] of Object.entries(entry)) {
      if (!(name in surface) || isSlot(name) || OWN.includes(name)) continue
      const own = properties[name]
      if (own instanceof Color) own.set(colorOf(value as number | string))
      else if (typeof own === typeof value && typeof value !== 'object') properties[name] = value
    }
    const slots = Object.entries(entry.userData ?? {}).map(async ([key, id]) => {
      const slot = key.replace(/_img_id$/, '')
      if (!isSlot(slot) || slot === key) return
      const source = await this.picture(String(id))
      if (!source) return
      const texture = new Texture()
      texture.source = source
      texture.flipY = false
      texture.anisotropy = 8
      if (COLOURED.includes(slot)) texture.colorSpace = SRGBColorSpace
      if (slot === 'map' || slot === 'normalMap') {
        texture.wrapS = texture.wrapT = RepeatWrapping
        const { mapRepeatX, mapRepeatY, normalRepeatX, normalRepeatY } = entry
        if (slot === 'map') texture.repeat.set(mapRepeatX || 1, mapRepeatY || 1)
        else texture.repeat.set(normalRepeatX || 1, normalRepeatY || 1)
      }
      texture.needsUpdate = true
      surface[slot] = slot === 'aoMap' ? aoMapFor(mesh, texture) : texture
    })
    await Promise.all(slots)
    return surface
  }

  /** Several surfaces often show one picture: it is decoded and kept once. */
  private picture(id: string): Promise<TextureSource<ImageBitmap> | null> {
    const known = this.pictures.get(id)
    if (known) return known
    const load = async () => {
      try {
        const address = this.json.imgs?.[id]
        if (!address) throw new Error(`no picture ${id}`)
        return new TextureSource(await decode(await fetchFile(address, { signal: this.signal })))
      } catch {
        this.missing.add(id)
        return null
      }
    }
    const picture = load()
    this.pictures.set(id, picture)
    return picture
  }
}
