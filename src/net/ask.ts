import type { ResponseData, RequestParams } from './apiTypes'
import type { EndpointName } from './endpoints'
import type { ApiResult } from './apiResult'

export interface AskOptions {
  signal?: AbortSignal
  /** For requests in the background: errors show no message, and response codes open no page. */
  isQuiet?: boolean
  /** App version, for endpoints that need it in the header. */
  version?: string
}

/** Message that a web page posts to the surrounding app when its session has ended. */
export interface SessionEndMessage {
  /** The session key of the refused request. */
  sessionKey: string
  /** The server's error message. */
  msg: string
}

/** Sends an API request. The promise always settles. App pages and web pages have one `ask` function each. */
export type Ask<Names extends EndpointName = EndpointName> = <Name extends Names>(
  name: Name,
  params?: RequestParams<Name>,
  options?: AskOptions,
) => Promise<ApiResult<ResponseData<Name>>>
