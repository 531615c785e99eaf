import { computed, reactive, shallowRef } from 'vue'
import { itemsOfZones, type ZoneItems } from './rules'
import type { HueGroupItem } from './types'

/**
 * The items of the look, as lists and shares contain them. The zones menu sets `zoneItems`, the parts menu sets
 * `items`. Arrays are replaced, never changed in place, because a share may still be reading one.
 */
export function useInteriorLook() {
  const zoneItems = shallowRef<ZoneItems[]>([])
  const items = shallowRef<HueGroupItem[]>([])
  return reactive({
    zoneItems,
    items,
    /** All items of the look on screen. */
    applied: computed(() => (items.value.length > 0 ? items.value : itemsOfZones(zoneItems.value))),
    clear() {
      zoneItems.value = []
      items.value = []
    },
  })
}
export type Look = ReturnType<typeof useInteriorLook>
