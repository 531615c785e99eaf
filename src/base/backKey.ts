import { inject, type InjectionKey, onScopeDispose, watch } from 'vue'

/** Returns true when it consumed the press. */
export type BackHook = () => boolean | void

/** Adds to the hooks of the page around; the latest is asked first. Returns the undo. */
export const backHooksKey: InjectionKey<(hook: BackHook) => () => void> = Symbol('back hooks')

/** Web pages have a frame, and so a bridge, of their own. */
const throughBridge = (hook: BackHook) => window.kitBridge?.onBackPress(hook) ?? (() => {})

/**
 * Whatever lies open over a page says so, and the back key closes what came last, as its close control would. A page
 * that has a question of its own before it is left says it first, for then it is asked last:
 *
 *     useBackKey(() => isListOpen.value, closeList)
 */
export function useBackKey(isOpen: () => boolean, close: () => unknown) {
  const add = inject(backHooksKey, throughBridge)
  let undo = () => {}
  watch(
    isOpen,
    (open) => {
      undo()
      undo = open ? add(() => (close(), true)) : () => {}
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => undo())
}

/** For what is on the page only while it lies open. */
export const closeByBackKey = (close: () => unknown) => useBackKey(() => true, close)
