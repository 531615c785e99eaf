import { restartIdleTimeouts } from '@/base/idleTimeout'
import { withTimeout, type TimeoutOptions, type RequestFailure } from '@/base/withTimeout'
import type { ResponseData } from './apiTypes'
import { apiAddress, withQuery } from './address'
import { signedHeader } from './signature'
import type { ApiResponse } from './types'

/** "refused": the HTTP status is above 300, or the body isn't a JSON object. */
export type PostResult<T = unknown> =
  | { ok: true; response: ApiResponse<T> }
  | { ok: false; reason: RequestFailure['reason'] | 'refused' }
  | { ok: false; reason: 'signedOut'; msg: string }

interface PostOptions extends TimeoutOptions {
  sessionKey: string
  body: string | Blob
}

/** Sends a signed POST request. The promise never rejects; a failure is returned as a result. */
export const post = <T>(
  address: string,
  { sessionKey, body, ...options }: PostOptions,
): Promise<PostResult<T>> =>
  withTimeout(options, async (signal): Promise<PostResult<T>> => {
    const headers = { ...signedHeader(sessionKey), 'Content-Type': 'application/x-www-form-urlencoded' }
    const httpResponse = await (typeof body === 'string'
      ? fetch(address, { method: 'POST', headers, body, signal })
      : sendFile(address, headers, body, signal))
    const text = await httpResponse.text()
    const response = parseResponse<T>(text)
    if (httpResponse.status === 401) return { ok: false, reason: 'signedOut', msg: response?.msg ?? '' }
    return response && httpResponse.status <= 300 ? { ok: true, response } : { ok: false, reason: 'refused' }
  }).catch(({ reason }: RequestFailure) => ({ ok: false, reason }))

/** Sends a file with XMLHttpRequest, because `fetch` doesn't report that data is still being sent. */
const sendFile = (address: string, headers: Record<string, string>, file: Blob, signal: AbortSignal) =>
  new Promise<Response>((resolve, reject) => {
    signal.throwIfAborted()
    const request = new XMLHttpRequest()
    request.open('POST', address)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    request.upload.onprogress = () => restartIdleTimeouts()
    request.onload = () => resolve(new Response(request.responseText || null, { status: request.status }))
    request.onerror = request.onabort = reject
    signal.addEventListener('abort', () => request.abort())
    request.send(file)
  })

function parseResponse<T>(text: string): ApiResponse<T> | undefined {
  try {
    const response = JSON.parse(text)
    if (response && typeof response === 'object') return response
  } catch {
    // Not JSON, for example an error page of a proxy. Returns undefined.
  }
}

export type ArchiveEndpoint = 'receiveColorZip' | 'receiveShareZip'

/** Longest time in which no part of an archive is sent. A slow line needs minutes for its several megabytes. */
const ARCHIVE_TIMEOUT_MS = 90_000

/** Uploads a zip archive as the request body. The query says what it belongs to. */
export const postArchive = <Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
  o: { sessionKey: string; signal?: AbortSignal },
) =>
  post<ResponseData<Name>>(withQuery(apiAddress(name), query), {
    ...o,
    body: archive,
    timeoutMs: ARCHIVE_TIMEOUT_MS,
    isIdleTimeout: true,
  })

export const archiveTitle = () => `${Date.now()}.zip`
