import { withTimeout, type RequestFailure } from '@/base/withTimeout'
import type { Answer } from './apiTypes'
import { apiAddress, withQuery } from './address'
import { signedHeader } from './signature'
import type { ApiResponse } from './types'

/** "refused" is a status of 301 and above or a body that is no answer. */
export type PostResult<T = unknown> =
  | { ok: true; answer: ApiResponse<T> }
  | { ok: false; reason: RequestFailure['reason'] | 'refused' }
  | { ok: false; reason: 'signedOut'; msg: string }

interface Post {
  sessionKey: string
  body: string | Blob
  /** Without it the request may take as long as it needs. */
  timeoutMs?: number
  signal?: AbortSignal
}

/** One signed POST, told as a value in every case. */
export const post = <T>(address: string, { sessionKey, body, ...limits }: Post): Promise<PostResult<T>> =>
  withTimeout(limits, async (signal): Promise<PostResult<T>> => {
    const headers = { ...signedHeader(sessionKey), 'Content-Type': 'application/x-www-form-urlencoded' }
    const response = await fetch(address, { method: 'POST', headers, body, signal })
    const text = await response.text()
    const answer = parseAnswer<T>(text)
    if (response.status === 401) return { ok: false, reason: 'signedOut', msg: answer?.msg ?? '' }
    return answer && response.status <= 300 ? { ok: true, answer } : { ok: false, reason: 'refused' }
  }).catch(({ reason }: RequestFailure) => ({ ok: false, reason }))

function parseAnswer<T>(text: string): ApiResponse<T> | undefined {
  try {
    const answer = JSON.parse(text)
    if (answer && typeof answer === 'object') return answer
  } catch {
    // No answer of the API's.
  }
}

export type ArchiveEndpoint = 'receiveColorZip' | 'receiveShareZip'

/** Sends a zip as the whole body; what it belongs to stands in the query. */
export const postArchive = <Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
  o: { sessionKey: string; timeoutMs: number; signal?: AbortSignal },
) => post<Answer<Name>>(withQuery(apiAddress(name), query), { ...o, body: archive })

export const archiveTitle = () => `${Date.now()}.zip`
