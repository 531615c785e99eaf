import type { Answer } from './answers'
import { apiAddress, withQuery } from './address'
import { signedHeader } from './signature'
import type { ApiResponse } from './types'

/** "refused" is a status of 301 and above or a body that is no answer, "cancelled" the caller's own signal. */
export type NoAnswer = 'timeout' | 'offline' | 'refused' | 'cancelled'
export type Outcome<T = unknown> = { ok: true; answer: ApiResponse<T> } | { ok: false; reason: NoAnswer }

interface Post {
  sessionKey: string
  body: string | Blob
  /** Without it the request may take as long as it needs. */
  timeoutMs?: number
  signal?: AbortSignal
}

/** One signed POST, told as a value in every case. */
export async function post<T>(address: string, { sessionKey, body, ...o }: Post): Promise<Outcome<T>> {
  const request = new AbortController()
  let reason: NoAnswer = 'offline'
  const end = (why: NoAnswer) => {
    reason = why
    request.abort()
  }
  const cancel = () => end('cancelled')
  o.signal?.addEventListener('abort', cancel)
  if (o.signal?.aborted) cancel()
  const timer = o.timeoutMs && setTimeout(() => end('timeout'), o.timeoutMs)

  try {
    const response = await fetch(address, {
      method: 'POST',
      headers: {
        ...signedHeader(sessionKey),
        'Content-Type': 'application/x-www-form-urlencoded',
      },
      body,
      signal: request.signal,
    })
    const text = await response.text()
    const answer = response.status <= 300 && parseAnswer<T>(text)
    return answer ? { ok: true, answer } : { ok: false, reason: 'refused' }
  } catch {
    return { ok: false, reason }
  } finally {
    clearTimeout(timer)
    o.signal?.removeEventListener('abort', cancel)
  }
}

function parseAnswer<T>(text: string): ApiResponse<T> | false {
  try {
    const answer = JSON.parse(text)
    return answer && typeof answer === 'object' && answer
  } catch {
    return false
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
