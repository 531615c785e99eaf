import { computed, reactive } from 'vue'
import { currentPage, stack } from './stack'
import type { Kit, ModalOptions } from './types'

interface BelongsToPage {
  /** Id of the page that shows the overlay; it is closed together with the page. Undefined: shown above all pages. */
  page?: number
}
interface Modal extends Required<Omit<ModalOptions, 'work' | 'signal'>>, BelongsToPage {
  id: number
  isBusy: boolean
  confirm: () => void
  answer: (confirmed: boolean) => void
}
interface Toast extends BelongsToPage {
  id: number
  title: string
  mask: boolean
}
interface Loading extends BelongsToPage {
  id: number
  title: string
  mask: boolean
}

const overlays = reactive({
  /** At most one toast of a page and one of the app. So the reason for opening the sign-in page stays visible, even if the previous page shows a toast afterwards. */
  toasts: [] as Toast[],
  loadings: [] as Loading[],
  modals: [] as Modal[],
})

const isOpen = ({ page }: BelongsToPage) => page === undefined || stack.some(({ id }) => id === page)
const isOnTop = ({ page }: BelongsToPage) => page === undefined || stack.at(-1)?.id === page

/** The overlays that are visible: those of the top page and those of the app. */
export const seen = {
  toast: computed(() => overlays.toasts.filter(isOnTop).at(-1)),
  loadings: computed(() => overlays.loadings.filter(isOnTop)),
  /** The last one is shown, the others appear after it was answered. */
  modals: computed(() => overlays.modals.filter(isOnTop)),
}

/** Closes the overlays of pages that were closed. Their open dialogs are answered with "取消". */
export function closeOverlaysOfClosedPages(): void {
  overlays.loadings = overlays.loadings.filter(isOpen)
  overlays.toasts = overlays.toasts.filter(isOpen)
  for (const modal of overlays.modals.filter((modal) => !isOpen(modal))) modal.answer(false)
}

let lastId = 0

export function hideToast(): void {
  overlays.toasts = []
}

export interface Overlays extends Pick<Kit, 'showToast' | 'showModal' | 'showLoading' | 'hideLoading'> {
  /** False if another page is on top, so that a message wouldn't be seen. */
  isSeen(): boolean
  /** False if the page was closed. A covered page is still open. */
  isOpen(): boolean
}

function overlaysOf(owner: BelongsToPage): Overlays {
  return {
    isSeen: () => isOnTop(owner),
    isOpen: () => isOpen(owner),
    showToast({ title, durationMs = 1500, mask = false }) {
      if (!isOnTop(owner)) return
      const id = ++lastId
      const isOfApp = owner.page === undefined
      const others = overlays.toasts.filter(({ page }) => (page === undefined) !== isOfApp)
      overlays.toasts = [...others, { ...owner, id, title, mask }]
      setTimeout(() => {
        overlays.toasts = overlays.toasts.filter((toast) => toast.id !== id)
      }, durationMs)
    },
    showModal: ({ work, signal, ...options }) =>
      new Promise((resolve) => {
        if (!isOpen(owner)) return resolve(false)
        const id = ++lastId
        const modal: Modal = reactive({
          title: '',
          content: '',
          showCancel: true,
          confirmText: '确定',
          cancelText: '取消',
          ...options,
          ...owner,
          id,
          isBusy: false,
          async confirm() {
            modal.isBusy = true
            try {
              if (!work || (await work())) modal.answer(true)
            } finally {
              modal.isBusy = false
            }
          },
          answer(confirmed) {
            overlays.modals = overlays.modals.filter((modal) => modal.id !== id)
            resolve(confirmed)
          },
        })
        overlays.modals.push(modal)
        signal?.addEventListener('abort', () => modal.answer(false), { once: true })
      }),
    showLoading({ title = '', mask = false } = {}) {
      const id = ++lastId
      if (isOpen(owner)) overlays.loadings.push({ ...owner, id, title, mask })
      return () => {
        overlays.loadings = overlays.loadings.filter((loading) => loading.id !== id)
      }
    },
    hideLoading() {
      overlays.loadings = overlays.loadings.filter(({ page }) => page !== owner.page)
    },
  }
}

/**
 * Overlay functions of the current page. Call this in `setup` or before the first `await`, and use the result afterwards:
 * if the page was left meanwhile, its messages aren't shown on another page.
 */
export const pageOverlays = (): Overlays => overlaysOf({ page: currentPage()?.id })

/** Overlay functions that work on every page, for example for a message that stays visible while the next page opens. */
export const appOverlays: Overlays = overlaysOf({})

export const showToast: Kit['showToast'] = (o) => pageOverlays().showToast(o)
export const showModal: Kit['showModal'] = (o) => pageOverlays().showModal(o)
export const showLoading: Kit['showLoading'] = (o) => pageOverlays().showLoading(o)
export const hideLoading: Kit['hideLoading'] = () => pageOverlays().hideLoading()
