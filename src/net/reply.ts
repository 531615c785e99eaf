import type { ApiResponse } from './types'

/**
 * What a question to the server came to; app pages and web pages read it alike.
 *
 *     const plans = await ask('getVrPlan', { product_id }, { signal })
 *     if (!plans.ok) return say(wordOf(plans))
 *     show(plans.data)
 */
export type Reply<T, Raw = unknown> = { ok: true; data: T; msg: string; raw: Raw } | Failed<Raw>

export interface Failed<Raw = unknown> {
  ok: false
  /** "refused": the server's no. "lost": no answer, or none that can be read. "cancelled": the page let go of it. */
  why: 'refused' | 'lost' | 'cancelled'
  /** Of a refusal. */
  code?: number
  /** The server's own word, empty when it had none. */
  msg: string
  /** The client has said so already. */
  isTold: boolean
  raw: Raw
}

export const NO_ANSWER = '网络异常，请稍后再试'
export const BAD_DATA = '数据异常，请稍后再试'

/** An answer that came, whatever it says. */
export function replyOf<T, Raw>(answer: ApiResponse<T>, raw: Raw): Reply<T, Raw> {
  const { code, msg, data } = (answer ?? {}) as Partial<ApiResponse<T>>
  if (Number(code) === 1) return { ok: true, data: data as T, msg: msg ?? '', raw }
  if (code === undefined) return { ok: false, why: 'lost', msg: '', isTold: false, raw }
  return { ok: false, why: 'refused', code: Number(code), msg: msg ?? '', isTold: false, raw }
}

/** A no of our own, such as to an answer that lacks what was asked for. */
export const refusal = (msg: string): Failed => ({
  ok: false,
  why: 'refused',
  msg,
  isTold: false,
  raw: undefined,
})

/** No answer. */
export const noReply = <Raw>(isCancelled: boolean, isTold: boolean, raw: Raw): Failed<Raw> => ({
  ok: false,
  why: isCancelled ? 'cancelled' : 'lost',
  msg: '',
  isTold,
  raw,
})

/** A yes without the record that was asked for is as good as no answer. */
export const whole = <T, Raw>(reply: Reply<T, Raw>): Reply<T, Raw> =>
  reply.ok && reply.data == null ? noReply(false, false, reply.raw) : reply

/** What is left to tell the user: the server's word, else yours. Empty when all is said or the page let go. */
export function wordOf({ why, msg, isTold }: Failed, otherwise = BAD_DATA): string {
  if (isTold || why === 'cancelled') return ''
  return why === 'refused' ? msg || otherwise : NO_ANSWER
}

/** What an endpoint is asked with: its one argument, or a list where it takes several. */
export type Question<Args extends readonly unknown[]> = number extends Args['length']
  ? undefined
  : Args extends readonly [unknown?]
    ? Args[0]
    : Args

export const argumentsOf = (question: unknown): unknown[] => (Array.isArray(question) ? question : [question])
