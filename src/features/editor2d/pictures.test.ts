/*
 * Tests `fileExists` and `loadImage` with a stubbed `fetch` and `Image`. The two functions share a
 * module-level set of addresses that failed to load, so the order of calls matters in the second
 * test: a failed load changes how the next existence check asks for the file.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { noResponse } from '@/net/apiResult'
import { fileExists, loadImage } from './pictures'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const found = (data: boolean) => ({ ok: true, data, msg: '' })
/**
 * With 50 seconds the answer still comes before the default timeout of 60 seconds.
 */
const late = async (ms: number) => {
  await new Promise((resolve) => setTimeout(resolve, ms))
  return new Response('')
}
test.each([
  ['exists', () => new Response(''), found(true)],
  ['is missing with status 404', () => new Response('', { status: 404 }), found(false)],
  ['exists if it arrives late', () => late(50_000), found(true)],
  ['is unknown after a server error', () => new Response('', { status: 502 }), noResponse({ status: 502 })],
  ['is unknown without a response', () => Promise.reject(new TypeError('Failed to fetch')), noResponse()],
])('a file %s', async (_, answer, expected) => {
  vi.useFakeTimers()
  // The stub has to reject on abort itself, or a timeout in `fileExists` would have no effect on
  // the pending request.
  vi.stubGlobal('fetch', (_: string, { signal }: RequestInit) =>
    Promise.race([answer(), new Promise((_, reject) => signal!.addEventListener('abort', reject))]),
  )
  // Not awaited yet, since the fake timers must run before a late answer can arrive.
  const result = fileExists('http://cdn/file.png')
  await vi.runAllTimersAsync()
  expect(await result).toEqual(expected)
})

test('a damaged picture is requested from the server, not from the browser’s cache, until it can be shown', async () => {
  let isDamaged = true
  class FakeImage {
    src = ''
    decode = () => (isDamaged ? Promise.reject(new Error('damaged')) : Promise.resolve())
    removeAttribute() {}
  }
  const caches: (string | undefined)[] = []
  vi.stubGlobal('Image', FakeImage)
  vi.stubGlobal('fetch', async (_: string, { cache }: RequestInit) => {
    caches.push(cache)
    return new Response('')
  })
  const tap = async () => {
    await fileExists('http://cdn/damaged.png')
    return !!(await loadImage('http://cdn/damaged.png'))
  }
  expect(await tap()).toBe(false)
  isDamaged = false
  expect([await tap(), await tap()]).toEqual([true, true])
  // The first load fails and marks the address, so the second check uses `reload`. The second load
  // succeeds and clears the mark, so the third is back to `default`.
  expect(caches).toEqual(['default', 'reload', 'default'])
})
