import { selectedItem } from '@/editor/cascade'
import { type LayerNameParts, layerName } from '@/features/editor2d/layerName'
import { cdnAddress } from '@/net/address'
import { ATTR } from '@/net/attributeTypes'
import { folders } from '@/net/folders'
import type { MatEdition } from './editions'
import type { MatLook, MatPart } from './look'
import type { MatOption } from './types'

/** Slugs of the default pattern and texture of all parts except the bottom. */
const NO_PATTERN = 'mrys'
const PLAIN_TEXTURE_NAME = 'ycw'

/**
 * Attributes of the bottom and the top that were applied last. Parts that the scheme doesn't have use their view and
 * pattern.
 */
export type LastLevels = Partial<Record<'dc' | 'mc', LayerNameParts>>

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
): LayerNameParts {
  const { schemeChoice, named } = part
  const isFlat = mode === 'pm'
  const optionSlug = selectedItem(part.path.option)?.named
  const material = isFlat ? schemeChoice?.attr_name4 : optionSlug
  const partAndColor = { [ATTR.part]: named, [ATTR.color]: color.named }
  switch (named) {
    case 'dc': {
      const isByTexture = edition.bottom === 'texture'
      const texture = isByTexture ? optionSlug : selectedItem(part.path.texture)?.named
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
        [ATTR.texture]: PLAIN_TEXTURE_NAME,
      }
    case 'pk':
      return {
        ...partAndColor,
        [ATTR.view]: schemeChoice ? schemeChoice.attr_name2 : last.mc?.[ATTR.view],
        [ATTR.pattern]: isFlat ? schemeChoice?.attr_name6 : optionSlug,
        [ATTR.material]: parts[0]?.schemeChoice?.attr_name4,
        [ATTR.texture]: PLAIN_TEXTURE_NAME,
      }
    case 'gb':
      return {
        ...partAndColor,
        [ATTR.view]: schemeChoice ? schemeChoice.attr_name2 : last.dc?.[ATTR.view],
        [ATTR.pattern]: schemeChoice ? schemeChoice.attr_name6 : last.dc?.[ATTR.pattern],
        [ATTR.material]: material,
        [ATTR.texture]: PLAIN_TEXTURE_NAME,
      }
    default:
      return edition.bottom === 'texture'
        ? { ...partAndColor, [ATTR.texture]: isFlat ? schemeChoice?.attr_name7 : optionSlug }
        : partAndColor
  }
}

/** Address of a part's image. The attributes are encoded, the slugs of car and plan are not. */
export const layerAddress = ({ car, plan }: Pick<MatLook, 'car' | 'plan'>, levels: LayerNameParts) =>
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
