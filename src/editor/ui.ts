import type { FailureReason } from '@/net/apiResult'

/** Overlays and words, as the editors ask for them. Every overlay takes all taps and is closed by whoever opened it. */
interface UiFunctions {
  /** The back key carries out `end`, where there is one, in place of asking whether to leave. */
  showLoading(title: string, look?: 'plain' | 'dark', end?: () => void): () => void
  progress(action: string, end?: () => void): () => void
  toast(text: string, ms?: number): void
  /** True when staff confirm. */
  confirm(question: ConfirmOptions): Promise<boolean>
}
export interface ConfirmOptions {
  title: string
  content: string
  enter?: string
}

/** The words of one page, which end with it. */
export interface EditorUi extends UiFunctions {
  /** Aborted once the page was left: nothing begins, covers or tells anything any more. */
  pageClosed: AbortSignal
}

/**
 * A page that was left begins nothing. Its tasks stand on its own words, so that one call ends them all:
 *
 *     const ui = pageUi(words)
 *     onUnmounted(ui.end)
 */
export function createPageUi(words: UiFunctions): EditorUi & { end(): void } {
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
    end: () => page.abort(),
    showLoading: (...texts) => openLoading(() => words.showLoading(...texts)),
    progress: (...texts) => openLoading(() => words.progress(...texts)),
    toast: (...texts) => void (pageClosed.aborted || words.toast(...texts)),
    confirm: async (question) =>
      !pageClosed.aborted && (await words.confirm(question)) && !pageClosed.aborted,
  }
}

/** Before a dressed look is given up. */
export const LEAVING: ConfirmOptions = {
  title: '退出',
  content: '退出后当前定制效果将消失，是否退出',
  enter: '退出',
}

/** Why a view is empty: there is nothing to show, or it didn't come and can be asked for again. */
export type Failure = { nothing: string } | { reason: FailureReason }
