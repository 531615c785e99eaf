import type { ApiResponse } from './types'

/**
 * What a question to the server came to; app pages and web pages read it alike.
 *
 *     const plans = await ask('getVrPlan', { product_id }, { signal })
 *     if (!plans.ok) return say(wordOf(plans))
 *     show(plans.data)
 */
export type Reply<T> = { ok: true; data: T; msg: string } | Failed

export interface Failed {
  ok: false
  /** "refused": the server's no. "lost": no answer, or none that can be read. "cancelled": the page let go of it. */
  why: 'refused' | 'lost' | 'cancelled'
  /** Of a refusal. */
  code?: number
  /** Of an answer that came as an HTTP failure. */
  status?: number
  /** The server's own word, empty when it had none. */
  msg: string
  /** The client has said so already. */
  isTold: boolean
}

/** What a page without its data tells staff. Only "lost" asks them to check the network. */
export type FailureReason = 'refused' | 'lost'
export const failureReason = ({ why }: Failed): FailureReason => (why === 'lost' ? 'lost' : 'refused')

export const NO_ANSWER = '网络异常，请稍后再试'
export const BAD_DATA = '数据异常，请稍后再试'

/** An answer that came, whatever it says. */
export function replyOf<T>(answer: ApiResponse<T>): Reply<T> {
  const { code, msg, data } = (answer ?? {}) as Partial<ApiResponse<T>>
  if (Number(code) === 1) return { ok: true, data: data as T, msg: msg ?? '' }
  return code === undefined ? noReply() : refusal(msg, Number(code))
}

/** A no, also one of our own, such as to an answer that lacks what was asked for. */
export const refusal = (msg = '', code?: number): Failed => ({
  ok: false,
  why: 'refused',
  code,
  msg,
  isTold: false,
})

export const noReply = (more: Partial<Failed> = {}): Failed => ({
  ok: false,
  why: 'lost',
  msg: '',
  isTold: false,
  ...more,
})

/** A yes without the record that was asked for is as good as no answer. */
export const whole = <T>(reply: Reply<T>): Reply<T> => (reply.ok && reply.data == null ? noReply() : reply)

/** The session has ended: nothing is answered before staff have signed in again. */
export const isSignedOut = ({ code = 1, status }: Failed) => status === 401 || [-1, -2, -3, -8].includes(code)

/** What is left to tell the user: the server's word, else yours. Empty when all is said or the page let go. */
export function wordOf({ why, msg, isTold }: Failed, otherwise = BAD_DATA): string {
  if (isTold || why === 'cancelled') return ''
  return why === 'refused' ? msg || otherwise : NO_ANSWER
}
