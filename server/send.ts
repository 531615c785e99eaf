/*
 * Answers a request for content that is already in memory. `sendFile` hashes the body into an ETag
 * and then chooses between 304 for a copy that the client has, 416 or 206 for a byte range, and
 * the whole body, which is compressed if it is a longer text. The ETag also serves as key for the
 * cache of compressed bodies.
 */
import { createHash } from 'node:crypto'
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { lookup } from 'mrmime'

export interface Content {
  body: Buffer
  type: string
}

export const mimeTypeOf = (path: string) =>
  path.endsWith('.webmanifest') ? 'application/manifest+json' : (lookup(path) ?? 'application/octet-stream')

/**
 * SVG pictures count as text too, as their type `image/svg+xml` contains `xml`.
 */
const isText = (type: string) => /^text\/|javascript|json|xml|wasm/.test(type)

const encoders = {
  br: (body: Buffer) =>
    promisify(brotliCompress)(body, { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } }) as Promise<Buffer>,
  gzip: (body: Buffer) => promisify(gzip)(body) as Promise<Buffer>,
}

/** Cache of compressed bodies by encoding and ETag. */
const compressedBodies = new Map<string, Promise<Buffer>>()

function compress(encoding: keyof typeof encoders, tag: string, body: Buffer): Promise<Buffer> {
  const key = `${encoding} ${tag}`
  let result = compressedBodies.get(key)
  if (!result) {
    // Stores the promise and not its result, so that requests arriving during the compression
    // share it.
    compressedBodies.set(key, (result = encoders[encoding](body)))
    // A Map keeps the order of insertion, so this drops the entry added first, even if it is still
    // in use.
    if (compressedBodies.size > 500) compressedBodies.delete(compressedBodies.keys().next().value!)
  }
  return result
}

/** Parses a Range header: "bytes=0-99", "bytes=100-" or "bytes=-100". Returns 'none' for anything else: the whole file is sent then. */
function parseRange(header: string | undefined, length: number): [number, number] | 'none' | 'outside' {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!from && !to) return 'none'
  // Without a start, the number counts from the end: of 19 bytes, `bytes=-3` starts at 16 and
  // `bytes=-100` at 0.
  const start = from ? Number(from) : Math.max(0, length - Number(to))
  const end = from && to ? Math.min(Number(to), length - 1) : length - 1
  return start > end ? 'outside' : [start, end]
}

/** Sends a file as the response to a GET or HEAD request, with support for ETags, byte ranges and compression. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  { body, type }: Content,
  headers: OutgoingHttpHeaders = {},
) {
  const tag = `"${createHash('sha1').update(body).digest('base64url')}"`
  response.setHeader(
    'Content-Type',
    isText(type) && !type.includes('charset') ? `${type}; charset=utf-8` : type,
  )
  response.setHeader('ETag', tag)
  response.setHeader('Accept-Ranges', 'bytes')
  response.setHeader('X-Content-Type-Options', 'nosniff')
  // Set after the defaults, so that a caller can replace them.
  for (const [name, value] of Object.entries(headers)) response.setHeader(name, value!)

  if (request.headers['if-none-match']?.includes(tag)) return void response.writeHead(304).end()

  // A client that continues a download names the ETag of its first part in `If-Range`. If the
  // content has changed since, it gets the whole file instead of a part that doesn't fit.
  const rangeTag = request.headers['if-range'] ?? tag
  const range = rangeTag === tag ? parseRange(request.headers.range, body.length) : 'none'
  if (range === 'outside')
    return void response.writeHead(416, { 'Content-Range': `bytes */${body.length}` }).end()

  let part = body
  if (range !== 'none') {
    const [start, end] = range
    part = body.subarray(start, end + 1)
    response.statusCode = 206
    response.setHeader('Content-Range', `bytes ${start}-${end}/${body.length}`)
  } else if (isText(type) && body.length > 1000) {
    // Needed even if the body goes out uncompressed, so that caches keep the variants apart.
    response.setHeader('Vary', 'Accept-Encoding')
    const accepted = String(request.headers['accept-encoding'] ?? '')
    const encoding = (['br', 'gzip'] as const).find((name) => accepted.includes(name))
    if (encoding) {
      part = await compress(encoding, tag, body)
      response.setHeader('Content-Encoding', encoding)
    }
  }
  response.setHeader('Content-Length', part.length)
  response.end(request.method === 'HEAD' ? undefined : part)
}
