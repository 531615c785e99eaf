import type { ExteriorPart } from '@/features/share/content'
import { PartTypeId } from './types'

/** How an accessory of a type is fitted and recorded. */
export interface PartSlot {
  /** Its place in a share. */
  field: ExteriorPart
  /** Keeps the colours of its material file, whatever card is chosen. */
  isUncoloured?: boolean
}

const ownColours = { isUncoloured: true }

export const PART_SLOTS: Record<number, PartSlot> = {
  [PartTypeId.WheelHub]: { field: 'hub' },
  [PartTypeId.BrakeCaliper]: { field: 'callipers' },
  [PartTypeId.BodyKit]: { field: 'anterior', ...ownColours },
  [PartTypeId.RearWing]: { field: 'tail', ...ownColours },
  [PartTypeId.Mirror]: { field: 'mirror' },
  [PartTypeId.FrontLip]: { field: 'frontLip', ...ownColours },
  [PartTypeId.AirKnife]: { field: 'airKnife' },
}
