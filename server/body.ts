import type { IncomingMessage } from 'node:http'
import { ApiError } from './endpoint'

const MAX_BYTES = 300e6

/** Reads a request: `raw` holds the bytes of the body, `body` the fields of a JSON or form body, or of the query for a GET. */
export async function readBody(request: IncomingMessage, query: URLSearchParams) {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    if ((length += chunk.length) > MAX_BYTES) throw new ApiError(0, '内容过大')
    chunks.push(chunk)
  }
  const raw = Buffer.concat(chunks)
  return { raw, body: request.method === 'POST' ? parseFields(request, raw) : Object.fromEntries(query) }
}

function parseFields({ headers }: IncomingMessage, raw: Buffer): Record<string, unknown> {
  const type = headers['content-type'] ?? ''
  // The app sends zip archives with the content type of a form. They start with "PK".
  if (!raw.length || raw.subarray(0, 2).toString() === 'PK') return {}
  if (type.includes('form-urlencoded')) return Object.fromEntries(new URLSearchParams(raw.toString()))
  if (!type.includes('json')) return {}
  try {
    const value: unknown = JSON.parse(raw.toString())
    return value && typeof value === 'object' ? { ...value } : {}
  } catch {
    throw new ApiError(0, '请求内容无法解析')
  }
}
