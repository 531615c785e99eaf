import type { FailureReason } from '@/net/reply'

/** Overlays and words, as the editors ask for them. Every overlay takes all taps and is closed by whoever opened it. */
interface Words {
  /** The back key carries out `end`, where there is one, in place of asking whether to leave. */
  busy(title: string, look?: 'plain' | 'dark', end?: () => void): () => void
  progress(action: string, end?: () => void): () => void
  toast(text: string, ms?: number): void
  /** True when staff confirm. */
  ask(question: Question): Promise<boolean>
}
export interface Question {
  title: string
  content: string
  enter?: string
}

/** The words of one page, which end with it. */
export interface EditorUi extends Words {
  /** Aborted once the page was left: nothing begins, covers or tells anything any more. */
  left: AbortSignal
}

/**
 * A page that was left begins nothing. Its tasks stand on its own words, so that one call ends them all:
 *
 *     const ui = pageUi(words)
 *     onUnmounted(ui.end)
 */
export function pageUi(words: Words): EditorUi & { end(): void } {
  const page = new AbortController()
  const left = page.signal
  const cover = (open: () => () => void) => {
    if (left.aborted) return () => {}
    const uncover = open()
    const close = () => {
      left.removeEventListener('abort', close)
      uncover()
    }
    left.addEventListener('abort', close)
    return close
  }
  return {
    left,
    end: () => page.abort(),
    busy: (...texts) => cover(() => words.busy(...texts)),
    progress: (...texts) => cover(() => words.progress(...texts)),
    toast: (...texts) => void (left.aborted || words.toast(...texts)),
    ask: async (question) => !left.aborted && (await words.ask(question)) && !left.aborted,
  }
}

/** Before a dressed look is given up. */
export const LEAVING: Question = {
  title: '退出',
  content: '退出后当前定制效果将消失，是否退出',
  enter: '退出',
}

/** Why a view is empty: there is nothing to show, or it didn't come and can be asked for again. */
export type Trouble = { nothing: string } | { why: FailureReason }
