import { chosenOf } from '@/editor/cascade'
import { type LayerChoice, layerName } from '@/features/editor2d/layerName'
import { cdnAddress } from '@/net/address'
import { ATTR } from '@/net/attributeTypes'
import { folders } from '@/net/folders'
import type { MatEdition } from './editions'
import type { MatLook, MatPart } from './look'
import type { MatOption } from './types'

/** Slugs of the default pattern and texture of all parts except the bottom. */
const NO_PATTERN = 'mrys'
const PLAIN_TEXTURE = 'ycw'

/**
 * Attributes of the bottom and the top that were applied last. Parts that the scheme doesn't have use their view and
 * pattern.
 */
export type LastLevels = Partial<Record<'dc' | 'mc', LayerChoice>>

interface LayerSelection extends Pick<MatLook, 'mode'> {
  edition: Pick<MatEdition, 'bottom'>
  parts: MatPart[]
}

/** Slugs for the file name of a part in one color. */
export function layerLevels(
  { edition, mode, parts }: LayerSelection,
  part: MatPart,
  color: Pick<MatOption, 'named'>,
  last: LastLevels,
): LayerChoice {
  const { schemeChoice, named } = part
  const isFlat = mode === 'pm'
  const chosen = chosenOf(part.path.option)?.named
  const material = isFlat ? schemeChoice?.attr_name4 : chosen
  const partAndColor = { [ATTR.part]: named, [ATTR.color]: color.named }
  switch (named) {
    case 'dc': {
      const isByTexture = edition.bottom === 'texture'
      const texture = isByTexture ? chosen : chosenOf(part.path.texture)?.named
      return {
        ...partAndColor,
        [ATTR.view]: schemeChoice?.attr_name2,
        [ATTR.pattern]: schemeChoice?.attr_name6,
        [ATTR.material]: isByTexture ? schemeChoice?.attr_name4 : material,
        [ATTR.texture]: isFlat ? schemeChoice?.attr_name7 : texture,
      }
    }
    case 'mc':
    case 'bb':
      return {
        ...partAndColor,
        [ATTR.view]: schemeChoice ? schemeChoice.attr_name2 : last.dc?.[ATTR.view],
        [ATTR.pattern]: schemeChoice ? schemeChoice.attr_name6 : NO_PATTERN,
        [ATTR.material]: material,
        [ATTR.texture]: PLAIN_TEXTURE,
      }
    case 'pk':
      return {
        ...partAndColor,
        [ATTR.view]: schemeChoice ? schemeChoice.attr_name2 : last.mc?.[ATTR.view],
        [ATTR.pattern]: isFlat ? schemeChoice?.attr_name6 : chosen,
        [ATTR.material]: parts[0]?.schemeChoice?.attr_name4,
        [ATTR.texture]: PLAIN_TEXTURE,
      }
    case 'gb':
      return {
        ...partAndColor,
        [ATTR.view]: schemeChoice ? schemeChoice.attr_name2 : last.dc?.[ATTR.view],
        [ATTR.pattern]: schemeChoice ? schemeChoice.attr_name6 : last.dc?.[ATTR.pattern],
        [ATTR.material]: material,
        [ATTR.texture]: PLAIN_TEXTURE,
      }
    default:
      return edition.bottom === 'texture'
        ? { ...partAndColor, [ATTR.texture]: isFlat ? schemeChoice?.attr_name7 : chosen }
        : partAndColor
  }
}

/** Address of a part's image. The attributes are encoded, the slugs of car and plan are not. */
export const layerAddress = ({ car, plan }: Pick<MatLook, 'car' | 'plan'>, levels: LayerChoice) =>
  cdnAddress(
    folders.product(car.id) +
      layerName(['jd', car.carType?.named ?? '', car.named, plan.named], levels, {
        encode: true,
        suffix: '.png',
      }),
  )

/** Address of a layer of the scheme. Its path isn't encoded yet. */
export function schemeLayerAddress({ car }: Pick<MatLook, 'car'>, path: string): string {
  const start = `${folders.product(car.id)}jd-`
  return cdnAddress(path.startsWith(start) ? start + encodeURIComponent(path.slice(start.length)) : path)
}
