/** What a request without an answer is rejected with; "cancelled" is the caller's own signal. */
export interface RequestFailure {
  reason: 'timeout' | 'cancelled' | 'offline'
  errMsg: string
}

/**
 * Runs a request, body included, until its time is up or its caller lets go of it. Where a request tells that it has
 * heard something, only its silence counts.
 */
export async function withTimeout<T>(
  { timeoutMs, signal }: { timeoutMs?: number; signal?: AbortSignal },
  run: (signal: AbortSignal, heard: () => void) => Promise<T>,
): Promise<T> {
  const request = new AbortController()
  let reason: RequestFailure['reason'] = 'offline'
  const end = (cause: RequestFailure['reason']) => {
    reason = cause
    request.abort()
  }
  const cancel = () => end('cancelled')
  signal?.addEventListener('abort', cancel)
  if (signal?.aborted) cancel()
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = () => {
    clearTimeout(timer)
    if (timeoutMs) timer = setTimeout(end, timeoutMs, 'timeout')
  }
  wait()
  try {
    return await run(request.signal, wait)
  } catch (error) {
    throw { reason, errMsg: String(error) } satisfies RequestFailure
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', cancel)
  }
}
