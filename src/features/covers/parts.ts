import { layerChoice, layerName } from '@/features/editor2d/layerName'
import { cdnAddress } from '@/net/address'
import { ATTR } from '@/net/attributeTypes'
import { folders } from '@/net/folders'
import type { CoverProduct } from './products'
import type { SchemeChoice, Plan, Shape } from '@/features/editor2d/types'
import type { CoverColor } from './types'

/** A part while it is being dressed. Seats have it in both rows, which wear the same. */
export interface EditedCoverPart {
  choice: SchemeChoice
  /** Address of its picture, or `NO_LAYER`. */
  layer: string
  back?: { choice: SchemeChoice; layer: string }
  /** What is on offer, once the part was opened. */
  colors: CoverColor[]
  /** The colour that staff see marked. */
  color: number
  /** The colour that staff have picked, in place of the scheme's. */
  picked?: CoverColor
}

/** The scheme's parts in the order in which they are stacked and listed. */
export function partsOf(product: CoverProduct, shape: Shape, group: SchemeChoice[]): EditedCoverPart[] {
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
  /** What follows the product's folder may hold any text. */
  const layerOf = ({ image_path }: SchemeChoice) =>
    cdnAddress(
      image_path.startsWith(start) ? start + encodeURIComponent(image_path.slice(start.length)) : image_path,
    )
  return (product.hasRows ? rowOf('qp') : ordered(group)).map((choice, index) => {
    const behind = back[index]
    return {
      choice,
      layer: layerOf(choice),
      ...(behind && { back: { choice: behind, layer: layerOf(behind) } }),
      colors: [],
      color: -1,
    }
  })
}

/** Where the CDN keeps a part in another colour: for seats in both rows, the front one first. */
export function layersIn(
  product: CoverProduct,
  shape: Shape,
  plan: Plan,
  { choice, back }: EditedCoverPart,
  color: CoverColor,
): string[] {
  const { [ATTR.part]: part, [ATTR.material]: material } = layerChoice(choice)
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

/** The part as a list names it: with the colour that it wears now. */
export const listed = ({ choice, picked }: EditedCoverPart): SchemeChoice =>
  picked
    ? { ...choice, attr_title5: picked.title, attr_name5: picked.named, attr_id5: picked.id }
    : { ...choice }
