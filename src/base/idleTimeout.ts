/**
 * Timeouts that only count time in which the page neither receives nor sends files. The browser downloads only a few files at
 * a time and the others wait in its queue, so data for any file shows that the line still works.
 */
const restarts = new Map<() => void, TransferOptions>()

export interface TransferOptions {
  /**
   * The file belongs to a job that nobody waits for. Its data restarts only the timeouts of background files. Otherwise a
   * file that staff wait for would never time out while the job runs.
   */
  isBackground?: boolean
}

/** Restarts the idle timeouts of the page. Call it whenever a part of a file has arrived or was sent. */
export function restartIdleTimeouts({ isBackground }: TransferOptions = {}) {
  for (const [restart, options] of restarts) if (!isBackground || options.isBackground) restart()
}

/** Calls `onTimeout` once, when no data was transferred for `timeoutMs`. Returns a function that cancels the timeout. */
export function startIdleTimeout(
  timeoutMs: number,
  onTimeout: () => void,
  options: TransferOptions = {},
): () => void {
  let timer: ReturnType<typeof setTimeout>
  const cancel = () => {
    restarts.delete(restart)
    clearTimeout(timer)
  }
  const restart = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      cancel()
      onTimeout()
    }, timeoutMs)
  }
  restart()
  restarts.set(restart, options)
  return cancel
}

interface ReadOptions extends TransferOptions {
  /** Called with the number of bytes received so far. */
  received?(bytes: number): void
}

export async function readBody({ body }: Response, { received, isBackground }: ReadOptions = {}) {
  const parts: Uint8Array<ArrayBuffer>[] = []
  let bytes = 0
  for (const reader = body?.getReader(); reader;) {
    // The response itself counts, too: that of a missing file may be empty.
    restartIdleTimeouts({ isBackground })
    const { done, value } = await reader.read()
    if (done) break
    parts.push(value)
    received?.((bytes += value.length))
  }
  return parts
}

// Pictures that <img> elements load use the same connections. The browser only reports when one of them is complete.
if (typeof PerformanceObserver !== 'undefined')
  new PerformanceObserver((list) => {
    const pictures = list.getEntries() as PerformanceResourceTiming[]
    if (pictures.some(({ initiatorType }) => initiatorType === 'img')) restartIdleTimeouts()
  }).observe({ entryTypes: ['resource'] })
