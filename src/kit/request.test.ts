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

test('a file in the queue of the browser waits while another one arrives', async () => {
  vi.useFakeTimers()
  const after = (seconds: number) => new Promise((resolve) => setTimeout(resolve, seconds * 1000))
  vi.stubGlobal('fetch', async (url: string, { signal }: RequestInit) => {
    const aborted = new Promise((_, reject) => signal!.addEventListener('abort', reject))
    if (url === 'queued') await Promise.race([after(50), aborted])
    let parts = 0
    return new Response(
      new ReadableStream({
        async pull(stream) {
          if (parts++ === 5) return stream.close()
          await after(10)
          stream.enqueue(new Uint8Array(1))
        },
      }),
    )
  })
  const files = Promise.all(['first', 'queued'].map((url) => downloadFile({ url, timeoutMs: 15_000 })))
  await vi.advanceTimersByTimeAsync(100_000)
  expect(await files).toMatchObject([{ statusCode: 200 }, { statusCode: 200 }])
})
