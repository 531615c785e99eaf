import { reactive, shallowRef } from 'vue'
import { tapTimer } from '@/base/tapTimer'

/**
 * The page's one tap timer: of taps in quick succession only the last one counts. A tapped entry shows that it is on
 * its way until the action's promise settles:
 *
 *     taps.tap('colour', index, () => line.run((task) => paint(task, index)))
 */
export function useTaps<Tappable extends string>() {
  const timer = tapTimer()
  const tapped = shallowRef<{ kind: Tappable; index: number }>()
  let pending: (() => unknown) | undefined
  const cancel = () => {
    timer.cancel()
    tapped.value = pending = undefined
  }
  const finish = () => {
    const [action, own] = [pending, tapped.value]
    timer.cancel()
    pending = undefined
    const arrived = () => {
      if (tapped.value === own) tapped.value = undefined
    }
    const result = action?.()
    if (result instanceof Promise) void result.finally(arrived)
    else arrived()
  }
  return reactive({
    tap(kind: Tappable, index: number, action: () => unknown, waitMs?: number) {
      tapped.value = { kind, index }
      pending = action
      timer.tap(finish, waitMs)
    },
    cancel,
    /** Begins at once what a tap still waits to do; `settled` of the task line tells when it has come. */
    finish,
    /** The entry that was tapped and isn't worn yet, or -1. */
    underWay: (kind: Tappable) => (tapped.value?.kind === kind ? tapped.value.index : -1),
    /** The entry just tapped, else the chosen one: for editors whose marks still run ahead. */
    marked: (kind: Tappable, chosen: number) => (tapped.value?.kind === kind ? tapped.value.index : chosen),
  })
}
export type Taps<Tappable extends string> = ReturnType<typeof useTaps<Tappable>>
