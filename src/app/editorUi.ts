import { onUnmounted, shallowRef } from 'vue'
import { useBackKey } from '@/base/backKey'
import { type EditorUi, createPageUi } from '@/editor/ui'
import { pageOverlays } from '@/kit'

/**
 * Adapts the app's overlays and dialogs to the functions that editors use. They do nothing after the page was closed.
 */
export function useEditorUi(): EditorUi {
  const { showLoading, showModal, showToast } = pageOverlays()
  /** Loading overlays that the back key can cancel, the latest one first. */
  const cancellable = shallowRef<{ cancel: () => void }[]>([])
  useBackKey(
    () => cancellable.value.length > 0,
    () => cancellable.value[0]!.cancel(),
  )

  function openLoading(title: string, cancel?: () => void) {
    const close = showLoading({ title, mask: true })
    if (!cancel) return close
    const loading = { cancel }
    cancellable.value = [loading, ...cancellable.value]
    return () => {
      cancellable.value = cancellable.value.filter((other) => other !== loading)
      close()
    }
  }

  const ui = createPageUi({
    showLoading: (title, _variant, cancel) => openLoading(title, cancel),
    progress: openLoading,
    toast: (title, durationMs) => showToast({ title, durationMs }),
    confirm: ({ enter: confirmText, ...params }) =>
      showModal({ ...params, ...(confirmText && { confirmText }) }),
  })
  onUnmounted(ui.dispose)
  return ui
}
