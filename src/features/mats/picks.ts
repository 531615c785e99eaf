import { chosenOf } from '@/editor/cascade'
import { ATTR, type AttrLevel } from '@/net/attributeTypes'
import type { MatEdition } from './editions'
import type { MatLook, MatPart } from './look'
import type { MatChoice, MatOption } from './types'

/** Options that stand for having none of the part. */
const NOTHING: Record<string, string> = { pk: 'mrys', gb: 'mrcaizhi' }
export const isNothing = ({ named }: MatPart, option: MatOption | undefined) =>
  !!option && NOTHING[named] === option.named

/** The scheme's own value stands first in a list; the others keep the server's order. */
export function schemeChoiceFirst(list: MatOption[], schemeChoice: number | undefined) {
  const first = list.find(({ id }) => id === schemeChoice)
  return { list: first ? [first, ...list.filter((entry) => entry !== first)] : list, hasOwn: !!first }
}

const level = (number: AttrLevel, { id, named, title }: MatOption) => ({
  [`attr_id${number}`]: id,
  [`attr_name${number}`]: named,
  [`attr_title${number}`]: title,
})

/** The part's entry in list and price, once it wears a colour. Flat mats keep what the scheme has besides. */
export function toListEntry(
  { edition, mode }: Pick<MatLook, 'mode'> & { edition: Pick<MatEdition, 'generation'> },
  part: MatPart,
  color: MatOption,
): MatChoice {
  const isShaped = mode === '360'
  const option = isShaped ? chosenOf(part.path.option) : undefined
  const texture = isShaped ? chosenOf(part.path.texture) : undefined
  return {
    ...(part.listEntry ??
      part.schemeChoice ?? {
        attr_id3: Number(part.attr_id),
        attr_name3: part.named,
        attr_title3: part.title,
      }),
    ...(option && level(texture ? ATTR.material : (part.level ?? ATTR.material), option)),
    ...(texture && level(ATTR.texture, texture)),
    ...level(ATTR.color, color),
    ...(edition.generation === 1 && { price: (texture ?? option)?.price ?? '' }),
  }
}

/** The part is what the scheme has for it. */
export const isAsPlanned = ({ schemeChoice, listEntry }: MatPart) =>
  (['attr_id4', 'attr_id5', 'attr_id6', 'attr_id7'] as const).every(
    (id) => listEntry?.[id] === schemeChoice?.[id],
  )

/** What the reference price of a look counts. */
const COUNTED = ['dc', 'mc', 'dcpk', 'gb']
export const priceParams = (list: MatChoice[]) => ({
  category: 1,
  type_id: 2,
  attrs: JSON.stringify(
    list
      .filter(({ attr_name3 = '' }) => COUNTED.includes(attr_name3))
      .map(({ attr_id3, attr_id6, attr_id4, attr_id7 }) => ({ attr_id3, attr_id6, attr_id4, attr_id7 })),
  ),
})
