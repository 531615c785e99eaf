import { hideLoading, showLoading, showToast, uploadFile } from '@/kit'
import { apiAddress } from '@/net/address'
import type { Answer, Answers } from '@/net/answers'
import {
  type AppArguments,
  type AppEndpointName,
  type Endpoint,
  endpointList,
  endpoints,
  pathWithId,
  type Sent,
} from '@/net/endpoints'
import { type ArchiveEndpoint, type Outcome, postArchive as sendArchive } from '@/net/post'
import { qrCode } from '@/net/qrImage'
import { argumentsOf, type Failed, noReply, type Question, type Reply, replyOf } from '@/net/reply'
import { signedHeader } from '@/net/signature'
import type { ApiResponse } from '@/net/types'
import type { NoAnswer } from '@/base/limited'
import { type AppAnswer, request } from './request'
import { storedSessionKey } from './routing'

type Endpoints = {
  [N in AppEndpointName]: (...args: AppArguments<N>) => Promise<AppAnswer<Answer<N>>>
}

interface Limits {
  signal?: AbortSignal
}

function send(name: AppEndpointName, args: unknown[], { signal }: Limits = {}) {
  const { path = name, method, app, options }: Endpoint = endpoints[name]
  const { id, body, query } = (app as (...args: unknown[]) => Sent)(...args)
  const client = request(options)
  return method === 'GET'
    ? client.get(pathWithId(path, id), undefined, signal)
    : client.post(pathWithId(path, id), body, query, signal)
}

/**
 * Asks the server and always settles. The client has routed the answer by then: it opens the sign-in page by itself,
 * and says when no answer came.
 */
export async function ask<N extends AppEndpointName>(
  name: N,
  question?: Question<AppArguments<N>>,
  limits?: Limits,
): Promise<Reply<Answer<N>, AppAnswer<Answer<N>> | NoAnswer>> {
  try {
    const answer = (await send(name, argumentsOf(question), limits)) as AppAnswer<Answer<N>>
    return replyOf(answer.data, answer)
  } catch (failure) {
    if (failure instanceof Error) throw failure
    const isCancelled = (failure as NoAnswer).reason === 'cancelled'
    return noReply(isCancelled, true, failure as NoAnswer)
  }
}

/** The server has ended the session: the client opens the sign-in page after a while. */
export const isSignedOut = ({ raw }: Failed<AppAnswer | NoAnswer>) =>
  'statusCode' in raw && raw.statusCode === 401 && !!raw.data

/** Sends a zip. Whoever waits for it decides what a failure means. */
export const postArchive = <Name extends ArchiveEndpoint>(name: Name, archive: Blob, query: object) =>
  sendArchive(name, archive, query, { sessionKey: storedSessionKey(), timeoutMs: 10_000 })

type Uploaded = ApiResponse<Answers['upload']>

/** Sends a picture: a temporary or saved file, or the picture itself. False when no answer came. */
async function upload(
  file: string | Blob,
  fields: Record<string, string> = {},
  callback?: (answer: Uploaded) => void,
): Promise<Uploaded | false> {
  const closeLoading = showLoading()
  const answer = await uploadFile({
    url: apiAddress('upload'),
    file,
    name: 'file',
    formData: fields,
    header: signedHeader(storedSessionKey()),
  })
    .then(({ data }): Uploaded => JSON.parse(data))
    .catch(() => false as const)
    .finally(closeLoading)
  if (answer) callback?.(answer)
  return answer
}

/** The archive of a cut panorama; the callback hears of success only. */
async function uploadZip(
  archive: Blob,
  query: object,
  callback?: (answer: ApiResponse) => void,
): Promise<Outcome> {
  const outcome = await postArchive('receiveColorZip', archive, query)
  if (outcome.ok) callback?.(outcome.answer)
  else {
    hideLoading()
    if (outcome.reason === 'timeout') showToast({ title: '请求超时' })
  }
  return outcome
}

/** One function for each endpoint of the API server that app pages call; without an answer it rejects. */
export const api = {
  ...(Object.fromEntries(
    endpointList
      .filter(([, endpoint]) => endpoint.app)
      .map(([name]) => [name, (...args: unknown[]) => send(name as AppEndpointName, args)]),
  ) as Endpoints),
  upload,
  uploadZip,
  qrCode,
}
