import { setMaxListeners } from 'node:events'
import { createPageUi, type ConfirmOptions } from '@/editor/ui'

/** A page's overlays and words, written down. */
export function testUi(answer: (question: ConfirmOptions) => Promise<boolean> = () => Promise.resolve(true)) {
  /** Those that are open now, questions among them; a page that can be used has none. */
  const covers: { title: string; end?: () => void }[] = []
  const toasts: string[] = []
  const questions: string[] = []
  const cover = (title: string, end?: () => void) => {
    const own = { title, end }
    covers.push(own)
    return () => void (covers.includes(own) && covers.splice(covers.indexOf(own), 1))
  }
  /** Answers an open question with "取消"; false when there is none. */
  let cancel = () => false
  const ui = createPageUi({
    showLoading: (title, _look, end) => cover(title, end),
    progress: cover,
    toast: (text) => void toasts.push(text),
    confirm(question) {
      questions.push(question.content)
      cancel()
      return new Promise((resolve) => {
        const close = cover(question.title)
        const settle = (isConfirmed: boolean) => {
          close()
          cancel = () => false
          resolve(isConfirmed)
          return true
        }
        const own = (cancel = () => settle(false))
        void answer(question).then((isConfirmed) => cancel === own && settle(isConfirmed))
      })
    },
  })
  // Every task line ends with its page, and some pages have many.
  setMaxListeners(0, ui.pageClosed)
  return { ui, covers, cover, toasts, questions, cancel: () => cancel() }
}
