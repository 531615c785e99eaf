import type { InjectionKey } from 'vue'

/**
 * Registers a callback for when the page is on top again after another page was closed. App pages provide it;
 * stand-alone web pages don't.
 */
export const onReturnKey: InjectionKey<(hook: () => void) => void> = Symbol('on return')
