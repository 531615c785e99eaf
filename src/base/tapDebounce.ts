/**
 * Debounces taps: a new tap cancels the waiting action of the previous one. Create one for each page, and use it only
 * for taps. Actions that the page starts itself run without a delay.
 */
export function createTapDebounce(delayMs = 300) {
  let pending: ReturnType<typeof setTimeout> | undefined
  const cancel = () => clearTimeout(pending)
  return {
    tap(action: () => void, waitMs = delayMs) {
      cancel()
      pending = setTimeout(action, waitMs)
    },
    cancel,
  }
}
