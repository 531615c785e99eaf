import { layerNameParts, layerName } from '@/features/editor2d/layerName'
import { cdnAddress } from '@/net/address'
import { ATTR } from '@/net/attributeTypes'
import { folders } from '@/net/folders'
import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import type { CoverProduct } from './products'
import type { SchemeChoice, Plan, Shape } from '@/features/editor2d/types'
import type { CoverColor } from './types'

/** A part with its applied color. For seats it stands for the part in both rows, which always have the same color. */
export interface EditedCoverPart {
  choice: SchemeChoice
  /** Address of its image, or `NO_LAYER`. */
  layer: string
  back?: { choice: SchemeChoice; layer: string }
  /** Colors to choose from. Empty until the part is opened. */
  colors: CoverColor[]
  /** Index of the marked color, or -1. */
  color: number
  /** The color that staff chose in place of the scheme's. */
  picked?: CoverColor
}

/** Creates the parts of a scheme, in the order of their layers. Lists use the same order. */
export function createParts(product: CoverProduct, shape: Shape, group: SchemeChoice[]): EditedCoverPart[] {
  const ordered = (row: SchemeChoice[]) => {
    const { first, last = [], others } = product.partOrder
    const named = (part: string) => row.filter(({ attr_name3 }) => attr_name3 === part)
    const rest = new Set(row.map(({ attr_name3 = '' }) => attr_name3))
    for (const part of [...first, ...last]) rest.delete(part)
    return [
      ...first.flatMap(named),
      ...(others ? [...rest].map((part) => named(part)[0]!) : []),
      ...last.flatMap(named),
    ]
  }
  const rowOf = (view: string) => ordered(group.filter(({ attr_name2 }) => attr_name2 === view))
  const back = product.hasRows ? rowOf('hp') : []
  const start = `${folders.product(shape.id)}${product.line}-`
  /** File names can contain any characters, so the part after the folder is encoded. */
  const layerOf = ({ image_path: path }: SchemeChoice) =>
    path
      ? cdnAddress(path.startsWith(start) ? start + encodeURIComponent(path.slice(start.length)) : path)
      : NO_LAYER
  return (product.hasRows ? rowOf('qp') : ordered(group)).map((choice, index) => {
    const backRow = back[index]
    return {
      choice,
      layer: layerOf(choice),
      ...(backRow && { back: { choice: backRow, layer: layerOf(backRow) } }),
      colors: [],
      color: -1,
    }
  })
}

/** Addresses of a part's images in another color: for seats the front row, then the back row. */
export function layersInColor(
  product: CoverProduct,
  shape: Shape,
  plan: Plan,
  { choice, back }: EditedCoverPart,
  color: CoverColor,
): string[] {
  const { [ATTR.part]: part, [ATTR.material]: material } = layerNameParts(choice)
  const slugs = [product.line, shape.named, plan.named]
  return [choice, ...(back ? [back.choice] : [])].map(({ attr_name2: view }) => {
    const chosen = {
      [ATTR.view]: view,
      [ATTR.part]: part,
      [ATTR.material]: material,
      [ATTR.color]: color.named,
    }
    return cdnAddress(folders.product(shape.id) + layerName(slugs, chosen, { encode: true, suffix: '.png' }))
  })
}

/** The part's entry in a list, with its current color. */
export const toListEntry = ({ choice, picked }: EditedCoverPart): SchemeChoice =>
  picked
    ? { ...choice, attr_title5: picked.title, attr_name5: picked.named, attr_id5: picked.id }
    : { ...choice }
