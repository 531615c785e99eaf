import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fetchFile } from './pictures'

/** A server that sends when it is told to. */
function slowServer() {
  let body: ReadableStreamDefaultController<Uint8Array>
  vi.stubGlobal('fetch', (_address: string, { signal }: RequestInit) => {
    const stream = new ReadableStream<Uint8Array>({ start: (controller) => void (body = controller) })
    signal!.addEventListener('abort', () => body.error(signal!.reason))
    return Promise.resolve(new Response(stream, { headers: { 'Content-Type': 'image/png' } }))
  })
  return { send: () => body.enqueue(new Uint8Array(5)), end: () => body.close() }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a slow download succeeds as long as data keeps arriving', async () => {
  const server = slowServer()
  const picture = fetchFile('1.png')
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
