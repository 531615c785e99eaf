import { apiAddress, type Form, formText } from '@/net/address'
import type { Answer } from '@/net/apiTypes'
import type { Ask, SessionEnd } from '@/net/ask'
import { buildRequest } from '@/net/endpoints'
import { type ArchiveEndpoint, type PostResult, post, postArchive as sendArchive } from '@/net/post'
import { isSignedOut, noResponse, type ApiResult, toApiResult } from '@/net/apiResult'
import { showToast } from './overlays'
import { bridge, storedSessionKey } from './storage'

/** Covers are left to whoever put them up: a late failure would take away one that stands for something newer. */
function fromPostResult<T>(outcome: PostResult<T>, isQuiet: boolean): ApiResult<T> {
  if (outcome.ok) return toApiResult(outcome.answer)
  if (outcome.reason === 'cancelled') return noResponse({ reason: 'cancelled' })
  if (outcome.reason === 'signedOut') return noResponse({ status: 401, msg: outcome.msg })
  const isReported = outcome.reason === 'timeout' && !isQuiet
  if (isReported) showToast('请求超时')
  return noResponse({ isReported })
}

async function send<T>(request: (sessionKey: string) => Promise<PostResult<T>>, isQuiet = false) {
  const sessionKey = storedSessionKey()
  const reply = fromPostResult(await request(sessionKey), isQuiet)
  const isOver = !reply.ok && !isQuiet && isSignedOut(reply) && sessionKey === storedSessionKey()
  if (!isOver || !bridge) return reply
  // The app says why, and lets staff sign in over this page.
  bridge.postMessage({ sessionKey, msg: reply.msg } satisfies SessionEnd)
  return { ...reply, isReported: true }
}

/** What any other refusal means is the page's to decide. */
export const ask: Ask = (name, params, { signal, isQuiet } = {}) => {
  const { path, record } = buildRequest(name, params)
  const body = formText(record as Form)
  return send(
    (sessionKey) => post(apiAddress(path), { sessionKey, body, timeoutMs: 30_000, signal }),
    isQuiet,
  ) as ReturnType<typeof ask<typeof name>>
}

/** Sends a zip. */
export const postArchive = <Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
  { signal }: { signal?: AbortSignal } = {},
): Promise<ApiResult<Answer<Name>>> =>
  send((sessionKey) => sendArchive(name, archive, query, { sessionKey, timeoutMs: 90_000, signal }))
