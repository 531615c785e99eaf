import type { EngineUi } from '@/engine/core/ui'
import {
  hideModal,
  initShowLoading,
  offerRetry,
  showLoading,
  showModal,
  showToast,
  swcShowLoading,
} from './overlays'

interface ModelBar {
  bar_type: number | string
  /** Picture that fills the page while a car model is loading. Without it, a car drives along a road. */
  bar_img?: string
}

/** Adapts the page's overlays and toasts to the functions that engines use. */
export function engineUi(bar?: ModelBar): EngineUi {
  let endProgress: (() => void) | undefined
  return {
    showLoading: (title, _, cancel) => showLoading(title, undefined, cancel),
    progress(action, percent) {
      endProgress = initShowLoading(action, percent)
    },
    endProgress: () => endProgress?.(),
    modelProgress: (percent) => swcShowLoading(percent, bar?.bar_type, bar?.bar_img),
    tell: (title, content) => showModal({ title, content, cancel_text: '', enter: hideModal }),
    toast: showToast,
    offerRetry,
  }
}
