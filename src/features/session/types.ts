/** 2 a shop, 3 a car owner. */
export type AccountKind = 2 | 3

interface LoginResult {
  sessionKey: string
  /** 0 while the shop still has to complete its profile. */
  registered?: 0 | 1
}

/** A code that the phone app scans and confirms. */
export interface LoginQrcode {
  id: number | string
  content: string
  /** Address of the picture, which the server draws. */
  qrcode: string
}

declare module '@/net/apiTypes' {
  interface ApiData {
    sendSms: unknown
    login: LoginResult
    qrcodeIsOn: { login_qrcode: number }
    requestQrcode: LoginQrcode
    /** Read by its code: 2 not yet confirmed, 1 confirmed, 0 used up. */
    checkQrcode: { sessionKey: string } | null
    getAuthUserPhone: { phone: string }
    logout: unknown
  }
  interface ApiParams {
    sendSms: Fields<'phone' | 'user_type' | 'type'>
    /** By text message, or from the phone that confirms a scanned code. */
    login: Fields<'phone' | 'verify' | 'user_type' | 'device' | 'qrcode_id' | 'content' | 'sessionKey'>
    requestQrcode: Fields<'type'>
    checkQrcode: Fields<'id' | 'content'>
  }
}
