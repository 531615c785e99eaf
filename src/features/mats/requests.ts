import { chosenOf } from '@/editor/choices'
import type { Body } from '@/net/answers'
import { ATTR } from '@/net/attributeTypes'
import type { MatEdition } from './editions'
import type { MatPart } from './look'
import type { MatCar, MatPlan } from './types'

type Question = Body<'getFootAttrs'>

/** The grain of the car's own carpet, which all parts but the bottom have. */
const PLAIN_TEXTURE = 231

export interface Around {
  edition: Pick<MatEdition, 'bottom' | 'pattern' | 'inlayFromBottom'>
  car: MatCar
  plan: MatPlan
  parts: MatPart[]
}

const bottomOf = (parts: MatPart[]) => parts.find(({ named }) => named === 'dc')?.own
const common = ({ car, plan, parts }: Around, { attr_id }: MatPart): Question => ({
  plan_id: plan.id,
  product_id: car.id,
  view: bottomOf(parts)?.attr_id2,
  body: attr_id,
})
/** Only pages that choose the bottom by its material tell the pattern everywhere. */
const patternOf = ({ edition: { bottom, pattern } }: Around, part: MatPart): Question =>
  bottom === 'texture' ? {} : { [pattern.key]: part.own?.attr_id6 ?? pattern.otherwise }

/** Materials or patterns of a part; textures for a bottom that is chosen by them alone. */
export function optionQuestion(around: Around, part: MatPart): Question {
  const { edition, parts } = around
  const { own, named, attr_id } = part
  const question = { ...common(around, part), current_id: attr_id }
  if (named === 'dc' && edition.bottom === 'texture')
    return {
      ...question,
      current_id: own?.attr_id6,
      need_attr_type: ATTR.texture,
      [edition.pattern.key]: own?.attr_id6,
      material: own?.attr_id4,
    }
  if (named === 'pk' && edition.inlayFromBottom) {
    const material = bottomOf(parts)?.attr_id4
    return { ...question, current_id: material, need_attr_type: ATTR.pattern, material }
  }
  return {
    ...question,
    need_attr_type: named === 'pk' ? ATTR.pattern : ATTR.material,
    ...patternOf(around, part),
    ...(named === 'dc' && { texture: own?.attr_id7 }),
  }
}

/** Textures of the bottom in the chosen material. */
export function textureQuestion(around: Around, part: MatPart): Question {
  const material = chosenOf(part.path.option)?.id
  return {
    ...common(around, part),
    current_id: material,
    need_attr_type: ATTR.texture,
    [around.edition.pattern.key]: part.own?.attr_id6,
    material,
  }
}

export function colourQuestion(around: Around, part: MatPart): Question {
  const { edition, parts } = around
  const { own, named } = part
  const chosen = chosenOf(part.path.option)?.id
  const question = {
    ...common(around, part),
    current_id: own?.attr_id7 ?? chosen,
    need_attr_type: ATTR.color,
    ...patternOf(around, part),
  }
  const { key } = edition.pattern
  switch (named) {
    case 'dc': {
      const isByTexture = edition.bottom === 'texture'
      const texture = isByTexture ? chosen : chosenOf(part.path.texture)?.id
      const material = isByTexture ? own?.attr_id4 : chosen
      return { ...question, current_id: texture, [key]: own?.attr_id6, material, texture }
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
export const flatColourQuestion = ({ car, plan }: Around, { own }: MatPart): Question => ({
  plan_id: plan.id,
  product_id: car.id,
  view: own?.attr_id2,
  body: own?.attr_id3,
  current_id: own?.attr_id7,
  need_attr_type: ATTR.color,
})
