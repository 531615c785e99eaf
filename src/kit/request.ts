import { limited, type NoAnswer } from '@/base/limited'
import { fileName, keepTemporary, readFile } from './files'
import type { Kit, KitAnswer } from './types'

type Headers = Record<string, string | number>

const call = <T>(
  { url, timeoutMs = 60_000, signal }: { url: string; timeoutMs?: number; signal?: AbortSignal },
  init: RequestInit,
  read: (response: Response) => Promise<T>,
): Promise<T> => limited({ timeoutMs, signal }, async (signal) => read(await fetch(url, { ...init, signal })))

const texts = (header: Headers = {}) =>
  Object.fromEntries(Object.entries(header).map(([name, value]) => [name, String(value)]))

const isRecord = (data: unknown): data is object =>
  Array.isArray(data) || Object.getPrototypeOf(data ?? 0) === Object.prototype

export const request: Kit['request'] = (o) => {
  const method = o.method ?? 'GET'
  const headers = new Headers(texts(o.header))
  let url = o.url
  let body: BodyInit | undefined
  if (method === 'GET') {
    const query = isRecord(o.data) ? new URLSearchParams(texts(o.data as Headers)).toString() : ''
    if (query) url += (url.includes('?') ? '&' : '?') + query
  } else if (isRecord(o.data)) {
    const form = headers.get('content-type')?.includes('x-www-form-urlencoded')
    body = form ? new URLSearchParams(texts(o.data as Headers)) : JSON.stringify(o.data)
    if (!headers.has('content-type')) headers.set('content-type', 'application/json')
  } else if (o.data !== undefined && o.data !== null) {
    body = o.data as BodyInit
  }
  return call({ ...o, url }, { method, headers, body }, async (response) => {
    const text = await response.text()
    return { ...answerOf(response), data: parsed(text) } as KitAnswer<never>
  })
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

const answerOf = (response: Response) => ({
  statusCode: response.status,
  header: Object.fromEntries(response.headers),
})

export const uploadFile: Kit['uploadFile'] = async (o) => {
  const file = typeof o.file === 'string' ? await readFile(o.file) : o.file
  if (!file) throw { reason: 'cancelled', errMsg: 'no such file' } satisfies NoAnswer
  const body = new FormData()
  for (const [name, value] of Object.entries(o.formData ?? {})) body.append(name, value)
  body.append(o.name, file, fileName(o.file, file.type))
  return call(o, { method: 'POST', headers: texts(o.header), body }, async (response) => ({
    ...answerOf(response),
    data: await response.text(),
  }))
}

export const downloadFile: Kit['downloadFile'] = (o) =>
  call(o, {}, async (response) => {
    const type = response.headers.get('content-type') ?? ''
    const expected = Number(response.headers.get('content-length'))
    const parts: Uint8Array<ArrayBuffer>[] = []
    let written = 0
    for (let reader = response.body?.getReader(); reader;) {
      const { done, value } = await reader.read()
      if (done) break
      parts.push(value)
      written += value.length
      // The length of a compressed answer is that of its packed form.
      if (expected) o.onProgress?.(written, Math.max(written, expected))
    }
    if (written && !expected) o.onProgress?.(written, written)
    const file = new File(parts, fileName(o.url, type), { type })
    return { statusCode: response.status, tempFilePath: keepTemporary(file) }
  })
