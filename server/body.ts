import type { IncomingMessage } from 'node:http'
import { ApiError } from './endpoint'

const largestBytes = 300e6

/** The body as it came, and its members when it is a JSON or form body; a GET's members stand in the query. */
export async function readBody(request: IncomingMessage, query: URLSearchParams) {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    if ((length += chunk.length) > largestBytes) throw new ApiError(0, '内容过大')
    chunks.push(chunk)
  }
  const raw = Buffer.concat(chunks)
  return { raw, body: request.method === 'POST' ? members(request, raw) : Object.fromEntries(query) }
}

function members({ headers }: IncomingMessage, raw: Buffer): Record<string, unknown> {
  const type = headers['content-type'] ?? ''
  // Archives are sent under the form type too.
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
