/** What a shop tells of itself. */
export interface ShopFields {
  realname: string
  phone: string
  company: string
  address: string
  /** The place that was picked on the map, and its "latitude,longitude". */
  address_parse: string
  location: string
}

export interface ProfileChange extends ShopFields {
  /** Upload ids, joined by ",". */
  photos: string
  /** The code from the text message; empty where none was needed. */
  verify: string
  agent_phone: string
}

/** An order of the shop, made from a shared look. */
export interface ProductOrder {
  order_no: string
  /** Where the order stands: 2, 3, 6, 8, -4, -5, -6 or -1; see `ORDER_TABS`. */
  status: number
  price: number | string
  cover_url: string
  create_time_text: string
  remark?: string
  share?: { type_title: string; category_text: string }
}

/** Whoever is named as a shop's inviter, before the shop saves it. */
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
    orderPlist: { list: { data: ProductOrder[]; last_page: number } }
    orderCancel: unknown
    removeAccount: unknown
  }
}
