import { type CarRecord, carOf } from './cars'
import {
  type Colour,
  coloursOf,
  colourOf,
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

/** Paths of the small pictures that the sample CDN draws for materials and colours. */
export const swatchPath = (material: string, colour: string) =>
  `uploads/images/cover/swatch/${material}_${colour}.jpg`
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

/** Ids of bare interiors: one for each viewpoint. */
export const interiorId = (productId: number, view: number) => productId * 10 + view + 1

export const hasThirdRow = (record: CarRecord) => carOf(record.id)?.body === 'van'
const isThirdRow = (subPart: SubPart) => subPart.named === 'sz' || subPart.named === 'sx'

/** Parts with those sub-parts that this car has. */
export function partsOf(record: CarRecord): Part[] {
  if (hasThirdRow(record)) return PARTS
  return PARTS.map((part) => ({ ...part, children: part.children.filter((child) => !isThirdRow(child)) }))
}
export const subPartsOf = (record: CarRecord) =>
  SUB_PARTS.filter((p) => hasThirdRow(record) || !isThirdRow(p.subPart))

/** One dressed sub-part as zones, lists and shares name it: each attribute level with id, slug and title. */
export interface HueGroupItem {
  type_named: string
  attr_name2: string
  attr_id3: number
  attr_name3: string
  attr_title3: string
  attr_id4: number | ''
  attr_name4: string
  attr_title4: string
  attr_id5: number
  attr_name5: string
  attr_title5: string
  attr_id6: number | ''
  attr_name6: string
  attr_title6: string
  attr_id7: number | ''
  attr_name7: string
  attr_title7: string
  cover_path5: string
}

export function itemOf(key: SubPartKey, cover: PartMaterial): HueGroupItem {
  const piece = SUB_PARTS.find((p) => p.key === key)
  const material = materialOf(cover.material)
  const colour = colourOf(cover.colour)
  if (!piece || !material || !colour)
    throw new Error(`No such cover: ${key} ${cover.material} ${cover.colour}`)
  const pattern = piece.subPart.patterns?.find((p) => p.named === cover.pattern)
  const isTexture = piece.subPart.next_attr_type_id === 7
  const none = { id: '' as const, named: '', title: '' }
  const four = isTexture ? none : material
  const seven = isTexture ? material : none
  const six = pattern ?? none
  return {
    type_named: piece.part.named,
    attr_name2: 'zj',
    attr_id3: piece.subPart.id,
    attr_name3: piece.subPart.named,
    attr_title3: piece.subPart.title,
    attr_id4: four.id,
    attr_name4: four.named,
    attr_title4: four.title,
    attr_id5: colour.id,
    attr_name5: colour.named,
    attr_title5: colour.title,
    attr_id6: six.id,
    attr_name6: six.named,
    attr_title6: six.title,
    attr_id7: seven.id,
    attr_name7: seven.named,
    attr_title7: seven.title,
    cover_path5: swatchPath(material.named, colour.named),
  }
}
export const itemsOf = (look: Look): HueGroupItem[] =>
  SUB_PARTS.flatMap(({ key }) => {
    const cover = look[key]
    return cover ? [itemOf(key, cover)] : []
  })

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

export const LEVELS: Record<number, string> = { 3: '部位', 4: '材质', 5: '颜色', 6: '图案', 7: '纹理' }
const level = (id: number, data: Record<string, unknown>[]): AttrResponse => ({
  data,
  attr_type_id: id,
  attr_type_title: LEVELS[id] ?? '',
})

/**
 * The attribute tree, one level for each request: sub-parts of a part, materials of a sub-part, colour systems of a
 * material. A sub-part with patterns answers these first; asked again with a pattern it answers the materials.
 */
export function attributes(request: AttrRequest): AttrResponse {
  const product = carOf(Number(request.product_id))
  const wanted = Number(request.need_attr_type)
  const current = Number(request.current_id)
  const part = product && partsOf(product.record).find((p) => p.id === Number(request.type_id))
  if (!part) return level(wanted, [])

  if (wanted === 3) {
    const children = part.children.map(({ id, named, title, next_attr_type_id }) => ({
      id,
      named,
      title,
      next_attr_type_id,
      attr_type_id: 3,
    }))
    const titles = [...new Set(part.children.flatMap((child) => child.group ?? []))]
    const group = titles.map((title) => ({
      attr_group_title: title,
      child: children.filter((_, i) => part.children[i]?.group === title),
    }))
    return { ...level(3, children), group }
  }

  if (wanted === 5) {
    const systems = systemsIn(current)
    return level(5, Number(request.is_color_series) === 1 ? systems : systems.flatMap(({ data }) => data))
  }

  const asked = part.children.find((child) => child.id === current)
  if (asked?.patterns)
    return level(
      6,
      asked.patterns.map(({ id, named, title }) => ({
        id,
        named,
        title,
        attr_type_id: 6,
        cover_path: materialPath(named),
      })),
    )
  const subPart =
    asked ?? part.children.find((child) => child.patterns?.some((pattern) => pattern.id === current))
  return level(
    subPart?.next_attr_type_id ?? wanted,
    (subPart?.materials ?? []).flatMap((named) => {
      const material = materialOf(named)
      if (!material) return []
      const { id, title } = material
      return { id, named, title, attr_type_id: subPart!.next_attr_type_id, cover_path: materialPath(named) }
    }),
  )
}

const systemsIn = (materialId: number) => {
  const material = MATERIALS.find((entry) => entry.id === materialId)
  return (material ? coloursOf(material) : []).map((s) => ({
    id: s.id,
    title: s.title,
    cover_path: swatchPath(material!.named, s.colours[0]!.named),
    data: s.colours.map((colour) => colourRecord(material!.named, colour, s.id)),
  }))
}
/** The colours in which a material is dyed. */
export const colourSystems = (id: number): AttrResponse => level(5, systemsIn(id))

const colourRecord = (material: string, { id, named, title }: Colour, color_series_id: number) => ({
  id,
  named,
  title,
  cover_path: swatchPath(material, named),
  attr_type_id: 5,
  color_series_id,
})
