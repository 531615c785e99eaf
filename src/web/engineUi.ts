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
  /** Covers the page while a car model loads; else a car drives along a road. */
  bar_img?: string
}

/** The page's overlays and toast, as engines ask for them. */
export function engineUi(bar?: ModelBar): EngineUi {
  let endProgress: (() => void) | undefined
  return {
    showLoading: showLoading,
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
