/**
 * One timer per page: a new tap cancels the action that an earlier tap still waits for.
 * Only taps go through it; steps that the page takes by itself run at once.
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
