import { withTimeout, type RequestFailure } from '@/base/withTimeout'
import type { ResponseData } from './apiTypes'
import { apiAddress, withQuery } from './address'
import { signedHeader } from './signature'
import type { ApiResponse } from './types'

/** "refused": the HTTP status is above 300, or the body isn't a JSON object. */
export type PostResult<T = unknown> =
  | { ok: true; response: ApiResponse<T> }
  | { ok: false; reason: RequestFailure['reason'] | 'refused' }
  | { ok: false; reason: 'signedOut'; msg: string }

interface PostOptions {
  sessionKey: string
  body: string | Blob
  /** Without this option the request has no timeout. */
  timeoutMs?: number
  signal?: AbortSignal
}

/** Sends a signed POST request. The promise never rejects; a failure is returned as a result. */
export const post = <T>(
  address: string,
  { sessionKey, body, ...limits }: PostOptions,
): Promise<PostResult<T>> =>
  withTimeout(limits, async (signal): Promise<PostResult<T>> => {
    const headers = { ...signedHeader(sessionKey), 'Content-Type': 'application/x-www-form-urlencoded' }
    const httpResponse = await fetch(address, { method: 'POST', headers, body, signal })
    const text = await httpResponse.text()
    const response = parseResponse<T>(text)
    if (httpResponse.status === 401) return { ok: false, reason: 'signedOut', msg: response?.msg ?? '' }
    return response && httpResponse.status <= 300 ? { ok: true, response } : { ok: false, reason: 'refused' }
  }).catch(({ reason }: RequestFailure) => ({ ok: false, reason }))

function parseResponse<T>(text: string): ApiResponse<T> | undefined {
  try {
    const response = JSON.parse(text)
    if (response && typeof response === 'object') return response
  } catch {
    // Not JSON, for example an error page of a proxy. Returns undefined.
  }
}

export type ArchiveEndpoint = 'receiveColorZip' | 'receiveShareZip'

/** An archive has several megabytes. */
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
  })

export const archiveTitle = () => `${Date.now()}.zip`
