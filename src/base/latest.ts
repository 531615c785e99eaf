/**
 * The last choice wins. One `latest()` per kind of choice; every new choice ends the one before it.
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
      const own = (controller = new AbortController())
      return { signal: own.signal, isCurrent: () => own === controller && !own.signal.aborted }
    },
    /** Ends the current choice without a new one, as when the page goes. */
    end() {
      controller.abort()
    },
  }
}
