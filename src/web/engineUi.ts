import type { EngineUi } from '@/engine/core/ui'
import { initShowLoading, showLoading, showToast } from './overlays'

/** The page's overlays and toast, as engines ask for them. */
export function engineUi(): EngineUi {
  let endProgress: (() => void) | undefined
  return {
    busy: showLoading,
    progress(action, percent) {
      endProgress = initShowLoading(action, percent)
    },
    endProgress: () => endProgress?.(),
    toast: showToast,
  }
}
