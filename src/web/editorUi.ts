import { pageUi } from '@/editor/ui'
import { NO_ANSWER } from '@/net/reply'
import { hideModal, initShowLoading, showLoading, showLoading3, showModal, showToast } from './overlays'
import { overlays } from './overlays/state'

/** The web page's overlays and dialog, as editors ask for them. */
export const editorUi = pageUi({
  busy: (title, look, end) => (look === 'dark' ? showLoading3 : showLoading)(title, undefined, end),
  progress: (action, end) => initShowLoading(action, ' 0%', end),
  toast(text, ms) {
    // A request that took too long has said so itself.
    const isTold = overlays.toast.isShown && overlays.toast.text === '请求超时'
    if (text !== NO_ANSWER || !isTold) showToast(text, ms)
  },
  ask: ({ enter, ...question }) =>
    new Promise((resolve) =>
      showModal({
        ...question,
        ...(enter && { enter_text: enter }),
        enter() {
          hideModal()
          resolve(true)
        },
        cancel: () => resolve(false),
      }),
    ),
})
