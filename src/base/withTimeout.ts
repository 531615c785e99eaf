/** A failed request rejects with this record. "cancelled" means that the caller's signal was aborted. */
export interface RequestFailure {
  reason: 'timeout' | 'cancelled' | 'offline'
  errMsg: string
}

/**
 * Runs a request and aborts it after a timeout, or when the caller's signal is aborted. The time to read the response
 * body counts, too. `run` can call `restartTimeout` whenever data arrives; then only the time without data counts.
 */
export async function withTimeout<T>(
  { timeoutMs, signal }: { timeoutMs?: number; signal?: AbortSignal },
  run: (signal: AbortSignal, restartTimeout: () => void) => Promise<T>,
): Promise<T> {
  const controller = new AbortController()
  let reason: RequestFailure['reason'] = 'offline'
  const abort = (cause: RequestFailure['reason']) => {
    reason = cause
    controller.abort()
  }
  const cancel = () => abort('cancelled')
  signal?.addEventListener('abort', cancel)
  if (signal?.aborted) cancel()
  let timer: ReturnType<typeof setTimeout> | undefined
  const restartTimeout = () => {
    clearTimeout(timer)
    if (timeoutMs) timer = setTimeout(abort, timeoutMs, 'timeout')
  }
  restartTimeout()
  try {
    return await run(controller.signal, restartTimeout)
  } catch (error) {
    throw { reason, errMsg: String(error) } satisfies RequestFailure
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', cancel)
  }
}
