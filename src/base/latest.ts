/**
 * Cancels outdated requests: every call of `next()` aborts the previous choice. Use one `latest()` for each kind of
 * choice:
 *
 *     const choice = latest()
 *     async function choose(id: string) {
 *       const { isCurrent, signal } = choice.next()
 *       const cars = await loadCars(id, signal)
 *       if (!isCurrent()) return
 */
export function latest() {
  let controller = new AbortController()
  return {
    next() {
      controller.abort()
      const current = (controller = new AbortController())
      return { signal: current.signal, isCurrent: () => current === controller && !current.signal.aborted }
    },
    /** Aborts the current choice without starting a new one, for example when the page closes. */
    cancel() {
      controller.abort()
    },
  }
}
