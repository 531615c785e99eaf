import { computed, shallowRef, type WritableComputedRef } from 'vue'
import type { Plans } from './usePlans'

/** Holds a value that belongs to the scheme on screen. It is undefined again once another scheme is applied. */
export function useAppliedValue<T extends object>(
  plans: Pick<Plans, 'worn'>,
): WritableComputedRef<T | undefined> {
  const stored = shallowRef<{ value: T | undefined; scheme: Plans['worn'] }>()
  return computed({
    get: () => (stored.value && stored.value.scheme === plans.worn ? stored.value.value : undefined),
    set: (value) => (stored.value = { value, scheme: plans.worn }),
  })
}
