import type { FormValues } from './address'
import type { UserInfo } from './types'

/**
 * Types of the response data and the request parameters of each endpoint, for the clients and the sample shop. A
 * feature declares its own endpoints beside its record types:
 *
 *     declare module '@/net/apiTypes' {
 *       interface ApiData { getVrPlan: VrPlan[] }
 *       interface ApiParams { getVrPlan: Fields<'product_id'> }
 *     }
 */
export interface ApiData {
  getTimestamp: { timestamp: number }
  checkSession: unknown
  userInfo: UserInfo
  upload: { id: number; src: string }
  receiveShareZip: { file_path: string; unzip_path: string }
  receiveColorZip: { unzip_path: string }
}
export interface ApiParams {
  checkSession: Fields<'sessionKey'>
}

/** Fields of a request. Numbers may be sent as text, because a form body has no types. */
export type Fields<Names extends string> = { [N in Names]?: FormValues[string] }

/** Type of `data` in the response of an endpoint. */
export type ResponseData<Name extends string> = Name extends keyof ApiData ? ApiData[Name] : unknown
/** Type of the parameters of an endpoint. If none are declared, any record is accepted. */
export type RequestParams<Name extends string, Any = FormValues> = Name extends keyof ApiParams
  ? ApiParams[Name]
  : Any
