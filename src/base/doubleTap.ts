/** The second of two taps follows within this time, and falls this near. */
export const DOUBLE_TAP_MS = 300
const REACH_PX = 30

/** They tell how things stand, and turn back when they are tapped again. Others, such as "+", may be tapped in a row. */
const TURNS_BACK = '[aria-pressed], [aria-current], [aria-expanded], [aria-selected], [type=checkbox], label'
/** Others name what the next tap does: "隐藏座椅", then "显示座椅". */
const wordsOf = (met: Element) => met.getAttribute('aria-label') ?? met.textContent

/**
 * Staff who tap twice mean one tap. The second one neither turns back what the first has turned on, nor hits what has
 * come to its place since: what lay below a list or dialog, or another page.
 */
export function ignoreDoubleTaps() {
  let first = { met: undefined as Element | undefined, words: '', atMs: -Infinity, x: 0, y: 0 }
  /** The browser taps it, too, where staff tap its label. */
  let labelled: Element | null = null
  const check = (event: MouseEvent) => {
    const { target, detail, timeStamp, clientX: x, clientY: y } = event
    if (target === labelled) {
      labelled = null
      return
    }
    // Steps of the page's own come without a finger.
    if (!(target instanceof Element) || !detail) return
    const met = target.closest('button, input, label') ?? target
    const isSecond = timeStamp - first.atMs < DOUBLE_TAP_MS && Math.hypot(x - first.x, y - first.y) < REACH_PX
    const isSame = met === first.met && wordsOf(met) === first.words
    const counts = !isSecond || (isSame && !met.matches(TURNS_BACK))
    first = { ...(counts ? { met, words: wordsOf(met) } : first), atMs: timeStamp, x, y }
    if (counts) {
      labelled = met instanceof HTMLLabelElement ? met.control : null
      return
    }
    event.stopImmediatePropagation()
    event.preventDefault()
  }
  addEventListener('click', check, true)
}
