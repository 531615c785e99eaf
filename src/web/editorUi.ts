import { createPageUi } from '@/editor/ui'
import { NETWORK_ERROR } from '@/net/apiResult'
import { hideModal, initShowLoading, showLoading, showLoading3, showModal, showToast } from './overlays'
import { overlays } from './overlays/state'

/** Adapts the web page's overlays and dialog to the functions that editors use. */
export const editorUi = createPageUi({
  showLoading: (title, variant, cancel) =>
    (variant === 'dark' ? showLoading3 : showLoading)(title, undefined, cancel),
  progress: (action, cancel) => initShowLoading(action, ' 0%', cancel),
  toast(text, ms) {
    // Don't replace the message about a timeout, which the request itself has shown.
    const isReported = overlays.toast.isShown && overlays.toast.text === '请求超时'
    if (text !== NETWORK_ERROR || !isReported) showToast(text, ms)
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
