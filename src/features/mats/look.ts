import type { Path } from '@/editor/cascade'
import { NO_LAYER } from '@/features/editor2d/schemeLayers'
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

/** The current look of the floor. Price, list, share, order and panorama are made from it. */
export interface MatLook {
  car: MatCar
  originalColor: MatOriginalColor
  /** "360": shaped mats. "pm": flat mats, which have no series. */
  mode: '360' | 'pm'
  series?: MatSeries
  plan: MatPlan
  scheme: MatScheme
  /** There is a top layer that staff can hide. */
  hasTop: boolean
  /** Set if staff changed parts of the scheme. For the panorama also set while unchanged parts are shown. */
  parts?: MatPart[]
}

/** A part with its options and the applied choice. */
export interface MatPart extends MatPartRecord {
  /** The part's options in the scheme. */
  schemeChoice?: MatChoice
  isOffered: boolean
  /** Address of its image, or `NO_LAYER`. Undefined if the look doesn't have the part. */
  layer?: string
  /** Hidden on screen only. The part stays in list, share and panorama. */
  isHidden: boolean
  /** One of its lists could not be loaded. Opening the part loads it again. */
  hasFailed?: boolean
  /** The part's entry in the share's list. */
  listEntry?: MatChoice
  /** Attribute level of its options: material, pattern or texture. */
  level?: AttrLevel
  /** The open lists, and the lists with the applied entries. */
  path: Path<MatLevels>
  applied: Path<MatLevels>
}
/** Lists of a part. `texture` is only used for bottoms that are chosen by material and texture. */
export interface MatLevels {
  option: MatOption
  texture: MatOption
  color: MatOption
}

/** True for the parts of the top layer, which are hidden together. */
export const isTop = ({ named }: Pick<MatPartRecord, 'named'>) => ['mc', 'pk', 'bb'].includes(named)

/** Visible layers, the lowest first. */
export const matPartLayers = (parts: MatPart[], isTopShown: boolean) =>
  parts.flatMap((part) =>
    part.layer && part.layer !== NO_LAYER && !part.isHidden
      ? { src: part.layer, hidden: isTop(part) && !isTopShown }
      : [],
  )
