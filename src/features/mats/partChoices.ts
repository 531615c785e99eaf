import { selectedItem } from '@/editor/cascade'
import { ATTR, type AttrLevel } from '@/net/attributeTypes'
import type { MatEdition } from './editions'
import type { MatLook, MatPart } from './look'
import type { MatChoice, MatOption } from './types'

/** Slugs of the option "none", which removes the part. */
const NONE_OPTIONS: Record<string, string> = { pk: 'mrys', gb: 'mrcaizhi' }
export const isNoneOption = ({ named }: MatPart, option: MatOption | undefined) =>
  !!option && NONE_OPTIONS[named] === option.named

/** Moves the scheme's option to the start of a list. The others keep the server's order. */
export function schemeChoiceFirst(list: MatOption[], schemeChoice: number | undefined) {
  const first = list.find(({ id }) => id === schemeChoice)
  return {
    list: first ? [first, ...list.filter((entry) => entry !== first)] : list,
    hasSchemeChoice: !!first,
  }
}

/** Field of a scheme's part that contains its option: the pattern of inlays, or else the texture or material. */
export const optionField = ({ bottom }: Pick<MatEdition, 'bottom'>, { named }: MatPart) => {
  if (named === 'pk') return 'attr_id6'
  return named === 'dc' && bottom === 'texture' ? 'attr_id7' : 'attr_id4'
}

/**
 * Id of the option that the shop's price of a part belongs to. Until the part is opened, it is the scheme's option.
 * Undefined for flat mats, and for parts that aren't in the list.
 */
export const pricedOptionId = (
  edition: Pick<MatEdition, 'bottom'>,
  { mode }: Pick<MatLook, 'mode'>,
  part: MatPart,
) =>
  mode === '360' && part.listEntry
    ? (selectedItem(part.applied.option)?.id ?? part.listEntry[optionField(edition, part)])
    : undefined

const levelFields = (number: AttrLevel, { id, named, title }: MatOption) => ({
  [`attr_id${number}`]: id,
  [`attr_name${number}`]: named,
  [`attr_title${number}`]: title,
})

/**
 * The part's entry in lists and price requests, with the chosen color. Flat mats keep the scheme's other attributes.
 */
export function toListEntry(
  { edition, mode }: Pick<MatLook, 'mode'> & { edition: Pick<MatEdition, 'generation'> },
  part: MatPart,
  color: MatOption,
): MatChoice {
  const isShaped = mode === '360'
  const option = isShaped ? selectedItem(part.path.option) : undefined
  const texture = isShaped ? selectedItem(part.path.texture) : undefined
  return {
    ...(part.listEntry ??
      part.schemeChoice ?? {
        attr_id3: Number(part.attr_id),
        attr_name3: part.named,
        attr_title3: part.title,
      }),
    ...(option && levelFields(texture ? ATTR.material : (part.level ?? ATTR.material), option)),
    ...(texture && levelFields(ATTR.texture, texture)),
    ...levelFields(ATTR.color, color),
    ...(edition.generation === 1 && { price: (texture ?? option)?.price ?? '' }),
  }
}

/** True if the part still has the options of the scheme. */
export const matchesScheme = ({ schemeChoice, listEntry }: MatPart) =>
  (['attr_id4', 'attr_id5', 'attr_id6', 'attr_id7'] as const).every(
    (id) => listEntry?.[id] === schemeChoice?.[id],
  )

/** Parts that are included in the reference price. */
const PRICED_PARTS = ['dc', 'mc', 'dcpk', 'gb']
export const priceParams = (list: MatChoice[]) => ({
  category: 1,
  type_id: 2,
  attrs: JSON.stringify(
    list
      .filter(({ attr_name3 = '' }) => PRICED_PARTS.includes(attr_name3))
      .map(({ attr_id3, attr_id6, attr_id4, attr_id7 }) => ({ attr_id3, attr_id6, attr_id4, attr_id7 })),
  ),
})
