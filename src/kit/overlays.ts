import { reactive } from 'vue'
import type { Kit, ModalOptions } from './types'

interface Modal extends Required<ModalOptions> {
  id: number
  answer: (confirmed: boolean) => void
}

export const overlays = reactive({
  toast: null as { title: string; mask: boolean } | null,
  loadings: [] as { id: number; title: string; mask: boolean }[],
  /** The last one is on screen; the others wait under it. */
  modals: [] as Modal[],
})

let lastId = 0
let toastTimer: ReturnType<typeof setTimeout> | undefined

export const showToast: Kit['showToast'] = ({ title, durationMs = 1500, mask = false }) => {
  clearTimeout(toastTimer)
  overlays.toast = { title, mask }
  toastTimer = setTimeout(hideToast, durationMs)
}

export function hideToast(): void {
  clearTimeout(toastTimer)
  overlays.toast = null
}

export function showModal(options: ModalOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const id = ++lastId
    overlays.modals.push({
      title: '',
      content: '',
      showCancel: true,
      confirmText: '确定',
      cancelText: '取消',
      ...options,
      id,
      answer(confirmed) {
        overlays.modals = overlays.modals.filter((modal) => modal.id !== id)
        resolve(confirmed)
      },
    })
  })
}

export const showLoading: Kit['showLoading'] = ({ title = '', mask = false } = {}) => {
  const id = ++lastId
  overlays.loadings.push({ id, title, mask })
  return () => {
    overlays.loadings = overlays.loadings.filter((loading) => loading.id !== id)
  }
}

export function hideLoading(): void {
  overlays.loadings = []
}
