import { createApp, reactive } from 'vue'
import { backHooksKey } from '@/base/backKey'
import type { PromptSettings } from '@/components/Prompt.vue'
import Overlays from './Overlays.vue'
import { type Loading, hideModal, type LoadingVariant, emptyPrompt, overlays } from './state'

export { hideModal }

/** Closes the overlay that returned it, and no other one. */
type Closer = () => void

let isMounted = false
function mountOnce() {
  if (isMounted) return
  isMounted = true
  createApp(Overlays)
    .provide(backHooksKey, (hook) => window.kitBridge?.onBackPress(hook, 'overlays') ?? (() => {}))
    .mount(document.body.appendChild(document.createElement('div')))
}

let lastId = 0
function open(variant: LoadingVariant, texts: Omit<Loading, 'id'>): Loading {
  mountOnce()
  overlays.loadings[variant].push({ id: ++lastId, ...texts })
  return overlays.loadings[variant].at(-1)!
}

function close(variant: LoadingVariant, id: number) {
  overlays.loadings[variant] = overlays.loadings[variant].filter((loading) => loading.id !== id)
}

/** Shows the next progress of an overlay that several tasks update one after another. Only the latest returned function closes it. */
function updateProgress(variant: 'progress' | 'model', texts: Omit<Loading, 'id'>, percent: string): Closer {
  overlays.loadings[variant] = []
  const { id } = open(variant, texts)
  const reached = /^\s*(\d+(?:\.\d+)?)\s*%/.exec(percent)?.[1]
  if (reached) overlays.percentages[variant] = Number(reached)
  return () => close(variant, id)
}

/** Closes all loading overlays. To close a single one, call the function that was returned when it was opened. */
export function hideLoading() {
  for (const variant of Object.keys(overlays.loadings) as LoadingVariant[]) overlays.loadings[variant] = []
}

function openTimedLoading(
  variant: 'plain' | 'dark',
  title: string,
  durationMs?: number,
  cancel?: () => void,
): Closer {
  const loading = open(variant, { title, percent: durationMs ? '0%' : '', cancel })
  let timer: ReturnType<typeof setInterval> | undefined
  if (durationMs) {
    const steps = Math.max(1, Math.round(durationMs / 30))
    let step = 0
    timer = setInterval(() => {
      loading.percent = `${+((++step / steps) * 100).toFixed(2)}%`
      const isGone = !overlays.loadings[variant].some(({ id }) => id === loading.id)
      if (step < steps && !isGone) return
      clearInterval(timer)
      if (!isGone) hideLoading()
    }, 30)
  }
  return () => {
    clearInterval(timer)
    close(variant, loading.id)
  }
}

/** Shows a loading overlay over the visible page. With a duration it also counts a percentage up. */
export const showLoading = (title = '', durationMs?: number, cancel?: () => void) =>
  openTimedLoading('plain', title, durationMs, cancel)
/** Shows a loading overlay that hides the page. */
export const showLoading3 = (title = '', durationMs?: number, cancel?: () => void) =>
  openTimedLoading('dark', title, durationMs, cancel)

/**
 * Shows the progress of work on layers, for example "正在切换DIY数据 " and " 37%". It replaces the plain loading overlay and
 * takes over its cancel function.
 */
export function initShowLoading(action: string, percent: string, cancel?: () => void): Closer {
  const { plain, progress } = overlays.loadings
  const before = [...plain, ...progress].findLast((loading) => loading.cancel)
  overlays.loadings.plain = []
  return updateProgress('progress', { title: action, percent, cancel: cancel ?? before?.cancel }, percent)
}

/** Shows the loading progress of a car model, for example "37%": over the given picture for type 2, otherwise as a car on a road. */
export function swcShowLoading(title: string, type?: number | string, picture?: string): Closer {
  overlays.modelPicture ??= Number(type) === 2 && picture ? picture : false
  return updateProgress('model', { title: `加载中 ${title}`, percent: '' }, title)
}

/**
 * Opens a dialog. Its confirm button calls `enter`, which has to close the dialog with `hideModal`. Only one dialog is open at
 * a time.
 */
export function showModal(settings: Partial<PromptSettings>) {
  mountOnce()
  cancelModal()
  overlays.modal = { ...emptyPrompt(), ...settings }
}

/** Closes the open dialog as if "取消" was tapped, because another dialog or page replaces it. */
export function cancelModal() {
  const { modal } = overlays
  hideModal()
  modal?.cancel?.()
}

let toastTimer: ReturnType<typeof setTimeout> | undefined

export function showToast(text: string, durationMs?: number) {
  mountOnce()
  clearTimeout(toastTimer)
  overlays.toast = { text, isShown: true }
  toastTimer = setTimeout(() => (overlays.toast.isShown = false), durationMs || 2000)
}

/** Shows a message with "重试" that doesn't block the page. After a tap it says "加载中" until `retry` has ended. */
export function offerRetry(text: string, retry: () => Promise<unknown>): Closer {
  mountOnce()
  const offer = reactive({
    text,
    isBusy: false,
    async again() {
      offer.isBusy = true
      await retry()
      close()
    },
  })
  const close = () => {
    if (overlays.retry?.again === offer.again) overlays.retry = undefined
  }
  overlays.retry = offer
  return close
}

export const hideRetry = (isHidden: boolean) => void (overlays.isRetryHidden = isHidden)
