import type { EditorUi } from '@/editor/ui'
import { showLoading, showModal, showToast } from '@/kit'

/** The app's overlays and dialog, as editors ask for them. */
export const editorUi: EditorUi = {
  busy: (title) => showLoading({ title, mask: true }),
  progress: (title) => showLoading({ title, mask: true }),
  toast: (title, durationMs) => showToast({ title, durationMs }),
  ask: ({ enter: confirmText, ...question }) =>
    showModal({ ...question, ...(confirmText && { confirmText }) }),
}
