import { setMaxListeners } from 'node:events'
import { createPageUi, type ConfirmOptions } from '@/editor/ui'

/** A fake UI that records the overlays, toasts and dialogs of a page. `answer` answers the dialogs. */
export function testUi(answer: (options: ConfirmOptions) => Promise<boolean> = () => Promise.resolve(true)) {
  /** Loading overlays and dialogs that are open now. */
  const loadings: { title: string; cancel?: () => void }[] = []
  const toasts: string[] = []
  const dialogs: string[] = []
  const openLoading = (title: string, cancelTask?: () => void) => {
    const own = { title, cancel: cancelTask }
    loadings.push(own)
    return () => void (loadings.includes(own) && loadings.splice(loadings.indexOf(own), 1))
  }
  /** Answers the open dialog with "取消". Returns false if there is none. */
  let cancel = () => false
  const ui = createPageUi({
    showLoading: (title, _variant, cancelTask) => openLoading(title, cancelTask),
    progress: openLoading,
    toast: (text) => void toasts.push(text),
    confirm(options) {
      dialogs.push(options.content)
      cancel()
      return new Promise((resolve) => {
        const close = openLoading(options.title)
        const settle = (isConfirmed: boolean) => {
          close()
          cancel = () => false
          resolve(isConfirmed)
          return true
        }
        const own = (cancel = () => settle(false))
        void answer(options).then((isConfirmed) => cancel === own && settle(isConfirmed))
      })
    },
  })
  // Each task runner listens to this signal, and some pages have many of them.
  setMaxListeners(0, ui.pageClosed)
  return { ui, loadings, openLoading, toasts, dialogs, cancel: () => cancel() }
}
