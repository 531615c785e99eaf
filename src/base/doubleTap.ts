/** Two taps are a double tap if they are within this time and distance. */
export const DOUBLE_TAP_MS = 300
const DOUBLE_TAP_PX = 30

/** Elements that a second tap would switch back. Other buttons, such as "+", can be tapped several times in a row. */
const TOGGLES = '[aria-pressed], [aria-current], [aria-expanded], [aria-selected], [type=checkbox], label'
/** Buttons that start a request. After a fast response a second tap would repeat it, for example place a second order. */
const REQUEST_BUTTONS = '[aria-busy]'
/** Some toggle buttons have only a label that changes with each tap: "隐藏座椅", then "显示座椅". */
const labelOf = (element: Element) => element.getAttribute('aria-label') ?? element.textContent

/**
 * Ignores the second click of a double tap. Otherwise it would switch a toggle back, repeat a request, or hit an element
 * that has appeared in the same place after the first tap, for example below a closed dialog or on the next page.
 */
export function ignoreDoubleTaps() {
  let previous = { element: undefined as Element | undefined, label: '', atMs: -Infinity, x: 0, y: 0 }
  /** The input of a tapped label. The browser sends it a click event of its own, which must not be ignored. */
  let labelledInput: Element | null = null
  const check = (event: MouseEvent) => {
    const { target, detail, timeStamp, clientX: x, clientY: y } = event
    if (target === labelledInput) {
      labelledInput = null
      return
    }
    // Clicks that code has triggered have no `detail`.
    if (!(target instanceof Element) || !detail) return
    const element = target.closest('button, input, label') ?? target
    const isSecond =
      timeStamp - previous.atMs < DOUBLE_TAP_MS && Math.hypot(x - previous.x, y - previous.y) < DOUBLE_TAP_PX
    const isSame = element === previous.element && labelOf(element) === previous.label
    const isAccepted = !isSecond || (isSame && !element.matches(`${TOGGLES}, ${REQUEST_BUTTONS}`))
    previous = { ...(isAccepted ? { element, label: labelOf(element) } : previous), atMs: timeStamp, x, y }
    if (isAccepted) {
      labelledInput = element instanceof HTMLLabelElement ? element.control : null
      return
    }
    event.stopImmediatePropagation()
    event.preventDefault()
  }
  addEventListener('click', check, true)
}
