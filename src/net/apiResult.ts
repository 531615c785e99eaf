import { type Endpoint, type EndpointName, endpoints } from './endpoints'
import type { ApiResponse } from './types'

/**
 * Result of an API request, in app pages and web pages:
 *
 *     const plans = await ask('getVrPlan', { product_id }, { signal })
 *     if (!plans.ok) return showMessage(errorMessage(plans))
 *     show(plans.data)
 */
export type ApiResult<T> = { ok: true; data: T; msg: string } | ApiFailure

export interface ApiFailure {
  ok: false
  /**
   * "refused": the server returned an error code. "lost": no valid response. "cancelled": the page aborted the request.
   */
  reason: 'refused' | 'lost' | 'cancelled'
  /** The error code of a refused request. */
  code?: number
  /** The HTTP status of a failed response. */
  status?: number
  /** The server's error message, or an empty text. */
  msg: string
  /** True if the user has already seen an error message. */
  isReported: boolean
}

/** Why a page has no data. Only for "lost" it asks staff to check the network. */
export type FailureReason = 'refused' | 'lost'
export const failureReason = ({ reason }: ApiFailure): FailureReason =>
  reason === 'lost' ? 'lost' : 'refused'

export const NETWORK_ERROR = '网络异常，请稍后再试'
export const DATA_ERROR = '数据异常，请稍后再试'

/** Names of ids, flags and positions in lists. Some servers send them as texts, for example "12" in place of 12. */
const ID_OR_FLAG =
  /^(id|.+_id|attr_id[2-7]|category|(is|show)_.+|status|update_code|login_qrcode|registered|lock|hot|mode|sort|child_index)$/

/** Names of lists. Some servers send null for an empty list. Every value with one of these names is a list. */
const LIST = /^(angles|banner|cars|colors|hue|interior|mat_series|menu|parts|productColorImage|types)$/

/**
 * Turns ids and flags into numbers, so that they can be compared, and null into an empty list where a list belongs, at
 * every depth. Texts that a number can't represent exactly stay, such as "007" or very long ids. Changes the records
 * themselves, because a catalogue is large.
 */
function normalize(record: Record<string, unknown>) {
  for (const name in record) {
    const value = record[name]
    if (value === null) {
      if (LIST.test(name)) record[name] = []
    } else if (typeof value === 'object') normalize(value as typeof record)
    else if (typeof value === 'string' && String(Number(value)) === value && ID_OR_FLAG.test(name))
      record[name] = Number(value)
  }
}

/**
 * Converts the JSON of a response. A response without a code counts as lost. Null in place of the data becomes an empty
 * list if the endpoint returns a list.
 */
export function toApiResult<T>(response: ApiResponse<T>, name?: EndpointName): ApiResult<T> {
  const { code, msg, data } = (response ?? {}) as Partial<ApiResponse<T>>
  if (typeof data === 'object') normalize(data as Record<string, unknown>)
  const { isList }: Endpoint = name ? endpoints[name] : {}
  if (Number(code) === 1)
    return { ok: true, data: (isList && data === null ? [] : data) as T, msg: msg ?? '' }
  return code === undefined ? noResponse() : refusedResult(msg, Number(code))
}

/** Creates a "refused" result. Also for successful responses without the requested data. */
export const refusedResult = (msg = '', code?: number): ApiFailure => ({
  ok: false,
  reason: 'refused',
  code,
  msg,
  isReported: false,
})

/** Creates a "lost" result. `fields` can change it, for example to "cancelled". */
export const noResponse = (fields: Partial<ApiFailure> = {}): ApiFailure => ({
  ok: false,
  reason: 'lost',
  msg: '',
  isReported: false,
  ...fields,
})

/** Turns a successful response without data into a failure. */
export const requireData = <T>(result: ApiResult<T>): ApiResult<T> =>
  result.ok && result.data == null ? noResponse() : result

/** True if the session has ended, so that staff have to sign in again. */
export const isSignedOut = ({ code = 1, status }: ApiFailure) =>
  status === 401 || [-1, -2, -3, -8].includes(code)

/** True if the server hasn't handled the request: there was no valid response, or the session had ended. */
export const isUnanswered = (result: ApiResult<unknown>): result is ApiFailure =>
  !result.ok && (result.reason !== 'refused' || isSignedOut(result))

/**
 * The error message that staff still have to see: the server's message, or else `fallback`. Empty if it was shown
 * already or the request was cancelled.
 */
export function errorMessage({ reason, msg, isReported }: ApiFailure, fallback = DATA_ERROR): string {
  if (isReported || reason === 'cancelled') return ''
  return reason === 'refused' ? msg || fallback : NETWORK_ERROR
}
