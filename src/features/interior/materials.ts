/*
 * Narrows a list of materials to those that an account may use on a part. The account's id selects
 * a list of allowed ids, and for the wheel's back face the result is then narrowed again by the
 * front face. Both functions filter the given entries and leave the input array unchanged.
 */
import { inTable, type MaterialRules, settings } from '@/settings'
import { isMaterialOf, isSameSubPart } from './rules'
import type { DiyMaterial, DiyPart, HueGroupItem, VrPlanTop } from './types'

const defaultRules: MaterialRules = {
  houseFloor: 231,
  houseFallback: [15, 1328],
  brand: [2372, 2371, 2308, 2496],
  lightMod: [2371, 2308, 2496],
  general: [2372, 2496],
  lightModTop: 52,
}
/**
 * The merge is shallow: a list in the settings replaces the default list as a whole.
 */
export const materialRules: MaterialRules = { ...defaultRules, ...settings.materialRules }

const LIGHT_MOD_PARTS = ['mb', 'ybt', 'zk']

interface MaterialScope {
  part: Pick<DiyPart, 'named'>
  top: Pick<VrPlanTop, 'id' | 'title'> | undefined
  /** The account's `factory.id`. */
  firmId: number | undefined
}

export function offeredMaterials(
  materials: DiyMaterial[],
  { part, top, firmId }: MaterialScope,
  filter: 'base' | 'general' = 'base',
  rules = materialRules,
  isIn = inTable,
): DiyMaterial[] {
  const only = (ids: number[]) => materials.filter(({ id }) => ids.includes(id))
  const isBrand = isIn('brandMaterials', firmId)
  const isLightMod = isIn('lightModMaterials', firmId)
  const isGeneral = filter === 'general' && isIn('generalMaterials', firmId)

  // This part ignores the id lists. It loses at most the `houseFloor` entry, and keeps even that
  // if nothing else would remain.
  if (part.named === 'jd') {
    const hidesHouseFloor = isBrand || isLightMod || isGeneral || isIn('houseFloorHidden', firmId)
    const others = materials.filter(({ id }) => id !== rules.houseFloor)
    return hidesHouseFloor && others.length > 0 ? others : materials
  }

  let offered = materials
  // The first match wins: brand, then light mod, then general. A brand account with top 52 gets
  // 2371, 2308 and 2496 for `zk`, but also 2372 for parts outside `LIGHT_MOD_PARTS`.
  if (isBrand) {
    const isLightModTop = top?.title === '微改' || top?.id === rules.lightModTop
    offered = only(isLightModTop && LIGHT_MOD_PARTS.includes(part.named) ? rules.lightMod : rules.brand)
  } else if (isLightMod) offered = only(rules.lightMod)
  else if (isGeneral) offered = only(rules.general)
  // Keeps the order of `houseFallback`, so 15 comes before 1328. The result is empty if neither is
  // available.
  return offered.length > 0 ? offered : rules.houseFallback.flatMap((id) => only([id]))
}

/**
 * The steering wheel's back face (`bm`) can only have the material of its front face (`am`), if that is available. With
 * `keepsOwn` it can also keep its own one.
 */
export function matchWheelFaces(
  materials: DiyMaterial[],
  items: HueGroupItem[],
  keepsOwn: boolean,
): DiyMaterial[] {
  const ofFace = (face: string) => {
    const item = items.find(isSameSubPart({ named: 'bt' }, { named: face }))
    return item ? materials.filter((material) => isMaterialOf(item, material)) : []
  }
  const same = ofFace('am')
  if (same.length === 0) return materials
  const offered = keepsOwn ? [...same, ...ofFace('bm')] : same
  // Filtering the full list keeps its order and lists a material once, even if both faces have it.
  return materials.filter((material) => offered.includes(material))
}
