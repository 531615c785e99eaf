import type { ExteriorPart } from '@/features/share/content'
import { PartTypeId } from './types'

/** How an accessory of a type is fitted and recorded. */
export interface PartSlot {
  /** Its place in a share. */
  field: ExteriorPart
  /** The car's own part, which shows again when the accessory is taken off. */
  stockMesh: string
  /** Keeps the colours of its material file, whatever card is chosen. */
  isUncoloured?: boolean
}

const ownColours = { isUncoloured: true }

export const PART_SLOTS: Record<number, PartSlot> = {
  [PartTypeId.WheelHub]: { field: 'hub', stockMesh: 'wheelHub' },
  [PartTypeId.BrakeCaliper]: { field: 'callipers', stockMesh: 'wheelBrake' },
  [PartTypeId.BodyKit]: { field: 'anterior', stockMesh: 'Front_master', ...ownColours },
  [PartTypeId.RearWing]: { field: 'tail', stockMesh: 'Back_master', ...ownColours },
  [PartTypeId.Mirror]: { field: 'mirror', stockMesh: 'Mirror_master' },
  [PartTypeId.FrontLip]: { field: 'frontLip', stockMesh: 'frontLip', ...ownColours },
  [PartTypeId.AirKnife]: { field: 'airKnife', stockMesh: 'airKnife' },
}

const WHEELS: readonly number[] = [PartTypeId.WheelHub, PartTypeId.BrakeCaliper]
export const isOnWheels = (type: number) => WHEELS.includes(type)
