/*
 * Runs `fetchFile` and `elementReady` against a stubbed `fetch` under fake timers, so that minutes
 * of waiting pass at once. The timing tests advance the clock and let the server send in between:
 * what counts is the time since data last arrived, not the total. Data for one download also keeps
 * the others alive. The stub and the clock are global, so both are reset after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fetchFile, elementReady } from './pictures'

/**
 * A server that sends when it is told to. Files whose name contains "queued" get no response before `answer` is called, and
 * "missing.png" doesn't exist. Aborted requests reject as in Safari, which ignores the signal's reason.
 */
function slowServer() {
  const bodies = new Map<string, ReadableStreamDefaultController<Uint8Array>>()
  let answer = () => {}
  const answered = new Promise<void>((resolve) => (answer = resolve))
  vi.stubGlobal('fetch', async (address: string, { signal }: RequestInit) => {
    const aborted = new Promise<never>((_, reject) =>
      signal!.addEventListener('abort', () => reject(new DOMException('Fetch is aborted', 'AbortError'))),
    )
    if (address === 'missing.png') return new Response(null, { status: 404 })
    if (address.includes('queued')) await Promise.race([answered, aborted])
    const stream = new ReadableStream<Uint8Array>({ start: (body) => void bodies.set(address, body) })
    // An abort after the response has begun must break the body too, or a reader waiting for the
    // next chunk would never end. For a file still in the queue, the race above rejects instead.
    aborted.catch((reason) => bodies.get(address)!.error(reason))
    return new Response(stream, { headers: { 'Content-Type': 'image/png' } })
  })
  return {
    answer,
    send: (address = '1.png') => bodies.get(address)!.enqueue(new Uint8Array(5)),
    end: (address = '1.png') => bodies.get(address)!.close(),
  }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a slow download succeeds as long as data keeps arriving', async () => {
  const server = slowServer()
  const picture = fetchFile('1.png')
  // Four gaps of 20 s add up to 80 s, but none reaches the default limit of 30 s. Four chunks of 5
  // bytes give the size of 20.
  for (let i = 0; i < 4; i++) {
    await vi.advanceTimersByTimeAsync(20_000)
    server.send()
  }
  server.end()
  expect(await picture).toMatchObject({ size: 20, type: 'image/png' })
})

test('a download fails when no more data arrives', async () => {
  const server = slowServer()
  const picture = fetchFile('1.png').catch((error: Error) => error.message)
  await vi.advanceTimersByTimeAsync(0)
  server.send()
  await vi.advanceTimersByTimeAsync(31_000)
  expect(await picture).toContain('1.png')
  expect(vi.getTimerCount()).toBe(0)
})

test('a file without an address counts as missing and is not requested', async () => {
  const request = vi.fn()
  vi.stubGlobal('fetch', request)
  await expect(fetchFile('')).rejects.toMatchObject({ name: 'NotFoundError' })
  expect(request).not.toHaveBeenCalled()
})

test('a file in the queue of the browser waits while other files arrive, and a silent server ends all downloads', async () => {
  const server = slowServer()
  const addresses = ['1.png', 'queued.png']
  const files = Promise.all(addresses.map((address) => fetchFile(address)))
  for (let i = 0; i < 5; i++) {
    await vi.advanceTimersByTimeAsync(10_000)
    server.send()
  }
  // The response for a missing file shows that the line still works, too.
  await vi.advanceTimersByTimeAsync(20_000)
  // The 404 arrives 20 s after the last chunk and restarts the timeouts. Without it, the 40 s of
  // silence up to `answer` would end both downloads.
  await expect(fetchFile('missing.png')).rejects.toThrow('404')
  await vi.advanceTimersByTimeAsync(20_000)
  server.answer()
  // Lets the queued request create its stream, which `end` looks up by address.
  await vi.advanceTimersByTimeAsync(0)
  addresses.forEach(server.end)
  expect(await files).toMatchObject([{ size: 25 }, { size: 0 }])

  // `answered` stays resolved, so now both files get a response but no bytes. Their timeouts still
  // run after 29 s and fire at 30 s, each error naming its own file.
  const silent = Promise.allSettled(addresses.map((address) => fetchFile(address)))
  await vi.advanceTimersByTimeAsync(29_000)
  expect(vi.getTimerCount()).toBe(2)
  await vi.advanceTimersByTimeAsync(1000)
  expect(await silent).toMatchObject(
    addresses.map((address) => ({ reason: { message: expect.stringContaining(address) } })),
  )
})

test('an <img> element may take long while its data arrives, and ends without data', async () => {
  const server = slowServer()
  /** An element whose first request never ends. The second one takes `loadMs`. */
  const imageElement = (src: string, loadMs = 0) => {
    let isRestarted = false
    const element = {
      src,
      decode: () => new Promise<void>((resolve) => isRestarted && setTimeout(resolve, loadMs)),
      removeAttribute() {
        element.src = ''
        isRestarted = true
      },
    }
    return element as unknown as HTMLImageElement
  }
  // The second request is answered from the browser's cache, or downloads the file once more.
  for (const loadMs of [0, 60_000]) {
    // After 15 s the element's request is dropped and `fetchFile` starts. That takes 50 s here, so
    // the element then has 100 s: enough for the 60 s case, which the minimum of 15 s would cut
    // off.
    const ready = elementReady(imageElement('1.png', loadMs))
    await vi.advanceTimersByTimeAsync(15_000)
    for (let i = 0; i < 5; i++) {
      await vi.advanceTimersByTimeAsync(10_000)
      server.send()
    }
    server.end()
    await vi.advanceTimersByTimeAsync(loadMs)
    await ready
  }

  const element = imageElement('2.png')
  const silent = elementReady(element).catch((error: Error) => error.name)
  // 15 s for the element, then 15 s for the download that replaces its request.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await silent).toBe('TimeoutError')
  // The next attempt needs the address.
  expect(element.src).toBe('2.png')
  expect(vi.getTimerCount()).toBe(0)
})

test.each([
  { picture: 'a large picture that can be shown', naturalWidth: 8000, ends: 'ready' },
  { picture: 'a missing picture', naturalWidth: 0, ends: 'EncodingError' },
])('$picture, which the browser refuses to decode, ends as $ends', async ({ naturalWidth, ends }) => {
  // A rejection, unlike a timeout, starts no download, so this needs no server. It is ignored only
  // if the element is complete and has a width.
  const decode = () => Promise.reject(new DOMException('', 'EncodingError'))
  const element = { src: '1.png', complete: true, naturalWidth, decode } as unknown as HTMLImageElement
  const result = elementReady(element).then(
    () => 'ready',
    (error: Error) => error.name,
  )
  expect(await result).toBe(ends)
})
