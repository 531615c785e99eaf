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
  /** Who keeps the shop. */
  realname?: string
  address?: string
  /** The place that was picked on a map, and its "latitude,longitude". */
  address_parse?: string
  location?: string
  /** Ids of the shop's pictures, joined by ",", and their CDN paths: a single one as a text. */
  photos?: string
  photos_url?: string | string[]
  /** Why the last review failed. */
  audit_remark?: string
  factory: {
    id: number
    company?: string
    realname?: string
    /** Whom the factory's shops call. */
    contacts?: string
    contacts_phone?: string
    show_service: number
    show_suspension: number
    [more: string]: unknown
  } | null
  /** The agent who invited the shop. */
  parent?: { phone: string; realname: string; company: string } | null
  [more: string]: unknown
}
