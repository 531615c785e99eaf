/** JSON of every API response. Code 1 means success. */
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
  /** Name of the shop's owner. */
  realname?: string
  address?: string
  /** The place that was picked on a map: its address, and its position as "latitude,longitude". */
  address_parse?: string
  location?: string
  /** Ids of the shop's photos, joined by ",", and their CDN paths. A single path is a text instead of a list. */
  photos?: string
  photos_url?: string | string[]
  /** Why the last review of the shop was rejected. */
  audit_remark?: string
  factory: {
    id: number
    company?: string
    realname?: string
    /** The contact person for the factory's shops. */
    contacts?: string
    contacts_phone?: string
    /** A short name in Latin letters, shown before wholesale prices. */
    short_en_title?: string
    show_service: number
    show_suspension: number
  } | null
  /** The agent who invited the shop. */
  parent?: { phone: string; realname: string; company: string } | null
}
