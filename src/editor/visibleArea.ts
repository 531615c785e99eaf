import { onScopeDispose, type ShallowRef, watch } from 'vue'

/** Tells where a frame leaves room for the picture, whenever panels open, fold or change their width. */
export function useVisibleArea(
  frame: Readonly<ShallowRef<HTMLElement | null>>,
  moved: (px: number, widthPx: number) => void,
) {
  let last = ''
  let request = 0
  function measure() {
    request = 0
    const { value } = frame
    // Another frame is on show; this one comes back as it was.
    if (!value?.offsetWidth) return
    const [left, right] = freeRoom(value)
    if (last === (last = `${left} ${right}`)) return
    moved(Math.round((left + right - value.offsetWidth) / 2), right - left)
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
function freeRoom(frame: HTMLElement): [left: number, right: number] {
  const edgesOf = (side: string) =>
    [...frame.querySelectorAll<HTMLElement>(`.${side} .panel:not(button)`)].flatMap((panel) =>
      panel.offsetWidth && !panel.closest('.away, .passing') ? edges(panel, frame) : [],
    )
  const left = Math.max(0, ...edgesOf('at-left').map((edge) => edge.right))
  const right = Math.min(frame.offsetWidth, ...edgesOf('at-right').map((edge) => edge.left))
  return [left, right]
}

/** Where a panel lies once it has arrived. */
function edges(panel: HTMLElement, frame: HTMLElement) {
  let left = 0
  for (let box: Element | null = panel; box instanceof HTMLElement && box !== frame; box = box.offsetParent)
    left += box.offsetLeft
  return { left, right: left + panel.offsetWidth }
}
