/*
 * Checks the idle timeout of `downloadFile` with fake timers and a stubbed `fetch` whose bodies
 * arrive in timed parts. One table varies the gap between the parts of a file, the other the
 * priorities of two simultaneous downloads. Time passes only when a test advances it, so downloads
 * are started first and awaited afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { downloadFile } from './request'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// The limit is 15 s without data. Gaps of 10 s pass although the whole download takes 70 s, while
// a gap of 16 s exceeds it before the first part.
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
  // Without a Content-Length, progress is reported once at the end: 6 parts give 600, a timeout
  // gives nothing.
  expect(written).toBe(ends === 'whole' ? parts * 100 : 0)
})

test.each([
  { arriving: 'normal', waiting: 'normal', ends: 200 },
  { arriving: 'normal', waiting: 'background', ends: 200 },
  { arriving: 'background', waiting: 'background', ends: 200 },
  { arriving: 'background', waiting: 'normal', ends: 'timeout' },
])(
  'while a $arriving download receives data, a $waiting one in the queue of the browser ends as $ends',
  async ({ waiting, arriving, ends }) => {
    vi.useFakeTimers()
    const after = (seconds: number) => new Promise((resolve) => setTimeout(resolve, seconds * 1000))
    vi.stubGlobal('fetch', async (url: string, { signal }: RequestInit) => {
      const aborted = new Promise((_, reject) => signal!.addEventListener('abort', reject))
      // The queued response starts after 50 s, so it outlasts its limit only if the parts of the
      // first file, one every 10 s, restart its timeout.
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
    const download = (url: string, priority: string) =>
      downloadFile({ url, timeoutMs: 15_000, isBackground: priority === 'background' }).then(
        ({ statusCode }) => statusCode,
        ({ reason }) => reason,
      )
    const files = Promise.all([download('first', arriving), download('queued', waiting)])
    await vi.advanceTimersByTimeAsync(100_000)
    expect(await files).toEqual([200, ends])
  },
)
