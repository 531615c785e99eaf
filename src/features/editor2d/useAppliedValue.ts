import { computed, shallowRef, type WritableComputedRef } from 'vue'
import type { Plans } from './usePlans'

/** Holds a value that belongs to the scheme on screen. It is undefined again once another scheme is applied. */
export function useAppliedValue<T extends object>(
  plans: Pick<Plans, 'applied'>,
): WritableComputedRef<T | undefined> {
  const stored = shallowRef<{ value: T | undefined; scheme: Plans['applied'] }>()
  return computed({
    get: () => (stored.value && stored.value.scheme === plans.applied ? stored.value.value : undefined),
    set: (value) => (stored.value = { value, scheme: plans.applied }),
  })
}
