import { chosenOf } from '@/editor/cascade'
import type { Body } from '@/net/apiTypes'
import { ATTR } from '@/net/attributeTypes'
import type { MatEdition } from './editions'
import type { MatPart } from './look'
import type { MatCar, MatPlan } from './types'

type OptionParams = Body<'getFootAttrs'>

/** The grain of the car's own carpet, which all parts but the bottom have. */
const PLAIN_TEXTURE = 231

export interface MatSelection {
  edition: Pick<MatEdition, 'bottom' | 'pattern' | 'inlayFromBottom'>
  car: MatCar
  plan: MatPlan
  parts: MatPart[]
}

const bottomOf = (parts: MatPart[]) => parts.find(({ named }) => named === 'dc')?.schemeChoice
const common = ({ car, plan, parts }: MatSelection, { attr_id }: MatPart): OptionParams => ({
  plan_id: plan.id,
  product_id: car.id,
  view: bottomOf(parts)?.attr_id2,
  body: attr_id,
})
/** Only pages that choose the bottom by its material tell the pattern everywhere. */
const patternOf = ({ edition: { bottom, pattern } }: MatSelection, part: MatPart): OptionParams =>
  bottom === 'texture' ? {} : { [pattern.key]: part.schemeChoice?.attr_id6 ?? pattern.otherwise }

/** Materials or patterns of a part; textures for a bottom that is chosen by them alone. */
export function optionParams(deps: MatSelection, part: MatPart): OptionParams {
  const { edition, parts } = deps
  const { schemeChoice, named, attr_id } = part
  const question = { ...common(deps, part), current_id: attr_id }
  if (named === 'dc' && edition.bottom === 'texture')
    return {
      ...question,
      current_id: schemeChoice?.attr_id6,
      need_attr_type: ATTR.texture,
      [edition.pattern.key]: schemeChoice?.attr_id6,
      material: schemeChoice?.attr_id4,
    }
  if (named === 'pk' && edition.inlayFromBottom) {
    const material = bottomOf(parts)?.attr_id4
    return { ...question, current_id: material, need_attr_type: ATTR.pattern, material }
  }
  return {
    ...question,
    need_attr_type: named === 'pk' ? ATTR.pattern : ATTR.material,
    ...patternOf(deps, part),
    ...(named === 'dc' && { texture: schemeChoice?.attr_id7 }),
  }
}

/** Textures of the bottom in the chosen material. */
export function textureParams(deps: MatSelection, part: MatPart): OptionParams {
  const material = chosenOf(part.path.option)?.id
  return {
    ...common(deps, part),
    current_id: material,
    need_attr_type: ATTR.texture,
    [deps.edition.pattern.key]: part.schemeChoice?.attr_id6,
    material,
  }
}

export function colorParams(deps: MatSelection, part: MatPart): OptionParams {
  const { edition, parts } = deps
  const { schemeChoice, named } = part
  const chosen = chosenOf(part.path.option)?.id
  const question = {
    ...common(deps, part),
    current_id: schemeChoice?.attr_id7 ?? chosen,
    need_attr_type: ATTR.color,
    ...patternOf(deps, part),
  }
  const { key } = edition.pattern
  switch (named) {
    case 'dc': {
      const isByTexture = edition.bottom === 'texture'
      const texture = isByTexture ? chosen : chosenOf(part.path.texture)?.id
      const material = isByTexture ? schemeChoice?.attr_id4 : chosen
      return { ...question, current_id: texture, [key]: schemeChoice?.attr_id6, material, texture }
    }
    case 'mc':
      return { ...question, material: chosen }
    case 'pk':
      return { ...question, material: bottomOf(parts)?.attr_id4, texture: PLAIN_TEXTURE }
    case 'bb':
      return { ...question, material: chosen, texture: PLAIN_TEXTURE }
    case 'gb':
      return {
        ...question,
        current_id: PLAIN_TEXTURE,
        [key]: bottomOf(parts)?.attr_id6,
        material: chosen,
        texture: PLAIN_TEXTURE,
      }
    default:
      return question
  }
}

/** Flat mats offer colours only, in what the scheme has for the part. */
export const flatColorParams = ({ car, plan }: MatSelection, { schemeChoice }: MatPart): OptionParams => ({
  plan_id: plan.id,
  product_id: car.id,
  view: schemeChoice?.attr_id2,
  body: schemeChoice?.attr_id3,
  current_id: schemeChoice?.attr_id7,
  need_attr_type: ATTR.color,
})
