import type { ApiResponse } from './types'

/**
 * What a question to the server came to; app pages and web pages read it alike.
 *
 *     const plans = await ask('getVrPlan', { product_id }, { signal })
 *     if (!plans.ok) return say(wordOf(plans))
 *     show(plans.data)
 */
export type ApiResult<T> = { ok: true; data: T; msg: string } | ApiFailure

export interface ApiFailure {
  ok: false
  /** "refused": the server's no. "lost": no answer, or none that can be read. "cancelled": the page let go of it. */
  reason: 'refused' | 'lost' | 'cancelled'
  /** Of a refusal. */
  code?: number
  /** Of an answer that came as an HTTP failure. */
  status?: number
  /** The server's own word, empty when it had none. */
  msg: string
  /** The client has said so already. */
  isReported: boolean
}

/** What a page without its data tells staff. Only "lost" asks them to check the network. */
export type FailureReason = 'refused' | 'lost'
export const failureReason = ({ reason }: ApiFailure): FailureReason =>
  reason === 'lost' ? 'lost' : 'refused'

export const NO_ANSWER = '网络异常，请稍后再试'
export const BAD_DATA = '数据异常，请稍后再试'

/** An answer that came, whatever it says. */
export function toApiResult<T>(answer: ApiResponse<T>): ApiResult<T> {
  const { code, msg, data } = (answer ?? {}) as Partial<ApiResponse<T>>
  if (Number(code) === 1) return { ok: true, data: data as T, msg: msg ?? '' }
  return code === undefined ? noResponse() : refusedResult(msg, Number(code))
}

/** A no, also one of our own, such as to an answer that lacks what was asked for. */
export const refusedResult = (msg = '', code?: number): ApiFailure => ({
  ok: false,
  reason: 'refused',
  code,
  msg,
  isReported: false,
})

export const noResponse = (more: Partial<ApiFailure> = {}): ApiFailure => ({
  ok: false,
  reason: 'lost',
  msg: '',
  isReported: false,
  ...more,
})

/** A yes without the record that was asked for is as good as no answer. */
export const requireData = <T>(reply: ApiResult<T>): ApiResult<T> =>
  reply.ok && reply.data == null ? noResponse() : reply

/** The session has ended: nothing is answered before staff have signed in again. */
export const isSignedOut = ({ code = 1, status }: ApiFailure) =>
  status === 401 || [-1, -2, -3, -8].includes(code)

/** What is left to tell the user: the server's word, else yours. Empty when all is said or the page let go. */
export function errorMessage({ reason, msg, isReported }: ApiFailure, otherwise = BAD_DATA): string {
  if (isReported || reason === 'cancelled') return ''
  return reason === 'refused' ? msg || otherwise : NO_ANSWER
}
