import { onScopeDispose, type ShallowRef, watch } from 'vue'

/**
 * Measures the area of a frame between its open panels. Calls `onChange` with the distance of its center from the
 * center of the frame, and with its width, when panels open, fold or change their width.
 */
export function useVisibleArea(
  frame: Readonly<ShallowRef<HTMLElement | null>>,
  onChange: (offsetPx: number, widthPx: number) => void,
) {
  let last = ''
  let frameRequest = 0
  function measure() {
    frameRequest = 0
    const { value } = frame
    // The frame is hidden. It will have the same panels when it is shown again.
    if (!value?.offsetWidth) return
    const [left, right] = measureFreeArea(value)
    if (last === (last = `${left} ${right}`)) return
    onChange(Math.round((left + right - value.offsetWidth) / 2), right - left)
  }
  const scheduleMeasure = () => (frameRequest ||= requestAnimationFrame(measure))
  const changes = new MutationObserver(scheduleMeasure)
  const sizes = new ResizeObserver(scheduleMeasure)
  watch(frame, (element) => {
    if (!element) return
    changes.observe(element, { subtree: true, childList: true, attributeFilter: ['class'] })
    sizes.observe(element)
  })
  onScopeDispose(() => {
    cancelAnimationFrame(frameRequest)
    changes.disconnect()
    sizes.disconnect()
  })
}

/**
 * Returns the left and right edge of the area between the panels. Panels that are open for a short time, such as a
 * color picker, don't count. Neither does the button that folds a panel, because it still moves when the panel is
 * gone.
 */
function measureFreeArea(frame: HTMLElement): [left: number, right: number] {
  const edgesOf = (side: string) =>
    [...frame.querySelectorAll<HTMLElement>(`.${side} .panel:not(button)`)].flatMap((panel) =>
      panel.offsetWidth && !panel.closest('.away, .passing') ? edges(panel, frame) : [],
    )
  const left = Math.max(0, ...edgesOf('at-left').map((edge) => edge.right))
  const right = Math.min(frame.offsetWidth, ...edgesOf('at-right').map((edge) => edge.left))
  return [left, right]
}

/** Left and right edge of a panel after its slide transition. */
function edges(panel: HTMLElement, frame: HTMLElement) {
  let left = 0
  for (let box: Element | null = panel; box instanceof HTMLElement && box !== frame; box = box.offsetParent)
    left += box.offsetLeft
  return { left, right: left + panel.offsetWidth }
}
