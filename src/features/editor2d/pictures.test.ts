import { afterEach, expect, test, vi } from 'vitest'
import { noResponse } from '@/net/apiResult'
import { fileExists } from './pictures'

afterEach(() => vi.unstubAllGlobals())

const found = (data: boolean) => ({ ok: true, data, msg: '' })
test.each([
  ['is there', () => new Response(''), found(true)],
  ['is missing', () => new Response('', { status: 404 }), found(false)],
  [
    'is unknown while the server is in trouble',
    () => new Response('', { status: 502 }),
    noResponse({ status: 502 }),
  ],
  ['is unknown without an answer', () => Promise.reject(new TypeError('Failed to fetch')), noResponse()],
])('a file %s', async (_, answer, expected) => {
  vi.stubGlobal('fetch', answer)
  expect(await fileExists('http://cdn/file.png')).toEqual(expected)
})
