import type { FailureReason } from '@/net/apiResult'

/**
 * Loading overlays, toasts and confirm dialogs for editors. A loading overlay blocks all taps until the returned
 * function closes it.
 */
interface UiFunctions {
  /** With `cancel`, the back key calls that function instead of asking whether to leave the page. */
  showLoading(title: string, variant?: 'plain' | 'dark', cancel?: () => void): () => void
  progress(action: string, cancel?: () => void): () => void
  toast(text: string, ms?: number): void
  /** Returns true if staff confirm. */
  confirm(options: ConfirmOptions): Promise<boolean>
}
export interface ConfirmOptions {
  title: string
  content: string
  /** Text of the confirm button. */
  enter?: string
}

/** The UI functions of one page. They do nothing after the page was closed. */
export interface EditorUi extends UiFunctions {
  /** Aborted when the page is closed. */
  pageClosed: AbortSignal
}

/**
 * Binds UI functions to one page. `dispose()` closes its loading overlays and aborts the tasks that use the returned
 * functions:
 *
 *     const ui = createPageUi(functions)
 *     onUnmounted(ui.dispose)
 */
export function createPageUi(functions: UiFunctions): EditorUi & { dispose(): void } {
  const page = new AbortController()
  const pageClosed = page.signal
  const openLoading = (open: () => () => void) => {
    if (pageClosed.aborted) return () => {}
    const closeLoading = open()
    const close = () => {
      pageClosed.removeEventListener('abort', close)
      closeLoading()
    }
    pageClosed.addEventListener('abort', close)
    return close
  }
  return {
    pageClosed,
    dispose: () => page.abort(),
    showLoading: (...options) => openLoading(() => functions.showLoading(...options)),
    progress: (...options) => openLoading(() => functions.progress(...options)),
    toast: (...options) => void (pageClosed.aborted || functions.toast(...options)),
    confirm: async (options) =>
      !pageClosed.aborted && (await functions.confirm(options)) && !pageClosed.aborted,
  }
}

/** Asked before staff leave a page on which they changed the car. */
export const LEAVE_CONFIRMATION: ConfirmOptions = {
  title: '退出',
  content: '退出后当前定制效果将消失，是否退出',
  enter: '退出',
}

/** Why a view is empty: the server has nothing to show, or the request failed and can be repeated. */
export type Failure = { emptyMessage: string } | { reason: FailureReason }
