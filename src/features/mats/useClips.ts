import { computed, shallowReactive, watch } from 'vue'
import { loadImage } from '@/features/editor2d/pictures'
import { cdnAddress } from '@/net/address'
import type { MatCar } from './types'

/**
 * Address of the clips that hold a car's mats, once their picture can be drawn: floor and mats don't wait for it. If it
 * didn't come, the next look requests it again.
 */
export function useClips(car: () => Pick<MatCar, 'buckle_image_path'> | undefined, look: () => unknown) {
  const address = computed(() => {
    const path = car()?.buckle_image_path
    return path ? cdnAddress(path) : undefined
  })
  const loaded = shallowReactive(new Set<string>())
  watch([address, look], async ([wanted]) => {
    if (wanted && !loaded.has(wanted) && (await loadImage(wanted))) loaded.add(wanted)
  })
  return computed(() => (address.value && loaded.has(address.value) ? address.value : undefined))
}
