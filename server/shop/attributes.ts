/*
 * Computes the attribute data for a car's interior: viewpoints, parts, sub-parts and the
 * materials, colors and patterns they can take. `attributes` answers one level of that tree per
 * request, while `itemsOf` flattens a whole look into one item per changed sub-part. Both read the
 * constant tables of `./parts`; the body type of the car decides whether the third-row sub-parts
 * are included. The path helpers give the pictures that go with materials and colors. No state is
 * kept between calls.
 */
import { ATTR } from '../../src/net/attributeTypes'
import { type CarRecord, carOf } from './cars'
import {
  type Color,
  colorsOf,
  colorOf,
  type PartMaterial,
  type Look,
  MATERIALS,
  materialOf,
  type Part,
  PARTS,
  type SubPartKey,
  SUB_PARTS,
  type SubPart,
} from './parts'

/** Path of the small picture of a material in a color. */
export const swatchPath = (material: string, color: string) =>
  `uploads/images/cover/swatch/${material}_${color}.jpg`
export const materialPath = (material: string) => `uploads/images/cover/material/${material}.jpg`

export interface View {
  id: number
  title: string
  named: string
}
export const VIEWS = {
  zj: { id: 116, title: '主驾', named: 'zj' },
  hp: { id: 117, title: '后排', named: 'hp' },
  sp: { id: 118, title: '三排', named: 'sp' },
  wx: { id: 119, title: '尾箱', named: 'wx' },
} satisfies Record<string, View>
export type ViewName = keyof typeof VIEWS

/** The three viewpoints of a car, in the order of its tile folders. */
export const viewsOf = (productId: number): ViewName[] =>
  carOf(productId)?.body === 'van' ? ['zj', 'hp', 'sp'] : ['zj', 'hp', 'wx']

/** Id of a car's original interior. Each viewpoint has its own. */
export const interiorId = (productId: number, view: number) => productId * 10 + view + 1

/**
 * Also false when `carOf` finds no car for the record's id, so an unknown car is treated as one
 * without a third row.
 */
export const hasThirdRow = (record: CarRecord) => carOf(record.id)?.body === 'van'
const isThirdRow = (subPart: SubPart) => subPart.named === 'sz' || subPart.named === 'sx'

/** The parts with the sub-parts that this car has. */
export function partsOf(record: CarRecord): Part[] {
  // This is the shared table itself, not a copy, so callers must not change it. The other branch
  // copies each part and keeps it even if no children remain.
  if (hasThirdRow(record)) return PARTS
  return PARTS.map((part) => ({ ...part, children: part.children.filter((child) => !isThirdRow(child)) }))
}
export const subPartsOf = (record: CarRecord) =>
  SUB_PARTS.filter((p) => hasThirdRow(record) || !isThirdRow(p.subPart))

/** Attributes of one changed sub-part, in the format of zones, lists and shares. Each level has an id, a name and a title. */
export interface HueGroupItem {
  type_named: string
  attr_name2: string
  attr_id3: number
  attr_name3: string
  attr_title3: string
  /**
   * Empty when the material is given on level 7 instead.
   */
  attr_id4: number | ''
  attr_name4: string
  attr_title4: string
  attr_id5: number
  attr_name5: string
  attr_title5: string
  /**
   * Empty when the sub-part has no matching pattern.
   */
  attr_id6: number | ''
  attr_name6: string
  attr_title6: string
  /**
   * Filled only for sub-parts whose next level is the texture; level 4 is empty then.
   */
  attr_id7: number | ''
  attr_name7: string
  attr_title7: string
  cover_path5: string
}

/**
 * Throws if the sub-part, material or color is unknown. An unknown pattern does not throw: it
 * leaves level 6 empty, just like no pattern at all.
 */
export function itemOf(key: SubPartKey, partMaterial: PartMaterial): HueGroupItem {
  const entry = SUB_PARTS.find((candidate) => candidate.key === key)
  const material = materialOf(partMaterial.material)
  const color = colorOf(partMaterial.color)
  if (!entry || !material || !color)
    throw new Error(
      `Unknown sub-part, material or color: ${key} ${partMaterial.material} ${partMaterial.color}`,
    )
  const pattern = entry.subPart.patterns?.find((p) => p.named === partMaterial.pattern)
  const isTexture = entry.subPart.next_attr_type_id === ATTR.texture
  const none = { id: '' as const, named: '', title: '' }
  // The material goes into exactly one of two levels: 7 for a texture sub-part, 4 for the rest.
  // The unused level still has its keys, with empty values.
  const level4 = isTexture ? none : material
  const level7 = isTexture ? material : none
  const level6 = pattern ?? none
  return {
    type_named: entry.part.named,
    attr_name2: 'zj',
    attr_id3: entry.subPart.id,
    attr_name3: entry.subPart.named,
    attr_title3: entry.subPart.title,
    attr_id4: level4.id,
    attr_name4: level4.named,
    attr_title4: level4.title,
    attr_id5: color.id,
    attr_name5: color.named,
    attr_title5: color.title,
    attr_id6: level6.id,
    attr_name6: level6.named,
    attr_title6: level6.title,
    attr_id7: level7.id,
    attr_name7: level7.named,
    attr_title7: level7.title,
    cover_path5: swatchPath(material.named, color.named),
  }
}
/**
 * The order follows `SUB_PARTS`, not the order of keys in the look. Sub-parts without an entry are
 * left out, and one invalid entry makes the whole call throw.
 */
export const itemsOf = (look: Look): HueGroupItem[] =>
  SUB_PARTS.flatMap(({ key }) => {
    const partMaterial = look[key]
    return partMaterial ? [itemOf(key, partMaterial)] : []
  })

/**
 * Values come unchecked from a request and pass through `Number`. A missing one becomes NaN, which
 * equals no id and so matches nothing.
 */
interface AttrRequest {
  product_id?: unknown
  need_attr_type?: unknown
  type_id?: unknown
  current_id?: unknown
  is_color_series?: unknown
}
export interface AttrResponse {
  data: Record<string, unknown>[]
  group?: { attr_group_title: string; child: Record<string, unknown>[] }[]
  attr_type_id: number
  attr_type_title: string
}

export const LEVELS: Record<number, string> = {
  [ATTR.part]: '部位',
  [ATTR.material]: '材质',
  [ATTR.color]: '颜色',
  [ATTR.pattern]: '图案',
  [ATTR.texture]: '纹理',
}
const level = (id: number, data: Record<string, unknown>[]): AttrResponse => ({
  data,
  attr_type_id: id,
  attr_type_title: LEVELS[id] ?? '',
})

/**
 * Returns one level of the attribute tree: the sub-parts of a part, the materials of a sub-part or the color systems of a
 * material. A sub-part with patterns has one more level: its id returns the patterns, and a pattern's id the materials.
 */
export function attributes(request: AttrRequest): AttrResponse {
  const product = carOf(Number(request.product_id))
  const attrType = Number(request.need_attr_type)
  const current = Number(request.current_id)
  const part = product && partsOf(product.record).find((p) => p.id === Number(request.type_id))
  // An unknown car or part gives an empty level, not an error. Because the lookup goes through
  // `partsOf`, later steps see only sub-parts that this car has.
  if (!part) return level(attrType, [])

  if (attrType === ATTR.part) {
    const children = part.children.map(({ id, named, title, next_attr_type_id }) => ({
      id,
      named,
      title,
      next_attr_type_id,
      attr_type_id: ATTR.part,
    }))
    // Titles keep the order of their first appearance, and children without a group add none:
    // groups a, b, none, a give a, b.
    const titles = [...new Set(part.children.flatMap((child) => child.group ?? []))]
    // `children` was mapped one to one from `part.children`, so the same index finds the group of
    // each child. Filtering either list before this point would break that.
    const group = titles.map((title) => ({
      attr_group_title: title,
      child: children.filter((_, i) => part.children[i]?.group === title),
    }))
    return { ...level(3, children), group }
  }

  // At this level `current_id` is the id of a material. For two systems with 3 and 4 colors,
  // `is_color_series` 1 returns the 2 systems with their colors nested; other values return one
  // flat list of 7 colors.
  if (attrType === ATTR.color) {
    const systems = systemsIn(current)
    return level(
      ATTR.color,
      Number(request.is_color_series) === 1 ? systems : systems.flatMap(({ data }) => data),
    )
  }

  // From here on, `current_id` is the id of a sub-part or of a pattern. Say sub-part 5 has the
  // patterns 51 and 52: 5 returns the two patterns, whatever level was requested, and 51 matches
  // no sub-part and goes on to the search below.
  const requested = part.children.find((child) => child.id === current)
  if (requested?.patterns)
    return level(
      ATTR.pattern,
      requested.patterns.map(({ id, named, title }) => ({
        id,
        named,
        title,
        attr_type_id: ATTR.pattern,
        cover_path: materialPath(named),
      })),
    )
  // Finds the sub-part that owns the pattern, so 51 leads back to sub-part 5 and its materials.
  // Sub-part ids are tried first, so a pattern must not share its id with a sub-part of the same
  // part.
  const subPart =
    requested ?? part.children.find((child) => child.patterns?.some((pattern) => pattern.id === current))
  // The level comes from the sub-part, so it may be material or texture regardless of the request.
  // If no sub-part was found, the requested level is returned empty.
  return level(
    subPart?.next_attr_type_id ?? attrType,
    (subPart?.materials ?? []).flatMap((named) => {
      const material = materialOf(named)
      // A name without an entry in the material table is skipped.
      if (!material) return []
      const { id, title } = material
      return { id, named, title, attr_type_id: subPart!.next_attr_type_id, cover_path: materialPath(named) }
    }),
  )
}

/**
 * An unknown material gives an empty list. The first color of each system supplies its cover, so
 * every system needs at least one color; an empty one would throw here.
 */
const systemsIn = (materialId: number) => {
  const material = MATERIALS.find((entry) => entry.id === materialId)
  return (material ? colorsOf(material) : []).map((s) => ({
    id: s.id,
    title: s.title,
    cover_path: swatchPath(material!.named, s.colors[0]!.named),
    data: s.colors.map((color) => colorRecord(material!.named, color, s.id)),
  }))
}
/** Response with the color systems of a material. */
export const colorSystems = (id: number): AttrResponse => level(ATTR.color, systemsIn(id))

/**
 * Each color carries the id of its system, so the flat list still shows where a color belongs.
 */
const colorRecord = (material: string, { id, named, title }: Color, color_series_id: number) => ({
  id,
  named,
  title,
  cover_path: swatchPath(material, named),
  attr_type_id: ATTR.color,
  color_series_id,
})
