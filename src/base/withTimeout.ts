import { startIdleTimeout, type TransferOptions } from './idleTimeout'

/** A failed request rejects with this record. "cancelled" means that the caller's signal was aborted. */
export interface RequestFailure {
  reason: 'timeout' | 'cancelled' | 'offline'
  errMsg: string
}

export interface TimeoutOptions extends TransferOptions {
  /** Without this option the request has no timeout. */
  timeoutMs?: number
  /** Only time without any transfer of data counts, see `startIdleTimeout`. */
  isIdleTimeout?: boolean
  signal?: AbortSignal
}

/**
 * Runs a request and aborts it after a timeout, or when the caller's signal is aborted. The time to read the response
 * body counts, too.
 */
export async function withTimeout<T>(
  { timeoutMs, isIdleTimeout, isBackground, signal }: TimeoutOptions,
  run: (signal: AbortSignal) => Promise<T>,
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
  const onTimeout = () => abort('timeout')
  const timer = timeoutMs && !isIdleTimeout ? setTimeout(onTimeout, timeoutMs) : undefined
  const cancelIdleTimeout =
    timeoutMs && isIdleTimeout ? startIdleTimeout(timeoutMs, onTimeout, { isBackground }) : undefined
  try {
    return await run(controller.signal)
  } catch (error) {
    throw { reason, errMsg: String(error) } satisfies RequestFailure
  } finally {
    clearTimeout(timer)
    cancelIdleTimeout?.()
    signal?.removeEventListener('abort', cancel)
  }
}
