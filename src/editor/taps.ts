import { reactive, shallowRef } from 'vue'
import { tapTimer } from '@/base/tapTimer'

/** The page's one tap timer: of taps in quick succession only the last one counts. A tapped entry is marked at once, before its action runs. */
export function useTaps<Tappable extends string>() {
  const timer = tapTimer()
  const mark = shallowRef<{ kind: Tappable; index: number }>()
  let pending: (() => void) | undefined
  const cancel = () => {
    timer.cancel()
    mark.value = pending = undefined
  }
  const finish = () => {
    const action = pending
    cancel()
    action?.()
  }
  return reactive({
    tap(kind: Tappable, index: number, action: () => void, waitMs?: number) {
      mark.value = { kind, index }
      pending = action
      timer.tap(finish, waitMs)
    },
    cancel,
    /** Does now what a tap still waits to do. */
    finish,
    /** The entry to mark: the one just tapped, else the chosen one. */
    marked: (kind: Tappable, chosen: number) => (mark.value?.kind === kind ? mark.value.index : chosen),
  })
}
export type Taps<Tappable extends string> = ReturnType<typeof useTaps<Tappable>>
