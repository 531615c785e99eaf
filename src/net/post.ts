import { limited, type NoAnswer } from '@/base/limited'
import type { Answer } from './answers'
import { apiAddress, withQuery } from './address'
import { signedHeader } from './signature'
import type { ApiResponse } from './types'

/** "refused" is a status of 301 and above or a body that is no answer. */
export type Failure = NoAnswer['reason'] | 'refused'
export type Outcome<T = unknown> = { ok: true; answer: ApiResponse<T> } | { ok: false; reason: Failure }

interface Post {
  sessionKey: string
  body: string | Blob
  /** Without it the request may take as long as it needs. */
  timeoutMs?: number
  signal?: AbortSignal
}

/** One signed POST, told as a value in every case. */
export const post = <T>(address: string, { sessionKey, body, ...limits }: Post): Promise<Outcome<T>> =>
  limited(limits, async (signal): Promise<Outcome<T>> => {
    const headers = { ...signedHeader(sessionKey), 'Content-Type': 'application/x-www-form-urlencoded' }
    const response = await fetch(address, { method: 'POST', headers, body, signal })
    const text = await response.text()
    const answer = response.status <= 300 && parseAnswer<T>(text)
    return answer ? { ok: true, answer } : { ok: false, reason: 'refused' }
  }).catch(({ reason }: NoAnswer) => ({ ok: false, reason }))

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
