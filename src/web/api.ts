import { apiAddress, type Form, formText } from '@/net/address'
import type { Answer, Body } from '@/net/answers'
import { type Endpoint, endpointList, endpoints, type Sent, type WebEndpointName } from '@/net/endpoints'
import {
  type ArchiveEndpoint,
  type Failure,
  type Outcome,
  post,
  postArchive as sendArchive,
} from '@/net/post'
import { qrCode } from '@/net/qrImage'
import { noReply, type Reply, replyOf } from '@/net/reply'
import type { ApiResponse } from '@/net/types'
import { hideLoading, showToast } from './overlays'
import { storedSessionKey } from './storage'

type Endpoints = {
  /** False when no answer came: the user has been told then. The page itself reads the answer's code. */
  [N in WebEndpointName]: (body?: Body<N>, limits?: Limits) => Promise<ApiResponse<Answer<N>> | false>
}

/** Nothing may stay covered by a request that ended without an answer, except when the page let go of it. */
function uncover(reason: Failure) {
  if (reason === 'cancelled') return
  hideLoading()
  if (reason === 'timeout') showToast('请求超时')
}

interface Limits {
  signal?: AbortSignal
}

async function send<N extends WebEndpointName>(name: N, question?: Body<N>, limits?: Limits) {
  const { path = name, web, webPath = path }: Endpoint = endpoints[name]
  const outcome = await post<Answer<N>>(apiAddress(webPath), {
    ...limits,
    sessionKey: storedSessionKey(),
    body: formText((web as (body?: Form) => Sent)(question).body),
    timeoutMs: 30_000,
  })
  if (!outcome.ok) uncover(outcome.reason)
  return outcome
}

/** Asks the server and always settles. What a refusal means is the page's to decide. */
export async function ask<N extends WebEndpointName>(
  name: N,
  question?: Body<N>,
  limits?: Limits,
): Promise<Reply<Answer<N>, Outcome<Answer<N>>>> {
  const outcome = await send(name, question, limits)
  if (outcome.ok) return replyOf(outcome.answer, outcome)
  return noReply(outcome.reason === 'cancelled', outcome.reason === 'timeout', outcome)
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
      .map(([name]) => [
        name,
        async (...args: [Form?, Limits?]) => {
          const outcome = await send(name as WebEndpointName, ...args)
          return outcome.ok && outcome.answer
        },
      ]),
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
