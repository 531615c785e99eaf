import type { Answer, Body } from './apiTypes'
import type { EndpointName } from './endpoints'
import type { ApiResult } from './apiResult'

export interface AskOptions {
  signal?: AbortSignal
  /** Asked beside what the page does: no word, and no answer code that opens a page. */
  isQuiet?: boolean
  /** Of the app, where the server wants to know that one. */
  version?: string
}

/** What a web page posts to the app around it when it was refused for want of a session. */
export interface SessionEnd {
  /** The one that it had sent. */
  sessionKey: string
  /** The server's own word. */
  msg: string
}

/** One question to the server, which always settles. App pages and web pages have one `ask` of this type each. */
export type Ask<Asked extends EndpointName = EndpointName> = <Name extends Asked>(
  name: Name,
  params?: Body<Name>,
  options?: AskOptions,
) => Promise<ApiResult<Answer<Name>>>
