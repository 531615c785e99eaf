import { inject, type InjectionKey, onScopeDispose, watch } from 'vue'

/** Called when the back key is pressed. Returns true if it has handled the press. */
export type BackHook = () => boolean | void

/**
 * Function that adds a hook to the surrounding page and returns the function that removes it. The latest hook is called
 * first.
 */
export const backHooksKey: InjectionKey<(hook: BackHook) => () => void> = Symbol('back hooks')

/** Web pages run in an iframe, and receive the back key through its bridge. */
const addThroughBridge = (hook: BackHook) => window.kitBridge?.onBackPress(hook) ?? (() => {})

/**
 * While `isOpen` returns true, the back key calls `close`. With several open elements it closes the latest one. A page
 * that asks before it is left must call this first, so that its question comes last:
 *
 *     useBackKey(() => isListOpen.value, closeList)
 */
export function useBackKey(isOpen: () => boolean, close: () => unknown) {
  const add = inject(backHooksKey, addThroughBridge)
  let removeHook = () => {}
  watch(
    isOpen,
    (open) => {
      removeHook()
      removeHook = open ? add(() => (close(), true)) : () => {}
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => removeHook())
}

/** The same for a component that exists only while it is open. */
export const closeByBackKey = (close: () => unknown) => useBackKey(() => true, close)
