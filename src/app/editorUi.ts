import { onUnmounted } from 'vue'
import { type EditorUi, pageUi } from '@/editor/ui'
import { pageOverlays } from '@/kit'

/** The app's overlays and dialog, as the editor on a page asks for them until the page is left. */
export function useEditorUi(): EditorUi {
  const { showLoading, showModal, showToast } = pageOverlays()
  const ui = pageUi({
    busy: (title) => showLoading({ title, mask: true }),
    progress: (title) => showLoading({ title, mask: true }),
    toast: (title, durationMs) => showToast({ title, durationMs }),
    ask: ({ enter: confirmText, ...question }) =>
      showModal({ ...question, ...(confirmText && { confirmText }) }),
  })
  onUnmounted(ui.end)
  return ui
}
