import { onUnmounted, shallowRef } from 'vue'
import { useBackKey } from '@/base/backKey'
import { type EditorUi, createPageUi } from '@/editor/ui'
import { pageOverlays } from '@/kit'

/** The app's overlays and dialog, as the editor on a page asks for them until the page is left. */
export function useEditorUi(): EditorUi {
  const { showLoading, showModal, showToast } = pageOverlays()
  /** Loading overlays that the back key can end; the latest one first. */
  const endable = shallowRef<{ end: () => void }[]>([])
  useBackKey(
    () => endable.value.length > 0,
    () => endable.value[0]!.end(),
  )

  function load(title: string, end?: () => void) {
    const close = showLoading({ title, mask: true })
    if (!end) return close
    const own = { end }
    endable.value = [own, ...endable.value]
    return () => {
      endable.value = endable.value.filter((other) => other !== own)
      close()
    }
  }

  const ui = createPageUi({
    showLoading: (title, _look, end) => load(title, end),
    progress: load,
    toast: (title, durationMs) => showToast({ title, durationMs }),
    confirm: ({ enter: confirmText, ...params }) =>
      showModal({ ...params, ...(confirmText && { confirmText }) }),
  })
  onUnmounted(ui.end)
  return ui
}
