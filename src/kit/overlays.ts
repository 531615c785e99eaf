import { computed, reactive } from 'vue'
import { pageHere, stack } from './stack'
import type { Kit, ModalOptions } from './types'

interface Owned {
  /** The page that it is seen on and ends with; the app's own have none. */
  page?: number
}
interface Modal extends Required<Omit<ModalOptions, 'work'>>, Owned {
  id: number
  isBusy: boolean
  confirm: () => void
  answer: (confirmed: boolean) => void
}
interface Toast extends Owned {
  id: number
  title: string
  mask: boolean
}
interface Loading extends Owned {
  id: number
  title: string
  mask: boolean
}

const overlays = reactive({
  /** One of a page and one of the app: the sign-in page still says why it opened when the page before spoke last. */
  toasts: [] as Toast[],
  loadings: [] as Loading[],
  modals: [] as Modal[],
})

const isOpen = ({ page }: Owned) => page === undefined || stack.some(({ id }) => id === page)
const isOnTop = ({ page }: Owned) => page === undefined || stack.at(-1)?.id === page

/** What belongs to the page on top, or to none. */
export const seen = {
  toast: computed(() => overlays.toasts.filter(isOnTop).at(-1)),
  loadings: computed(() => overlays.loadings.filter(isOnTop)),
  /** The last one is on screen; the others wait under it. */
  modals: computed(() => overlays.modals.filter(isOnTop)),
}

/** After pages were left. Whoever waits for one of their answers hears "取消". */
export function endOverlaysOfLeft(): void {
  overlays.loadings = overlays.loadings.filter(isOpen)
  overlays.toasts = overlays.toasts.filter(isOpen)
  for (const modal of overlays.modals.filter((modal) => !isOpen(modal))) modal.answer(false)
}

let lastId = 0

export function hideToast(): void {
  overlays.toasts = []
}

export interface Overlays extends Pick<Kit, 'showToast' | 'showModal' | 'showLoading' | 'hideLoading'> {
  /** False once another page has taken the place of theirs: a word would reach nobody. */
  isSeen(): boolean
  /** False once their page was closed. A covered page is still open. */
  isOpen(): boolean
}

function overlaysOf(owner: Owned): Overlays {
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
    showModal: ({ work, ...options }) =>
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
 * The overlays of the page here, for whoever may still have something to say after it was left: nobody hears it then.
 * Taken before the first `await`, or in `setup`.
 */
export const pageOverlays = (): Overlays => overlaysOf({ page: pageHere()?.id })

/** For what the app has to say whichever page is on top, such as a word that leads to the next one. */
export const appOverlays: Overlays = overlaysOf({})

export const showToast: Kit['showToast'] = (o) => pageOverlays().showToast(o)
export const showModal: Kit['showModal'] = (o) => pageOverlays().showModal(o)
export const showLoading: Kit['showLoading'] = (o) => pageOverlays().showLoading(o)
export const hideLoading: Kit['hideLoading'] = () => pageOverlays().hideLoading()
