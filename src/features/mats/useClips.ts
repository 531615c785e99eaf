import { computed, shallowReactive, watch } from 'vue'
import { loadImageWithoutTimeout } from '@/features/editor2d/pictures'
import { cdnAddress } from '@/net/address'
import type { MatCar } from './types'

/**
 * Address of the picture with the clips that hold the mats. Undefined until it is loaded, so that floor and mats don't
 * wait for it. If loading failed, it is loaded again when the look changes.
 */
export function useClips(car: () => Pick<MatCar, 'buckle_image_path'> | undefined, look: () => unknown) {
  const address = computed(() => cdnAddress(car()?.buckle_image_path))
  const loaded = shallowReactive(new Set<string>())
  watch([address, look], async ([newAddress]) => {
    if (newAddress && !loaded.has(newAddress) && (await loadImageWithoutTimeout(newAddress)))
      loaded.add(newAddress)
  })
  return computed(() => (loaded.has(address.value) ? address.value : undefined))
}
