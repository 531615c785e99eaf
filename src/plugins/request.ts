import { hideLoading, request as send, showLoading, showToast } from '@/kit'
import type { NoAnswer } from '@/base/limited'
import type { KitAnswer } from '@/kit/types'
import { apiAddress, withQuery } from '@/net/address'
import { BAD_DATA, NO_ANSWER } from '@/net/reply'
import { signedHeader } from '@/net/signature'
import type { ApiResponse } from '@/net/types'
import {
  openOver,
  origin,
  type Origin,
  PROFILE,
  replacePage,
  replacePageLater,
  RESUBMISSION,
  SIGN_IN,
} from './routing'

interface RequestOptions {
  /** Cover the page while the request runs. */
  loading: boolean
  /** Show the server's message. */
  message: boolean
}

export interface AppAnswer<T = unknown> extends KitAnswer<ApiResponse<T>> {
  /** What was in force when the request was sent. */
  config: RequestOptions & Origin
}

const options: RequestOptions = { loading: true, message: true }

const client = {
  get: <T>(path: string, query?: object, signal?: AbortSignal) =>
    call<T>('GET', withQuery(path, query), undefined, signal),
  post: <T>(path: string, body?: object, query?: object, signal?: AbortSignal) =>
    call<T>('POST', withQuery(path, query), body, signal),
  put: <T>(path: string, body?: object) => call<T>('PUT', path, body),
  delete: <T>(path: string, body?: object) => call<T>('DELETE', path, body),
  responseSuccess,
  responseError,
}

/** The client of every API request. Options that are given once stay in force for all later requests. */
export function request(given: Partial<RequestOptions> = {}) {
  Object.assign(options, given)
  return client
}

function call<T>(
  method: 'GET' | 'POST' | 'PUT' | 'DELETE',
  path: string,
  body?: object,
  signal?: AbortSignal,
) {
  const config = { ...options, ...origin() }
  const closeLoading = config.loading ? showLoading({ mask: true }) : undefined
  const sent = send<ApiResponse<T>>({
    url: apiAddress(path),
    method,
    header: signedHeader(config.sessionKey),
    data: body,
    timeoutMs: 10_000,
    signal,
  })

  // The promise is settled first and the answer routed in the same turn: what the caller shows or opens on
  // its answer then comes after what the client did, and wins.
  return new Promise<AppAnswer<T>>((resolve, reject) => {
    void sent
      .then(
        (kitAnswer) => {
          const answer = { ...kitAnswer, config }
          if (answer.statusCode === 200) {
            resolve(answer)
            responseSuccess(answer)
          } else {
            hideLoading()
            reject(answer)
            responseError(answer)
          }
        },
        (failure: NoAnswer) => {
          // The page that let go of it has nothing to uncover, and nobody waits for a word.
          if (failure.reason === 'cancelled') return reject(failure)
          hideLoading()
          reject(failure)
          showToast({ title: NO_ANSWER, mask: true })
        },
      )
      .finally(closeLoading)
  })
}

/** The latest answer sent the shop to its re-submission page, which a following 401 must not replace. */
let isResubmitting = false

function responseSuccess({ data, config }: AppAnswer) {
  const { code, msg } = data ?? {}
  const toast = (title = msg, durationMs?: number) => {
    if (title) showToast({ title, mask: true, durationMs })
  }
  if (config.message && code === 1) toast()
  if (config.message && code <= 0) toast(msg || BAD_DATA)

  isResubmitting = code === -4
  switch (code) {
    case -11:
      return toast('登录凭据已失效')
    case -1:
    case -2:
    case -3:
    case -8:
      toast()
      return replacePage(SIGN_IN, config)
    case -5:
      toast()
      return openOver(PROFILE, { userType: 'edit' }, config)
    case -4:
      toast(msg, 2000)
      return replacePageLater(RESUBMISSION, 2000, config)
  }
}

function responseError({ data, statusCode, config }: AppAnswer) {
  if (!data) return showToast({ title: NO_ANSWER, mask: true })
  if (statusCode !== 401) return showToast({ title: `网络异常，状态码:${statusCode}`, mask: true })
  if (data.msg) showToast({ title: data.msg, durationMs: 4000 })
  if (!isResubmitting) replacePageLater(SIGN_IN, 4000, config)
}
