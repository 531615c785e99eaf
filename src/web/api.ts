import { apiAddress, type Form, formText } from '@/net/address'
import type { Answer } from '@/net/answers'
import { type Endpoint, endpointList, type Sent, type WebEndpointName } from '@/net/endpoints'
import {
  type ArchiveEndpoint,
  type Failure,
  type Outcome,
  post,
  postArchive as sendArchive,
} from '@/net/post'
import { qrCode } from '@/net/qrImage'
import type { ApiResponse } from '@/net/types'
import { hideLoading, showToast } from './overlays'
import { storedSessionKey } from './storage'

type Endpoints = {
  /** False when no answer came: the user has been told then. The page itself reads the answer's code. */
  [N in WebEndpointName]: (
    body?: Form,
    options?: { signal?: AbortSignal },
  ) => Promise<ApiResponse<Answer<N>> | false>
}

/** Nothing may stay covered by a request that ended without an answer, except when the page let go of it. */
function uncover(reason: Failure) {
  if (reason === 'cancelled') return
  hideLoading()
  if (reason === 'timeout') showToast('请求超时')
}

function endpointFunction(name: string, { path, web, webPath = path ?? name }: Endpoint) {
  const toSent = web as (body?: Form) => Sent
  return async (body?: Form, options?: { signal?: AbortSignal }) => {
    const outcome = await post(apiAddress(webPath), {
      ...options,
      sessionKey: storedSessionKey(),
      body: formText(toSent(body).body),
      timeoutMs: 30_000,
    })
    if (outcome.ok) return outcome.answer
    uncover(outcome.reason)
    return false
  }
}

/** Sends a zip. */
export async function postArchive<Name extends ArchiveEndpoint>(
  name: Name,
  archive: Blob,
  query: object,
): Promise<Outcome<Answer<Name>>> {
  const outcome = await sendArchive(name, archive, query, {
    sessionKey: storedSessionKey(),
    timeoutMs: 90_000,
  })
  if (!outcome.ok) uncover(outcome.reason)
  return outcome
}

/** One function for each endpoint of the API server that web pages call. */
export const api = {
  ...(Object.fromEntries(
    endpointList
      .filter(([, endpoint]) => endpoint.web)
      .map(([name, endpoint]) => [name, endpointFunction(name, endpoint)]),
  ) as Endpoints),

  /** The tiles of a cut panorama; the callback hears of success only. */
  async uploadZip(archive: Blob, query: object, callback: (answer: ApiResponse) => void) {
    const outcome = await postArchive('receiveColorZip', archive, query)
    if (outcome.ok) callback(outcome.answer)
  },

  /** The tiles of a saved look; the callback gets false when no answer came. */
  async receiveShareZip(
    archive: Blob,
    query: object,
    callback: (answer: ApiResponse<Answer<'receiveShareZip'>> | false) => void,
  ) {
    const outcome = await postArchive('receiveShareZip', archive, query)
    callback(outcome.ok && outcome.answer)
  },

  /** A file as the whole body, however long it takes. */
  async upload1(file: Blob, callback: (answer: ApiResponse<Answer<'upload'>>) => void) {
    const outcome = await post<Answer<'upload'>>(apiAddress('upload'), {
      sessionKey: storedSessionKey(),
      body: file,
    })
    if (outcome.ok) callback(outcome.answer)
    else uncover(outcome.reason)
  },

  qrCode,
}
