import { pageUi, type Question } from '@/editor/ui'

/** A page's overlays and words, written down. */
export function testUi(answer: (question: Question) => Promise<boolean> = () => Promise.resolve(true)) {
  /** Those that are open now; a page that can be used has none. */
  const covers: { title: string; end?: () => void }[] = []
  const toasts: string[] = []
  const questions: string[] = []
  const open = (title: string, end?: () => void) => {
    const cover = { title, end }
    covers.push(cover)
    return () => void (covers.includes(cover) && covers.splice(covers.indexOf(cover), 1))
  }
  const ui = pageUi({
    busy: (title, _look, end) => open(title, end),
    progress: open,
    toast: (text) => void toasts.push(text),
    ask(question) {
      questions.push(question.content)
      return answer(question)
    },
  })
  return { ui, covers, toasts, questions }
}
