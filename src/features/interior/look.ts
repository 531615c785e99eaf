import { computed, reactive, shallowRef } from 'vue'
import { itemsOfZones, type ZoneItems } from './rules'
import type { HueGroupItem } from './types'

/**
 * What the look is made of, as lists and shares tell it. Colour zones give it zone by zone; from then on it is
 * dressed part by part. Lists are replaced, never changed in place: a share may still be reading one.
 */
export function useInteriorLook() {
  const zoneItems = shallowRef<ZoneItems[]>([])
  const items = shallowRef<HueGroupItem[]>([])
  return reactive({
    zoneItems,
    items,
    /** All of it, however it was made. */
    applied: computed(() => (items.value.length > 0 ? items.value : itemsOfZones(zoneItems.value))),
    clear() {
      zoneItems.value = []
      items.value = []
    },
  })
}
export type Look = ReturnType<typeof useInteriorLook>
