/** The editable fields of a shop's profile. */
export interface ShopFields {
  realname: string
  phone: string
  company: string
  address: string
  /** Address that was chosen on the map. `location` is its "latitude,longitude". */
  address_parse: string
  location: string
}

export interface ProfileChange extends ShopFields {
  /** Upload ids, joined by ",". */
  photos: string
  /** The SMS code, or an empty string if none was needed. */
  verify: string
  agent_phone: string
}

/** An order of the shop, made from a shared look. */
export interface ProductOrder {
  order_no: string
  /** State of the order: 2, 3, 6, 8, -4, -5, -6 or -1; see `ORDER_STATES`. */
  status: number
  price: number | string
  cover_url: string
  create_time_text: string
  remark?: string
  share?: { type_title: string; category_text: string }
}

/** The agent who belongs to an entered number. */
export interface AgentInfo {
  realname?: string
  company?: string
  factory?: { company?: string; realname?: string }
  parent?: { company?: string }
}

declare module '@/net/apiTypes' {
  interface ApiParams {
    userInfoUpdate: Fields<keyof ProfileChange>
    userInfoQrcode: Fields<'env'>
    agentInfo: Fields<'phone'>
    orderPlist: Fields<'page' | 'status'>
    orderCancel: Fields<'order_no'>
    removeAccount: Fields<'phone' | 'verify'>
  }
  interface ApiData {
    userInfoUpdate: unknown
    userInfoQrcode: { qrcode: string }
    agentInfo: AgentInfo
    orderPlist: { list: { data: ProductOrder[] | null; last_page: number } }
    orderCancel: unknown
    removeAccount: unknown
  }
}
