import { inTable, settings } from '@/settings'
import type { DiyMaterial, DiyPart, HueGroupItem, VrPlanTop } from './types'

/** Material ids for the rules in `offeredMaterials`. Tables in the settings assign accounts to the rules. */
interface MaterialRules {
  /** The maker's own floor-mat material. */
  houseFloor: number
  /** Offered if a rule excludes all materials. The first one is shown with the edition's `houseTitle`. */
  houseFallback: number[]
  brand: number[]
  lightMod: number[]
  /** With the filter "general", some accounts offer only these. */
  general: number[]
  /** A tab of plans that counts as light modification beside the one titled "微改". */
  lightModTop: number
}
const defaultRules: MaterialRules = {
  houseFloor: 231,
  houseFallback: [15, 1328],
  brand: [2372, 2371, 2308, 2496],
  lightMod: [2371, 2308, 2496],
  general: [2372, 2496],
  lightModTop: 52,
}
export const materialRules: MaterialRules = {
  ...defaultRules,
  ...(settings.materialRules as Partial<MaterialRules> | undefined),
}

const LIGHT_MOD_PARTS = ['mb', 'ybt', 'zk']

interface MaterialScope {
  part: Pick<DiyPart, 'named'>
  top: Pick<VrPlanTop, 'id' | 'title'> | undefined
  /** The account's `factory.id`. */
  accountId: number | undefined
}

export function offeredMaterials(
  materials: DiyMaterial[],
  { part, top, accountId }: MaterialScope,
  filter: 'base' | 'general' = 'base',
  rules = materialRules,
  isIn = inTable,
): DiyMaterial[] {
  const only = (ids: number[]) => materials.filter(({ id }) => ids.includes(id))
  const isFloor = part.named === 'jd'

  let offered = materials
  if (isFloor && isIn('houseFloorHidden', accountId))
    offered = materials.filter(({ id }) => id !== rules.houseFloor)
  else if (isIn('brandMaterials', accountId)) {
    const isLightMod = top?.title === '微改' || top?.id === rules.lightModTop
    offered = only(isLightMod && LIGHT_MOD_PARTS.includes(part.named) ? rules.lightMod : rules.brand)
  } else if (isIn('lightModMaterials', accountId)) offered = only(rules.lightMod)
  else if (!isFloor && filter === 'general' && isIn('generalMaterials', accountId))
    offered = only(rules.general)

  if (offered.length > 0) return offered
  return isFloor ? only([rules.houseFloor]) : rules.houseFallback.flatMap((id) => only([id]))
}

/** The steering wheel's back face (`bm`) can only have the material of its front face (`am`), if that is available. */
export function matchWheelFaces(materials: DiyMaterial[], items: HueGroupItem[]): DiyMaterial[] {
  const front = items.find((item) => item.type_named === 'bt' && item.attr_name3 === 'am')
  const same = front && materials.find(({ id, named }) => id === front.attr_id4 && named === front.attr_name4)
  return same ? [same] : materials
}
