/*
 * Checks with fake timers that reading an empty response restarts a running timeout: after 20 s of
 * 30 s have passed, the full 30 s count again.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { readBody, startIdleTimeout } from './idleTimeout'

afterEach(() => void vi.useRealTimers())

test('the empty response for a missing file shows that the line still works', async () => {
  vi.useFakeTimers()
  const onTimeout = vi.fn()
  startIdleTimeout(30_000, onTimeout)
  vi.advanceTimersByTime(20_000)
  await readBody(new Response('', { status: 404 }))
  vi.advanceTimersByTime(29_999)
  expect(onTimeout).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(onTimeout).toHaveBeenCalledOnce()
})
