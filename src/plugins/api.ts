import { hideLoading, showLoading, showToast, uploadFile } from '@/kit'
import { apiAddress } from '@/net/address'
import type { Answer, Answers } from '@/net/answers'
import {
  type AppArguments,
  type AppEndpointName,
  type Endpoint,
  endpointList,
  pathWithId,
  type Sent,
} from '@/net/endpoints'
import { type ArchiveEndpoint, type Outcome, postArchive as sendArchive } from '@/net/post'
import { qrCode } from '@/net/qrImage'
import { signedHeader } from '@/net/signature'
import type { ApiResponse } from '@/net/types'
import { type AppAnswer, request } from './request'
import { storedSessionKey } from './steering'

type Endpoints = {
  [N in AppEndpointName]: (...args: AppArguments<N>) => Promise<AppAnswer<Answer<N>>>
}

function endpointFunction(name: string, { path = name, method, app, options }: Endpoint) {
  const toSent = app as (...args: unknown[]) => Sent
  return (...args: unknown[]) => {
    const { id, body, query } = toSent(...args)
    const client = request(options)
    return method === 'GET'
      ? client.get(pathWithId(path, id))
      : client.post(pathWithId(path, id), body, query)
  }
}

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

/** One function for each endpoint of the API server that app pages call. */
export const api = {
  ...(Object.fromEntries(
    endpointList
      .filter(([, endpoint]) => endpoint.app)
      .map(([name, endpoint]) => [name, endpointFunction(name, endpoint)]),
  ) as Endpoints),
  upload,
  uploadZip,
  qrCode,
}
