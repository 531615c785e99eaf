import type { ExteriorPart } from '@/features/share/content'
import { PartTypeId } from './types'

/** How an accessory of a type is fitted and recorded. */
export interface PartSlot {
  /** Its place in a share. */
  field: ExteriorPart
  /** Keeps the colours of its material file, whatever card is chosen. */
  isUncolored?: boolean
}

const ownColors = { isUncolored: true }

export const PART_SLOTS: Record<number, PartSlot> = {
  [PartTypeId.WheelHub]: { field: 'hub' },
  [PartTypeId.BrakeCaliper]: { field: 'callipers' },
  [PartTypeId.BodyKit]: { field: 'anterior', ...ownColors },
  [PartTypeId.RearWing]: { field: 'tail', ...ownColors },
  [PartTypeId.Mirror]: { field: 'mirror' },
  [PartTypeId.FrontLip]: { field: 'frontLip', ...ownColors },
  [PartTypeId.AirKnife]: { field: 'airKnife' },
}
