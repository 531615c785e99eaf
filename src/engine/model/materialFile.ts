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
import { decodeImage } from './files'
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
/** Textures in sRGB. `aoMap` is one of them, because the material files were adjusted by eye that way. */
const COLOR_SLOTS: readonly Slot[] = ['map', 'envMap', 'emissiveMap', 'aoMap']
/** Properties that identify a material, so they aren't copied. */
const NOT_COPIED = ['id', 'uuid', 'type', 'name', 'version', 'needsUpdate']

/** Converts a color of a material file to "#rrggbb". It may be a number, or text with or without "#". */
export const colorOf = (value: number | string) =>
  typeof value === 'number'
    ? `#${value.toString(16).padStart(6, '0')}`
    : value.includes('#')
      ? value
      : `#${value}`

const isTrue = (value: unknown) => !!value && value !== '0' && value !== 'false'

/**
 * Converts a value of a material file to the type of the material's current value. Numbers may be written as text, booleans
 * as text or as 0 and 1. Returns undefined if the value doesn't fit.
 */
function convertTo(current: unknown, value: unknown) {
  if (typeof current === 'boolean') return isTrue(value)
  if (typeof current === 'string') return String(value)
  const isNumber =
    typeof current === 'number' && String(value).trim() !== '' && Number.isFinite(Number(value))
  return isNumber ? Number(value) : undefined
}

/** Returns the ambient occlusion map for a mesh: with the second set of texture coordinates if the mesh has one. */
export function aoMapFor(mesh: Mesh, aoMap: Texture | null): Texture | null {
  const channel = mesh.geometry.hasAttribute('uv1') ? 1 : 0
  if (!aoMap || aoMap.channel === channel) return aoMap
  const copy = aoMap.clone()
  copy.channel = channel
  return copy
}

/** Creates the materials that a material file describes. */
export class MaterialFile {
  private readonly pictures = new Map<string, Promise<TextureSource<ImageBitmap> | null>>()
  private readonly missing = new Set<string>()

  constructor(
    private readonly json: MaterialJson,
    private readonly signal: AbortSignal,
    /** The reflections of the scene. */
    private readonly environment: Texture | null,
  ) {}

  /** Applies the materials to a model. Nodes without an entry, and the mesh named `keep`, keep their material. */
  async applyMaterials(root: Object3D, { keep }: { keep?: string } = {}) {
    const child = (parent: Object3D, name = '') => parent.children.find((one) => one.name === name)
    const pending: Promise<void>[] = []
    const visit = (node: Object3D | undefined, entry: NodeEntry, depth: number) => {
      if (!node) return
      if (entry.children?.length && depth < 3)
        for (const childEntry of entry.children) visit(child(node, childEntry.name), childEntry, depth + 1)
      else pending.push(this.applyToNode(node, entry, keep))
    }
    for (const [name, entry] of Object.entries(this.json.data ?? {})) visit(child(root, name), entry, 1)
    await Promise.all(pending)
    this.signal.throwIfAborted()
  }

  /** Creates the material of a wrap film for a part. It is white, because the color is applied later. */
  async wrapMaterialFor(mesh: Mesh): Promise<MeshPhysicalMaterial> {
    const entry = (this.json.data?.[mesh.name] ?? this.json.data?.carBody)?.material
    if (!entry) throw new Error(`The material file has no material for ${mesh.name}`)
    const { color: _, emissive: __, ...properties } = entry
    return this.createMaterial(mesh, properties, '#ffffff')
  }

  /** Ids of the pictures that failed to load, each followed by a comma. Empty if none is missing. */
  get missingPictures() {
    return [...this.missing].map((id) => `${id},`).join('')
  }

  private async applyToNode(node: Object3D, { material, visible }: NodeEntry, keep?: string) {
    if (node instanceof Mesh && material && node.name !== keep)
      node.material = await this.createMaterial(node, material, (node.material as MeshPhysicalMaterial).color)
    node.visible = isTrue(visible ?? true)
  }

  private async createMaterial(mesh: Mesh, entry: MaterialEntry, color: ColorRepresentation) {
    // three.js ignores `envMapIntensity` if a material takes the reflections from the scene.
    const material = new MeshPhysicalMaterial({ color, envMap: this.environment })
    const properties = material as unknown as Record<string, unknown>
    for (const [name, value] of Object.entries(entry)) {
      if (!(name in material) || isSlot(name) || NOT_COPIED.includes(name)) continue
      // This includes null.
      if (typeof value === 'object') continue
      const current = properties[name]
      if (current instanceof Color) current.set(colorOf(value as number | string))
      else {
        const converted = convertTo(current, value)
        if (converted !== undefined) properties[name] = converted
      }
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
      if (COLOR_SLOTS.includes(slot)) texture.colorSpace = SRGBColorSpace
      if (slot === 'map' || slot === 'normalMap') {
        texture.wrapS = texture.wrapT = RepeatWrapping
        const { mapRepeatX, mapRepeatY, normalRepeatX, normalRepeatY } = entry
        if (slot === 'map') texture.repeat.set(Number(mapRepeatX) || 1, Number(mapRepeatY) || 1)
        else texture.repeat.set(Number(normalRepeatX) || 1, Number(normalRepeatY) || 1)
      }
      texture.needsUpdate = true
      material[slot] = slot === 'aoMap' ? aoMapFor(mesh, texture) : texture
    })
    await Promise.all(slots)
    return material
  }

  /** Loads a picture once, because several materials often share it. Returns null if it fails to load. */
  private picture(id: string): Promise<TextureSource<ImageBitmap> | null> {
    const cached = this.pictures.get(id)
    if (cached) return cached
    const load = async () => {
      try {
        const address = this.json.imgs?.[id]
        if (!address) throw new Error(`The material file has no picture ${id}`)
        return new TextureSource(await decodeImage(await fetchFile(address, { signal: this.signal })))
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
