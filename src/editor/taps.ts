import { reactive, shallowRef } from 'vue'
import { createTapDebounce } from '@/base/tapDebounce'

/**
 * The page's one tap timer: of taps in quick succession only the last one counts. A tapped entry shows that it is on
 * its way until the action's promise settles:
 *
 *     taps.tap('color', index, () => line.run((task) => paint(task, index)))
 */
export function useTaps<Tappable extends string>() {
  const timer = createTapDebounce()
  const tapped = shallowRef<{ kind: Tappable; index: number }>()
  let pending: (() => unknown) | undefined
  const cancel = () => {
    timer.cancel()
    tapped.value = pending = undefined
  }
  async function flush(): Promise<boolean> {
    const [action, own] = [pending, tapped.value]
    timer.cancel()
    pending = undefined
    if (!action) return true
    try {
      const result = action()
      return !(result instanceof Promise) || (await result) !== false
    } finally {
      if (tapped.value === own) tapped.value = undefined
    }
  }
  return reactive({
    tap(kind: Tappable, index: number, action: () => unknown, waitMs?: number) {
      tapped.value = { kind, index }
      pending = action
      timer.tap(() => void flush(), waitMs)
    },
    /** For what nobody taps through: it begins at once, or as soon as what was tapped before has come. */
    async run(kind: Tappable, index: number, action: () => unknown): Promise<boolean> {
      const before = pending && flush()
      const own = (tapped.value = { kind, index })
      if (before) await before
      if (tapped.value !== own) return false
      pending = action
      return flush()
    },
    cancel,
    /**
     * Carries out at once what a tap still waits to do, so that whatever was tapped after it starts from that. False
     * when it came to nothing.
     */
    flush,
    /** The entry that was tapped and isn't worn yet, or -1. */
    pendingIndex: (kind: Tappable) => (tapped.value?.kind === kind ? tapped.value.index : -1),
  })
}
export type Taps<Tappable extends string> = ReturnType<typeof useTaps<Tappable>>
