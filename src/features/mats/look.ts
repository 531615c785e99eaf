import type { Path } from '@/editor/cascade'
import { NO_LAYER } from '@/features/editor2d/record'
import type { AttrLevel } from '@/net/attributeTypes'
import type {
  MatCar,
  MatChoice,
  MatOption,
  MatPartRecord,
  MatPlan,
  MatScheme,
  MatSeries,
  MatOriginalColor,
} from './types'

/** What the picture of a floor shows; price, list, share, order and panorama read it. */
export interface MatLook {
  car: MatCar
  originalColor: MatOriginalColor
  /** Shaped mats, or flat ones, which come without series. */
  mode: '360' | 'pm'
  series?: MatSeries
  plan: MatPlan
  scheme: MatScheme
  /** Something lies on top of the bottom that can be lifted off. */
  hasTop: boolean
  /** Staff have dressed the scheme part by part, and see that. */
  parts?: MatPart[]
}

/** A part while it is being dressed. */
export interface MatPart extends MatPartRecord {
  /** What the scheme has for it. */
  schemeChoice?: MatChoice
  isOffered: boolean
  /** Address of its picture, or `NO_LAYER`; nothing while the part isn't there. */
  layer?: string
  /** Off the screen only: it stays in list, share and panorama. */
  isLifted: boolean
  /** One of its lists didn't come: opening it asks again. */
  hasFailed?: boolean
  /** Its entry in the list of what the look is made of. */
  listEntry?: MatChoice
  /** Level of its options: material, pattern or texture. */
  level?: AttrLevel
  /** The lists that lie open, and what the part wears of them. */
  path: Path<MatLevels>
  applied: Path<MatLevels>
}
/** Some bottoms are chosen by material and texture. */
export interface MatLevels {
  option: MatOption
  texture: MatOption
  color: MatOption
}

/** Parts that lie on the bottom and are lifted off together, to show what is below. */
export const isTop = ({ named }: Pick<MatPartRecord, 'named'>) => ['mc', 'pk', 'bb'].includes(named)

/** The layers that are drawn, the lowest first. */
export const matPartLayers = (parts: MatPart[], isTopShown: boolean) =>
  parts.flatMap((part) =>
    part.layer && part.layer !== NO_LAYER && !part.isLifted
      ? { src: part.layer, hidden: isTop(part) && !isTopShown }
      : [],
  )
