/*
 * Builds the parameters for requesting a part's lists of materials, patterns, textures and colors.
 * The option list depends only on the part and the scheme. Textures and colors also read the
 * selected entries from `part.path`, so the caller must pass a part whose path already holds the
 * levels above. Flat mats skip those levels and take their ids from the scheme alone.
 */
import { selectedItem } from '@/editor/cascade'
import type { RequestParams } from '@/net/apiTypes'
import { ATTR } from '@/net/attributeTypes'
import type { MatEdition } from './editions'
import type { MatPart } from './look'
import type { MatCar, MatPlan } from './types'

type OptionParams = RequestParams<'getFootAttrs'>

/** Id of the default texture. All parts except the bottom have it. */
const PLAIN_TEXTURE_ID = 231

export interface MatSelection {
  edition: Pick<MatEdition, 'bottom' | 'pattern' | 'inlayFromBottom'>
  car: MatCar
  plan: MatPlan
  parts: MatPart[]
}

/**
 * Gives the scheme's bottom, not the one applied since. Without it, the view and the other ids
 * taken from it are undefined.
 */
const bottomOf = (parts: MatPart[]) => parts.find(({ named }) => named === 'dc')?.schemeChoice
const commonParams = ({ car, plan, parts }: MatSelection, { attr_id }: MatPart): OptionParams => ({
  plan_id: plan.id,
  product_id: car.id,
  view: bottomOf(parts)?.attr_id2,
  body: attr_id,
})
/** The pattern parameter. Editions that choose the bottom by its texture alone don't send it here. */
const patternParams = ({ edition: { bottom, pattern } }: MatSelection, part: MatPart): OptionParams =>
  bottom === 'texture' ? {} : { [pattern.key]: part.schemeChoice?.attr_id6 ?? pattern.otherwise }

/** Parameters for the materials or patterns of a part. If the bottom is chosen by texture alone, for its textures. */
export function optionParams(deps: MatSelection, part: MatPart): OptionParams {
  const { edition, parts } = deps
  const { schemeChoice, named, attr_id } = part
  const params = { ...commonParams(deps, part), current_id: attr_id }
  if (named === 'dc' && edition.bottom === 'texture')
    return {
      ...params,
      current_id: schemeChoice?.attr_id6,
      need_attr_type: ATTR.texture,
      [edition.pattern.key]: schemeChoice?.attr_id6,
      material: schemeChoice?.attr_id4,
    }
  // These patterns depend on the bottom's material, which is sent as both `current_id` and
  // `material`. No pattern parameter goes along.
  if (named === 'pk' && edition.inlayFromBottom) {
    const material = bottomOf(parts)?.attr_id4
    return { ...params, current_id: material, need_attr_type: ATTR.pattern, material }
  }
  return {
    ...params,
    need_attr_type: named === 'pk' ? ATTR.pattern : ATTR.material,
    ...patternParams(deps, part),
    ...(named === 'dc' && { texture: schemeChoice?.attr_id7 }),
  }
}

/** Parameters for the bottom's textures in the chosen material. */
export function textureParams(deps: MatSelection, part: MatPart): OptionParams {
  const material = selectedItem(part.path.option)?.id
  return {
    ...commonParams(deps, part),
    current_id: material,
    need_attr_type: ATTR.texture,
    [deps.edition.pattern.key]: part.schemeChoice?.attr_id6,
    material,
  }
}

export function colorParams(deps: MatSelection, part: MatPart): OptionParams {
  const { edition, parts } = deps
  const { schemeChoice, named } = part
  const optionId = selectedItem(part.path.option)?.id
  // Each case spreads these first and then overwrites keys, so the order matters. `current_id` is
  // the scheme's texture, or the selected option if the scheme has none for the part.
  const params = {
    ...commonParams(deps, part),
    current_id: schemeChoice?.attr_id7 ?? optionId,
    need_attr_type: ATTR.color,
    ...patternParams(deps, part),
  }
  const { key } = edition.pattern
  switch (named) {
    case 'dc': {
      const isByTexture = edition.bottom === 'texture'
      // The option is a texture in one kind of edition and a material in the other. Option 12 with
      // scheme material 5 sends texture 12 and material 5; in the other kind, option 5 with
      // texture 12 sends the same pair.
      const texture = isByTexture ? optionId : selectedItem(part.path.texture)?.id
      const material = isByTexture ? schemeChoice?.attr_id4 : optionId
      return { ...params, current_id: texture, [key]: schemeChoice?.attr_id6, material, texture }
    }
    case 'mc':
      return { ...params, material: optionId }
    case 'pk':
      return { ...params, material: bottomOf(parts)?.attr_id4, texture: PLAIN_TEXTURE_ID }
    case 'bb':
      return { ...params, material: optionId, texture: PLAIN_TEXTURE_ID }
    // The pattern comes from the scheme's bottom and replaces the one from `patternParams`, even
    // if it is undefined.
    case 'gb':
      return {
        ...params,
        current_id: PLAIN_TEXTURE_ID,
        [key]: bottomOf(parts)?.attr_id6,
        material: optionId,
        texture: PLAIN_TEXTURE_ID,
      }
    default:
      return params
  }
}

/** Parameters for the colors of a flat mat's part. Its material and texture are those of the scheme. */
export const flatColorParams = ({ car, plan }: MatSelection, { schemeChoice }: MatPart): OptionParams => ({
  plan_id: plan.id,
  product_id: car.id,
  view: schemeChoice?.attr_id2,
  body: schemeChoice?.attr_id3,
  current_id: schemeChoice?.attr_id7,
  need_attr_type: ATTR.color,
})
