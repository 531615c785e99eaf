import { onScopeDispose, type ShallowRef, watch } from 'vue'

/** Tells where a frame leaves room for the picture, whenever panels open, fold or change their width. */
export function useFreeMiddle(frame: Readonly<ShallowRef<HTMLElement | null>>, moved: (px: number) => void) {
  let last = 0
  let request = 0
  function measure() {
    request = 0
    const { value } = frame
    // Another frame is on show; this one comes back as it was.
    if (!value?.offsetWidth) return
    const px = freeMiddle(value)
    if (px !== last) moved((last = px))
  }
  const measureSoon = () => (request ||= requestAnimationFrame(measure))
  const changes = new MutationObserver(measureSoon)
  const sizes = new ResizeObserver(measureSoon)
  watch(frame, (element) => {
    if (!element) return
    changes.observe(element, { subtree: true, childList: true, attributeFilter: ['class'] })
    sizes.observe(element)
  })
  onScopeDispose(() => {
    cancelAnimationFrame(request)
    changes.disconnect()
    sizes.disconnect()
  })
}

/**
 * Panels that pass in a moment, such as a colour picker, lie over the picture and move nothing. Neither does the handle
 * that folds a panel: it is still on its way when the panel is gone.
 */
function freeMiddle(frame: HTMLElement): number {
  const edgesOf = (side: string) =>
    [...frame.querySelectorAll<HTMLElement>(`.${side} .panel:not(button)`)].flatMap((panel) =>
      panel.offsetWidth && !panel.closest('.away, .passing') ? edges(panel, frame) : [],
    )
  const left = Math.max(0, ...edgesOf('at-left').map((edge) => edge.right))
  const right = Math.min(frame.offsetWidth, ...edgesOf('at-right').map((edge) => edge.left))
  return Math.round((left + right - frame.offsetWidth) / 2)
}

/** Where a panel lies once it has arrived. */
function edges(panel: HTMLElement, frame: HTMLElement) {
  let left = 0
  for (let box: Element | null = panel; box instanceof HTMLElement && box !== frame; box = box.offsetParent)
    left += box.offsetLeft
  return { left, right: left + panel.offsetWidth }
}
