import { BAD_DATA, NO_ANSWER } from '@/net/reply'
import type { ApiResponse } from '@/net/types'

/** What staff read about the server's answers; `false` is a request that got none. */

export const succeeded = <T>(answer: ApiResponse<T> | false): answer is ApiResponse<T> =>
  !!answer && Number(answer.code) === 1
/** Data of a successful answer. */
export const dataOf = <T>(answer: ApiResponse<T> | false): T | undefined =>
  succeeded(answer) ? answer.data : undefined

/** The server's own word on a failure, else ours. */
export const failureText = (answer: ApiResponse | false, otherwise = BAD_DATA) =>
  answer ? answer.msg || otherwise : NO_ANSWER
