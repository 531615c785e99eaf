import { type AccessoryTypeId, PartTypeId } from '@/engine/model/partTypes'
import type { ExteriorPart } from '@/features/share/content'

/** How an accessory type is colored and stored. */
export interface PartSlot {
  /** Its field in the share content. */
  field: ExteriorPart
  /** True if it keeps the colors of its material file, whichever color card is selected. */
  isUncolored?: boolean
}

const ownColors = { isUncolored: true }

/** Undefined for films, liveries and decals, and for types that the app doesn't know, which the server may send. */
export const PART_SLOTS: Record<number, PartSlot> = {
  [PartTypeId.WheelHub]: { field: 'hub' },
  [PartTypeId.BrakeCaliper]: { field: 'callipers' },
  [PartTypeId.BodyKit]: { field: 'anterior', ...ownColors },
  [PartTypeId.RearWing]: { field: 'tail', ...ownColors },
  [PartTypeId.Mirror]: { field: 'mirror' },
  [PartTypeId.FrontLip]: { field: 'frontLip', ...ownColors },
  [PartTypeId.AirKnife]: { field: 'airKnife' },
} satisfies Record<AccessoryTypeId, PartSlot>
