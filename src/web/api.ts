import { apiAddress, type FormValues, encodeForm } from '@/net/address'
import type { ResponseData } from '@/net/apiTypes'
import type { Ask, SessionEndMessage } from '@/net/ask'
import { buildRequest, type EndpointName } from '@/net/endpoints'
import { type ArchiveEndpoint, type PostResult, post, postArchive as sendArchive } from '@/net/post'
import { isSignedOut, noResponse, type ApiResult, toApiResult } from '@/net/apiResult'
import { showToast } from './overlays'
import { bridge, storedSessionKey } from './storage'

/**
 * Converts the result of a POST request, and shows a message if no response came in time. It leaves the loading overlay to
 * the caller: the overlay on the screen may belong to a newer request.
 */
function fromPostResult<T>(name: EndpointName, postResult: PostResult<T>, isQuiet: boolean): ApiResult<T> {
  if (postResult.ok) return toApiResult(postResult.response, name)
  if (postResult.reason === 'cancelled') return noResponse({ reason: 'cancelled' })
  if (postResult.reason === 'signedOut') return noResponse({ status: 401, msg: postResult.msg })
  const isReported = postResult.reason === 'timeout' && !isQuiet
  if (isReported) showToast('请求超时')
  return noResponse({ isReported })
}

async function send<T>(
  name: EndpointName,
  request: (sessionKey: string) => Promise<PostResult<T>>,
  isQuiet = false,
) {
  const sessionKey = storedSessionKey()
  const reply = fromPostResult(name, await request(sessionKey), isQuiet)
  const isOver = !reply.ok && !isQuiet && isSignedOut(reply) && sessionKey === storedSessionKey()
  if (!isOver || !bridge) return reply
  // The app shows the reason and opens the sign-in page above this one.
  bridge.postMessage({ sessionKey, msg: reply.msg } satisfies SessionEndMessage)
  return { ...reply, isReported: true }
}

/** The API client of web pages. Apart from an ended session, the calling page handles all errors. */
export const ask: Ask = (name, params, { signal, isQuiet } = {}) => {
  const { path, record } = buildRequest(name, params)
  const body = encodeForm(record as FormValues)
  const request = (sessionKey: string) =>
    post<ResponseData<typeof name>>(apiAddress(path), { sessionKey, body, timeoutMs: 30_000, signal })
  return send(name, request, isQuiet)
}

/** Uploads a zip archive. */
export const postArchive = <Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
  { signal }: { signal?: AbortSignal } = {},
): Promise<ApiResult<ResponseData<Name>>> =>
  send(name, (sessionKey) => sendArchive(name, archive, query, { sessionKey, signal }))
