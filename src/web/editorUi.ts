import { createPageUi } from '@/editor/ui'
import { NO_ANSWER } from '@/net/apiResult'
import { hideModal, initShowLoading, showLoading, showLoading3, showModal, showToast } from './overlays'
import { overlays } from './overlays/state'

/** The web page's overlays and dialog, as editors ask for them. */
export const editorUi = createPageUi({
  showLoading: (title, look, end) => (look === 'dark' ? showLoading3 : showLoading)(title, undefined, end),
  progress: (action, end) => initShowLoading(action, ' 0%', end),
  toast(text, ms) {
    // A request that took too long has said so itself.
    const isReported = overlays.toast.isShown && overlays.toast.text === '请求超时'
    if (text !== NO_ANSWER || !isReported) showToast(text, ms)
  },
  confirm: ({ enter, ...params }) =>
    new Promise((resolve) =>
      showModal({
        ...params,
        ...(enter && { enter_text: enter }),
        enter() {
          hideModal()
          resolve(true)
        },
        cancel: () => resolve(false),
      }),
    ),
})
