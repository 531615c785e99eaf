/*
 * Sends HTTP requests through `fetch` and turns the responses into plain results. JSON requests,
 * uploads and downloads share one helper, which puts both the fetch and the reading of the body
 * under the same timeout and abort signal. No status is treated as an error here, so callers have
 * to look at `statusCode`.
 */
import { readBody } from '@/base/idleTimeout'
import { withTimeout, type RequestFailure, type TimeoutOptions } from '@/base/withTimeout'
import { fileName, keepTemporary, readFile } from './files'
import type { Kit, HttpResponse } from './types'

type Headers = Record<string, string | number>

const call = <T>(
  { url, timeoutMs = 60_000, ...o }: { url: string } & TimeoutOptions,
  init: RequestInit,
  read: (response: Response) => Promise<T>,
): Promise<T> =>
  withTimeout({ ...o, timeoutMs }, async (signal) => read(await fetch(url, { ...init, signal })))

const texts = (header: Headers = {}) =>
  Object.fromEntries(Object.entries(header).map(([name, value]) => [name, String(value)]))

export const request: Kit['request'] = ({ method = 'GET', header, data, ...o }) =>
  call(
    o,
    {
      method,
      headers: { 'content-type': 'application/json', ...texts(header) },
      body: JSON.stringify(data),
    },
    async (response) =>
      ({ ...answerOf(response), data: parsed(await response.text()) }) as HttpResponse<never>,
  )

/**
 * Text that isn't JSON comes back unchanged, also an empty body, while a body of 12 becomes a
 * number.
 */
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
  if (!file) throw { reason: 'cancelled', errMsg: 'no such file' } satisfies RequestFailure
  const body = new FormData()
  for (const [name, value] of Object.entries(o.formData ?? {})) body.append(name, value)
  body.append(o.name, file, fileName(o.file, file.type))
  // No content-type is added here, because `fetch` derives it from the form data, including the
  // boundary between the fields.
  return call(o, { method: 'POST', headers: texts(o.header), body }, async (response) => ({
    ...answerOf(response),
    data: await response.text(),
  }))
}

export const downloadFile: Kit['downloadFile'] = ({ onProgress, ...o }) =>
  call({ ...o, isIdleTimeout: true }, {}, async (response) => {
    const type = response.headers.get('content-type') ?? ''
    // A missing header gives `Number(null)`, which is 0 and stands for an unknown size: progress
    // is then reported only once, at the end.
    const expected = Number(response.headers.get('content-length'))
    let written = 0
    const received = (bytes: number) => {
      // `bytes` is the sum so far, not the size of the latest part, so it is assigned and not
      // added.
      written = bytes
      // For compressed responses, Content-Length is the compressed size, which may be smaller than what was received.
      if (expected) onProgress?.(written, Math.max(written, expected))
    }
    const parts = await readBody(response, { received, isBackground: o.isBackground })
    if (written && !expected) onProgress?.(written, written)
    const file = new File(parts, fileName(o.url, type), { type })
    return { statusCode: response.status, tempFilePath: keepTemporary(file) }
  })
