import type { InjectionKey } from 'vue'

/**
 * Lets parts of the screen hear that their page came back from under another one. Pages of the app provide it; a
 * stand-alone web page has none.
 */
export const onReturnKey: InjectionKey<(hook: () => void) => void> = Symbol('on return')
