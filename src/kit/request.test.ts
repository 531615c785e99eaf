import { afterEach, expect, test, vi } from 'vitest'
import { downloadFile } from './request'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  { everyMs: 10_000, parts: 6, ends: 'whole' },
  { everyMs: 16_000, parts: 2, ends: 'timeout' },
])('a download that receives data every $everyMs ms ends as $ends', async ({ everyMs, parts, ends }) => {
  vi.useFakeTimers()
  let written = 0
  vi.stubGlobal('fetch', async (_url: string, { signal }: RequestInit) => {
    let sent = 0
    const body = new ReadableStream({
      async pull(stream) {
        await new Promise((resolve, reject) => {
          setTimeout(resolve, everyMs)
          signal!.addEventListener('abort', reject)
        })
        if (sent++ < parts) stream.enqueue(new Uint8Array(100))
        else stream.close()
      },
    })
    return new Response(body)
  })
  const file = downloadFile({
    url: 'http://cdn/car.glb',
    timeoutMs: 15_000,
    onProgress: (sum) => (written = sum),
  }).then(
    () => 'whole',
    ({ reason }) => reason,
  )
  await vi.advanceTimersByTimeAsync(everyMs * (parts + 2))
  expect(await file).toBe(ends)
  expect(written).toBe(ends === 'whole' ? parts * 100 : 0)
})
