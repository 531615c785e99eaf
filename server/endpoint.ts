import type { ResponseData, ApiData, RequestParams } from '../src/net/apiTypes'
import type { EndpointName } from '../src/net/endpoints'
import type { ApiResponse, UserInfo } from '../src/net/types'

/** An account of the sample shop. `info` is the response of the endpoint `userInfo`. */
export interface Account {
  id: number
  /** 2: shop, 3: car owner. */
  userType: 2 | 3
  /** What this sample account is for. */
  note: string
  info: UserInfo
  /** 1 once the shop has completed its profile. */
  registered: 0 | 1
  review: 'passed' | 'failed'
  /** Names of the tiles on its home page, in place of the usual ones. */
  home?: string[]
}

/** A list of records that survives a restart. Records have a numeric `id`. */
export interface Collection<T extends { id: number }> {
  all(): T[]
  get(id: number | string): T | undefined
  insert(record: Omit<T, 'id'>): T
  update(id: number | string, change: Partial<T>): T | undefined
  remove(id: number | string): boolean
}

export interface ShopRequest {
  /** Fields of the JSON or form body, or of the query for a GET. Values of forms and queries are strings. */
  body: Record<string, unknown>
  /** Decoded path segments behind the endpoint's own path. */
  segments: string[]
  query: URLSearchParams
  /** Bytes of the body, for archives and uploads. */
  raw: Buffer
  contentType: string
  /** The account that is signed in by `SessionKey`, even if its profile is incomplete or was rejected. */
  account: Account | undefined
  /** Returns the account. Throws an ApiError if nobody is signed in, the profile is incomplete or its review failed. */
  requireAccount(): Account
  sessionKey: string
  collection<T extends { id: number }>(name: string): Collection<T>
  /** Stores a file below the CDN base and returns its path. Throws if the path leads out of this folder. */
  storeFile(path: string, content: Buffer): Promise<string>
  /** Size in bytes of a file below the CDN base. Returns 0 if there is none, or if drawing it takes too long. */
  fileSize(path: string): Promise<number>
  /** Deletes an account with its records, and with the files that no other record uses. */
  removeAccount(id: number): Promise<void>
  /** Base address of the sample shop as the client sees it, without "/" at the end. */
  origin: string
}

/** Thrown by a handler. The response gets this code and message. */
export class ApiError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

/** Parses a list that a request sends as JSON text. Throws an ApiError if it is no list; a missing one counts as empty. */
export function parseList<Entry>(text: unknown): Entry[] {
  try {
    const list: unknown = JSON.parse(String(text ?? '[]'))
    if (Array.isArray(list)) return list as Entry[]
  } catch {
    // Invalid JSON: the error is thrown below.
  }
  throw new ApiError(0, '请求数据有误')
}

/** Endpoints that are listed and have a response type. */
type AnsweredEndpoint = EndpointName & keyof ApiData

/** Request of one endpoint. Handlers can only read the body fields that clients send to it. */
type EndpointRequest<Name extends string> = Omit<ShopRequest, 'body'> & {
  body: { [K in keyof RequestParams<Name>]?: unknown }
}
type MaybePromise<T> = T | Promise<T>
export type Handler<Name extends string> = (
  request: EndpointRequest<Name>,
) => MaybePromise<ResponseData<Name> | ApiResponse<ResponseData<Name>>>

export const withMessage = <T>(data: T, msg: string): ApiResponse<T> => ({ code: 1, msg, data })

/**
 * Defines endpoints of the sample shop. Every `server/endpoints/*.ts` exports such a table as its default. The names in
 * the type argument make a missing or misspelt handler fail to compile:
 *
 *     export default defineEndpoints<'getVrPlan' | 'getVrColors'>({ ... })
 */
export const defineEndpoints = <Name extends AnsweredEndpoint>(handlers: { [N in Name]: Handler<N> }) =>
  handlers

interface PageResponse {
  /** Media type. HTML by default. */
  type?: string
  status?: number
  body: string | Buffer
}

/** Request for a page that a browser opens: without session and signature. */
export type PageRequest = Omit<
  ShopRequest,
  'account' | 'requireAccount' | 'sessionKey' | 'raw' | 'contentType'
>

/**
 * Defines pages that the sample shop serves itself, such as the one that a share's QR code opens. Every `server/pages/*.ts`
 * with a default export holds a table of them by method and path: `{ 'GET share_web/index.html': (request) => ({ body }) }`.
 * A POST is only accepted from the shop's own pages.
 */
export const definePages = (
  pages: Record<
    `${'GET' | 'POST'} ${string}`,
    (request: PageRequest) => PageResponse | Promise<PageResponse>
  >,
) => pages
