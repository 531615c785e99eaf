import type { Form } from './address'
import type { UserInfo } from './types'

/**
 * What each endpoint answers in `data`, and what it is asked with. Clients and the sample shop are typed by both. A
 * feature adds its own endpoints beside its record types:
 *
 *     declare module '@/net/apiTypes' {
 *       interface Answers { getVrPlan: VrPlan[] }
 *       interface Requests { getVrPlan: Fields<'product_id'> }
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

/** Members of a request. A form knows no types: numbers may go as texts. */
export type Fields<Names extends string> = { [N in Names]?: Form[string] }

export type Answer<Name extends string> = Name extends keyof ApiData ? ApiData[Name] : unknown
/** The record that a request sends; any record where nothing is declared. */
export type Body<Name extends string, Any = Form> = Name extends keyof ApiParams ? ApiParams[Name] : Any
