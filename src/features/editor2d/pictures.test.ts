import { afterEach, expect, test, vi } from 'vitest'
import { noResponse } from '@/net/apiResult'
import { fileExists } from './pictures'

afterEach(() => vi.unstubAllGlobals())

const found = (data: boolean) => ({ ok: true, data, msg: '' })
test.each([
  ['exists', () => new Response(''), found(true)],
  ['is missing with status 404', () => new Response('', { status: 404 }), found(false)],
  ['is unknown after a server error', () => new Response('', { status: 502 }), noResponse({ status: 502 })],
  ['is unknown without a response', () => Promise.reject(new TypeError('Failed to fetch')), noResponse()],
])('a file %s', async (_, answer, expected) => {
  vi.stubGlobal('fetch', answer)
  expect(await fileExists('http://cdn/file.png')).toEqual(expected)
})
