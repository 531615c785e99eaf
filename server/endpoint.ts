import type { Answer, Answers, Body } from '../src/net/answers'
import type { EndpointName } from '../src/net/endpoints'
import type { ApiResponse, UserInfo } from '../src/net/types'

/** An account of the sample shop; `userInfo` answers `info`. */
export interface Account {
  id: number
  /** 2 a shop, 3 a car owner. */
  userType: 2 | 3
  /** What this sample account is for. */
  note: string
  info: UserInfo
  /** 0 until the shop has completed its profile. */
  registered: 0 | 1
  review: 'passed' | 'failed'
  /** Names of the tiles on its home, in place of the shop's own. */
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
  /** Members of the JSON or form body, or of the query for a GET; form values are texts. */
  body: Record<string, unknown>
  /** Address segments after the endpoint's own path, decoded. */
  segments: string[]
  query: URLSearchParams
  /** The body as it came, for archives and uploads. */
  raw: Buffer
  contentType: string
  /** Signed in by `SessionKey`, whatever the state of its profile. */
  account: Account | undefined
  /** The account, or a refusal: not signed in, profile unfinished, review failed. */
  requireAccount(): Account
  sessionKey: string
  collection<T extends { id: number }>(name: string): Collection<T>
  /** Stores a file below the CDN base and returns its path. Refuses paths that leave it. */
  storeFile(path: string, content: Buffer): Promise<string>
  /** Bytes of a file below the CDN base; 0 while it is still being made, so that no answer waits for that. */
  fileSize(path: string): Promise<number>
  /** Deletes an account with every record and file that only it needs. */
  removeAccount(id: number): Promise<void>
  /** Base address of the sample shop as this caller sees it, without "/" at its end. */
  origin: string
}

/** Thrown by a handler to answer a failure code with a message. */
export class ApiError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

/** A list that a request holds as JSON text. */
export function parseList<Entry>(text: unknown): Entry[] {
  try {
    const list: unknown = JSON.parse(String(text ?? '[]'))
    if (Array.isArray(list)) return list as Entry[]
  } catch {
    // Refused like anything else that is no list.
  }
  throw new ApiError(0, '请求数据有误')
}

/** Endpoints that can be answered: listed, and with a declared answer. */
type AnsweredEndpoint = EndpointName & keyof Answers

/** The request of one endpoint: only the members that it is asked with can be read. */
type EndpointRequest<Name extends string> = Omit<ShopRequest, 'body'> & {
  body: { [K in keyof Body<Name>]?: unknown }
}
type MaybePromise<T> = T | Promise<T>
export type Handler<Name extends string> = (
  request: EndpointRequest<Name>,
) => MaybePromise<Answer<Name> | ApiResponse<Answer<Name>>>

export const withMessage = <T>(data: T, msg: string): ApiResponse<T> => ({ code: 1, msg, data })

/**
 * Endpoints of the sample shop: every `server/endpoints/*.ts` exports one such table as its default. Naming them as the
 * type argument makes a missing or a misspelt one fail to compile:
 *
 *     export default defineEndpoints<'getVrPlan' | 'getVrColors'>({ ... })
 */
export const defineEndpoints = <Name extends AnsweredEndpoint>(handlers: { [N in Name]: Handler<N> }) =>
  handlers

interface PageResponse {
  /** Media type; without one the page is HTML. */
  type?: string
  status?: number
  body: string | Buffer
}

/** Who asks for a plain page: nobody is signed in, and nothing is signed. */
export type PageRequest = Omit<
  ShopRequest,
  'account' | 'requireAccount' | 'sessionKey' | 'raw' | 'contentType'
>

/**
 * Pages that the shop shows by itself, such as the one that a scan code opens. Every `server/pages/*.ts` with a default
 * export holds a table of them by method and path: `{ 'GET share_web/index.html': (request) => ({ body }) }`.
 * A POST is taken from the shop's own pages only.
 */
export const definePages = (
  pages: Record<
    `${'GET' | 'POST'} ${string}`,
    (request: PageRequest) => PageResponse | Promise<PageResponse>
  >,
) => pages
