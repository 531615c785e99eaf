import { reactive, shallowRef } from 'vue'
import { createTapDebounce } from '@/base/tapDebounce'

/**
 * Debounces the taps of a page: of taps in quick succession only the last one is carried out. The tapped entry is
 * pending until the promise of its action settles:
 *
 *     taps.tap('color', index, () => taskRunner.run((task) => applyColor(task, index)))
 */
export function useTaps<Tappable extends string>() {
  const debounce = createTapDebounce()
  const tapped = shallowRef<{ kind: Tappable; index: number }>()
  let pending: (() => unknown) | undefined
  const cancel = () => {
    debounce.cancel()
    tapped.value = pending = undefined
  }
  async function flush(): Promise<boolean> {
    const [action, entry] = [pending, tapped.value]
    debounce.cancel()
    pending = undefined
    if (!action) return true
    try {
      const result = action()
      return !(result instanceof Promise) || (await result) !== false
    } finally {
      if (tapped.value === entry) tapped.value = undefined
    }
  }
  return reactive({
    tap(kind: Tappable, index: number, action: () => unknown, waitMs?: number) {
      tapped.value = { kind, index }
      pending = action
      debounce.tap(() => void flush(), waitMs)
    },
    /**
     * Runs an action without the debounce delay. A tap that is still waiting is carried out first. Returns false if the
     * action failed or another tap replaced it.
     */
    async run(kind: Tappable, index: number, action: () => unknown): Promise<boolean> {
      const previous = pending && flush()
      const entry = (tapped.value = { kind, index })
      if (previous) await previous
      if (tapped.value !== entry) return false
      pending = action
      return flush()
    },
    cancel,
    /**
     * Carries out a waiting tap now, so that the next action starts from its result. Returns false if its action
     * failed.
     */
    flush,
    /** Index of the tapped entry that isn't applied yet, or -1. */
    pendingIndex: (kind: Tappable) => (tapped.value?.kind === kind ? tapped.value.index : -1),
  })
}
export type Taps<Tappable extends string> = ReturnType<typeof useTaps<Tappable>>
