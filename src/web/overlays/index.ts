import { createApp } from 'vue'
import { backHooksKey } from '@/base/backKey'
import type { PromptSettings } from '@/components/Prompt.vue'
import Overlays from './Overlays.vue'
import { type Loading, hideModal, type LoadingVariant, noModal, overlays } from './state'

export { hideModal }

/** Takes away the overlay that it came with, and no other. */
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

/** Its steps come from one piece of work after another. It belongs to the last: closers of earlier steps do nothing. */
function advance(variant: 'progress' | 'model', texts: Omit<Loading, 'id'>, percent: string): Closer {
  overlays.loadings[variant] = []
  const { id } = open(variant, texts)
  const reached = /^\s*(\d+(?:\.\d+)?)\s*%/.exec(percent)?.[1]
  if (reached) overlays.reached[variant] = Number(reached)
  return () => close(variant, id)
}

/** Closes every overlay. A task that may not be alone uses the closer it was given. */
export function hideLoading() {
  for (const variant of Object.keys(overlays.loadings) as LoadingVariant[]) overlays.loadings[variant] = []
}

function openTimedLoading(
  variant: 'plain' | 'dark',
  title: string,
  durationMs?: number,
  end?: () => void,
): Closer {
  const loading = open(variant, { title, percent: durationMs ? '0%' : '', end })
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

/** Busy, with the page in sight. With a duration a percentage runs along. */
export const showLoading = (title = '', durationMs?: number, end?: () => void) =>
  openTimedLoading('plain', title, durationMs, end)
/** Busy, with the page hidden. */
export const showLoading3 = (title = '', durationMs?: number, end?: () => void) =>
  openTimedLoading('dark', title, durationMs, end)

/**
 * How far layer work is: "正在切换DIY数据 ", " 37%". It takes the place of the cover under which it began, and with it the
 * way to end that.
 */
export function initShowLoading(action: string, percent: string, end?: () => void): Closer {
  const { plain, progress } = overlays.loadings
  const before = [...plain, ...progress].findLast((loading) => loading.end)
  overlays.loadings.plain = []
  return advance('progress', { title: action, percent, end: end ?? before?.end }, percent)
}

/** How far a car model is: "37%". Type 2 shows it over the picture given, any other on a road. */
export function swcShowLoading(title: string, type?: number | string, picture?: string): Closer {
  overlays.modelPicture ??= Number(type) === 2 && picture ? picture : false
  return advance('model', { title: `加载中 ${title}`, percent: '' }, title)
}

/**
 * Asks. The confirm button leaves the dialog open: `enter` closes it with `hideModal` when its work allows. There is one
 * dialog at a time.
 */
export function showModal(settings: Partial<PromptSettings>) {
  mountOnce()
  cancelModal()
  overlays.modal = { ...noModal(), ...settings }
}

/** Answers an open question with "取消", as another one or another page takes its place. */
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

/** Offers another try without covering the page. */
export function offerRetry(text: string, retry: () => void): Closer {
  mountOnce()
  const offer = {
    text,
    again() {
      close()
      retry()
    },
  }
  const close = () => {
    if (overlays.retry?.again === offer.again) overlays.retry = undefined
  }
  overlays.retry = offer
  return close
}

export const hideRetry = (isHidden: boolean) => void (overlays.isRetryHidden = isHidden)
