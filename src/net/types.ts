/** The envelope of every API answer; `code` 1 is success. */
export interface ApiResponse<T = unknown> {
  code: number
  msg: string
  data: T
}

/** Headers of every signed request. */
export interface SignatureParam {
  Signature: string
  Timestamp: number
  NonceStr: string
  SessionKey: string
  Version: '2252'
}

/** The signed-in account. */
export interface UserInfo {
  id: number
  phone: string
  company: string
  factory: {
    id: number
    show_service: number
    show_suspension: number
    [more: string]: unknown
  } | null
  parent: Record<string, unknown> | null
  [more: string]: unknown
}
